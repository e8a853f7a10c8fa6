/*
 * Times a morph control on a mesh of 50,000 vertices beside two bare loops that do the same
 * multiply and add. Face builds mesh, control and targets before the clock starts, and each
 * benchmark makes one of its own. Rates are given per delta of the acting channels, so that
 * results for different run lengths can be compared although they leave different numbers of
 * deltas.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "engine/controls/morph/morpher_control.h"
#include "engine/core/spatial/tri_mesh.h"

namespace QV {
namespace {

constexpr size_t VERTICES = 50000;
constexpr size_t ACTING = 10;
constexpr float WEIGHT = 0.25f;

// Moves every other stretch of vertices; the stretches are of random lengths around `run`.
CPointer<CMorphData> MakeTarget(size_t run, std::mt19937& random) {
  auto data = MakeObject<CMorphData>();
  static_cast<void>(data->DeltaVertices.Set(VERTICES));
  // For a run of 2 the lengths are 1 to 3, for 64 they are 32 to 96. For 100000 the least is
  // 50,000, so one stretch covers the whole mesh.
  std::uniform_int_distribution<size_t> length(run - run / 2, run + run / 2);
  // The start moves twice a round: by the filled stretch in the body, then by a random gap here,
  // which stays unmoved.
  for (size_t start = 0; start < VERTICES; start += length(random)) {
    // Cuts the last stretch at the end of the array, which the fill would otherwise overrun.
    const size_t count = std::min(length(random), VERTICES - start);
    std::fill_n(data->DeltaVertices.data() + start, count, CVector3<float>{1, 2, 3});
    start += count;
  }
  // Has to come after the filling, since it works on the finished deltas.
  static_cast<void>(data->CompactDeltas());
  return data;
}

// The arguments are the length of the runs, and the number of channels, of which ten act.
struct Face {
  CPointer<CTriMesh> mesh = MakeObject<CTriMesh>();
  CPointer<CMorpherControl> morpher = MakeObject<CMorpherControl>();
  int64_t actingDeltas = 0;

  explicit Face(const benchmark::State& state) {
    // Seeded by default, so equal arguments give equal targets in every benchmark.
    std::mt19937 random;
    static_cast<void>(mesh->ResizeWorldXYZ(VERTICES));
    static_cast<void>(mesh->AddControl(morpher));
    static_cast<void>(morpher->Weights.Set(static_cast<size_t>(state.range(1))));
    while (morpher->ChannelMorphData.size() < morpher->Weights.size())
      morpher->ChannelMorphData.push_back(MakeTarget(static_cast<size_t>(state.range(0)), random));
    // Ten weights, however many channels there are; the rest only add to what the control has to
    // go through.
    morpher->SetWeights(std::vector(ACTING, WEIGHT));
    // Counted after compaction. It reads the first ten channels unasked, so the second argument
    // must be at least 10.
    for (size_t i = 0; i < ACTING; ++i)
      actingDeltas += std::ssize(morpher->ChannelMorphData[i]->DeltaVertices);
  }
};

void Morpher(benchmark::State& state) {
  const Face face(state);
  for (auto _ : state) benchmark::DoNotOptimize(face.morpher->ApplyControls(0));
  state.SetItemsProcessed(state.iterations() * face.actingDeltas);
}
// The last two keep the run at 64 and raise only the channels, which shows the cost of idle ones.
BENCHMARK(Morpher)->ArgsProduct({{2, 4, 8, 16, 32, 64, 100000}, {10}})->Args({64, 50})->Args({64, 500});

// The same deltas, without the runs that say where they belong.
void PlainLoop(benchmark::State& state) {
  const Face face(state);
  const std::span<CVector3<float>> positions(face.mesh->WorldXYZ);
  for (auto _ : state) {
    for (size_t channel = 0; channel < ACTING; ++channel) {
      const std::span<const CVector3<float>> deltas = face.morpher->ChannelMorphData[channel]->DeltaVertices;
      const float weight = face.morpher->Weights[channel];
      for (size_t i = 0; i < deltas.size(); ++i) positions[i] += deltas[i] * weight;
    }
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * face.actingDeltas);
}
BENCHMARK(PlainLoop)->ArgsProduct({{2, 4, 64, 100000}, {10}});

// The same deltas, each to its own vertex.
void PlainLoopOverRuns(benchmark::State& state) {
  const Face face(state);
  const std::span<CVector3<float>> positions(face.mesh->WorldXYZ);
  for (auto _ : state) {
    for (size_t channel = 0; channel < ACTING; ++channel) {
      const CMorphData& data = *face.morpher->ChannelMorphData[channel];
      const CVector3<float>* delta = data.DeltaVertices.data();
      const float weight = face.morpher->Weights[channel];
      // The delta pointer runs straight on from run to run while the positions jump, so the counts
      // of the runs must add up to the number of deltas.
      for (const auto [start, count] : data.IndexRuns) {
        for (CVector3<float>& position : positions.subspan(start, count)) position += *delta++ * weight;
      }
    }
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * face.actingDeltas);
}
BENCHMARK(PlainLoopOverRuns)->ArgsProduct({{2, 4, 64}, {10}});

}  // namespace
}  // namespace QV
