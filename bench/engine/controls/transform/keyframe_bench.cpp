/*
 * Times keyframe animation at three levels: the interpolation alone, the update of one control on
 * a node, and a scene of 10,000 animated nodes. MakeControl supplies evenly spaced keys to them
 * all. Time advances a little with each pass and wraps round, so that successive calls mostly fall
 * between the same or neighbouring keys.
 */
#include <benchmark/benchmark.h>

#include "engine/controls/transform/keyframe_control.h"
#include "engine/core/spatial/node.h"

namespace QV {
namespace {

constexpr Time KEY_DISTANCE = 100;

CPointer<CKeyframeControl> MakeControl(int keys) {
  auto control = MakeObject<CKeyframeControl>();
  for (int i = 0; i < keys; ++i) {
    auto& key = control->RtsKeys.emplace_back();
    // Times rise with the index: 100 keys stand at 0, 100 and so on to 9900.
    key.Time = i * KEY_DISTANCE;
    key.Translate = {static_cast<float>(i), 0, 0};
    key.Rotate = CQuaternion::MakeRotationAxis({1, 2, 3}, static_cast<float>(i) * 0.3f);
  }
  return control;
}

void EvaluateKeyframes(benchmark::State& state) {
  constexpr int keys = 100;
  const auto node = MakeObject<CNode>();
  const auto control = MakeControl(keys);
  static_cast<void>(node->AddControl(control));
  Time time = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(control->UpdateControls(time));
    // Wraps at 10000, so the times 9901 to 9999 lie beyond the last key.
    if (++time == keys * KEY_DISTANCE) time = 0;
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(EvaluateKeyframes);

void InterpolateKeyframes(benchmark::State& state) {
  constexpr int keys = 100;
  const auto control = MakeControl(keys);
  Time time = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(control->InterpolateKeys(time));
    if (++time == keys * KEY_DISTANCE) time = 0;
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(InterpolateKeyframes);

// A hundred groups of a hundred nodes, each moved by a control of its own.
void UpdateScene(benchmark::State& state) {
  const auto root = MakeObject<CNode>();
  std::vector<CPointer<CNode>> nodes;
  for (int i = 0; i < 10000; ++i) {
    nodes.push_back(MakeObject<CNode>());
    static_cast<void>(nodes.back()->AddControl(MakeControl(20)));
    // Every hundredth node heads a group under the root, and the next 99 go below it: node 257
    // becomes a child of node 200. The head is always in the list already.
    static_cast<void>((i % 100 ? nodes[i - i % 100] : root)->AddChild(nodes.back()));
  }
  Time time = 0;
  for (auto _ : state) {
    // Goes through the flat list, not down from the root.
    for (const CPointer<CNode>& node : nodes) static_cast<void>(node->UpdateControls(time));
    time = (time + 16) % 2000;
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(nodes.size()));
}
BENCHMARK(UpdateScene)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV
