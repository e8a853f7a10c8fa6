/*
 * Pins the exact numbers that fixed seeds give, alone and through a compute context, and the point
 * at which a work budget stops a computation. The expected numbers are literals, so a change to a
 * generator's order or scaling fails here.
 */
#include "engine/trees/runtime/model/random.h"

#include <gtest/gtest.h>

#include "engine/trees/runtime/geometry/compute_context.h"

namespace Sylvrane {
namespace {

TEST(RandomTest, SequenceOfASeed) {
  SylRandomSource cRandom(1);
  for (const float f : {0.9304365f, 0.8907375f, 0.06684224f, 0.4364114f, 0.3190329f}) {
    EXPECT_FLOAT_EQ(cRandom.Next(), f);
  }
  // Zero and negative seeds start the same sequence as seed 1; the numbers are those above times
  // 10.
  for (const int32_t nSeed : {0, -1, -7}) {
    cRandom.SetSeed(nSeed);
    for (const float f : {9.304365f, 8.907374f, 0.6684223f}) EXPECT_FLOAT_EQ(cRandom.Range(0.0f, 10.0f), f);
  }
}

// The greatest state maps to itself and gives the raw number 1 each time, one entry past the table.
TEST(RandomTest, GreatestSeedStaysInTheTable) {
  SylRandomSource cRandom(2147483647);
  for (int i = 0; i < 300; ++i) EXPECT_EQ(cRandom.Next(), 1.0f);
}

TEST(RandomTest, FlareSequenceHas15Bits) {
  SylFlareRandom cRandom(1);
  for (const int32_t n : {41, 18467, 6334, 26500}) EXPECT_EQ(cRandom.Next(), n);
}

TEST(RandomTest, WishForASeed) {
  EXPECT_EQ(ChooseSeed(1, 1200), 1200);
  EXPECT_EQ(ChooseSeed(-5, 1200), -5);
  const int32_t nNew = ChooseSeed(0, 1200);
  EXPECT_GE(nNew, 2);
  EXPECT_LE(nNew, 1000000);
  EXPECT_NE(nNew, ChooseSeed(0, 1200));
}

TEST(ComputeContextTest, TableDoesNotMoveTheSequence) {
  // Filling the table leaves the source at its first number. Each counter walks the table alone,
  // so the acceptance counter starts at the first entry again.
  SComputeContext context(1, 444);
  EXPECT_FLOAT_EQ(context.m_cRandom.Next(), 0.9304365f);
  EXPECT_FLOAT_EQ(context.m_cTable.Next(context.m_nRoughnessCounter), 0.9304365f);
  EXPECT_FLOAT_EQ(context.m_cTable.Next(context.m_nRoughnessCounter), 0.8907375f);
  EXPECT_FLOAT_EQ(context.m_cTable.Next(context.m_nAcceptanceCounter), 0.9304365f);
}

TEST(ComputeContextTest, BudgetEndsTheComputation) {
  CWorkBudget cBudget(10 * CWorkBudget::ITEM_COST);
  cBudget.Spend(10);
  EXPECT_THROW(cBudget.Spend(1, 1), SylRuntimeError);
  EXPECT_TRUE(cBudget.WasTooSmall());
  EXPECT_THROW(cBudget.Spend(uint64_t{1} << 56), SylRuntimeError);  // its cost would wrap to 0
  // An overflowing cost throws too, but is not reported as a budget that was too small.
  EXPECT_FALSE(cBudget.WasTooSmall());
}

}  // namespace
}  // namespace Sylvrane
