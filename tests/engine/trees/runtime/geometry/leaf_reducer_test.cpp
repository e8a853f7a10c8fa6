/*
 * Checks how CLeafLodReducer thins out leaves for a lower level of detail by merging pairs into
 * one. Each leaf in turn looks for its nearest partner among the later ones, within a greatest
 * distance, and a random draw decides whether the pair is kept. Leaves without a partner don't
 * appear in the result. The fast search is compared with a plain one, and the tests also cover the
 * share of merged pairs, the merged leaf's data and the work limit.
 */
#include "engine/trees/runtime/geometry/leaf_reducer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

namespace Sylvrane {
namespace {

using Leaves = std::vector<SylLeafLodRecord>;
using Places = std::vector<SylVec3>;
using testing::ElementsAre;
using testing::IsEmpty;

Leaves MakeLeaves(const Places& vPlaces) {
  Leaves vLeaves(vPlaces.size());
  for (size_t i = 0; i < vLeaves.size(); ++i) vLeaves[i].m_cPosition = vPlaces[i];
  return vLeaves;
}

class LeafReducerTest : public testing::Test {
 protected:
  // Cards whose origin is in their middle don't rise.
  LeafReducerTest() { m_sLeafInfo.m_vLeafTextures.emplace_back().m_vOrigin.y = 0.5f; }

  // The threshold of 0 keeps all pairs, so the result depends on distance and order alone.
  Places Reduce(const Places& vPlaces, float fMaxDistance, float fMergeThreshold = 0.0f) {
    const CLeafLodReducer cReducer(m_sLeafInfo, fMaxDistance, fMergeThreshold, 1.0f);
    Places vMerged;
    for (const auto& sLeaf : cReducer.Reduce(MakeLeaves(vPlaces), m_sContext)) {
      vMerged.push_back(sLeaf.m_cPosition);
    }
    return vMerged;
  }

