#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/trees/runtime/geometry/branch.h"
#include "engine/trees/runtime/geometry/branch_surface.h"
#include "engine/trees/runtime/geometry/leaf_placement.h"
#include "engine/trees/runtime/model/branch_info.h"

namespace Sylvrane {

// What the branches of one tree share while they grow.
struct SBranchGrowth {
  SComputeContext& m_sContext;
  float m_fTreeSize;
  CIndexedGeometry& m_cGeometry;
  CLeafPlacement m_cLeaves;
};

// What a branch turns out to be. Models choose it by these numbers, and any other makes neither a surface nor
// a frond.
enum class SylBranchKind : int32_t { Frond = 0, Branch = 1, Dropped = 2 };

// In degrees, for vectors of length 1.
inline float AngleBetween(const SylVec3& a, const SylVec3& b) {
  return std::acos(std::clamp(Dot(a, b), -1.0f, 1.0f)) * DEGREES_PER_RADIAN;
}

// Grows one branch and all that it bears. Each random number that is drawn moves on all that come after it:
// none may be left out, also where its variance is 0.
class CBranchBuilder {
 public:
  CBranchBuilder(const SBranchStart& sStart, SBranchGrowth& sGrowth, CBranch& cBranch);

  SylBranchKind Build();

 private:
  SylBranchKind ChooseKind() const;
  int64_t SwayingLevel() const;
  void TakeWindMatrix();
  void DrawShape();
  int32_t ChooseNumVertices() const;
  int32_t ChooseNumSides() const;

  void BuildVertices(int32_t nNumVertices, std::vector<SBranchFlare> vFlares);
  void StartSurface(std::vector<SBranchFlare> vFlares);
  SBranchVertex StartVertex();
  // fShare is the cross-section's share of the way in even steps, t in the steps of the branch.
  SBranchVertex NextVertex(const SBranchVertex& sBefore, float fShare, float t);
  void TurnByGravity(SylFrame& cFrame, float t);
  void Spin(SylFrame& cFrame, float t) const;
  void StayAboveFloor(const SBranchVertex& sBefore, float fShare, SylVec3& cPosition);
  std::array<float, 2> WindWeights(float t, float fFlexibility) const;
  int32_t RingSides(float t) const;
  void Dress(const SBranchVertex& sVertex, float t);

  // Places of children are shares of the branch's length.
  struct SRange {
    float m_fStart, m_fEnd;
  };
  bool BearsLeaves() const;
  int32_t CountChildren(float fFrequency) const;
  void SpendOnChild();
  void GrowChildren();
  void GrowOwnChildren();
  void GrowRootSupport();
  std::optional<float> ChoosePlace(bool bFirst);
  std::optional<float> SnapToKnot(float fPlace);
  bool PassesPruning(float fPlace) const;
  SBranchStart StartChild(float fPlace, const SRange& sRange) const;
  void GrowChild(SBranchStart sStart);

  const SBranchStart& m_sStart;
  SBranchGrowth& m_sGrowth;
  SComputeContext& m_sContext;
  const SBranchSettings& m_sSettings;
  const SSylBranchInfo& m_sInfo;
  CBranch& m_cBranch;

  SylBranchKind m_eKind = SylBranchKind::Branch;
  std::array<int32_t, 2> m_anWindMatrices;
  std::optional<CBranchSurface> m_oSurface;

  float m_fLength = 0.0f;
  float m_fRadius = 0.0f;
  float m_fMaxRadius = 0.0f;
  float m_fAngle = 0.0f;  // between the parent and the branch; this and the next in degrees
  float m_fRoll = 0.0f;   // about the parent
  float m_fGravity = 0.0f;
  float m_fFlexibility = 0.0f;
  float m_fTurnSign = 1.0f;  // of the spin and of the texture's twist
  bool m_bAboveFloor = false;
  int32_t m_nChildSeed;
};

}  // namespace Sylvrane
