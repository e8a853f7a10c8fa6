/*
 * Grows one branch from base to tip and puts rings of vertices around it where it has a surface.
 * Build settles the kind, draws the shape, makes each cross-section out of the one before, and
 * only then lets GrowChildren start the same steps for the children. The random source, the work
 * budget, the wind matrix counter and the geometry are shared through SBranchGrowth. The order of
 * the steps is therefore part of the result: swapping two random draws gives another tree.
 */
#include "engine/trees/runtime/geometry/branch_builder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/trees/runtime/geometry/frond_engine.h"
#include "engine/trees/runtime/model/floor_info.h"
#include "engine/trees/runtime/model/root_support.h"

namespace Sylvrane {
namespace {

constexpr SylVec3 DOWN{0.0f, 0.0f, -1.0f};

// A turn forward about the y axis and then sideways about the z axis, in degrees.
SylFrame Deviation(float fForward, float fSideways) {
  return SylFrame::Rotation(AXIS_Y, fForward) * SylFrame::Rotation(AXIS_Z, fSideways);
}

// How much of a detail a branch keeps: a share of it at the lower end of a size's range, all of it at the
// upper end.
int32_t Reduce(int32_t nFull, float fLeastShare, int32_t nLeast, const stBezierSpline& cRange, float fScale,
               float fSize) {
  const float fMin = cRange.m_fMin * fScale;
  const float fMax = cRange.m_fMax * fScale;
  // With a share of 1 or an empty range the full count comes back as it is, without the lower
  // bound. Otherwise, with 12 in full, a share of 0.5 and a size halfway through the range, it is
  // 6 + 0.5 * 6 = 9.
  if (fLeastShare == 1.0f || fMin == fMax) return nFull;
  const auto fFull = static_cast<float>(nFull);
  const float fLeast = fLeastShare * fFull;
  return std::max(nLeast, TruncateToInt(fLeast + Clamp01((fSize - fMin) / (fMax - fMin)) * (fFull - fLeast)));
}

}  // namespace

CBranchBuilder::CBranchBuilder(const SBranchStart& sStart, SBranchGrowth& sGrowth, CBranch& cBranch)
    : m_sStart(sStart),
      m_sGrowth(sGrowth),
      m_sContext(sGrowth.m_sContext),
      m_sSettings(m_sContext.m_sBranches),
      m_sInfo(sStart.m_bRootSupport ? m_sSettings.m_pRootSupport->m_sBranchInfo
                                    : (*m_sSettings.m_pBranchInfos)[sStart.m_nLevel]),
      m_cBranch(cBranch),
      m_anWindMatrices(sStart.m_anWindMatrices),
      m_nChildSeed(sStart.m_nSeed) {}

SylBranchKind CBranchBuilder::Build() {
  m_sContext.m_cBudget.Spend(1);
  m_sContext.m_nLeafRotationCounter = 0;
  // ChooseKind may read this through Ancestor, as 0 levels up is the branch itself, so it has to
  // be set first.
  m_cBranch.m_fPercent = m_sStart.m_fPercent;
  m_eKind = ChooseKind();
  if (m_eKind == SylBranchKind::Dropped) return m_eKind;

  TakeWindMatrix();
  std::vector<SBranchFlare> vFlares;
  if (m_eKind == SylBranchKind::Branch) {
    vFlares = InitFlares(m_sInfo, m_sContext.m_cFlareRandom, m_sContext.m_cBudget);
  }
  DrawShape();
  const int32_t nNumVertices = ChooseNumVertices();
  // Later steps divide by the tree size. A branch that fails here keeps its kind but gets neither
  // cross-sections nor children.
  const bool bFinite = std::isfinite(m_fLength / m_sGrowth.m_fTreeSize) && std::isfinite(m_fRadius);
  if (nNumVertices < 2 || !bFinite) return m_eKind;

  BuildVertices(nNumVertices, std::move(vFlares));
  // The children sit on the finished cross-sections. If they came earlier, their rings would fall
  // between those of this branch, which ComputeNormals reads as one unbroken run.
  GrowChildren();
  m_cBranch.UpdateArea();
  return m_eKind;
}

SylBranchKind CBranchBuilder::ChooseKind() const {
  const CFrondEngine& cFronds = *m_sSettings.m_pFrondEngine;
  if (m_sStart.m_nLevel < cFronds.GetFrondCount() || !cFronds.IsEnabled()) return SylBranchKind::Branch;
  const SSylSupplementalFrondInfo& sRule = cFronds.GetSupplementalRule();
  const float fPercent = m_cBranch.Ancestor(sRule.m_nSupplementalDepth).m_fPercent;
  const float fThreshold = sRule.m_fSupplementalThreshold;
  // The sign of the threshold swaps the sides: at 0.3 a place of 0.5 takes type A, at -0.3 it
  // takes type B, and type A goes to the places below 0.3.
  const bool bBeyond = fPercent >= std::abs(fThreshold);
  const auto eKind = static_cast<SylBranchKind>(bBeyond == (fThreshold >= 0.0f) ? sRule.m_nSupplementalTypeA
                                                                                : sRule.m_nSupplementalTypeB);
  return eKind == SylBranchKind::Frond && m_sStart.m_bRootSupport ? SylBranchKind::Branch : eKind;
}

int64_t CBranchBuilder::SwayingLevel() const {
  // Negative nearer to the trunk than the first level that sways. The 64 bits keep the difference
  // from overflowing.
  return int64_t{m_sStart.m_nLevel} - m_sSettings.m_nWindMatrixLevel;
}

// The branches of the first two levels that sway take a matrix of their own.
void CBranchBuilder::TakeWindMatrix() {
  const int64_t nLevel = SwayingLevel();
  if (nLevel != 0 && nLevel != 1) return;
  // The other entry stays the parent's. StartChild passes both on, so deeper branches move with
  // the matrices of their ancestors.
  m_anWindMatrices[nLevel] = static_cast<int32_t>(m_sContext.m_nNextWindMatrix++);
}

void CBranchBuilder::DrawShape() {
  SylRandomSource& cRandom = m_sContext.m_cRandom;
  const float fPercent = m_sStart.m_fPercent;
  const float fTreeSize = m_sGrowth.m_fTreeSize;
  const auto Draw = [&](const stBezierSpline& c) { return c.EvaluateWithVariance(fPercent, false, cRandom); };

  m_fLength = Draw(m_sInfo.m_cLength) * fTreeSize;
  m_fRoll = cRandom.Range(-180.0f, 180.0f);
  m_fAngle = Draw(m_sInfo.m_cAngle);
  m_fGravity = Draw(m_sInfo.m_cGravityScale);
  m_fFlexibility = Draw(m_sInfo.m_cFlexibilityScale);
  m_fRadius = std::abs(Draw(m_sInfo.m_cRadius) * fTreeSize);

  m_fMaxRadius = fTreeSize * m_sInfo.m_cRadius.m_fMax;
  // A parent radius of 2 limits the child to 1.7. The bound stays in m_fMaxRadius, as BuildRing
  // uses it again to cap the waves of the surface.
  if (m_sStart.m_nLevel > m_sSettings.m_nClusterLevel && m_sStart.m_fParentRadius > 0.0f) {
    m_fMaxRadius = std::min(m_fMaxRadius, 0.85f * m_sStart.m_fParentRadius);
  }
  m_fRadius = std::min(m_fRadius, m_fMaxRadius);
  // An even whole part of the roll reverses the turn: 42.7 gives -1, 37.9 leaves 1. This takes no
  // random number of its own.
  if (!m_sInfo.m_bSpinFixedSign && static_cast<int32_t>(m_fRoll) % 2 == 0) m_fTurnSign = -1.0f;
}

int32_t CBranchBuilder::ChooseNumVertices() const {
  const CFrondEngine& cFronds = *m_sSettings.m_pFrondEngine;
  if (m_eKind == SylBranchKind::Frond && cFronds.GetSupplementalRule().m_bSupplementalFlag) {
    return cFronds.GetSupplementalPointCount();
  }
  return Reduce(TruncateToInt(m_sInfo.m_nSegments + 1.0), m_sInfo.m_fMinSegmentFraction, 2, m_sInfo.m_cLength,
                m_sGrowth.m_fTreeSize, m_fLength);
}

int32_t CBranchBuilder::ChooseNumSides() const {
  return Reduce(std::clamp(m_sInfo.m_nSides, 1, 65535), m_sInfo.m_fMinSideFraction, 3, m_sInfo.m_cRadius,
                m_sGrowth.m_fTreeSize, m_fRadius);
}

void CBranchBuilder::BuildVertices(int32_t nNumVertices, std::vector<SBranchFlare> vFlares) {
  m_sContext.m_cBudget.Spend(nNumVertices);
  auto& vVertices = m_cBranch.m_vVertices;
  vVertices.reserve(nNumVertices);
  m_cBranch.m_nNumSides = ChooseNumSides();
  // RingSides needs the number of sides set above, and StartSurface needs the radius of this first
  // cross-section.
  vVertices.push_back(StartVertex());
  if (m_eKind == SylBranchKind::Frond) {
    m_sSettings.m_pFrondEngine->AddFrond();
  } else if (m_eKind == SylBranchKind::Branch && m_sStart.m_nLevel >= m_sSettings.m_nClusterLevel) {
    StartSurface(std::move(vFlares));
  }
  Dress(vVertices[0], 0.0f);

  for (int32_t i = 1; i < nNumVertices; ++i) {
    const float fShare = static_cast<float>(i) / static_cast<float>(nNumVertices - 1);
    // The exponent moves the cross-sections along the branch: 5 of them with an exponent of 2 sit
    // at 0, 0.0625, 0.25, 0.5625 and 1, denser near the base.
    const float t = std::pow(fShare, m_sInfo.m_fSegmentExponent);
    vVertices.push_back(NextVertex(vVertices.back(), fShare, t));
    Dress(vVertices.back(), t);
  }

  if (m_eKind == SylBranchKind::Frond) {
    m_sSettings.m_pFrondEngine->FinishFrond(vVertices[0].m_fRadius, m_sContext.m_cRandom);
  } else if (m_oSurface) {
    m_oSurface->ComputeNormals(m_cBranch, m_sInfo.m_cJointBlend.Evaluate(m_sStart.m_fPercent));
  }
}

void CBranchBuilder::StartSurface(std::vector<SBranchFlare> vFlares) {
  m_cBranch.m_nFirstVertex = static_cast<int32_t>(m_sGrowth.m_cGeometry.NumVertices());
  const SSurfaceShape sShape{
      .m_sInfo = m_sInfo,
      .m_fTreeSize = m_sGrowth.m_fTreeSize,
      .m_fLength = m_fLength,
      .m_fBaseRadius = m_cBranch.m_vVertices[0].m_fRadius,
      .m_fMaxRadius = m_fMaxRadius,
      .m_fVOffset = m_sStart.m_fPercent + (m_fRoll + 180.0f) / 360.0f,
      .m_fTwistSign = m_fTurnSign,
      .m_anWindMatrices = m_anWindMatrices,
  };
  m_oSurface.emplace(sShape, std::move(vFlares), m_sContext, m_sGrowth.m_cGeometry);
}

// Puts a ring around the cross-section, or makes it a part of a frond.
void CBranchBuilder::Dress(const SBranchVertex& sVertex, float t) {
  if (m_oSurface) m_oSurface->BuildRing(sVertex, t);
  if (m_eKind != SylBranchKind::Frond) return;
  m_sSettings.m_pFrondEngine->AddFrondPoint(
      {sVertex.m_cPosition, sVertex.m_cFrame, sVertex.m_afWindWeights, m_anWindMatrices});
}

// Here the disturbance is drawn before the radius and the flexibility, and gravity last;
// NextVertex has another order. Neither can be changed to match the other without changing the
// trees.
SBranchVertex CBranchBuilder::StartVertex() {
  SylRandomSource& cRandom = m_sContext.m_cRandom;
  const float fSideways = m_sInfo.m_cDisturbance.VarianceAt(0.0f, cRandom);
  const float fForward = m_sInfo.m_cDisturbance.VarianceAt(0.0f, cRandom);
  SBranchVertex s;
  s.m_cPosition = m_sStart.m_cPosition;
  s.m_cFrame = Deviation(m_fAngle + fForward, fSideways) * m_sStart.RolledFrame(m_fRoll);
  m_bAboveFloor = s.m_cPosition.z >= m_sSettings.m_pFloorInfo->m_fFloorHeight;
  s.m_fRadius = m_fRadius * m_sInfo.m_cRadiusProfile.EvaluateWithVariance(0.0f, true, cRandom);
  const float fFlexibility =
      m_fFlexibility * m_sInfo.m_cFlexibility.EvaluateWithVariance(0.0f, false, cRandom);
  TurnByGravity(s.m_cFrame, 0.0f);
  Spin(s.m_cFrame, 0.0f);
  s.m_afWindWeights = WindWeights(0.0f, fFlexibility);
  s.m_nRingSides = RingSides(0.0f);
  return s;
}

SBranchVertex CBranchBuilder::NextVertex(const SBranchVertex& sBefore, float fShare, float t) {
  SylRandomSource& cRandom = m_sContext.m_cRandom;
  SBranchVertex s;
  s.m_fRadius = m_fRadius * m_sInfo.m_cRadiusProfile.EvaluateWithVariance(t, true, cRandom);
  const float fFlexibility = m_fFlexibility * m_sInfo.m_cFlexibility.EvaluateWithVariance(t, false, cRandom);
  s.m_cFrame = sBefore.m_cFrame;
  TurnByGravity(s.m_cFrame, t);
  const float fSideways = m_sInfo.m_cDisturbance.VarianceAt(t, cRandom);
  const float fForward = m_sInfo.m_cDisturbance.VarianceAt(t, cRandom);
  s.m_cFrame = Deviation(fForward, fSideways) * s.m_cFrame;
  Spin(s.m_cFrame, t);
  s.m_fDistance = m_fLength * t;
  // The step follows the direction of the cross-section before, so the turn just made shows only
  // from the next segment on.
  s.m_cPosition = sBefore.m_cPosition + sBefore.Direction() * (s.m_fDistance - sBefore.m_fDistance);
  StayAboveFloor(sBefore, fShare, s.m_cPosition);
  s.m_afWindWeights = WindWeights(t, fFlexibility);
  s.m_nRingSides = RingSides(t);
  return s;
}

// Bends the branch towards the ground or away from it, most where it is level.
void CBranchBuilder::TurnByGravity(SylFrame& cFrame, float t) {
  const SylVec3& cDirection = cFrame.m_acRows[0];
  // 0 is straight down, 90 level, 180 straight up. The levelness is 1 at 90, 0.5 at 45 or 135 and
  // about 0 at both ends. A profile value of 0.5 gives no bend, and values on either side of it
  // bend opposite ways. At 45 degrees, with a gravity of 1 and a profile value of 0, the turn is
  // 0.5 * 45 = 22.5 degrees.
  const float fFromDown = AngleBetween(cDirection, DOWN);
  const float fLevelness = 1.0f - std::abs(90.0f - fFromDown) * 0.011111111f;
  const float fBend =
      -2.0f * (m_sInfo.m_cGravity.EvaluateWithVariance(t, false, m_sContext.m_cRandom) - 0.5f);
  cFrame = cFrame * SylFrame::Rotation(Normalize(Cross(cDirection, DOWN)),
                                       fLevelness * fFromDown * m_fGravity * fBend);
}

void CBranchBuilder::Spin(SylFrame& cFrame, float t) const {
  cFrame =
      cFrame * SylFrame::Rotation(AXIS_Z, m_fTurnSign * m_sInfo.m_fSpin * m_sInfo.m_cSpinProfile.Evaluate(t));
}

void CBranchBuilder::StayAboveFloor(const SBranchVertex& sBefore, float fShare, SylVec3& cPosition) {
  const SSylFloorInfo& sFloor = *m_sSettings.m_pFloorInfo;
  const float fHeight = sFloor.m_fFloorHeight;
  // Once set, this stays set. A branch that starts below the floor is left alone until a
  // cross-section has come up to it.
  if (cPosition.z >= fHeight) m_bAboveFloor = true;
  if (!sFloor.m_bFloor || m_sStart.m_nLevel < sFloor.m_nFloorLevel || !m_bAboveFloor) return;
  if (cPosition.z >= fHeight || cPosition.z > sBefore.m_cPosition.z) return;
  // The depth is scaled, not cut off: with the floor at 0, z at -4, a share of 0.5, an exponent of
  // 1 and a scale of 0.1, z becomes -0.2.
  cPosition.z =
      fHeight + (cPosition.z - fHeight) * std::pow(fShare, sFloor.m_fFloorExponent) * sFloor.m_fFloorScale;
}

std::array<float, 2> CBranchBuilder::WindWeights(float t, float fFlexibility) const {
  const auto [fFirst, fSecond] = m_sStart.m_afWindWeights;
  const int64_t nLevel = SwayingLevel();
  if (nLevel < 0) return {1.0f, 1.0f};
  // On its own swaying level a branch loosens towards the tip: a flexibility of 0.6 gives 0.7 at t
  // = 0.5. The next level keeps the first weight it started with and loosens the second; deeper
  // ones no longer depend on t.
  if (nLevel == 0) return {1.0f - t * fFlexibility, 1.0f};
  if (nLevel == 1) return {fFirst, 1.0f - t * fFlexibility};
  return {fFirst, m_sSettings.m_bWindTaper ? fSecond * (1.0f - fFlexibility) : fSecond};
}

int32_t CBranchBuilder::RingSides(float t) const {
  const auto fMore = static_cast<float>(m_cBranch.m_nNumSides - 3);
  // The profile blends from 3 sides to the full number: with 8 in full, 0.5 gives 0.5 * 5 + 3 =
  // 5.5, cut to 5.
  return std::max(TruncateToInt(Clamp01(m_sInfo.m_cSideProfile.Evaluate(t)) * fMore + 3.0f), 1);
}

}  // namespace Sylvrane
