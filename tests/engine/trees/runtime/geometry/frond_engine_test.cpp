/*
 * Checks how CFrondEngine turns spines into vertices and strips, and which fronds each level of
 * detail draws. A test fills m_sInfo, adds fronds, calls Compute and reads the result from the
 * shared geometry. Textures take effect when a frond is added, so they must be set before
 * AddFrond; the settings that Compute reads may change between runs. Both steps can draw from the
 * one random source in m_sContext, so their order decides the numbers.
 */
#include "engine/trees/runtime/geometry/frond_engine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

namespace Sylvrane {
namespace {

using Indices = std::vector<int32_t>;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

// Fronds on straight spines, whose first point tells them apart.
class FrondEngineTest : public testing::Test {
 protected:
  FrondEngineTest() {
    m_cFronds.m_sInfo.m_nFrondType = 0;
    // One flat blade gives two vertices for each point, so a frond of two points is one strip of
    // four.
    m_cFronds.m_sInfo.m_nNumBlades = 1;
  }

  void AddFrond(float fHeight, float fScale, const std::vector<float>& vPlaces = {0, 1}) {
    m_cFronds.AddFrond();
    for (const float x : vPlaces) m_cFronds.AddFrondPoint({{x, 0, fHeight}, {}, {}, {}});
    m_cFronds.FinishFrond(fScale, m_sContext.m_cRandom);
  }

  // The draws that the steps so far have taken from the tree's random numbers.
  void ExpectDraws(int nDraws) {
    // The source is copied, so a check takes no draw itself. The seed must be that of m_sContext.
    SylRandomSource cExpected(7), cActual = m_sContext.m_cRandom;
    while (nDraws-- > 0) cExpected.Next();
    EXPECT_EQ(cActual.Next(), cExpected.Next());
  }

  void Compute() { m_cFronds.Compute(m_cGeometry, m_cLighting, m_sContext); }

  // The strips of one level.
  std::vector<Indices> Strips(size_t nLevel) const {
    std::vector<Indices> vStrips;
    const SSylStrips& sStrips = m_cGeometry.m_vLevels[nLevel];
    auto pStrip = sStrips.m_vIndices.begin();
    // The indices of all strips lie end to end; only the lengths tell where one stops.
    for (const int32_t nLength : sStrips.m_vLengths) {
      vStrips.emplace_back(pStrip, pStrip + nLength);
      pStrip += nLength;
    }
    return vStrips;
  }

  // The heights of the fronds that a level draws, in order.
  std::vector<float> Drawn(size_t nLevel) const {
    std::vector<float> vHeights;
    // One vertex is enough: a single untextured blade spreads in y and keeps the z of its spine.
    for (const Indices& vStrip : Strips(nLevel)) vHeights.push_back(m_cGeometry.m_vPositions[vStrip[0]].z);
    return vHeights;
  }

