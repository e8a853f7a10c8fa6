#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/shapes/group_shape.h"
#include "samples/scene/building.h"

namespace QV {
namespace {

using namespace Sample;

// 20 parts, each of which shows one of its drawings and goes on to the next one in every frame.
CPointer<CNode> MakeFigure(int64_t drawings) {
  auto figure = MakeObject<CNode>();
  for (int part = 0; part < 20; ++part) {
    auto& selector = AddChild<CSelNode>(*figure, u"Part");
    for (int64_t i = 0; i < drawings; ++i) {
      auto& drawing = AddChild<CGroupShape>(selector, u"Drawing");
      auto& shape = Append<CShape>(drawing.Shapes);
      for (int edge = 0; edge < 20; ++edge) Append<CEdge>(shape.Edges).Curves.resize(4);
      Check(drawing.AddShapeInstance(MakeObject<CShapeInstance>()));
    }
  }
  return figure;
}

void TurnPage(CNode& figure) {
  for (CSpatial* part : figure.Children) {
    auto& selector = static_cast<CSelNode&>(*part);
    selector.SelNodeNo = (selector.SelNodeNo + 1) % static_cast<int32_t>(selector.Children.size());
  }
}

// 60 bones, each with so many clips in a selector's channel, a second from one to the next.
CPointer<CNode> MakeSkeleton(int64_t clips) {
  auto skeleton = MakeObject<CNode>();
  for (int bone = 0; bone < 60; ++bone) {
    auto& channel =
        AddChannel<CRTSClipControl>(AddControl<CRTSSelectorControl>(AddChild(*skeleton, u"Bone")));
    Move(AddClip<CKeyframeControl>(channel, 0), END, {}, Vector::ONE);
    while (std::ssize(channel.Clips) < clips)
      AddKey(channel.Clips, static_cast<Time>(channel.Clips.size()) * END).ClipID = 0;
  }
  return skeleton;
}

// How many times as long a frame takes as one of a scene that shows the same and has little else.
template <typename ShowFrame>
void CompareFrames(benchmark::State& state, ShowFrame showFrame) {
  using Clock = std::chrono::steady_clock;
  std::chrono::duration<double> total{}, yardstick{};
  Time time = 0;
  for (auto _ : state) {
    time = (time + 17) % (10 * END);
    const auto start = Clock::now();
    showFrame(true, time);
    const auto middle = Clock::now();
    showFrame(false, time);
    yardstick += Clock::now() - middle;
    total += middle - start;
    state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
  }
  state.counters["ratio"] = total / yardstick;
}

void HiddenDrawings(benchmark::State& state) {
  const CPointer<CNode> figure = MakeFigure(state.range(0)), small = MakeFigure(2);
  CompareFrames(state, [&](bool isLarge, Time time) {
    CNode& shown = isLarge ? *figure : *small;
    TurnPage(shown);
    Check(EvaluateScene(shown, time));
  });
}
BENCHMARK(HiddenDrawings)->Arg(10)->Arg(100)->Arg(400)->UseManualTime()->Unit(benchmark::kMillisecond);

void LongTimeline(benchmark::State& state) {
  constexpr Time few = 36;
  const auto clips = static_cast<Time>(state.range(0));
  const CPointer<CNode> skeleton = MakeSkeleton(clips), small = MakeSkeleton(few);
  CompareFrames(state, [&](bool isLarge, Time time) {  // near the end of either
    Check(EvaluateScene(isLarge ? *skeleton : *small, time + ((isLarge ? clips : few) - 12) * END));
  });
}
BENCHMARK(LongTimeline)->Arg(360)->Arg(3600)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV
