/*
 * Times loading and saving a generated scene of 200,000 objects, and applying the controls of its
 * lights. MakeScene hangs all objects directly under one root, and the benchmark argument chooses
 * between plain nodes only (0) and half spotlights (1). The scene is built before the timed loop
 * in each case.
 */
#include <benchmark/benchmark.h>

#include "engine/core/core_classes.h"
#include "engine/core/node.h"
#include "engine/scene/light.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

constexpr int64_t ObjectCount = 200'000;

template <typename T>
void AddObjects(CNode& parent, int64_t count) {
  for (int64_t i = 0; i < count; ++i) static_cast<void>(parent.AddChild(MakeObject<T>()));
}

// Half of the objects are lights, or all are plain nodes: the yardstick.
CPointer<CNode> MakeScene(bool withLights) {
  RegisterCoreClasses();
  RegisterSceneObjectClasses();
  auto root = MakeObject<CNode>();
  AddObjects<CNode>(*root, ObjectCount / 2);
  if (withLights) AddObjects<CSpotLight>(*root, ObjectCount / 2);
  else AddObjects<CNode>(*root, ObjectCount / 2);
  return root;
}

void LoadScene(benchmark::State& state) {
  const Bytes file = SaveRoot(MakeScene(state.range(0)));
  for (auto _ : state) {
    CStream stream;
    if (Load(stream, file).Failed()) state.SkipWithError("load");
    // Taking the loaded scene apart isn't timed; the stream that goes out of scope afterwards has
    // already been reset.
    state.PauseTiming();
    stream.Reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * ObjectCount);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(file.size()));
}
BENCHMARK(LoadScene)->ArgName("lights")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void SaveScene(benchmark::State& state) {
  const CPointer<CNode> root = MakeScene(state.range(0));
  CStream stream;
  static_cast<void>(stream.AddRoot(root));
  size_t size = 0;
  // The last size stands for every round, as the same stream is saved each time.
  for (auto _ : state) size = Save(stream).size();
  state.SetItemsProcessed(state.iterations() * ObjectCount);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(size));
}
BENCHMARK(SaveScene)->ArgName("lights")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void EvaluateLights(benchmark::State& state) {
  const CPointer<CNode> root = MakeScene(true);
  for (auto _ : state) {
    // The walk passes the plain nodes too, while the items counted are only the lights: 200,000 /
    // 2 = 100,000 for each iteration.
    for (const CPointer<CSpatial>& light : root->Children) static_cast<void>(light->ApplyControls(0));
  }
  state.SetItemsProcessed(state.iterations() * ObjectCount / 2);
}
BENCHMARK(EvaluateLights)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV

BENCHMARK_MAIN();
