/*
 * Checks the geometry and the structure that CBranch::Compute produces against values worked out
 * by hand. A test adjusts the levels of the fixture, calls Grow, and looks at the vertices, the
 * children or the leaves; strips need a further call of AddToGeometry. The last level turns into
 * leaves, so the three plain levels give a trunk, 8 branches and 64 leaves. Sizes are fractions of
 * the tree's size of 10, so a radius of 0.1 becomes 1.
 */
#include "engine/trees/runtime/geometry/branch.h"

#include <gmock/gmock.h>

#include <functional>

#include "tests/engine/trees/runtime/geometry/branch_fixture.h"

namespace Sylvrane {
namespace {

using testing::ElementsAre;
using Indices = std::vector<int32_t>;

class BranchTest : public BranchFixture {
 protected:
  std::vector<CBranch*> Branches() {
    std::vector<CBranch*> vBranches;
    // Collects the trunk as well as its children, 9 branches in the plain tree.
    m_oTrunk->CollectBranches(vBranches);
    return vBranches;
  }
};

TEST_F(BranchTest, SurfaceOfAStraightTrunk) {
  m_vInfos.resize(1);
  m_vInfos[0].m_nSegments = 1;
  Grow();
  const auto& vPositions = m_oGeometry->m_vPositions;
  // Two rings of 4 + 1 vertices. The fifth repeats the place of the first, which closes the ring
  // while allowing other texture coordinates.
  ASSERT_EQ(vPositions.size(), 10u);
  ASSERT_EQ(m_oGeometry->m_vNormals.size(), 10u);
  for (size_t i = 0; i < 10; ++i) {
    // Taking away the centre of the ring, at height 0 or 10, leaves the vector outward. With a
    // radius of 1 it is also the normal.
    const SylVec3 cOutward = vPositions[i] - SylVec3{0, 0, i < 5 ? 0.0f : 10.0f};
    EXPECT_NEAR(Dot(cOutward, cOutward), 1.0f, 1e-4f);
    ExpectNear(m_oGeometry->m_vNormals[i], cOutward);
    ExpectNear(m_oGeometry->m_vTangents[i], {0, 0, 1});
    ExpectNear(m_oGeometry->m_vBinormals[i], Cross({0, 0, 1}, cOutward));
  }
  EXPECT_EQ(vPositions[4], vPositions[0]);

  m_oGeometry->SetNumLevels(1);
  m_oTrunk->AddToGeometry(0, *m_oGeometry, m_oContext->m_cBudget);
  // The strip alternates between the upper ring, 5 to 9, and the lower one, 0 to 4.
  EXPECT_EQ(m_oGeometry->m_vLevels[0].m_vIndices, (Indices{5, 0, 6, 1, 7, 2, 8, 3, 9, 4, 9, 9}));

  m_cLighting.m_nBranchLightingMethod = TLM_STATIC;
  Grow();
  // With static lighting the vertices carry finished colors in place of normals.
  EXPECT_EQ(m_oGeometry->m_vColors.size(), 10u);
  EXPECT_TRUE(m_oGeometry->m_vNormals.empty());
}

TEST_F(BranchTest, StripsJoinRingsOfDifferentSizes) {
  m_vInfos.resize(1);
  m_vInfos[0].m_nSides = 5;
  m_vInfos[0].m_nSegments = 1;
  // The base has 5 sides and the tip, where the profile falls to 0, still has 3. That makes
  // vertices 0 to 5 below and 6 to 9 above.
  m_vInfos[0].m_cSideProfile = Line(1.0f, 0.0f);
  Grow();
  m_oGeometry->SetNumLevels(1);
  m_oTrunk->AddToGeometry(0, *m_oGeometry, m_oContext->m_cBudget);
  // The upper partner of a lower vertex is its share of the ring, rounded: vertex 2 goes with 2 *
  // 3 / 5 = 1.2, so 1, which is index 7. Where an upper index repeats, the triangle rests on the
  // lower ring alone.
  EXPECT_EQ(m_oGeometry->m_vLevels[0].m_vIndices, (Indices{6, 0, 7, 1, 7, 2, 8, 3, 8, 4, 9, 5, 9, 9}));
}

// Whatever comes after a branch hangs on the number of its draws.
TEST_F(BranchTest, DrawsForSettingsWithoutVariance) {
  m_vInfos.resize(1);
  const auto ExpectDraws = [&](int32_t nDraws) {
    Grow();
    // A fresh source with the same seed is moved on by the expected number of draws. If both then
    // give the same number, the branch drew that often.
    SylRandomSource cRandom(m_nSeed);
    for (int32_t i = 0; i < nDraws; ++i) cRandom.Next();
    EXPECT_EQ(m_oContext->m_cRandom.Next(), cRandom.Next());
  };
  for (const int32_t nSegments : {1, 7}) {
    m_vInfos[0].m_nSegments = nSegments;
    // Six draws for the branch and five for each ring: 16 with one segment, 46 with seven. A draw
    // added or dropped would change all that grows later from the same seed.
    ExpectDraws(6 + 5 * (nSegments + 1));
  }
  m_cFronds.m_sInfo.m_bEnabled = true;
  m_cFronds.m_sInfo.m_nFrondLevel = 0;
  m_cFronds.m_sInfo.m_vTextures.resize(1);
  // The segments are still at 7 from the loop, hence 8 rings; the frond adds two draws.
  ExpectDraws(6 + 5 * 8 + 2);
}

TEST_F(BranchTest, ChildrenLeaveTheirSiblingsAsTheyAre) {
  // The variance makes every tip depend on random numbers, without which the comparison would
  // prove little.
  for (SSylBranchInfo& sInfo : m_vInfos) sInfo.m_cDisturbance = Always(1.0f, 10.0f);
  Grow();
  const auto Tips = [&] {
    std::vector<SylVec3> vTips;
    for (const auto& p : m_oTrunk->m_vChildren) vTips.push_back(p->m_vVertices.back().m_cPosition);
    return vTips;
  };
  const std::vector<SylVec3> vTips = Tips();
  ASSERT_EQ(vTips.size(), 8u);
  // Five children in place of eight, and none of them bears anything. If siblings shared one run
  // of random numbers, the missing leaves would shift those that come after.
  m_vInfos[0].m_fChildFrequency = 5.01f;
  m_vInfos[1].m_fChildFrequency = 0.0f;
  Grow();
  EXPECT_EQ(Tips(), std::vector(vTips.begin(), vTips.begin() + 5));
  m_nSeed += 3;
  Grow();
  // Shows that the tips do depend on the seed, so the equality above is no accident.
  EXPECT_NE(Tips(), std::vector(vTips.begin(), vTips.begin() + 5));
}

TEST_F(BranchTest, ChildrenSitOnTheirParent) {
  Grow();
  const auto& vChildren = m_oTrunk->m_vChildren;
  ASSERT_EQ(vChildren.size(), 8u);
  for (const auto& pChild : vChildren) {
    const SBranchVertex& sBase = pChild->m_vVertices[0];
    // The lowest 0.3 of the trunk stays bare: a percent of 0 sits at height 3, 0.9 at 9.3 and 1 at
    // the tip.
    ExpectNear(sBase.m_cPosition, {0, 0, m_fSize * (0.3f + 0.7f * pChild->m_fPercent)});
    EXPECT_NEAR(sBase.Direction().z, 0.0f, 1e-5f);
    // What grows on them is leaves, which are not kept as children.
    EXPECT_EQ(pChild->m_vChildren.size(), 0u);
  }
  // The first one is near the tip.
  EXPECT_GE(vChildren[0]->m_fPercent, 0.85f);
  EXPECT_LE(vChildren[0]->m_fPercent, 0.95f);
}

TEST_F(BranchTest, SettingsThinOutChildren) {
  // Each case pairs a change of the trunk's level with a condition that every remaining child must
  // meet. A positive prune threshold of 0.6 keeps those from height 6 upward, a negative one those
  // up to 6, and knots gather at most two at height 5.
  struct {
    std::function<void(SSylBranchInfo&)> m_change;
    std::function<bool(const CBranch&)> m_allowed;
  } const asCases[] = {
      {[](auto& s) { s.m_cChildDensity = Always(0.5f); }, [](auto&) { return true; }},
      {[](auto& s) { s.m_fPruneThreshold = 0.6f; },
       [](auto& b) { return b.m_vVertices[0].m_cPosition.z >= 6; }},
      {[](auto& s) { s.m_fPruneThreshold = -0.6f; },
       [](auto& b) { return b.m_vVertices[0].m_cPosition.z <= 6; }},
      {[](auto& s) {
         s.m_bKnotChildren = true;
         s.m_nKnotMaxChildren = 2;
       },
       [](auto& b) { return std::abs(b.m_vVertices[0].m_cPosition.z - 5) < 1e-4f; }},
  };
  for (const auto& [change, allowed] : asCases) {
    const SSylBranchInfo sPlain = m_vInfos[0];
    change(m_vInfos[0]);
    Grow();
    const size_t nChildren = m_oTrunk->m_vChildren.size();
    EXPECT_GT(nChildren, 0u);
    EXPECT_LT(nChildren, 8u);
    for (const auto& pChild : m_oTrunk->m_vChildren) EXPECT_TRUE(allowed(*pChild));
    // Reads as: if there are knots, there are exactly two children.
    EXPECT_TRUE(!m_vInfos[0].m_bKnotChildren || nChildren == 2);
    // Undoes the change, so that the cases do not add up.
    m_vInfos[0] = sPlain;
  }
}

TEST_F(BranchTest, DetailGrowsWithSize) {
  SSylBranchInfo& sInfo = m_vInfos[1];
  sInfo.m_nSegments = 9;
  sInfo.m_nSides = 12;
  sInfo.m_cLength = Line(0.2f, 0.6f);
  sInfo.m_cRadius = Line(0.01f, 0.03f);
  sInfo.m_fMinSegmentFraction = 0.2f;
  sInfo.m_fMinSideFraction = 0.1f;
  Grow();
  for (const auto& p : m_oTrunk->m_vChildren) {
    const float f = p->m_fPercent;
    // Counts are whole numbers, so the line runs through the middle of the steps: at 0.5 it allows
    // 5 or 6 vertices and 6 sides. There are never fewer than 3 sides.
    EXPECT_NEAR(static_cast<float>(p->m_vVertices.size()), 1.5f + 8.0f * f, 0.55f);
    EXPECT_NEAR(static_cast<float>(p->m_nNumSides), std::max(3.0f, 0.7f + 10.8f * f), 0.55f);
  }
}

TEST_F(BranchTest, WindReachesTheOuterLevels) {
  // Two more levels, so that trunk, bough, twig and a further branch lie below one another before
  // the leaves.
  m_vInfos.insert(m_vInfos.begin() + 1, 2, m_vInfos[1]);
  for (SSylBranchInfo& sInfo : m_vInfos) {
    sInfo.m_cFlexibilityScale = Always(1.0f);
    sInfo.m_cFlexibility = Always(0.5f);
  }
  m_sSettings.m_bWindTaper = true;
  Grow();
  const CBranch& cBough = *m_oTrunk->m_vChildren[0];
  const CBranch& cTwig = *cBough.m_vChildren[0];
  const auto Weights = [](const CBranch& c, size_t i) { return c.m_vVertices[i].m_afWindWeights; };
  // Taken at the base of a branch on the twig: it keeps the twig's first weight and starts from
  // the second weight of the place where it sits.
  const auto [fFirst, fSecond] = Weights(*cTwig.m_vChildren[0], 0);
  EXPECT_THAT(Weights(*m_oTrunk, 2), ElementsAre(1.0f, 1.0f));
  // The first weight falls along the bough from 1 to the flexibility of 0.5, so halfway out it is
  // 0.75. The second still stays at 1.
  EXPECT_THAT(Weights(cBough, 1), ElementsAre(0.75f, 1.0f));
  EXPECT_THAT(Weights(cBough, 2), ElementsAre(0.5f, 1.0f));
  // On the twig the first weight is fixed by its place on the bough, and now the second one falls
  // to 0.5.
  EXPECT_THAT(Weights(cTwig, 2), ElementsAre(fFirst, 0.5f));
  EXPECT_NEAR(fFirst, 0.55f, 0.05f);    // near the tip of the bough
  EXPECT_NEAR(fSecond, 0.275f, 0.03f);  // half of the twig's near its tip
}

TEST_F(BranchTest, TextureLayers) {
  m_vInfos.resize(1);
  m_vInfos[0].m_nSegments = 1;
  m_vInfos[0].m_bSpinFixedSign = true;
  auto& asLayers = m_vInfos[0].m_asTexLayers;
  asLayers[1] = {.m_fUScale = 3.0f, .m_fVScale = 2.0f, .m_bUAbsolute = false, .m_fTwist = 0.5f};
  asLayers[2] = {.m_fUScale = 4.0f,
                 .m_fVScale = 2.0f,
                 .m_bVAbsolute = true,
                 .m_fUOffset = 1.0f,
                 .m_fVOffset = 0.5f,
                 .m_bUSector = true,
                 .m_bVClamp = true,
                 .m_fUStart = 0.1f,
                 .m_fUEnd = 0.2f,
                 .m_fVStart = 0.25f,
                 .m_fVEnd = 0.75f};
  Grow();
  const std::function<SylVec2(float, float)> aExpected[] = {
      [](float fAround, float t) {
        return SylVec2{fAround, t};
      },
      [](float fAround, float t) {
        // The circumference of the trunk, 2 pi at radius 1, scales u, and the twist adds 0.5 from
        // base to tip.
        return SylVec2{3.0f * c_fTwoPi * fAround + 0.5f * t, 2.0f * t};
      },
      [](float fAround, float t) {
        // A sector gives u only two values, one for each half of the way around, and the clamp
        // takes v from 0.25 to 0.75. Scales and offsets have no effect here.
        return SylVec2{fAround < 0.5f ? 0.1f : 0.2f, 0.25f + 0.5f * t};
      },
  };
  for (size_t n = 0; n < std::size(aExpected); ++n) {
    const auto& vTexCoords = m_oGeometry->m_avTexCoords[n];
    ASSERT_EQ(vTexCoords.size(), 10u);
    for (size_t i = 0; i < 10; ++i) {
      // Vertex 7 is number 2 of the upper ring, so halfway around at t = 1. Layer 1 expects about
      // (9.92, 2) there, layer 2 (0.2, 0.75).
      const auto [u, v] = aExpected[n](static_cast<float>(i % 5) / 4.0f, i < 5 ? 0.0f : 1.0f);
      EXPECT_NEAR(vTexCoords[i].x, u, 1e-4f);
      EXPECT_NEAR(vTexCoords[i].y, v, 1e-4f);
    }
  }
}

// One flare that reaches all the way around and up to the tip.
TEST_F(BranchTest, FlaresWidenTheBase) {
  m_vInfos.resize(1);
  SSylBranchInfo& sInfo = m_vInfos[0];
  sInfo.m_nSides = 16;
  sInfo.m_nNumFlares = 1;
  sInfo.m_fFlareWidth = 360.0f;
  sInfo.m_fFlareRadius = sInfo.m_fFlareLength = 1.0f;
  sInfo.m_fFlareWidthVariance = sInfo.m_fFlareRadiusVariance = sInfo.m_fFlareLengthVariance = 0.0f;
  Grow();
  // At the base the flare adds 0.75 on average around the ring, halfway up half of that, 0.375,
  // and at the tip nothing.
  const float afMeanRadius[] = {1.75f, 1.375f, 1.0f};
  for (size_t n = 0; n < 3; ++n) {
    float fSum = 0.0f;
    for (size_t i = 0; i < 16; ++i) {
      // Rings are 17 vertices apart, but only 16 are summed, since the last repeats the first and
      // would count twice.
      const SylVec3 cPosition = m_oGeometry->m_vPositions[17 * n + i];
      fSum += std::hypot(cPosition.x, cPosition.y);
    }
    EXPECT_NEAR(fSum / 16, afMeanRadius[n], 0.01f);
  }
}

// A wide spacing takes flares more than once around the branch.
TEST_F(BranchTest, NoFlareExceedsItsRadius) {
  m_vInfos.resize(1);
  SSylBranchInfo& sInfo = m_vInfos[0];
  // A vertex every 5 degrees, so a flare 10 degrees wide cannot slip through between two of them.
  sInfo.m_nSides = 72;
  sInfo.m_nNumFlares = 5;
  sInfo.m_fFlareWidth = 10.0f;
  sInfo.m_fFlareWidthVariance = sInfo.m_fFlareRadiusVariance = 0.0f;
  sInfo.m_fFlareSpacing = 9.0f;
  Grow();
  // Even with all five flares on one spot the limit is 1 + 5 * 0.5 = 3.5.
  for (const SylVec3& c : m_oGeometry->m_vPositions) EXPECT_LE(std::hypot(c.x, c.y), 1.0f + 5 * 0.5f);
}

TEST_F(BranchTest, BranchesBendAndSpin) {
  const auto Directions = [&] {
    Grow();
    const auto& v = m_oTrunk->m_vChildren[0]->m_vVertices;
    return std::array{v[0].Direction(), v[1].Direction()};
  };
  SSylBranchInfo& sInfo = m_vInfos[1];
  sInfo.m_cGravityScale = Always(1.0f);
  // With full scale, a gravity of 0 turns the branch straight down and 1 straight up.
  sInfo.m_cGravity = Always(0.0f);
  ExpectNear(Directions()[0], {0, 0, -1}, 1e-3f);
  sInfo.m_cGravity = Always(1.0f);
  ExpectNear(Directions()[0], {0, 0, 1}, 1e-3f);

  // Switches the pull of gravity off, so that only the spin turns the branch.
  sInfo.m_cGravityScale = Always(0.0f);
  sInfo.m_fSpin = 90.0f;
  sInfo.m_bSpinFixedSign = true;
  const auto [cBase, cNext] = Directions();
  // The cross product with the upward axis is the first direction after a quarter turn around the
  // trunk.
  ExpectNear(cNext, Cross({0, 0, 1}, cBase));
}

TEST_F(BranchTest, BranchesFloatOnTheFloor) {
  m_vInfos[1].m_nSegments = 8;
  // Aims the branches steeply downward, so that some would pass the floor at height 2.
  m_vInfos[1].m_cAngle = Always(150.0f);
  m_sFloor = {.m_bFloor = true, .m_fFloorHeight = 2.0f, .m_fFloorScale = 0.0f};
  const auto Lowest = [&] {
    float f = m_fSize;
    for (const auto& p : m_oTrunk->m_vChildren) f = std::min(f, p->m_vVertices.back().m_cPosition.z);
    return f;
  };
  Grow();
  EXPECT_EQ(Lowest(), 2.0f);
  // The floor now concerns only level 2 and beyond, so the branches of level 1 pass through it.
  m_sFloor.m_nFloorLevel = 2;
  Grow();
  EXPECT_LT(Lowest(), 1.5f);
}

TEST_F(BranchTest, PlaceDecidesWhatIsAFrond) {
  m_cFronds.m_sInfo.m_bEnabled = true;
  auto& sRule = m_cFronds.m_sSupplementalInfo;
  sRule.m_nSupplementalTypeA = 1;
  sRule.m_nSupplementalTypeB = 2;
  for (const float fThreshold : {0.5f, -0.5f}) {
    sRule.m_fSupplementalThreshold = fThreshold;
    Grow();
    EXPECT_GT(m_oTrunk->m_vChildren.size(), 0u);
    EXPECT_LT(m_oTrunk->m_vChildren.size(), 8u);
    // What became a frond is gone from the children. A positive threshold leaves branches at 0.5
    // and above, a negative one those below.
    for (const auto& p : m_oTrunk->m_vChildren) EXPECT_EQ(p->m_fPercent >= 0.5f, fThreshold > 0.0f);
  }

  // Fronds bear leaves, but are no branches any more.
  sRule = {};
  Grow();
  EXPECT_EQ(m_oTrunk->m_vChildren.size(), 0u);
  // Only the trunk is left in the geometry, 3 rings of 5 vertices, while all 64 leaves are still
  // there.
  EXPECT_EQ(m_oGeometry->NumVertices(), 15u);
  EXPECT_EQ(m_vLeaves.size(), 64u);
  CWindMatrices cMatrices;
  const CWindEngine cWind(cMatrices);
  CIndexedGeometry cGeometry(cWind, false);
  // The engine gathered the fronds during Grow and turns them into vertices only here, in a
  // geometry of their own.
  m_cFronds.Compute(cGeometry, m_cLighting, *m_oContext);
  EXPECT_GT(cGeometry.NumVertices(), 0u);
}

TEST_F(BranchTest, RootsGrowBesideTheOtherChildren) {
  m_sRoots.m_nRootLevel = 1;
  m_sRoots.m_fRootFrequency = 5.01f;
  Grow();
  const auto& vChildren = m_oTrunk->m_vChildren;
  // Eight branches and then five roots, so an index of 8 or more means a root.
  ASSERT_EQ(vChildren.size(), 13u);
  for (size_t i = 0; i < vChildren.size(); ++i) {
    const float fHeight = vChildren[i]->m_vVertices[0].m_cPosition.z;
    // Comparing two truths checks both directions: roots start at 1.5 or lower, and the other
    // children higher.
    EXPECT_EQ(fHeight <= 1.5f, i >= 8);
    // Lengths of 0.2 and 0.5 in a tree of size 10.
    EXPECT_NEAR(vChildren[i]->m_vVertices.back().m_fDistance, i >= 8 ? 2.0f : 5.0f, 1e-5f);
  }
  EXPECT_EQ(m_vLeaves.size(), 64u);  // roots have none
}

TEST_F(BranchTest, AClusterHasSeveralTrunks) {
  m_sSettings.m_nClusterLevel = 1;
  // The angles of the first two levels change places, so that the children, not the first branch,
  // stand upright.
  m_vInfos[0].m_cAngle = Always(0.0f);
  m_vInfos[1].m_cAngle = Always(-90.0f);
  Grow();
  // The first branch has no surface of its own; it only carries the 8 trunks, which start on the
  // ground.
  EXPECT_EQ(m_oTrunk->m_nFirstVertex, -1);
  EXPECT_EQ(m_oGeometry->NumVertices(), 8u * 15u);
  for (const auto& p : m_oTrunk->m_vChildren) {
    ExpectNear(p->m_vVertices[0].Direction(), {0, 0, 1});
    EXPECT_NEAR(p->m_vVertices[0].m_cPosition.z, 0.0f, 1e-4f);
  }
}

TEST_F(BranchTest, SortsByKeyAndKeepsTheOrderOfEqualOnes) {
  Grow();
  std::vector<CBranch*> vBranches = Branches();
  ASSERT_EQ(vBranches.size(), 9u);
  const std::vector<CBranch*> vBefore = vBranches;
  vBranches[4]->m_fLodKey = 2.0f;
  vBranches[6]->m_fLodKey = 3.0f;
  SylSortPointers(vBranches);
  // Greater keys come first, 3 before 2, and the untouched branches follow in their old order.
  EXPECT_THAT(vBranches, ElementsAre(vBefore[6], vBefore[4], vBefore[0], vBefore[1], vBefore[2], vBefore[3],
                                     vBefore[5], vBefore[7], vBefore[8]));
}

TEST_F(BranchTest, AbsurdSettingsEndQuickly) {
  constexpr int32_t HUGE = std::numeric_limits<int32_t>::max();
  constexpr float ENDLESS = std::numeric_limits<float>::infinity();
  struct {
    bool m_bFails;
    std::function<void()> m_change;
  } const asCases[] = {
      {true, [&] { m_vInfos[0].m_nSegments = HUGE; }},
      {true, [&] { m_vInfos[0].m_nNumFlares = HUGE; }},
      {true, [&] { m_vInfos[0].m_fChildFrequency = 1e30f; }},
      {true, [&] { m_vInfos[1].m_fChildFrequency = 1e30f; }},
      {true, [&] { m_vInfos[0].m_nSegments = m_vInfos[0].m_nSides = 20000; }},
      {true, [&] { m_vInfos.insert(m_vInfos.begin() + 1, 253, m_vInfos[1]); }},
      {false,
       [&] {
         // 0.5 * 2.5 = 1.25, cut to one child. So 256 levels form plain chains and pass, while the
         // same depth with eight children each is refused.
         m_vInfos[1].m_fChildFrequency = 2.5f;  // one child
         m_vInfos.insert(m_vInfos.begin() + 1, 253, m_vInfos[1]);
       }},
      {false, [&] { m_vInfos.clear(); }},
      {false, [&] { m_vInfos.resize(1); }},
      {false, [&] { m_fSize = 0.0f; }},
      {false, [&] { m_fSize = ENDLESS; }},
      {false, [&] { m_vInfos[0].m_nSegments = 0; }},
      {false, [&] { m_vInfos[0].m_nSides = -1; }},
      {false, [&] { m_vInfos[0].m_cRadius = Always(0.0f); }},
      {false, [&] { m_vInfos[0].m_cLength = Always(ENDLESS); }},
      {false, [&] { m_vInfos[0].m_cAngle = Always(std::nanf("")); }},
      {false, [&] { m_vInfos[0].m_fSegmentExponent = -1e30f; }},
      {false, [&] { m_vInfos[2].m_nSegments = 0; }},
      {false, [&] { m_sLeaves.m_vLeafTextures.clear(); }},
      {false, [&] { m_nSeed = HUGE; }},
  };
  for (const auto& [bFails, change] : asCases) {
    const auto vInfos = m_vInfos;
    change();
    if (bFails) {
      EXPECT_THROW(Grow(), SylRuntimeError);
    } else {
      EXPECT_NO_THROW(Grow());
    }
    m_vInfos = vInfos;
    // Size and textures are put back like the levels. The seed is not, so a case added after the
    // last one would grow with HUGE.
    m_fSize = 10.0f;
    m_sLeaves.m_vLeafTextures.resize(1);
  }
}

}  // namespace
}  // namespace Sylvrane
