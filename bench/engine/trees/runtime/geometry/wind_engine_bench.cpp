/*
 * Times how long it takes to bend leaf points by a set of wind matrices, beside a plain copy of
 * the same rest positions. Both benchmarks get their points from the same generator, so the
 * difference between them is the cost of bending. Sizes go from 1,000 to 1,000,000 points in steps
 * of ten.
 */
#include <benchmark/benchmark.h>

#include "engine/trees/runtime/geometry/wind_engine.h"

namespace Sylvrane {
namespace {

constexpr int32_t NUM_MATRICES = 10;

CWindMatrices SwayingMatrices() {
  CWindMatrices cMatrices(NUM_MATRICES);
  for (int32_t i = 0; i < NUM_MATRICES; ++i) {
    // The angles run from 0 - 5 = -5 to 9 - 5 = 4, so each matrix differs. The rows of the
    // rotation fill the upper 3 x 3 part, and nothing is translated.
    const auto [x, y, z] =
        SylFrame::Rotation({1.0f, 0.0f, 0.0f}, static_cast<float>(i) - 0.5f * NUM_MATRICES).m_acRows;
    cMatrices.m_acMatrices[i].m = {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1};
  }
  return cMatrices;
}

// Leaves whose neighbours follow other matrices and other weights.
SSylWindPoints Leaves(const CWindEngine& cEngine, size_t nPoints) {
  SSylWindPoints sWind;
  sWind.m_nMethod = TWM_RUNTIME;
  for (size_t i = 0; i < nPoints; ++i) {
    const auto n = static_cast<int32_t>(i);
    const SylVec3 cPosition{static_cast<float>(n % 97), static_cast<float>(n % 31),
                            static_cast<float>(n % 53)};
    // Point 4 gets the indices 12 and 5, point 5 gets 15 and 7: they aren't kept below
    // NUM_MATRICES here.
    cEngine.AddPoint(sWind, cPosition, {static_cast<float>(n % 11) / 11.0f, static_cast<float>(n % 7) / 7.0f},
                     {n * 3, n * 7 / 5});
  }
  return sWind;
}

void BendLeaves(benchmark::State& state) {
  const CWindMatrices cMatrices = SwayingMatrices();
  CWindEngine cEngine(cMatrices);
  cEngine.SetMatrixRange(0, NUM_MATRICES);
  const SSylWindPoints sWind = Leaves(cEngine, state.range(0));
  std::vector<SylVec3> vPoints(sWind.m_vRest.size());
  for (auto _ : state) {
    cEngine.Bend(sWind, vPoints);
    // Makes the written points count as used, so that the compiler can't drop the work.
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BendLeaves)->RangeMultiplier(10)->Range(1000, 1'000'000);

// What it costs to touch the same points without bending them.
void CopyLeaves(benchmark::State& state) {
  const CWindMatrices cMatrices;
  const SSylWindPoints sWind = Leaves(CWindEngine(cMatrices), state.range(0));
  std::vector<SylVec3> vPoints(sWind.m_vRest.size());
  for (auto _ : state) {
    for (size_t i = 0; i < vPoints.size(); ++i) {
      const auto& af = sWind.m_vRest[i].m_af;
      vPoints[i] = {af[0], af[1], af[2]};
    }
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(CopyLeaves)->RangeMultiplier(10)->Range(1000, 1'000'000);

}  // namespace
}  // namespace Sylvrane

BENCHMARK_MAIN();
