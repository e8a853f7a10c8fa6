/*
 * Checks how the wind engine binds points to wind matrices, bends them, and turns leaf cards.
 * AddPoint stores weights and matrix numbers in an SSylWindPoints according to its method and the
 * range set at that moment, and Bend later applies them. Leaf cards get a frame from
 * OrientLeafCard, which joins a fixed turn for the card's number with the rocking from RockLeaf.
 * The rocking comes from the model's wind settings, or from a list of given angles that takes
 * their place.
 */
#include "engine/trees/runtime/geometry/wind_engine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Sylvrane {
namespace {

using testing::ElementsAre;

const SylVec3 c_x{1, 0, 0}, c_y{0, 1, 0}, c_z{0, 0, 1};

void ExpectNear(const SylVec3& a, const SylVec3& b) {
  EXPECT_NEAR(a.x, b.x, 1e-5f);
  EXPECT_NEAR(a.y, b.y, 1e-5f);
  EXPECT_NEAR(a.z, b.z, 1e-5f);
}

TEST(WindEngineTest, PointsTakeTheirMatricesFromTheTreesRange) {
  const CWindMatrices cMatrices;
  CWindEngine cEngine(cMatrices);
  SSylWindPoints sWind;
  // Without a method chosen, the point is dropped.
  cEngine.AddPoint(sWind, {}, {0.5f, 0.5f}, {1, 1});
  EXPECT_TRUE(sWind.m_avWeights[0].empty());

  sWind.m_nMethod = TWM_MATRICES;
  cEngine.AddPoint(sWind, {}, {0.25f, -1.0f}, {6, 256 + 3});
  cEngine.SetMatrixRange(2, 256);
  // The sum of start and number wraps like a byte: 2 + 255 = 257 becomes 1, and 2 - 3 = -1 becomes
  // 255.
  cEngine.AddPoint(sWind, {}, {2.0f, 1.0f}, {255, -3});
  // A range of no matrices must not be divided by; each number then gives the start, 5.
  cEngine.SetMatrixRange(5, 0);
  cEngine.AddPoint(sWind, {}, {0.0f, 0.0f}, {9, 0});
  // What is stored is 1 minus the weight, after clamping to 0..1: 0.25 becomes 0.75, and 2.0
  // becomes 0.
  EXPECT_THAT(sWind.m_avWeights[0], ElementsAre(0.75f, 0.0f, 1.0f));
  EXPECT_THAT(sWind.m_avWeights[1], ElementsAre(1.0f, 0.0f, 1.0f));
  EXPECT_THAT(sWind.m_avMatrices[0], ElementsAre(2, 1, 5));
  EXPECT_THAT(sWind.m_avMatrices[1], ElementsAre(3, 255, 5));
  EXPECT_TRUE(sWind.m_vRest.empty());
}

TEST(WindEngineTest, BendsByTheFirstMatrixAndThenTheSecond) {
  CWindMatrices cMatrices(10);
  SylRandomSource cRandom;
  for (SylMatrix& cMatrix : cMatrices.m_acMatrices) {
    for (float& f : cMatrix.m) f = cRandom.Range(-2.0f, 2.0f);
  }
  CWindEngine cEngine(cMatrices);
  cEngine.SetMatrixRange(0, cMatrices.m_nNumMatrices);
  SSylWindPoints sWind;
  sWind.m_nMethod = TWM_RUNTIME;
  std::vector<SylVec3> vPlaces;
  for (int32_t i = 0; i < 50; ++i) {
    vPlaces.push_back({cRandom.Range(-9, 9), cRandom.Range(-9, 9), cRandom.Range(-9, 9)});
    cEngine.AddPoint(sWind, vPlaces.back(), {cRandom.Next(), cRandom.Next()}, {i, i * 7});
  }
  // Ten places more than there are points, to show that Bend leaves the rest alone.
  std::vector<SylVec3> vBent(60);
  cEngine.Bend(sWind, vBent);
  for (size_t i = 0; i < vPlaces.size(); ++i) {
    SylVec3 c = vPlaces[i];
    for (const size_t k : {0, 1}) {
      // The second matrix works on the result of the first. The matrices are random and not mere
      // rotations, so swapping the two would change the outcome.
      c = c + (c * cMatrices.m_acMatrices[sWind.m_avMatrices[k][i]] - c) * sWind.m_avWeights[k][i];
    }
    EXPECT_EQ(vBent[i], c) << i;
  }
  EXPECT_EQ(vBent[50], SylVec3());
}

TEST(WindEngineTest, LeafCardsTurnByTheirNumber) {
  const CWindMatrices cMatrices;
  CWindEngine cEngine(cMatrices);
  const SylFrame cFirst = SylFrame::Rotation(c_y, 15) * SylFrame::Rotation(c_z, 6);
  const SylFrame cLast = SylFrame::Rotation(c_y, 6 + 20) * SylFrame::Rotation(c_z, 15 + 10);
  for (const size_t i : {0, 1, 2}) {
    ExpectNear(cEngine.OrientLeafCard(0, 0, 0, 1.0f).m_acRows[i], cFirst.m_acRows[i]);
    // The set of turns repeats after 30 cards, so card 30 stands like card 0.
    ExpectNear(cEngine.OrientLeafCard(0, 0, 30, 1.0f).m_acRows[i], cFirst.m_acRows[i]);
    ExpectNear(cEngine.OrientLeafCard(10, 20, 29, 1.0f).m_acRows[i], cLast.m_acRows[i]);
  }
}

TEST(WindEngineTest, LeavesRockAboutTheirOwnAxis) {
  const CWindMatrices cMatrices;
  CWindEngine cEngine(cMatrices);
  SSylGeneralWindInfo sInfo;
  sInfo.m_vWindRocking = {0.5f, 0.25f, 0};
  sInfo.m_fWindStrength = 1.0f;
  cEngine.SetStrengthFromModel(sInfo);
  EXPECT_EQ(cEngine.m_fRockRate, 2.0f);
  EXPECT_EQ(cEngine.m_fRockAmplitude, 90.0f);

  // The second argument is the phase itself, not yet to be multiplied by the rate of 2: its sine
  // is 1 here, which gives the full 90 degrees.
  ExpectNear(c_y * cEngine.RockLeaf(0, c_fHalfPi), c_z);
  ExpectNear(c_y * cEngine.RockLeaf(0, -c_fHalfPi), c_z * -1);
  const SylFrame cCard = cEngine.OrientLeafCard(0, 0, 0, 0);
  const SylFrame cRocked = cEngine.OrientLeafCard(0, 0, 0, c_fHalfPi);
  ExpectNear(cRocked.m_acRows[0], cCard.m_acRows[0]);
  ExpectNear(cRocked.m_acRows[1], cCard.m_acRows[2]);

  // Switching the wind off leaves a slight turn of 0.075 degrees, not none.
  cEngine.m_bWindOption = false;
  ExpectNear(c_y * cEngine.RockLeaf(0, c_fHalfPi), c_y * SylFrame::Rotation(c_x, 0.075f));
}

TEST(WindEngineTest, GivenLeafAnglesReplaceTheRocking) {
  const CWindMatrices cMatrices;
  CWindEngine cEngine(cMatrices);
  cEngine.m_fRockAmplitude = 50.0f;
  cEngine.m_vLeafAngles = {{10, 20}, {45, 90}};
  cEngine.m_fLeafAngleScaleX = 2.0f;
  // Leaf 3 takes pair 3 % 2 = 1 of the list, and 45 * 2 = 90 degrees turns y into z. The amplitude
  // of 50 plays no part.
  ExpectNear(c_y * cEngine.RockLeaf(3, 1.0f), c_z);
  // Card 3 is set apart by -8 and -15 degrees.
  const SylFrame cCard = cEngine.OrientLeafCard(8, 15, 3, 1.0f);
  ExpectNear(cCard.m_acRows[0], c_y);
  ExpectNear(cCard.m_acRows[1], c_z);
  cEngine.m_bWindOption = false;
  ExpectNear(c_y * cEngine.RockLeaf(3, 1.0f), c_y);
}

}  // namespace
}  // namespace Sylvrane
