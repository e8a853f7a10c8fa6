/*
 * Checks how leaf textures become cards or meshes that rock, and how leaves refer to them. Init
 * reads the leaves, textures and meshes that the fixture has gathered, and ComputeCards then
 * builds the cards of one level. Each texture has two map indices, plain and mirrored, and each of
 * these has three groups, so a card's index is map index * 3 + group. Extents, transforms, wind
 * and the work limit are tested on the same data.
 */
#include "engine/trees/runtime/geometry/leaf_geometry.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Sylvrane {
namespace {

using testing::ElementsAre;
using testing::Pointwise;
using testing::SizeIs;

constexpr SylTexCorners CORNERS{0, 0, 1, 0, 1, 1, 0, 1};

MATCHER_P(IsNear, c, "") {
  return std::abs(arg.x - c.x) + std::abs(arg.y - c.y) + std::abs(arg.z - c.z) < 1e-5f;
}
// Pointwise hands over pairs of actual and expected value, in this order.
MATCHER(AreNear, "") {
  return testing::Matches(IsNear(std::get<1>(arg)))(std::get<0>(arg));
}

class LeafGeometryTest : public testing::Test {
 protected:
  LeafGeometryTest() { AddTexture(2, 1, 0.25f); }

  // The reference is good only until the next texture is added, since the vector may move.
  SSylLeafTexture& AddTexture(float fWidth, float fHeight, float fOriginX) {
    SSylLeafTexture& sTexture = m_sLeafInfo.m_vLeafTextures.emplace_back();
    sTexture.m_vDimensions = {fWidth, fHeight, 0};
    sTexture.m_vOrigin = {fOriginX, 0, 0};
    return sTexture;
  }

  // A texture whose leaves are a triangle.
  void AddMeshTexture() {
    SylMesh& sMesh = m_vMeshes.emplace_back();
    for (const SylVec3& c : {SylVec3{1, 0, 0}, {0, 2, 0}, {0, 0, 1}}) {
      // All three direction vectors equal the position, so a test can tell from one set of points
      // how both are turned.
      sMesh.m_vVertices.push_back({c, {c, c, c}, {0.25f, 0.75f}});
    }
    sMesh.m_vIndices = {0, 1, 2};
    SSylLeafTexture& sTexture = AddTexture(3, 4, 0);
    sTexture.m_bUseMesh = true;
    sTexture.m_nMeshIndex = static_cast<int32_t>(m_vMeshes.size()) - 1;
  }

  SylLeafLodRecord& AddLeaf(size_t nLevel, const SylVec3& cPosition, uint8_t ucMapIndex = 0) {
    SylLeafLodRecord& sLeaf = m_vLods[nLevel].emplace_back();
    sLeaf.m_cPosition = cPosition;
    sLeaf.m_ucMapIndex = ucMapIndex;
    return sLeaf;
  }

  // May be called again after a change; the levels are then built anew.
  void Init() { m_cGeometry.Init(m_vLods, m_sLeafInfo, m_vMeshes, 0.5f, m_sContext); }
  // Computes the level afresh at the default angles each time, so a reference from an earlier call
  // shows the new values.
  const SLeafCard& Card(size_t nLevel, size_t nCard) {
    m_cGeometry.ComputeCards(nLevel);
    return m_cGeometry.Levels()[nLevel].m_vCards[nCard];
  }