  SSylLeafInfo m_sLeafInfo;
  SComputeContext m_sContext{7, 7};
};

TEST_F(LeafReducerTest, PairsStopAtTheFirstTakenLeaf) {
  EXPECT_THAT(Reduce({}, 100), IsEmpty());
  EXPECT_THAT(Reduce({{}}, 100), IsEmpty());
  // A taken leaf still takes another.
  EXPECT_THAT(Reduce({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, 100),
              ElementsAre(SylVec3{0.5f, 0, 0}, SylVec3{1.5f, 0, 0}));
  // The second leaf doesn't see the nearest, which stands behind a taken one.
  EXPECT_THAT(Reduce({{0, 0, 0}, {8, 0, 0}, {2, 0, 0}, {9, 0, 0}}, 100),
              ElementsAre(SylVec3{1, 0, 0}, SylVec3{5.5f, 0, 0}));
  // The limit itself is too far: a distance of 2 needs a limit above 2.
  EXPECT_THAT(Reduce({{0, 0, 0}, {2, 0, 0}}, 2), IsEmpty());
  EXPECT_THAT(Reduce({{0, 0, 0}, {2, 0, 0}}, 2.01f), ElementsAre(SylVec3{1, 0, 0}));
}

// The same rules, leaf by leaf.
Places ReduceSlowly(const Places& vPlaces, float fMaxDistance) {
  std::vector<bool> vTaken(vPlaces.size());
  Places vMerged;
  for (size_t i = 0; i < vPlaces.size(); ++i) {
    size_t nBest = 0;
    float fBest = std::numeric_limits<float>::max();
    // The loop ends at a taken leaf instead of stepping over it. Leaf 8 in the test above stops at
    // 2 for this reason and never sees 9.
    for (size_t j = i + 1; j < vPlaces.size() && !vTaken[j]; ++j) {
      const double x = static_cast<double>(vPlaces[j].x) - vPlaces[i].x;
      const double y = static_cast<double>(vPlaces[j].y) - vPlaces[i].y;
      const double z = static_cast<double>(vPlaces[j].z) - vPlaces[i].z;
      // Differences are taken in double and rounded once, before the root; other rounding could
      // choose another partner where distances are nearly equal.
      const float f = FastSqrt(static_cast<float>(x * x + y * y + z * z));
      // At equal distance the earlier leaf stays the best.
      if (fMaxDistance <= f || f >= fBest) continue;
      nBest = j;
      fBest = f;
    }
    // 0 can mean that nothing was found, because a partner's index is at least 1.
    if (nBest == 0) continue;
    vTaken[nBest] = true;
    vMerged.push_back((vPlaces[i] + vPlaces[nBest]) * 0.5f);
  }
  return vMerged;
}

TEST_F(LeafReducerTest, BoxesDontChangeThePairs) {
  SylRandomSource cRandom;
  const auto Anywhere = [&](float f) {
    return SylVec3{cRandom.Range(-f, f), cRandom.Range(-f, f), cRandom.Range(-f, f)};
  };
  for (const size_t nLeaves : {2, 3, 17, 64, 1000}) {
    Places vScattered, vOnBranches, vOnGrid;
    SylVec3 cBranch;
    for (size_t i = 0; i < nLeaves; ++i) {
      vScattered.push_back(Anywhere(10));
      // Thirteen leaves in a row lie around one place, as leaves of a branch do.
      if (i % 13 == 0) cBranch = Anywhere(10);
      vOnBranches.push_back(cBranch + Anywhere(1));
      const SylVec3 c = Anywhere(4);
      vOnGrid.push_back({std::round(c.x), std::round(c.y), std::round(c.z)});  // many equal distances
    }
    // 0 lets nothing merge, as no distance is below it. 100 excludes nothing, since the places lie
    // within 11 of the middle on each axis.
    for (const float fMaxDistance : {0.0f, 0.3f, 1.5f, 100.0f}) {
      EXPECT_EQ(Reduce(vScattered, fMaxDistance), ReduceSlowly(vScattered, fMaxDistance));
      EXPECT_EQ(Reduce(vOnBranches, fMaxDistance), ReduceSlowly(vOnBranches, fMaxDistance));
      EXPECT_EQ(Reduce(vOnGrid, fMaxDistance), ReduceSlowly(vOnGrid, fMaxDistance));
    }
  }
}

TEST_F(LeafReducerTest, MergesARandomShareOfThePairs) {
  Places vPlaces;
  // Places are 0, 1, 10, 11, 20, 21 and so on: partners are 1 apart and the next pair is 9 away,
  // so a limit of 2 gives exactly 1000 pairs.
  for (int32_t i = 0; i < 2000; ++i) vPlaces.push_back({static_cast<float>(i / 2 * 10 + i % 2), 0, 0});
  // A pair is kept when its draw passes the threshold, so 0.3 leaves about 700 and 1 leaves none.
  EXPECT_NEAR(static_cast<double>(Reduce(vPlaces, 2, 0.3f).size()), 700, 50);
  EXPECT_THAT(Reduce(vPlaces, 2, 1.0f), IsEmpty());

  // Every pair draws, merged or not.
  SComputeContext sTwin(7, 7);
  // Two runs of 1000 pairs each.
  for (int32_t i = 0; i < 2000; ++i) sTwin.m_cRandom.Next();
  EXPECT_EQ(m_sContext.m_cRandom.Next(), sTwin.m_cRandom.Next());
}

TEST_F(LeafReducerTest, AMergedLeafIsLikeItsFirst) {
  SSylLeafTexture& sTexture = m_sLeafInfo.m_vLeafTextures.emplace_back();
  sTexture.m_vOrigin.y = 1.0f;
  sTexture.m_vDimensions.y = 8.0f;
  Leaves vLeaves = MakeLeaves({{0, 0, 0}, {1, 2, 4}});
  // Map index 3 is the mirrored form of texture 1, so the rise uses the origin and height set
  // above.
  vLeaves[0].m_ucMapIndex = 3;
  vLeaves[0].m_ucGroupIndex = 2;
  vLeaves[0].m_ucDimming = 51;
  vLeaves[0].m_aulColors = {0xFF0000FF, 0xFF000000, 0xFFFFFFFF, 0x0000FF00};
  vLeaves[1].m_ucDimming = 255;
  vLeaves[1].m_aulColors = {0xFF0000FF, 0xFF00C800, 0xFFFFFFFF, 0x0000FF00};
  const Leaves vMerged = CLeafLodReducer(m_sLeafInfo, 100, 0, 1.5f).Reduce(vLeaves, m_sContext);
  ASSERT_EQ(vMerged.size(), 1u);
  EXPECT_EQ(vMerged[0].m_ucMapIndex, 3);
  EXPECT_EQ(vMerged[0].m_ucGroupIndex, 2);
  // Midway in z is 2. The rise is (1 - 0.5) * 0.5 * 1.5 * 8 = 3, which makes 5.
  EXPECT_EQ(vMerged[0].m_cPosition, (SylVec3{0.5f, 1, 2 + 0.5f * 0.5f * 1.5f * 8}));
  // Channels are averaged and then dimmed by the first leaf's 51 / 255: 0 and 200 give 100, then
  // 20, which is 0x14. The second leaf's 255 plays no part, and alpha becomes 0xFF even where it
  // was 0.
  EXPECT_THAT(vMerged[0].m_aulColors, ElementsAre(0xFF000033, 0xFF001400, 0xFF333333, 0xFF003300));
}

TEST_F(LeafReducerTest, EndlessSearchesFail) {
  // Leaves in no order and all too far apart: each is compared with most of the others.
  SylRandomSource cRandom;
  Places vPlaces(20000);
  // Enough for one and a half comparisons per leaf, while all pairs together would be nearly 200
  // million.
  m_sContext.m_cBudget = CWorkBudget(30000 * CWorkBudget::ITEM_COST);
  for (SylVec3& c : vPlaces) c.x = cRandom.Range(0, 1e9f);
  EXPECT_THROW(Reduce(vPlaces, 1e-9f), SylRuntimeError);
}

}  // namespace
}  // namespace Sylvrane
