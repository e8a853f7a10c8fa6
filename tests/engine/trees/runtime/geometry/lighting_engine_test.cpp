/*
 * Checks the tree engine's lighting from two sides: its section of a model as bytes, and the
 * packed colours it gives to vertices and leaves. The vertex tests fill entries of m_asLights by
 * hand and compare with sums that can be done on paper. The leaf tests share a fixture whose
 * Light() runs ComputeLeafLighting on a fresh copy of one leaf, so within a test the engine's
 * lights and settings carry over from call to call while the leaf's colours start anew.
 */
#include "engine/trees/runtime/geometry/lighting_engine.h"

#include <gtest/gtest.h>

#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {
namespace {

TEST(LightingEngineTest, SectionKeepsWhatItDoesNotSay) {
  CLightingEngine cEngine;
  const std::string strMalformed = "malformed lighting information []";
  EXPECT_EQ(Read(cEngine, Stream(8000, 8001)), strMalformed);
  EXPECT_EQ(Read(cEngine, Stream(8000, 8010, 0, 8001)), strMalformed);
  // A field left out keeps its value, and of two 8008 fields the last one counts: the 1 gives way
  // to 0.
  ASSERT_EQ(Read(cEngine, Stream(8000, 8006, 0.25f, 8008, 1, 8008, 0, 8001)), "");

  const SylVec3 cZero, cHalf{0.5f, 0.5f, 0.5f}, cOne{1, 1, 1};
  const Bytes vBytes = Stream(8000, 8002, 0, 8003, SylVec3{0.8f, 0.8f, 0.8f}, SylVec3{0.2f, 0.2f, 0.2f},
                              cZero, cZero, 0.0f, 8004, 0, 8005, cOne, cHalf, cZero, cZero, 0.0f, 8006, 0.25f,
                              8007, 0, 8008, 0, 8009, cOne, cHalf, cZero, cZero, 0.0f, 8001);
  // 15 tokens and plain values of 4 bytes and three materials of 52 (four vectors and a float)
  // make 60 + 156 = 216. A value streamed at the wrong width would show here.
  EXPECT_EQ(vBytes.size(), 216);
  EXPECT_EQ(Write(cEngine), vBytes);
  EXPECT_EQ(Read(cEngine, vBytes), "");
}

TEST(LightingEngineTest, LightsVertices) {
  CLightingEngine cEngine;
  const SSylMaterial sMaterial{{0.5f, 1.0f, 0.25f}, {0.2f, 0, 0}, {}, {0, 0, 0.1f}};
  const SylVec3 cUp{0, 0, 1}, cPlace{7, 8, 1};
  // With no light enabled, even the material's own glow of 0.1 blue is missing.
  EXPECT_EQ(cEngine.ComputeVertexLighting(sMaterial, cUp, cPlace), 0xFF000000u);

  SSylLight& sSun = cEngine.m_asLights[7];
  sSun.m_bEnabled = true;
  sSun.m_bPositional = false;
  sSun.m_cPosition = {0, 3, 4};  // 0.8 of it falls on level ground
  EXPECT_EQ(cEngine.ComputeVertexLighting(sMaterial, cUp, cPlace), PackColor(0.4f, 0.8f, 0.3f));
  EXPECT_EQ(cEngine.ComputeVertexLighting(sMaterial, cUp * -1, cPlace), PackColor(0, 0, 0.1f));
  sSun.m_bEnabled = false;

  SSylLight& sLamp = cEngine.m_asLights[0];
  sLamp.m_bEnabled = true;
  sLamp.m_cPosition = {7, 8, 5};  // 4 above the ground: 1 / (0 + 0.5 * 4 + 0.125 * 16) = 0.25
  sLamp.m_cAmbient = {1, 0, 0};
  sLamp.m_fConstantAttenuation = 0.0f;
  sLamp.m_fLinearAttenuation = 0.5f;
  sLamp.m_fQuadraticAttenuation = 0.125f;
  // Diffuse and ambient light fade with distance, the glow doesn't: red is (0.5 + 0.2) * 0.25 =
  // 0.175, blue 0.25 * 0.25 + 0.1 = 0.1625.
  EXPECT_EQ(cEngine.ComputeVertexLighting(sMaterial, cUp, cPlace), PackColor(0.175f, 0.25f, 0.1625f));
  // With all three factors at 0 there is nothing to divide by, and the light counts in full.
  sLamp.m_fLinearAttenuation = sLamp.m_fQuadraticAttenuation = 0.0f;
  EXPECT_EQ(cEngine.ComputeVertexLighting(sMaterial, cUp, cPlace), PackColor(0.7f, 1.0f, 0.35f));
}

TEST(LightingEngineTest, LeafColorsAreDimmedAndClamped) {
  // Red is the lowest byte and fractions are cut off: 0.5 * 255 = 127.5 gives 0x7F.
  EXPECT_EQ(SylScaleClampColor({2, -1, 0.5f}, 255), 0xFF7F00FFu);
  // Clamping follows the scaling, so blue keeps 4 * 51 = 204, which is 0xCC.
  EXPECT_EQ(SylScaleClampColor({1, 0.5f, 4}, 51), 0xFFCC1933u);
  EXPECT_EQ(SylUnpackLeafColor(0xFF336699), (SylVec3{0.6f, 0.4f, 0.2f}));
}

class LeafLightingTest : public testing::Test {
 protected:
  LeafLightingTest() {
    m_cEngine.m_nLeafLightingMethod = TLM_STATIC;
    SylLeafLodRecord& sLeaf = m_vLods[1][0];
    sLeaf.m_ucDimming = 255;
    sLeaf.m_cPosition = {0, 0, 10};
    sLeaf.m_acNormals = {{{0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {0, 0.8f, 0.6f}}};
  }

  std::array<uint32_t, 4> Light(int32_t nFlags) {
    m_cEngine.m_nLeafLightingFlags = nFlags;
    SylLeafLods vLods = m_vLods;
    m_cEngine.ComputeLeafLighting({0, 0, 0}, vLods);
    return vLods[1][0].m_aulColors;
  }

  static std::array<uint32_t, 4> Greys(float f0, float f1, float f2, float f3) {
    return {PackColor(f0, f0, f0), PackColor(f1, f1, f1), PackColor(f2, f2, f2), PackColor(f3, f3, f3)};
  }

  CLightingEngine m_cEngine;
  SylLeafLods m_vLods{{}, std::vector<SylLeafLodRecord>(1)};
};

TEST_F(LeafLightingTest, NeedsAFlagAndALight) {
  EXPECT_EQ(Light(0), m_vLods[1][0].m_aulColors);
  EXPECT_EQ(Light(1), Greys(0, 0, 0, 0));
  EXPECT_EQ(Light(2), Greys(0.75f, 0.75f, 0.75f, 0.75f));  // the light counts as being at the centre
  m_cEngine.m_nLeafLightingMethod = TLM_DYNAMIC;
  EXPECT_EQ(Light(3), m_vLods[1][0].m_aulColors);
}

TEST_F(LeafLightingTest, DarkSidesKeepAShareOfTheLight) {
  SSylLight& sLight = m_cEngine.m_asLights[3];
  sLight.m_bEnabled = true;
  sLight.m_cPosition = {0, 0, 20};
  // By normal, a corner gets 0.5 + 0.5 * cosine, with negative cosines taken as 0. The slanted
  // normal has 0.5 + 0.5 * 0.6 = 0.8.
  EXPECT_EQ(Light(1), Greys(1.0f, 0.5f, 0.5f, 0.8f));
  EXPECT_EQ(Light(2), Greys(1.0f, 1.0f, 1.0f, 1.0f));

  sLight.m_cDiffuse = {4, 4, 4};
  m_vLods[1][0].m_ucDimming = 51;
  // The light is cut to 1 before the dimming: 4 * 0.5 = 2 becomes 1, and 51 / 255 of that is 0.2.
  EXPECT_EQ(Light(1), Greys(0.2f, 0.2f, 0.2f, 0.2f));
  m_vLods[1][0].m_ucDimming = 255;

  sLight.m_cPosition = {0, 0, -20};
  EXPECT_EQ(Light(2), Greys(0.5f, 0.5f, 0.5f, 0.5f));
  m_vLods[1][0].m_ucDimming = 0;
  EXPECT_EQ(Light(3), Greys(0, 0, 0, 0));
}

}  // namespace
}  // namespace Sylvrane
