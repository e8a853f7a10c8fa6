#include <benchmark/benchmark.h>

#include "engine/trees/runtime/sylvrane_rt.h"
#include "tests/engine/trees/runtime/sample_tree.h"

namespace Sylvrane {
namespace {

size_t CountTriangles(CSylvraneRT& cTree) {
  CSylvraneRT::SGeometry sGeometry;
  cTree.GetGeometry(sGeometry, CSylvraneRT::Branches);
  return sGeometry.m_sBranches.m_pGeometry->m_vLevels[0].CountTriangles();
}

// From the loaded model to the geometry of all levels of detail.
void ComputeTree(benchmark::State& state) {
  const Bytes vModel = SampleTree({.m_fDensity = static_cast<float>(state.range(0)) / 100.0f});
  size_t nTriangles = 0;
  for (auto _ : state) {
    state.PauseTiming();
    auto pTree = std::make_unique<CSylvraneRT>();
    if (!pTree->LoadTree(vModel)) return state.SkipWithError("The model doesn't load.");
    state.ResumeTiming();
    if (!pTree->Compute(nullptr, 1, true)) return state.SkipWithError("The tree doesn't grow.");
    state.PauseTiming();
    nTriangles = CountTriangles(*pTree);
    pTree.reset();
    state.ResumeTiming();
  }
  state.counters["triangles"] = static_cast<double>(nTriangles);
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
