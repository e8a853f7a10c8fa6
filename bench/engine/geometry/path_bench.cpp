/*
 * Times a path in use and in repair: finding a point by its share of the length, evaluating the
 * full placement in the world, and refitting after an edit. MakeRoad builds the path and updates
 * it once before anything is measured. The evaluations share Run, which feeds them the same random
 * shares whatever the number of control points.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "engine/geometry/path.h"

namespace QV {
namespace {

// A winding road of so many control points.
CPointer<CPath> MakeRoad(int64_t controls) {
  CPointer<CPath> path = MakeObject<CPath>();
  for (int64_t i = 0; i < controls; ++i) {
    const auto n = static_cast<float>(i);
    path->CtrlXYZ.push_back({100 * n, 80 * std::sin(n), 20 * std::cos(2 * n)});
    path->CtrlUp.push_back(CQuaternion::MakeRotationAxis({1, 0, 0}, std::sin(n) / 2));
  }
  // Comes after all the points are in, since the evaluations work on the updated path.
  static_cast<void>(path->Update());
  return path;
}

void Run(benchmark::State& state, auto evaluate) {
  const CPointer<CPath> path = MakeRoad(state.range(0));
  std::mt19937 engine;
  // Drawn beforehand, so that the random numbers cost nothing in the timed loop.
  std::vector<float> parts(1 << 16);
  for (float& part : parts) part = std::uniform_real_distribution<float>(0, 1)(engine);
  for (auto _ : state) {
    for (const float part : parts) evaluate(*path, part);
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(parts.size()));
}

void FindPoint(benchmark::State& state) {
  Run(state, [](const CPath& path, float part) {
    CVector3<float> point;
    benchmark::DoNotOptimize(path.GetPointAtLength(part, point));
    benchmark::DoNotOptimize(point);
  });
}
BENCHMARK(FindPoint)->Arg(2)->Arg(10)->Arg(100);

void EvaluateInWorld(benchmark::State& state) {
  Run(state, [](const CPath& path, float part) {
    CVector3<float> point, direction;
    CQuaternion up;
    benchmark::DoNotOptimize(path.EvaluateWorld(part, point, direction, up));
    benchmark::DoNotOptimize(point);
    benchmark::DoNotOptimize(direction);
    benchmark::DoNotOptimize(up);
  });
}
BENCHMARK(EvaluateInWorld)->Arg(2)->Arg(10)->Arg(100);

// After one control point in the middle has moved.
void RefitPath(benchmark::State& state) {
  const CPointer<CPath> path = MakeRoad(state.range(0));
  const auto moved = static_cast<int32_t>(state.range(0) / 2);
  for (auto _ : state) {
    // The point is never put back, so each pass refits a path that has really changed.
    path->CtrlXYZ[static_cast<size_t>(moved)].z += 0.01f;
    // Names the one point that moved, for 10 control points number 5, where MakeRoad updates
    // without an index.
    static_cast<void>(path->Update(moved));
  }
  // Counts the entries of Length, not the control points.
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(path->Length.size()));
}
BENCHMARK(RefitPath)->Arg(10)->Arg(100);

}  // namespace
}  // namespace QV
