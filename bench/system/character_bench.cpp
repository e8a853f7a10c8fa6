#include <benchmark/benchmark.h>

#include "engine/scene/evaluation.h"
#include "tests/system/animated_character.h"

namespace QV {
namespace {

// Bones, morphs, skin, normals and bounds: with the order kept, and with it found anew for each frame.
void CharacterFrame(benchmark::State& state, bool keepsOrder) {
  const Testing::AnimatedCharacter character;
  SceneOrder order;
  Sample::Check(order.Find(*character.Root, 0));
  Time time = 0;
  for (auto _ : state) {
    time = (time + 17) % Sample::END;
    Sample::Check(keepsOrder ? order.Evaluate(time) : EvaluateScene(*character.Root, time));
  }
}
BENCHMARK_CAPTURE(CharacterFrame, KeptOrder, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CharacterFrame, NewOrder, false)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV
