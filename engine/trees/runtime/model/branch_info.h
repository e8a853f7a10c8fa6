#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// How one texture lies on the branches of a level.
struct SBranchTexLayer {
  static constexpr SSylSection SECTION{50002, 50003, SylEnd::Anywhere, "malformed tex coord controls"};
  void Transfer(CTreeRecord& record);

  float m_fUScale = 1.0f;     // repeats around the branch
  float m_fVScale = 1.0f;     // repeats along the branch
  bool m_bUAbsolute = true;   // or else m_fUScale counts for each unit of the first ring's circumference
  bool m_bVAbsolute = false;  // or else m_fVScale counts for each unit of length, at the tree's own size
  bool m_bRandomVOffset = false;
  float m_fTwist = 0.0f;  // by which u grows from the base to the tip
  float m_fUOffset = 0.0f;
  float m_fVOffset = 0.0f;  // subtracted
  bool m_bUSector = false;  // u of an angular sector is mapped onto m_fUStart to m_fUEnd
  bool m_bVClamp = false;   // v ends at 0 and 1 and is mapped onto m_fVStart to m_fVEnd
  float m_fUStart = 0.0f;
  float m_fUEnd = 1.0f;
  float m_fVStart = 0.0f;
  float m_fVEnd = 1.0f;
  bool m_bSyncWithBase = true;  // without texture coordinate controls the model means layer 0 here too
};

// The settings of one branch level: the trunk, its boughs, their twigs. Curves run over 0 to 1 along the
// branch, or, where the comment says so, over its place in the part of its parent that bears children.
struct SSylBranchInfo {
  static constexpr SSylSection SECTION{1016, 1017, SylEnd::AfterField,
                                       "malformed general branch information"};
  void Transfer(CTreeRecord& record);

  // Further settings, which sections of their own hold for all levels, and the root support for its own.
  void TransferFlares(CTreeRecord& record);
  void TransferLightSeam(CTreeRecord& record);
  void TransferSupplement(CTreeRecord& record);

  // What a model left out: curves that are 1 everywhere, and the layers that go with layer 0.
  void FillDefaultCurves();
  void SyncTexLayers();

  int32_t m_nSides = 6;
  int32_t m_nSegments = 3;     // a branch has one cross-section more
  float m_fChildStart = 0.3f;  // the part of the branch that bears children
  float m_fChildEnd = 1.0f;
  float m_fChildFrequency = 0.3f;
  std::array<SBranchTexLayer, 7> m_asTexLayers;

  float m_fSegmentExponent = 1.0f;  // above 1 cross-sections gather at the base

  int32_t m_nNumFlares = 0;
  float m_fFlareSpacing = 1.0f;  // share of the even spacing that isn't left to chance
  float m_fFlareWidth = 30.0f;   // degrees
  float m_fFlareWidthVariance = 10.0f;
  float m_fFlareAngularExponent = 1.0f;
  float m_fFlareRadius = 0.5f;
  float m_fFlareRadiusVariance = 0.25f;
  float m_fFlareLength = 0.3f;
  float m_fFlareLengthVariance = 0.1f;
  float m_fFlareLengthExponent = 1.0f;

  std::array<float, 2> m_afLightSeam{1.0f, 1.0f};  // only kept
  bool m_bLightSeam = false;                       // the model has them

  float m_fRoughness = 0.0f;
  float m_fRoughnessLengthFrequency = 30.0f;
  float m_fRoughnessRadialFrequency = 5.0f;
  float m_fRoughnessNoise = 0.0f;

  float m_fMinSegmentFraction = 1.0f;  // share of the cross-sections that the shortest branches keep
  float m_fMinSideFraction = 1.0f;     // share of the sides that the thinnest branches keep
  float m_fPruneThreshold = 0.0f;      // position of an ancestor that decides on new children
  int32_t m_nPruneDepth = 0;           // levels up to that ancestor

  bool m_bKnotChildren = false;  // children sit at cross-sections where the branch bends
  float m_fKnotProbability = 1.0f;
  float m_fKnotMinBend = 0.0f;  // degrees
  int32_t m_nKnotMaxChildren = 1;

  float m_fSpin = 0.0f;  // turn about the vertical axis at each cross-section, in degrees
  bool m_bSpinFixedSign = false;

  stBezierSpline m_cDisturbance;       // only its random part counts, in degrees
  stBezierSpline m_cGravityScale;      // by place on the parent
  stBezierSpline m_cFlexibilityScale;  // by place on the parent
  stBezierSpline m_cFlexibility;
  stBezierSpline m_cLength;  // by place on the parent
  stBezierSpline m_cRadius;  // by place on the parent
  stBezierSpline m_cRadiusProfile;
  stBezierSpline m_cAngle;    // by place on the parent, in degrees
  stBezierSpline m_cGravity;  // 0.5 bends nothing
  stBezierSpline m_cSideProfile;
  stBezierSpline m_cJointBlendProfile;
  stBezierSpline m_cRoughnessProfile;
  stBezierSpline m_cChildDensity;  // over the part that bears children
  stBezierSpline m_cJointBlend;    // by place on the parent
  stBezierSpline m_cSpinProfile;
};

// The sections that hold some of the settings of every branch level, the trunk first. Each answers whether it
// was its turn. Only the first makes levels; the others fail unless they hold exactly as many.
bool TransferBranchData(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos);
bool TransferTextureControls(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos);
bool TransferFlareInfo(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos);
// Written only if the model has it.
bool TransferLightSeamReduction(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos);
bool TransferSupplementalBranchInfo(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos);
// The texture layers of the levels, and then of the root support.
bool TransferTexCoordControls(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos,
                              SSylBranchInfo& sRootSupport);

}  // namespace Sylvrane
