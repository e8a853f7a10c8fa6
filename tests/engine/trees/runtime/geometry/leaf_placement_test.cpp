/*
 * Checks where leaves grow on branches, which texture they get, and how they are coloured and
 * oriented. CLeafSpacing is tested alone against a plain search. The other tests change the
 * fixture's settings, call Grow and look at m_vLeaves; they compare whole runs, so Grow must
 * replace the leaves of the run before. Many expectations are shares of the 400 leaves that the
 * default tree gives.
 */
#include "engine/trees/runtime/geometry/leaf_placement.h"

#include <algorithm>

#include "tests/engine/trees/runtime/geometry/branch_fixture.h"

namespace Sylvrane {
namespace {

class LeafPlacementTest : public BranchFixture {
 protected:
  LeafPlacementTest() { m_vInfos[1].m_fChildFrequency = 100.01f; }
};

// Compares each axis by itself, so the space around a leaf is a cube and not a ball. A difference
// of exactly f is not near.
bool Near(const SylVec3& a, const SylVec3& b, float f) {
  return std::abs(a.x - b.x) < f && std::abs(a.y - b.y) < f && std::abs(a.z - b.z) < f;
}

TEST(LeafSpacingTest, AnswersAsALookAtEachLeafDoes) {
  SylRandomSource cRandom(7);
  CWorkBudget cBudget;
  for (const float fDistance : {0.001f, 0.3f, 5.0f, std::numeric_limits<float>::infinity()}) {
    CLeafSpacing cSpacing(fDistance);
    std::vector<SylVec3> vLeaves;
    const auto Coordinate = [&] { return cRandom.Range(-3.0f, 3.0f); };
    size_t nTaken = 0;
    for (size_t i = 0; i < 1000; ++i) {
      // Every third candidate lies in the plane z = 0, so that equal coordinates occur as well.
      const SylVec3 c{Coordinate(), Coordinate(), i % 3 == 0 ? 0.0f : Coordinate()};
      // Half of the candidates are added, so this skips the leaves from before the current
      // hundred: at i = 250 there are 125 leaves and the first 100 don't count. At i = 200 none is
      // left to look at.
      const size_t nFirst = i / 100 * 50;
      const auto pFirst = vLeaves.begin() + std::min(nFirst, vLeaves.size());
      const bool bFree = std::none_of(pFirst, vLeaves.end(),
                                      [&](const SylVec3& cLeaf) { return Near(c, cLeaf, fDistance); });
      EXPECT_EQ(cSpacing.IsFree(c, nFirst, cBudget), bFree);
      nTaken += !bFree;
      if (i % 2 == 0) continue;
      // Added whether free or not, so the search also meets leaves that stand too close together.
      cSpacing.Add(c);
      vLeaves.push_back(c);
    }
    // Shows that both answers occurred: only the distance of 0.001 is too small for a thousand
    // random places to collide.
    EXPECT_EQ(nTaken > 0, fDistance > 0.1f);
  }
}

TEST_F(LeafPlacementTest, LeavesKeepTheirDistance) {
  m_sLeaves.m_vLeafTextures[0].m_vDimensions = {1.0f, 1.6f, 0};
  const auto CountNear = [&](bool bSameBranch) {
    size_t n = 0;
    for (size_t i = 0; i < m_vLeaves.size(); ++i) {
      for (size_t j = 0; j < i; ++j) {
        // Each branch has a wind matrix of its own.
        const bool bSame = m_vLeaves[i].m_anWindGroups == m_vLeaves[j].m_anWindGroups;
        // 0.8 is half the texture's greater side of 1.6.
        n += bSame == bSameBranch && Near(m_vLeaves[i].m_cPosition, m_vLeaves[j].m_cPosition, 0.8f);
      }
    }
    return n;
  };
  Grow();
  EXPECT_EQ(m_vLeaves.size(), 8u * 50u);
  EXPECT_GT(CountNear(true), 0u);
  EXPECT_GT(CountNear(false), 0u);
  m_sLeaves.m_nLeafSpacingMode = 1;
  Grow();
  // Mode 1 looks only at leaves of the same branch, mode 2 at those of the whole tree.
  EXPECT_EQ(CountNear(true), 0u);
  EXPECT_GT(CountNear(false), 0u);
  m_sLeaves.m_nLeafSpacingMode = 2;
  Grow();
  EXPECT_GT(m_vLeaves.size(), 8u);
  EXPECT_EQ(CountNear(true) + CountNear(false), 0u);
}

TEST_F(LeafPlacementTest, FlaggedTexturesHaveTheirPlace) {
  m_sLeaves.m_vLeafTextures.resize(3);
  m_sLeaves.m_vLeafTextures[1].m_bValue4000 = true;
  m_sLeaves.m_fPlacementProbability = 1.0f;
  m_sLeaves.m_nPlacementDepth = 0;
  Grow();
  ASSERT_EQ(m_vLeaves.size(), 400u);
  // Three textures, plain and mirrored, give map indices 0 to 5; the flagged texture has 2 and 3.
  // A larger index would make at() throw.
  std::array<size_t, 6> anLeaves{};
  for (const SylLeafLodRecord& s : m_vLeaves) ++anLeaves.at(s.m_ucMapIndex);
  // With a probability of 1 the flagged texture takes the outer quarter, about 100 of 400 leaves.
  EXPECT_NEAR(static_cast<double>(anLeaves[2] + anLeaves[3]), 100.0, 30.0);  // beyond 0.75
  for (const size_t n : anLeaves) EXPECT_GT(n, 20u);

  m_sLeaves.m_fPlacementProbability = 0.0f;
  Grow();
  for (const SylLeafLodRecord& s : m_vLeaves) EXPECT_NE(s.m_ucMapIndex / 2, 1);
}

TEST_F(LeafPlacementTest, EveryTextureGivesLeaves) {
  m_sLeaves.m_vLeafTextures.assign(200, {.m_bValue4000 = true, .m_strFilename = {}});
  m_sLeaves.m_vLeafTextures[150].m_bValue4000 = false;
  m_sLeaves.m_fPlacementProbability = 0.0f;
  Grow();
  ASSERT_EQ(m_vLeaves.size(), 400u);
  // Texture 150 is the only one allowed. Its map indices, 300 and 301, don't fit into a byte and
  // must arrive whole.
  for (const SylLeafLodRecord& s : m_vLeaves) EXPECT_EQ(s.m_ucMapIndex / 2, 150);
}

TEST_F(LeafPlacementTest, LeavesDarkenTowardsTheInside) {
  SSylLeafTexture& sTexture = m_sLeaves.m_vLeafTextures[0];
  // Without blending and with a white base, the dimming is all that a colour still shows.
  sTexture.m_fBlend = 0.0f;
  sTexture.m_vValue4001 = {1, 1, 1};
  const auto Mean = [&] {
    double f = 0.0;
    for (const SylLeafLodRecord& s : m_vLeaves) {
      EXPECT_EQ(s.m_aulColors[3] & 255, s.m_ucDimming);
      f += s.m_ucDimming / 255.0;
    }
    return f / static_cast<double>(m_vLeaves.size());
  };
  Grow();
  const double fDimmed = Mean();
  EXPECT_NEAR(fDimmed, 0.25, 0.1);  // places on a bough times places on the trunk
  m_sLeaves.m_nDimmingDepth = 9;    // the trunk has no place
  Grow();
  EXPECT_EQ(Mean(), fDimmed);
  m_sLeaves.m_fDimmingScale = 0.5f;
  Grow();
  // A scale of 0.5 takes away half of the darkening: a leaf at 0.25 rises to 0.5 + 0.125 = 0.625.
  EXPECT_NEAR(Mean(), 0.5 + fDimmed / 2, 0.01);
  m_sLeaves.m_bDimming = false;
  Grow();
  EXPECT_EQ(Mean(), 1.0);
}

TEST_F(LeafPlacementTest, CornersHaveAFrame) {
  SSylLeafTexture& sTexture = m_sLeaves.m_vLeafTextures[0];
  const auto ExpectFrames = [&](bool bSameCorners) {
    Grow();
    for (const SylLeafLodRecord& s : m_vLeaves) {
      for (size_t i = 0; i < 4; ++i) {
        const SylVec3 &cNormal = s.m_acNormals[i], &cSide = s.m_acCornerVectorsB[i],
                      &cUp = s.m_acCornerVectorsC[i];
        EXPECT_NEAR(Dot(cNormal, cNormal), 1.0f, 1e-4f);
        EXPECT_NEAR(Dot(cSide, cSide), 1.0f, 1e-4f);
        ExpectNear(Cross(cSide, cNormal), cUp);
        // Equality is demanded only where the corners share a normal; the other case is checked by
        // the caller.
        EXPECT_TRUE(!bSameCorners || cNormal == s.m_acNormals[0]);
      }
    }
  };
  ExpectFrames(true);

  m_sLeaves.m_bPlacementFlag = true;
  ExpectFrames(false);
  // With the flag the normals spread over the card, and the first corner looks further up than the
  // last.
  for (const SylLeafLodRecord& s : m_vLeaves) EXPECT_GT(s.m_acNormals[0].z, s.m_acNormals[3].z);

  // Meshes that face straight up.
  sTexture.m_bUseMesh = true;
  sTexture.m_fMeshDirectionBlend = 1.0f;
  sTexture.m_fMeshRandomRotation = 180.0f;
  // The flag is still set, but a mesh has one frame for all corners.
  ExpectFrames(true);
  for (const SylLeafLodRecord& s : m_vLeaves) EXPECT_NEAR(s.m_acNormals[0].z, 1.0f, 1e-4f);
  // The random rotation turns about the normal, so it shows in the side vectors while z stays 1.
  EXPECT_NE(m_vLeaves[0].m_acCornerVectorsB[0], m_vLeaves[1].m_acCornerVectorsB[0]);
}

TEST_F(LeafPlacementTest, ModelsWithLeavesGetNoOthers) {
  m_sSettings.m_bPlaceLeaves = false;
  Grow();
  EXPECT_TRUE(m_vLeaves.empty());
}

}  // namespace
}  // namespace Sylvrane
