/*
 * Times the stream with two opposite loads: a great many tiny linked objects, where the work for
 * each object counts, and one mesh of four million vertices, where the bytes do. The content is
 * built before the clock starts, and files live in memory, so no disk is involved. Object
 * benchmarks report items, mesh benchmarks bytes, to be held against the plain copy.
 */
#include <benchmark/benchmark.h>

#include <vector>

#include "bench/engine/core/load_bench.h"
#include "engine/core/core_classes.h"
#include "engine/core/records/raw_data.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh_data.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

// Nodes with small records, each linked to the next.
CPointer<CBase> MakeObjects(int64_t count) {
  auto root = MakeObject<CNode>();
  CPointer<CNode> node;
  for (int64_t i = 0; i < count; ++i) {
    // True at once for zero, so a node exists before the first record. Every thousand objects are
    // one node and 999 records; the root isn't counted.
    if (i % 1000 == 0) {
      node = MakeObject<CNode>();
      static_cast<void>(root->AddChild(node));
      continue;
    }
    const auto data = MakeObject<CRawData>();
    // Puts the record at the head of the chain. The old head must be linked before it is replaced,
    // or the rest of the chain would be lost.
    data->NextRecord = node->CustomData;
    node->CustomData = data;
  }
  return root;
}

void LoadObjects(benchmark::State& state) {
  RegisterCoreClasses();
  const Bytes file = SaveRoot(MakeObjects(state.range(0)));
  MeasureLoad(state, file);
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(LoadObjects)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void SaveObjects(benchmark::State& state) {
  CStream stream;
  static_cast<void>(stream.AddRoot(MakeObjects(state.range(0))));
  uint32_t size = 0;
  // Asked once, after the root is added; all passes then write into the same buffer, so its
  // allocation isn't timed.
  static_cast<void>(stream.GetSaveSize(size));
  Bytes file(size);
  for (auto _ : state) {
    uint64_t written = 0;
    CMemoryIo io(file, written);
    // The stream gets the address of a local that dies with the pass, so each pass must set its
    // own before saving.
    stream.SetIo(&io);
    if (stream.Save(PARSE_ALL).Failed()) state.SkipWithError("save");
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(SaveObjects)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

CPointer<CTriMeshData> MakeMesh(size_t vertices) {
  auto mesh = MakeObject<CTriMeshData>();
  static_cast<void>(mesh->XYZ.Set(vertices));
  static_cast<void>(mesh->Normal.Set(vertices));
  static_cast<void>(mesh->VertexXYZMap.Set(vertices));
  static_cast<void>(mesh->SetTriangleQuantity(2 * vertices));
  return mesh;
}

constexpr size_t MESH_VERTICES = 4'000'000;

// The yardstick: the bytes of the mesh file, copied into new memory.
void CopyMeshBytes(benchmark::State& state) {
  const Bytes file = SaveRoot(MakeMesh(MESH_VERTICES));
  for (auto _ : state) {
    // New in each pass, so that allocating and freeing count here as they do in loading.
    CBuffer<std::byte> copy;
    benchmark::DoNotOptimize(copy.Set(file.size(), file.data()));
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(file.size()));
}
BENCHMARK(CopyMeshBytes)->Unit(benchmark::kMillisecond);

void LoadMesh(benchmark::State& state) {
  RegisterCoreClasses();
  const Bytes file = SaveRoot(MakeMesh(MESH_VERTICES));
  for (auto _ : state) {
    // Destroyed inside the timed part, so letting go of the mesh counts here, unlike in
    // MeasureLoad.
    CStream stream;
    if (Load(stream, file).Failed()) state.SkipWithError("load");
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(file.size()));
}
BENCHMARK(LoadMesh)->Unit(benchmark::kMillisecond);

void SaveMesh(benchmark::State& state) {
  CStream stream;
  static_cast<void>(stream.AddRoot(MakeMesh(MESH_VERTICES)));
  uint32_t size = 0;
  static_cast<void>(stream.GetSaveSize(size));
  for (auto _ : state) {
    // Made within the pass, so unlike in SaveObjects the cost of new memory is part of the figure.
    CBuffer<std::byte> file;
    file.Overwrite(size);
    uint64_t written = 0;
    CMemoryIo io(std::span(file.data(), file.size()), written);
    stream.SetIo(&io);
    if (stream.Save(PARSE_ALL).Failed()) state.SkipWithError("save");
  }
  state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(SaveMesh)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV

BENCHMARK_MAIN();
