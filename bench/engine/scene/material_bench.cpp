/*
 * Times loading and saving of 100,000 nodes that each carry a material of their own. The scene is
 * built before the clock starts, and both directions work on bytes in memory. Rates are given in
 * objects and in bytes of the file.
 */
#include <benchmark/benchmark.h>

#include "engine/core/core_classes.h"
#include "engine/core/node.h"
#include "engine/scene/scene_classes.h"
#include "engine/scene/standard_material.h"
#include "engine/scene/textures.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

constexpr int64_t NodeCount = 100'000;
// A node and its material make two; the root and the hundred textures are left out.
constexpr int64_t ObjectCount = 2 * NodeCount;

// Each node has a material of its own, with one of a few textures.
CPointer<CNode> MakeNodesWithMaterials() {
  RegisterCoreClasses();
  RegisterSceneObjectClasses();
  std::vector<CPointer<CTextureMap>> textures(100);
  for (CPointer<CTextureMap>& texture : textures) texture = MakeObject<CTextureMap>();
  auto root = MakeObject<CNode>();
  for (size_t i = 0; i < NodeCount; ++i) {
    const auto node = MakeObject<CNode>();
    const auto material = MakeObject<CStandardMaterial>();
    // Textures are shared in turn: node 250 gets number 50, and each serves 1000 materials.
    material->Texture[1] = textures[i % textures.size()];
    node->SubObject = material;
    static_cast<void>(root->AddChild(node));
  }
  return root;
}

void LoadMaterials(benchmark::State& state) {
  const Bytes file = SaveRoot(MakeNodesWithMaterials());
  for (auto _ : state) {
    CStream stream;
    if (Load(stream, file).Failed()) state.SkipWithError("load");
    // Stops the clock while the objects are released, so that only loading is measured.
    state.PauseTiming();
    stream.Reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * ObjectCount);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(file.size()));
}
BENCHMARK(LoadMaterials)->Unit(benchmark::kMillisecond);

void SaveMaterials(benchmark::State& state) {
  CStream stream;
  static_cast<void>(stream.AddRoot(MakeNodesWithMaterials()));
  // Saved once beforehand to get a buffer of the right size, which all passes then overwrite
  // without allocating.
  Bytes file = Save(stream);
  for (auto _ : state) {
    uint64_t written = 0;
    CMemoryIo io(file, written);
    // The io lives for one pass only, so the stream must be given the new one before each save.
    stream.SetIo(&io);
    if (stream.Save(ParseAll).Failed()) state.SkipWithError("save");
  }
  state.SetItemsProcessed(state.iterations() * ObjectCount);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(file.size()));
}
BENCHMARK(SaveMaterials)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV
