#include <benchmark/benchmark.h>

#include "engine/trees/runtime/sylvrane_rt.h"
#include "tests/engine/trees/runtime/sample_tree.h"

namespace Sylvrane {
namespace {

// From the loaded model to the geometry of all levels of detail. With the density, triangles go up as its
// square and the places tried for leaves as its cube: a dense tree costs more for each triangle.
void ComputeTree(benchmark::State& state) {
  const Bytes vModel = SampleTree({.m_fDensity = static_cast<float>(state.range(0)) / 100.0f});
  size_t nTriangles = 0, nLeaves = 0;
  for (auto _ : state) {
    state.PauseTiming();
    auto pTree = std::make_unique<CSylvraneRT>();
    if (!pTree->LoadTree(vModel)) return state.SkipWithError("The model doesn't load.");
    state.ResumeTiming();
    if (!pTree->Compute(nullptr, 1, true)) return state.SkipWithError("The tree doesn't grow.");
    state.PauseTiming();
    CSylvraneRT::SGeometry sGeometry;
    pTree->GetGeometry(sGeometry, CSylvraneRT::Branches | CSylvraneRT::Leaves);
    nTriangles = sGeometry.m_sBranches.m_pGeometry->m_vLevels[0].CountTriangles();
    nLeaves = sGeometry.m_sLeaves.m_sLevels[0].m_vCenters.size();
    pTree.reset();
    state.ResumeTiming();
  }
  state.counters["triangles"] = static_cast<double>(nTriangles);
  state.counters["leaves"] = static_cast<double>(nLeaves);
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(nTriangles));
}
BENCHMARK(ComputeTree)->Unit(benchmark::kMillisecond)->Arg(50)->Arg(100)->Arg(150)->Arg(200);

void LoadTree(benchmark::State& state) {
  const Bytes vModel = SampleTree();
  for (auto _ : state) benchmark::DoNotOptimize(CSylvraneRT().LoadTree(vModel));
}
BENCHMARK(LoadTree)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Sylvrane
