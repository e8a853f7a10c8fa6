/*
 * Checks the container that collects vertices and the strips of each level. It covers joining
 * strips, fade values, moving texture coordinates into a common texture, and transforms and wind.
 * Vertices go in first, then SetNumLevels, then the strips, because a strip refers to vertices by
 * index and changes their fade values when it is added.
 */
#include "engine/trees/runtime/geometry/indexed_geometry.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Sylvrane {
namespace {

using Indices = std::vector<int32_t>;
using testing::ElementsAre;

class IndexedGeometryTest : public testing::Test {
 protected:
  // Vertices at (i, 0, 0).
  void AddVertices(int32_t nVertices) {
    for (int32_t i = 0; i < nVertices; ++i) {
      m_cGeometry.AddVertex({static_cast<float>(i), 0, 0}, {0.0f, 1.0f}, {0, 0});
    }
  }

  CWindMatrices m_cMatrices;
  CWindEngine m_cEngine{m_cMatrices};
  CIndexedGeometry m_cGeometry{m_cEngine, true};
};

// Strips are joined by repeating the last index of one and the first of the next. Between 0 1 2
// and 3 4 5 6 that puts the real start of the second at place 5, an odd one, which turns its
// winding; keeping parity adds one more 2 and moves it to place 6. Empty strips leave no trace.
TEST_F(IndexedGeometryTest, StripsBecomeOne) {
  struct {
    std::vector<Indices> m_vStrips;
    bool m_bKeepParity;
    Indices m_vCombined;
  } const asCases[] = {
      {{{0, 1, 2}, {3, 4, 5, 6}}, false, {0, 1, 2, 2, 3, 3, 4, 5, 6}},
      {{{0, 1, 2}, {3, 4, 5, 6}}, true, {0, 1, 2, 2, 2, 3, 3, 4, 5, 6}},
      {{{0, 1, 2}, {3, 4, 5}, {6, 7, 8, 9}, {1, 2, 3}}, true, {0, 1, 2, 2, 2, 3, 3, 4, 5, 5, 5,
                                                               6, 6, 7, 8, 9, 9, 1, 1, 2, 3}},
      {{{}, {0, 1, 2}, {}, {3, 4, 5}, {}}, false, {0, 1, 2, 2, 3, 3, 4, 5}},
      {{{4, 5}}, false, {4, 5}},
      {{{}}, false, {}},
  };
  AddVertices(10);
  for (const auto& [vStrips, bKeepParity, vCombined] : asCases) {
    // This also empties the level that the case before has filled.
    m_cGeometry.SetNumLevels(1);
    for (const Indices& vStrip : vStrips) m_cGeometry.AddStrip(0, vStrip);
    m_cGeometry.CombineStrips(bKeepParity);
    const SSylStrips& sStrips = m_cGeometry.m_vLevels[0];
    EXPECT_EQ(sStrips.m_vIndices, vCombined);
    EXPECT_EQ(sStrips.m_vLengths.size(), vCombined.empty() ? 0 : 1);
    // Triangles without area count too: 9 indices make 7. Fewer than 3 make none.
    EXPECT_EQ(sStrips.CountTriangles(), std::max<size_t>(vCombined.size(), 2) - 2);
  }
}

TEST_F(IndexedGeometryTest, TheLastLevelThatDrawsAVertexFadesIt) {
  AddVertices(5);
  m_cGeometry.SetNumLevels(4);
  m_cGeometry.AddStrip(0, Indices{0, 1, 2, 3});
  m_cGeometry.AddStrip(1, Indices{0, 1, 2});
  m_cGeometry.AddStrip(3, Indices{0, 1});
  // With 4 levels the value is 1 - (last level + 1) / 4: vertex 3 ends in level 0 and gets 0.75,
  // vertex 2 in level 1 gets 0.5. Those of the last level get -1 instead of 0, and vertex 4, never
  // drawn, stays at 1.
  EXPECT_THAT(m_cGeometry.m_vFadeValues, ElementsAre(-1.0f, -1.0f, 0.5f, 0.75f, 1.0f));
}

TEST_F(IndexedGeometryTest, FlipsTextureCoordinates) {
  m_cGeometry.AddTexCoord(2, {0.3f, 0.4f});
  EXPECT_THAT(m_cGeometry.m_avTexCoords[2], ElementsAre(SylVec2{0.3f, -0.4f}));
}

TEST_F(IndexedGeometryTest, FrondsMoveToTheirPlaceInACommonTexture) {
  m_cGeometry.AddFrondTexCoord({1, 0}, 1);
  m_cGeometry.AddFrondTexCoord({0.5f, 0.25f}, 1);
  m_cGeometry.AddFrondTexCoord({0.25f, 0.75f}, 2);
  EXPECT_EQ(m_cGeometry.m_avTexCoords[0][1], (SylVec2{0.5f, -0.25f}));

  const SylTexCorners afAll{1, 1, 0, 1, 0, 0, 1, 0}, afPart{0.75f, 1, 0.25f, 1, 0.25f, 0.5f, 0.75f, 0.5f};
  m_cGeometry.MapFrondTexCoords(std::array{afAll, afPart});
  // Index 1 picks afPart, so {0.5, 0.25} becomes 0.25 + 0.5 * 0.5 and 0.5 + 0.25 * 0.5, with v
  // negated. Index 2 has no corners here and stays as it was.
  EXPECT_THAT(m_cGeometry.m_avTexCoords[0],
              ElementsAre(SylVec2{0.75f, -0.5f}, SylVec2{0.5f, -0.625f}, SylVec2{0.25f, -0.75f}));
}

TEST_F(IndexedGeometryTest, MovesWithItsPlacesAtRest) {
  SylMatrix cRise, cDouble;
  cRise.m[14] = 10.0f;
  cDouble.m[0] = 2.0f;
  cDouble.m[13] = 1.0f;
  m_cMatrices.m_acMatrices[0] = cRise;
  m_cGeometry.m_sWind.m_nMethod = TWM_RUNTIME;
  AddVertices(7);
  m_cGeometry.SetNumLevels(1);
  m_cGeometry.AddStrip(0, Indices{1, 2, 6});
  m_cGeometry.Transform(cDouble);
  // Vertex 0 isn't in a strip and doesn't count, so the least x is 1 * 2.
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMin, (SylVec3{2, 1, 0}));
  EXPECT_EQ(m_cGeometry.ComputeExtents().m_cMax, (SylVec3{12, 1, 0}));

  // The second call must not add to the first: wind starts from the places at rest, so z is 10 and
  // not 20.
  for (int i = 0; i < 2; ++i) m_cGeometry.ComputeWindEffect();
  EXPECT_EQ(m_cGeometry.m_vPositions[6], (SylVec3{12, 1, 10}));
}

}  // namespace
}  // namespace Sylvrane
