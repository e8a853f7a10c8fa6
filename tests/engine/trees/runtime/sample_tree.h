/*
 * Builds a small but complete model in memory, so that tests need no model files. Slope makes the
 * curves, SampleBranches makes a branch level from them, and SampleTree fills the engines and has
 * them write their sections. The options thin the tree or switch on fronds and ready-made leaves.
 */
#pragma once

#include <algorithm>
#include <string>

#include "engine/trees/runtime/geometry/frond_engine.h"
#include "engine/trees/runtime/tree_engine.h"
#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {

// A curve that runs straight from one value to another.
inline stBezierSpline Slope(float fFrom, float fTo, float fVariance = 0.0f) {
  // The text holds the smaller value first, so a falling slope needs a falling curve: Slope(70,
  // 30, 8) becomes 30 70 8 with a curve from 1 down to 0.
  const auto [fMin, fMax] = std::minmax(fFrom, fTo);
  const char* szPoints = fFrom <= fTo ? "{ 2 0 0 1 1 0.1 1 1 1 1 0.1 }" : "{ 2 0 1 1 -1 0.1 1 0 1 -1 0.1 }";
  return stBezierSpline("BezierSpline " + std::to_string(fMin) + ' ' + std::to_string(fMax) + ' ' +
                        std::to_string(fVariance) + ' ' + szPoints);
}

// The branches of one level; lengths are shares of the tree's size.
inline SSylBranchInfo SampleBranches(stBezierSpline cLength, float fRadius, stBezierSpline cAngle,
                                     float fChildFrequency, int32_t nSides, int32_t nSegments) {
  SSylBranchInfo sInfo;
  sInfo.m_cLength = cLength;
  sInfo.m_cRadius = Slope(fRadius, fRadius);
  sInfo.m_cRadiusProfile = Slope(1.0f, 0.1f);
  sInfo.m_cAngle = cAngle;
  // What follows is the same for all levels; the caller changes single fields afterwards where a
  // level should differ.
  sInfo.m_cGravity = Slope(0.5f, 0.5f);
  sInfo.m_cGravityScale = Slope(1.0f, 1.0f);
  sInfo.m_cDisturbance = Slope(0.0f, 0.0f, 5.0f);
  sInfo.m_cFlexibilityScale = Slope(1.0f, 1.0f);
  sInfo.m_cFlexibility = Slope(0.0f, 0.5f);
  sInfo.m_fChildFrequency = fChildFrequency;
  sInfo.m_nSides = nSides;
  sInfo.m_nSegments = nSegments;
  return sInfo;
}

struct SSampleOptions {
  bool m_bFronds = false;     // in place of twigs
  bool m_bOwnLeaves = false;  // ready-made, two levels
  float m_fDensity = 1.0f;    // of all children
};

// The model of a tree 50 units tall: a trunk, its boughs, their twigs, and leaves on these.
inline Bytes SampleTree(const SSampleOptions& sOptions = {}) {
  CTreeEngine cEngine;
  // Scales the children of three levels, so the number of leaves falls with about its third power:
  // 0.5 leaves about an eighth.
  const float f = sOptions.m_fDensity;
  cEngine.m_sTreeInfo.m_strText = "bark.tga";
  cEngine.m_vBranchInfos = {
      SampleBranches(Slope(0.8f, 0.8f), 0.02f, Slope(-90, -90), 45 * f, 12, 12),
      SampleBranches(Slope(0.45f, 0.15f, 0.03f), 0.008f, Slope(70, 30, 8), 60 * f, 6, 6),
      SampleBranches(Slope(0.14f, 0.06f, 0.01f), 0.002f, Slope(55, 30, 8), 100 * f, 3, 3),
      SampleBranches(Slope(0.02f, 0.02f), 0.0f, Slope(45, 45), 0, 3, 1),
  };
  // Flares are part of the trunk's settings here, yet they are written by a call of their own at
  // the end.
  cEngine.m_vBranchInfos[0].m_nNumFlares = 5;
  cEngine.m_vBranchInfos[1].m_cGravity = Slope(0.55f, 0.45f);
  for (const char* szName : {"leaf.tga", "blossom.tga"}) {
    SSylLeafTexture& sTexture = cEngine.m_sLeafInfo.m_vLeafTextures.emplace_back();
    sTexture.m_strFilename = szName;
    sTexture.m_vRelativeSize = {0.03f, 0.03f, 0.0f};
  }
  cEngine.m_sLeafInfo.m_fDimmingScale = 0.4f;
  cEngine.m_sLeafInfo.m_fLeafLodRadiusScale = 0.25f;
  if (sOptions.m_bOwnLeaves) {
    // The flag goes with the lists: it marks the leaves as given by the model.
    cEngine.m_bLeafLodsLoaded = true;
    cEngine.m_vLeafLods = {std::vector<SylLeafLodRecord>(3), std::vector<SylLeafLodRecord>(1)};
    // One leaf stands away from the origin, so the ready-made leaves are not all alike.
    cEngine.m_vLeafLods[0][1].m_cPosition = {10.0f, 20.0f, 60.0f};
  }

  CFrondEngine cFrondEngine;
  cFrondEngine.m_sInfo.m_bEnabled = sOptions.m_bFronds;
  // Counted from the trunk as 0, so level 2 is that of the twigs.
  cFrondEngine.m_sInfo.m_nFrondLevel = 2;
  cFrondEngine.m_sInfo.m_vTextures.resize(1);
  // The head must come first, as it opens the model. Nothing closes the list of sections after it,
  // so a test can join further sections to these bytes.
  return WriteFields([&](CTreeRecord& record) {
    cEngine.TransferHead(record);
    record.Section(cFrondEngine.m_sInfo);
    TransferFlareInfo(record, cEngine.m_vBranchInfos);
  });
}

}  // namespace Sylvrane
