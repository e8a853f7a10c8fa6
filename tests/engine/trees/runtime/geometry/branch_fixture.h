/*
 * Sets up a small tree whose shape can be worked out by hand, and grows it on demand. Tests change
 * the levels, roots, floor, leaves or engines, then call Grow and read the trunk, the geometry and
 * the leaves. The settings point at the fixture's members, so a change takes effect with the next
 * Grow.
 */
#pragma once

#include <gtest/gtest.h>

#include <optional>
#include <vector>

#include "engine/trees/runtime/geometry/branch.h"
#include "engine/trees/runtime/geometry/frond_engine.h"
#include "engine/trees/runtime/geometry/lighting_engine.h"
#include "engine/trees/runtime/model/branch_info.h"
#include "engine/trees/runtime/model/floor_info.h"
#include "engine/trees/runtime/model/leaf_info.h"
#include "engine/trees/runtime/model/root_support.h"

namespace Sylvrane {

// Grows trees of size 10. A test starts from straight branches, of which a parent bears eight at a right
// angle, and from settings that leave only their places and their sides of the parent to chance.
class BranchFixture : public testing::Test {
 protected:
  // A straight curve from fFrom at 0 to fTo at 1; fFrom may be the greater one.
  static stBezierSpline Line(float fFrom, float fTo, float fVariance = 0.0f) {
    stBezierSpline c("BezierSpline 0 1 0 { 2 0 0 1 1 0.1 1 1 1 1 0.1 }");
    c.m_fMin = fFrom;
    c.m_fMax = fTo;
    c.m_fVariance = fVariance;
    return c;
  }
  static stBezierSpline Always(float f, float fVariance = 0.0f) { return Line(f, f, fVariance); }

  static SSylBranchInfo PlainLevel(float fLength, float fRadius, float fAngle) {
    SSylBranchInfo s;
    s.m_nSides = 4;
    s.m_nSegments = 2;
    // Length times frequency gives the number of children: 0.5 * 16.01 = 8.005, cut to 8. The
    // small extra keeps rounding from making it 7.
    s.m_fChildFrequency = 8.0f / fLength + 0.01f;
    s.m_cLength = Always(fLength);
    s.m_cRadius = Always(fRadius);
    s.m_cRadiusProfile = Always(1.0f);
    s.m_cAngle = Always(fAngle);
    s.m_cGravity = Always(0.5f);
    s.FillDefaultCurves();
    return s;
  }

  BranchFixture() {
    m_vInfos = {PlainLevel(1.0f, 0.1f, -90.0f), PlainLevel(0.5f, 0.01f, 90.0f),
                PlainLevel(0.1f, 0.0f, 90.0f)};
    // No level has this number, so no roots grow until a test sets one.
    m_sRoots.m_nRootLevel = -1;
    m_sRoots.m_sBranchInfo = PlainLevel(0.2f, 0.02f, 90.0f);
    m_sLeaves.m_vLeafTextures.resize(1);
    m_sLeaves.m_nLeafSpacingMode = 0;
  }

  void Grow() {
    // Everything is made anew, so references into an earlier trunk or geometry are invalid after
    // this call.
    m_oContext.emplace(m_nSeed, 444);
    m_oContext->m_sBranches = m_sSettings;
    // Bounds the work, so that absurd settings end in an error and not in endless growth.
    m_oContext->m_cBudget = CWorkBudget(100000 * CWorkBudget::ITEM_COST);
    m_oGeometry.emplace(m_cWind, false);
    m_oTrunk.emplace();
    m_vLeaves.clear();
    m_oTrunk->Compute({.m_nSeed = m_nSeed, .m_anWindMatrices = {70, 80}}, m_fSize, *m_oContext, *m_oGeometry,
                      m_vLeaves);
  }

  int32_t m_nSeed = 1200;
  float m_fSize = 10.0f;
  std::vector<SSylBranchInfo> m_vInfos;
  CRootSupport m_sRoots;
  SSylFloorInfo m_sFloor;
  SSylLeafInfo m_sLeaves;
  CFrondEngine m_cFronds;
  CLightingEngine m_cLighting;
  SBranchSettings m_sSettings{.m_pBranchInfos = &m_vInfos,
                              .m_pLeafInfo = &m_sLeaves,
                              .m_pRootSupport = &m_sRoots,
                              .m_pFloorInfo = &m_sFloor,
                              .m_pFrondEngine = &m_cFronds,
                              .m_pLightingEngine = &m_cLighting};

  std::optional<SComputeContext> m_oContext;
  std::optional<CIndexedGeometry> m_oGeometry;
  std::optional<CBranch> m_oTrunk;
  std::vector<SylLeafLodRecord> m_vLeaves;

 private:
  // Must stand before the engine, which is built from it.
  CWindMatrices m_cMatrices;
  CWindEngine m_cWind{m_cMatrices};
};

inline void ExpectNear(const SylVec3& a, const SylVec3& b, float fError = 1e-4f) {
  EXPECT_NEAR(a.x, b.x, fError);
  EXPECT_NEAR(a.y, b.y, fError);
  EXPECT_NEAR(a.z, b.z, fError);
}

}  // namespace Sylvrane