  SylLeafLods m_vLods{3};
  SSylLeafInfo m_sLeafInfo;
  std::vector<SylMesh> m_vMeshes;
  SComputeContext m_sContext{7, 7};
  CWindMatrices m_cMatrices;
  CWindEngine m_cEngine{m_cMatrices};
  CLeafGeometry m_cGeometry{m_cEngine, false};
};

TEST_F(LeafGeometryTest, CardsTurnAboutTheirOrigin) {
  m_cEngine.m_fRockAmplitude = 30.0f;
  Init();
  // The same seed as in m_sContext, from its start, gives the same time offsets as Init has drawn.
  SylRandomSource cRandom(7);
  const SSylLeafTables sTables(1, false, cRandom);
  const struct {
    size_t m_nLevel, m_nMapIndex;
    std::array<SylVec3, 4> m_acCorners;
  } asCases[] = {
      {0, 0, {{{0, 1.5f, 1}, {0, -0.5f, 1}, {0, -0.5f, 0}, {0, 1.5f, 0}}}},
      {0, 1, {{{0, 0.5f, 1}, {0, -1.5f, 1}, {0, -1.5f, 0}, {0, 0.5f, 0}}}},
      {2, 0, {{{0, 3, 2}, {0, -1, 2}, {0, -1, 0}, {0, 3, 0}}}},
  };
  for (const auto& [nLevel, nMapIndex, acCorners] : asCases) {
    for (size_t nGroup = 0; nGroup < 3; ++nGroup) {
      const size_t nCard = nMapIndex * 3 + nGroup;
      // The phase grows with the map index: the mirrored cards of the first texture use twice the
      // offset of their group.
      const float fPhase = static_cast<float>(nMapIndex + 1) * sTables.m_afTimeOffsets[nGroup];
      std::array<SylVec3, 4> acTurned = acCorners;
      for (SylVec3& c : acTurned) c = c * m_cEngine.OrientLeafCard(0, 0, nCard, fPhase);
      EXPECT_THAT(Card(nLevel, nCard).m_acCorners, Pointwise(AreNear(), acTurned)) << nLevel << ' ' << nCard;
    }
  }
  // Level 2 doubles the width of 2. The origin at 0.25 gives a pivot of 1 - 0.25 on plain cards
  // and 0.25 on mirrored ones.
  EXPECT_EQ(Card(2, 0).m_fWidth, 4.0f);
  EXPECT_EQ(Card(0, 0).m_fPivotX, 0.75f);
  EXPECT_EQ(Card(0, 5).m_fPivotX, 0.25f);
  EXPECT_EQ(Card(0, 5).m_fAngleA, -8.0f);
  // Cards exist only for levels that were computed. Asking for level 3, past the last, does
  // nothing.
  EXPECT_THAT(m_cGeometry.Levels()[1].m_vCards, SizeIs(0));
  m_cGeometry.ComputeCards(3);

  // A copy, because the next call overwrites the card. The angles of one call must not linger in
  // the following one.
  const SylVec3 cCorner = Card(0, 0).m_acCorners[0];
  m_cGeometry.ComputeCards(0, 90, 90);
  EXPECT_EQ(Card(0, 0).m_acCorners[0], cCorner);
}

TEST_F(LeafGeometryTest, LeavesFindTheirCards) {
  for (int32_t i = 1; i < 100; ++i) AddTexture(1, 1, 0);
  AddLeaf(0, {}, 0).m_ucGroupIndex = 2;
  AddLeaf(0, {}, 199).m_ucGroupIndex = 1;
  AddLeaf(0, {}, 0).m_ucGroupIndex = 7;  // there are three groups
  AddLeaf(0, {}, 200);                   // and a hundred textures
  Init();
  // Group 7 wraps to 7 % 3 = 1. Map index 200 is past the 200 that a hundred textures have, so its
  // leaf is dropped.
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vCardIndices, ElementsAre(2, 199 * 3 + 1, 1));
  m_cGeometry.ComputeCards(0);
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vCards, SizeIs(600));
}

TEST_F(LeafGeometryTest, StaticLightingLeavesOnlyColours) {
  AddLeaf(0, {}).m_ucDimming = 51;
  Init();
  // 51 / 255 = 0.2.
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vDimming, ElementsAre(0.2f));
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vNormals, SizeIs(1));
  m_cGeometry.m_bStaticLighting = true;
  Init();
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vColors, SizeIs(1));
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vDimming, SizeIs(0));
  EXPECT_THAT(m_cGeometry.Levels()[0].m_vNormals, SizeIs(0));
}

TEST_F(LeafGeometryTest, MeshesTakeTheCardsPlace) {
  AddMeshTexture();
  m_cEngine.m_fRockAmplitude = 30.0f;
  Init();
  SylRandomSource cRandom(7);
  const SSylLeafTables sTables(1, false, cRandom);
  // Card 5 is the last of the plain texture; the mesh texture begins at card 6.
  EXPECT_THAT(Card(2, 5).m_sMesh.m_vPositions, SizeIs(0));
  const SLeafCard::SMesh& sMesh = Card(2, 6 + 1).m_sMesh;
  const SylFrame cFrame = m_cEngine.RockLeaf(7, 3 * sTables.m_afTimeOffsets[1]);
  const SylVec3 acRocked[] = {SylVec3{1, 0, 0} * cFrame, SylVec3{0, 2, 0} * cFrame,
                              SylVec3{0, 0, 1} * cFrame};
  EXPECT_THAT(sMesh.m_avVectors[2], Pointwise(AreNear(), acRocked));
  // The directions are only rocked, but the positions also grow by the texture's height of 4 and
  // the doubling of level 2, so by 8.
  EXPECT_THAT(sMesh.m_vPositions,
              ElementsAre(IsNear(acRocked[0] * 8), IsNear(acRocked[1] * 8), IsNear(acRocked[2] * 8)));
  EXPECT_EQ(sMesh.m_vTexCoords[0], (SylVec2{0.25f, 0.75f}));
  EXPECT_THAT(sMesh.m_sIndices, ElementsAre(0, 1, 2));
}

