/*
 * Times height and normal queries on a terrain of random heights, with a bare read of one sample
 * as the limit. Run makes the terrain and the grid, then passes the same 65,536 random places to
 * whichever query it is given. The items reported are single queries.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "engine/geometry/height_grid.h"

namespace QV {
namespace {

struct Terrain {
  std::vector<float> heights = std::vector<float>(HeightGrid::SIDE * HeightGrid::SIDE);
  std::vector<CVector2> places = std::vector<CVector2>(1 << 16);

  Terrain() {
    std::mt19937 engine;
    // SIDE samples span SIDE - 1 spacings, so the places stay on the grid. The queries rely on
    // that, as they use the result of At without a check.
    std::uniform_real_distribution<float> height(0, 500),
        place(0, HeightGrid::SPACING * (HeightGrid::SIDE - 1));
    for (float& h : heights) h = height(engine);
    for (CVector2& p : places) p = {place(engine), place(engine)};
  }
};

void Run(benchmark::State& state, auto query) {
  const Terrain terrain;
  // Takes the heights by pointer, so the terrain is declared first and outlives it.
  const HeightGrid grid{terrain.heights.data(), {}, false};
  for (auto _ : state) {
    for (const CVector2& place : terrain.places) benchmark::DoNotOptimize(query(grid, place));
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(terrain.places.size()));
}

void QueryHeights(benchmark::State& state) {
  Run(state, [](const HeightGrid& grid, const CVector2& place) { return grid.At(place.x, place.y)->Height; });
}
BENCHMARK(QueryHeights);

void QueryNormals(benchmark::State& state) {
  Run(state,
      [](const HeightGrid& grid, const CVector2& place) { return grid.At(place.x, place.y)->Normal(); });
}
BENCHMARK(QueryNormals);

// The machine's own limit: the same samples, just read.
void ReadHeights(benchmark::State& state) {
  Run(state, [](const HeightGrid& grid, const CVector2& place) {
    // The cast cuts off the fraction: a place 2.7 spacings along reads column 2.
    const auto column = static_cast<size_t>(place.x / HeightGrid::SPACING);
    const auto row = static_cast<size_t>(place.y / HeightGrid::SPACING);
    return grid.Heights[row * HeightGrid::SIDE + column];
  });
}
BENCHMARK(ReadHeights);

}  // namespace
}  // namespace QV

BENCHMARK_MAIN();