  // Each of the first three is built from the one before it, so their order matters.
  CWindMatrices m_cMatrices;
  CWindEngine m_cWind{m_cMatrices};
  CIndexedGeometry m_cGeometry{m_cWind, false};
  CLightingEngine m_cLighting;
  SComputeContext m_sContext{7, 1};
  CFrondEngine m_cFronds;
};

TEST_F(FrondEngineTest, LevelsDropTheSmallestFirst) {
  for (const float f : {1.0f, 2.0f, 3.0f}) AddFrond(f, f);
  Compute();
  EXPECT_THAT(Drawn(0), ElementsAre(3, 2, 1));
  EXPECT_THAT(Drawn(1), ElementsAre(3, 2));
  EXPECT_THAT(Drawn(2), ElementsAre(3));
  EXPECT_THAT(Drawn(3), IsEmpty());
}

TEST_F(FrondEngineTest, LargeFrondsComeFirstFromTheLastToTheFirst) {
  for (const float f : {98.0f, 50.0f, 100.0f, 60.0f, 96.0f}) AddFrond(f, f);
  Compute();
  // 96, 100 and 98 are large beside the greatest scale and come in reverse order of adding; 60 and
  // 50 follow by falling scale.
  EXPECT_THAT(Drawn(0), ElementsAre(96, 100, 98, 60, 50));
  // Adding untextured fronds draws nothing, so both draws are taken by Compute.
  ExpectDraws(2);
}

TEST_F(FrondEngineTest, LaterLevelsDrawOnlyFrondsOfTheFirst) {
  m_cFronds.m_sInfo.m_fLodStartFraction = 0.1f;
  m_cFronds.m_sInfo.m_fLodEndFraction = 1.0f;
  for (const float f : {1.0f, 2.0f, 3.0f}) AddFrond(f, f);
  Compute();
  // A single frond makes these 4 vertices. The end fraction of 1 can't bring back fronds that
  // level 0 left out.
  EXPECT_EQ(m_cGeometry.NumVertices(), 4u);
  for (size_t i = 0; i < 4; ++i) EXPECT_THAT(Drawn(i), ElementsAre(3));
}

TEST_F(FrondEngineTest, TexturesShapeFronds) {
  AddFrond(0, 1);
  ExpectDraws(0);
  m_cFronds.m_sInfo.m_vTextures = {{"fern.tga", 0.5f, 2, 90, 90}};
  AddFrond(10, 1);
  AddFrond(20, 1);
  // Two draws for each textured frond, none for the one added before the texture was set.
  ExpectDraws(4);

  Compute();
  const auto& vPositions = m_cGeometry.m_vPositions;
  // Equal scales put the last frond first: height 20 has vertices 0 to 3, height 10 has 4 to 7 and
  // height 0 has 8 to 11. On the textured ones the half width of 0.5 is turned from y into z.
  EXPECT_EQ(vPositions[8], (SylVec3{0, 0.5f, 0}));
  EXPECT_FLOAT_EQ(vPositions[4].z, 10.5f);
  EXPECT_FLOAT_EQ(vPositions[0].z, 19.5f);
}

TEST_F(FrondEngineTest, BladesFanOutAroundTheSpine) {
  m_cFronds.m_sInfo.m_nNumBlades = 2;
  m_cFronds.m_sInfo.m_nNumLodLevels = 1;
  AddFrond(0, 10);
  AddFrond(5, 1, {0, 1, 5});
  Compute();
  EXPECT_THAT(Strips(0), ElementsAre(Indices{0, 1, 2, 3}, Indices{4, 5, 6, 7}, Indices{8, 9, 10, 11, 12, 13},
                                     Indices{14, 15, 16, 17, 18, 19}));
  EXPECT_THAT(m_cGeometry.m_vFadeValues, Each(-1.0f));
  // The spine is 5 long and the blade as wide, so its edges lie 2.5 to either side. The second
  // blade makes a quarter turn and reaches from 2.5 to 7.5 in z.
  EXPECT_EQ(m_cGeometry.m_vPositions[10], (SylVec3{1, 2.5f, 5}));
  EXPECT_EQ(m_cGeometry.m_vPositions[11], (SylVec3{1, -2.5f, 5}));
  EXPECT_FLOAT_EQ(m_cGeometry.m_vPositions[16].z, 7.5f);
  EXPECT_FLOAT_EQ(m_cGeometry.m_vPositions[17].z, 2.5f);
  EXPECT_THAT(m_cGeometry.m_vNormals, Each(SylVec3{1, 0, 0}));
  EXPECT_EQ(m_cGeometry.m_vBinormals[8], (SylVec3{0, 1, 0}));
  EXPECT_EQ(m_cGeometry.m_vTangents[8], (SylVec3{0, 0, -1}));
  for (const size_t nBlade : {8, 14}) {
    // Along the spine the middle point lies at 1 of 5, hence 0.2 times 0.999, while the end is
    // exactly 1. On a profile the end is scaled too.
    const auto pCoords = m_cGeometry.m_avTexCoords[0].begin() + nBlade;
    EXPECT_THAT(std::vector(pCoords, pCoords + 6),
                ElementsAre(SylVec2{1, 0}, SylVec2{0, 0}, SylVec2{1, 0.2f * 0.999f},
                            SylVec2{0, 0.2f * 0.999f}, SylVec2{1, 1}, SylVec2{0, 1}));
  }
}

TEST_F(FrondEngineTest, AProfileFollowsTheSpine) {
  m_cFronds.m_sInfo.m_nFrondType = 1;
  AddFrond(0, 1, {0, 1, 5});
  Compute();
  ExpectDraws(5);
  ASSERT_EQ(m_cGeometry.NumVertices(), 21u);
  const std::vector<float> vShares{0, 0.2f, 1};
  for (size_t i = 0; i < 21; ++i) {
    const SylVec3& cPosition = m_cGeometry.m_vPositions[i];
    // Rows hold 7 vertices, and the mirrored one has the opposite column: vertex 8, column 1 of
    // row 1, meets vertex 12.
    const SylVec3& cMirrored = m_cGeometry.m_vPositions[i / 7 * 7 + 6 - i % 7];
    EXPECT_EQ(cPosition, (SylVec3{cMirrored.x, -cMirrored.y, cMirrored.z}));
    EXPECT_FLOAT_EQ(cPosition.y, (static_cast<float>(i % 7) - 3) / 3 * 2.5f);
    EXPECT_FLOAT_EQ(m_cGeometry.m_avTexCoords[0][i].x, static_cast<float>(i % 7) / 6);
    EXPECT_FLOAT_EQ(m_cGeometry.m_avTexCoords[0][i].y, vShares[i / 7] * 0.999f);

    const SylVec3& cNormal = m_cGeometry.m_vNormals[i];
    EXPECT_GT(cNormal.z, 0);
    EXPECT_NEAR(Dot(cNormal, m_cGeometry.m_vBinormals[i]), 0, 1e-6);
    EXPECT_NEAR(m_cGeometry.m_vTangents[i].x, 1, 1e-6);
  }
  // The normal of an edge stands on the surface beside it.
  EXPECT_NEAR(Dot(m_cGeometry.m_vNormals[0], m_cGeometry.m_vPositions[1] - m_cGeometry.m_vPositions[0]), 0,
              1e-6);
  EXPECT_EQ(m_cGeometry.m_vPositions[10], (SylVec3{1, 0, 0}));
}

TEST_F(FrondEngineTest, ProfilesLoseRowsAndColumns) {
  SSylFrondInfo& sInfo = m_cFronds.m_sInfo;
  sInfo.m_nFrondType = 1;
  sInfo.m_nProfileSegments = 2;
  sInfo.m_fLodEndFraction = 1;
  sInfo.m_nLodMinLengthSegments = 1;
  sInfo.m_nNumLodLevels = 2;
  AddFrond(0, 1, {0, 1, 2});
  Compute();
  // The first row of quads runs forwards to 5 and the second runs back from 5 to 6. The extra 5
  // starts the second at an odd place, where the winding flips and makes up for the change of
  // direction.
  EXPECT_THAT(Strips(0), ElementsAre(Indices{0, 3, 1, 4, 2, 5, 5, 5, 8, 4, 7, 3, 6}));
  // One segment along the spine remains, so row 0 joins row 2 directly and vertices 3 to 5 are
  // passed over.
  EXPECT_THAT(Strips(1), ElementsAre(Indices{0, 6, 1, 7, 2, 8}));

  m_cFronds.m_bSupplementalRead = true;
  Compute();
  EXPECT_EQ(Strips(1), Strips(0));
}

TEST_F(FrondEngineTest, StaticLightingLeavesOnlyColours) {
  m_cLighting.m_nFrondLightingMethod = TLM_STATIC;
  AddFrond(0, 1);
  Compute();
  EXPECT_EQ(m_cGeometry.m_vColors.size(), 4u);
  EXPECT_THAT(m_cGeometry.m_vNormals, IsEmpty());
}

TEST_F(FrondEngineTest, SettingsWithoutAShapeDrawNothing) {
  const std::function<void(SSylFrondInfo&)> afnChanges[] = {
      [](auto& s) { s.m_nNumLodLevels = 0; },
      [](auto& s) { s.m_nNumBlades = 0; },
      [](auto& s) { s.m_nNumBlades = -3; },
      [](auto& s) { s.m_nFrondType = 1, s.m_nProfileSegments = 1; },
      [](auto& s) { s.m_nFrondType = 1, s.m_nProfileSegments = -2147483647; },
      [](auto& s) { s.m_fLodStartFraction = 0; },
  };
  // A spine of one point has no length and is missing even from the last, unchanged run.
  AddFrond(1, 1, {3});
  AddFrond(2, 1);
  for (const auto& fnChange : afnChanges) {
    // Each change is made to a copy, so it acts alone.
    CFrondEngine cFronds = m_cFronds;
    fnChange(cFronds.m_sInfo);
    cFronds.Compute(m_cGeometry, m_cLighting, m_sContext);
    EXPECT_EQ(m_cGeometry.NumVertices(), 0u);
    for (size_t i = 0; i < m_cGeometry.m_vLevels.size(); ++i) EXPECT_THAT(Strips(i), IsEmpty());
  }
  Compute();
  EXPECT_THAT(Drawn(0), ElementsAre(2));
}

TEST_F(FrondEngineTest, RefusesTooManyVerticesAndUnknownShapes) {
  const auto Error = [&] {
    try {
      Compute();
      return std::string();
    } catch (const SylError& cError) {
      return cError.m_strText;
    }
  };
  SSylFrondInfo& sInfo = m_cFronds.m_sInfo;
  sInfo.m_nFrondType = 2;
  EXPECT_EQ(Error(), "default reached in CFrondEngine::Compute() []");

  AddFrond(0, 1, std::vector<float>(15));
  sInfo.m_nFrondType = 1;
  // 2186 segments give 4371 columns, twice the number less one, and 15 rows of them are 65565
  // vertices. With 2185 it is 4369 * 15 = 65535, just the limit.
  sInfo.m_nProfileSegments = 2186;
  EXPECT_EQ(Error(), "frond vertices exceed 65535 []");
  // Doubling this count doesn't fit into 32 bits, yet the answer must be the same refusal.
  sInfo.m_nProfileSegments = 2147483647;
  EXPECT_EQ(Error(), "frond vertices exceed 65535 []");
  EXPECT_EQ(m_cGeometry.NumVertices(), 0u);
  sInfo.m_nProfileSegments = 2185;
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(m_cGeometry.NumVertices(), 65535u);

  // The last level asks for far more rows than there are.
  sInfo.m_nLodMinLengthSegments = 2147483647;
  sInfo.m_fLodEndFraction = 1;
  EXPECT_EQ(Error(), "tree is too large []");
}

}  // namespace
}  // namespace Sylvrane