TEST_F(LeafGeometryTest, TextureCoordinatesLieInTheCommonTexture) {
  AddMeshTexture();
  CLeafGeometry cFlipped(m_cEngine, true);
  for (CLeafGeometry* p : {&m_cGeometry, &cFlipped}) {
    p->Init(m_vLods, m_sLeafInfo, m_vMeshes, 0.5f, m_sContext);
    // There is no texture 2, so its corners are passed over.
    for (const size_t nTexture : {1, 2}) p->InitTexCoords(nTexture, CORNERS);
    p->ComputeCards(0);
    const float s = p == &cFlipped ? -1 : 1;
    const std::vector<SLeafCard>& vCards = p->Levels()[0].m_vCards;
    EXPECT_THAT(vCards[0].m_afTexCoords, ElementsAre(0, s, s, s, s, 0, 0, 0));
    EXPECT_THAT(vCards[6].m_afTexCoords, ElementsAre(0, 0, 1, 0, 1, s, 0, s));
    EXPECT_THAT(vCards[9].m_afTexCoords, ElementsAre(1, 0, 0, 0, 0, s, 1, s));
    // CORNERS starts with 0, 0 where u and v are 1, so {0.25, 0.75} becomes {0.75, 0.25}.
    // Mirroring changes the card's corners but not the mesh.
    EXPECT_EQ(vCards[6].m_sMesh.m_vTexCoords[0], (SylVec2{0.75f, s * 0.25f}));
    EXPECT_EQ(vCards[9].m_sMesh.m_vTexCoords[0], (SylVec2{0.75f, s * 0.25f}));
  }
}

TEST_F(LeafGeometryTest, ExtentsHoldTheFirstLevel) {
  AddMeshTexture();
  AddLeaf(1, {100, 100, 100});
  Init();
  // A leaf in level 1 alone leaves the region empty.
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMax, SylRegion().m_cMax);

  // The card reaches 1.5 to the side and 1 up from its origin, 1.625 by the rough root; the mesh 2 * 4.
  const float fCard = FastSqrt(1.5f * 1.5f + 1);
  AddLeaf(0, {10, 20, 30}, 1);
  Init();
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMin, (SylVec3{10 - fCard, 20 - fCard, 30 - fCard}));
  AddLeaf(0, {0, 20, 30}, 2);
  Init();
  // The mesh leaf reaches 8 in each direction from {0, 20, 30}. Only the greatest x still comes
  // from the card at 10.
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMin, (SylVec3{-8, 12, 22}));
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMax, (SylVec3{10 + fCard, 28, 38}));

  m_cGeometry.Transform({{2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 0, 0, 1}});
  // The matrix stretches x alone, yet leaves grow evenly: the reach of 8 becomes 16 along y and z
  // as well.
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMin, (SylVec3{5 - 16, 20 - 16, 30 - 16}));
  EXPECT_EQ(Card(0, 0).m_fWidth, 4);
  EXPECT_THAT(Card(0, 6).m_sMesh.m_vPositions[0], IsNear(SylVec3{8, 0, 0}));
}

TEST_F(LeafGeometryTest, WindMovesLeavesThatTheRuntimeBends) {
  m_cMatrices.m_acMatrices[1].m[12] = 8;
  m_cMatrices.m_acMatrices[2].m[13] = 4;
  SylLeafLodRecord& sLeaf = AddLeaf(0, {1, 1, 1});
  sLeaf.m_afWindWeights = {0.5f, 0.75f};
  sLeaf.m_anWindGroups = {5, 2};
  // All three methods shift x from 1 to 3. At runtime group 5 takes matrix 1 and adds 8 * 0.5 = 4
  // to x, and group 2 adds 4 * (1 - 0.75) = 1 to y.
  for (const auto& [nMethod, cExpected] :
       {std::pair{TWM_NONE, SylVec3{3, 1, 1}}, {TWM_MATRICES, {3, 1, 1}}, {TWM_RUNTIME, {3 + 4, 1 + 1, 1}}}) {
    m_cGeometry.m_nWindMethod = nMethod;
    Init();
    m_cGeometry.Transform({{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 2, 0, 0, 1}});
    m_cGeometry.ComputeCards(0);
    const auto& sLevel = m_cGeometry.Levels()[0];
    EXPECT_EQ(sLevel.m_vCenters[0], cExpected) << nMethod;
    EXPECT_EQ(sLevel.m_sWind.m_avMatrices[0].size(), nMethod == TWM_NONE ? 0 : 1);
  }
}

TEST_F(LeafGeometryTest, CardsOfAllLevelsCountAsWork) {
  AddMeshTexture();
  m_vMeshes[0].m_vVertices.resize(1000);
  // Without a single leaf, 256 levels of six mesh cards with 1000 vertices would still be 1536000
  // vertices.
  m_vLods.resize(256);
  EXPECT_THROW(Init(), SylRuntimeError);
}

}  // namespace
}  // namespace Sylvrane
