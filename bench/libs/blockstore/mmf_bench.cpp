/*
 * Times the block store behind CMmf: replacing a block and mapping one while many others live, and
 * filling a gigabyte block by block. The last is set against a single mapping of a temporary file,
 * which is the yardstick. Handles are allocated before use and freed at the end of each benchmark
 * or round.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>
#include <vector>

#include "base/files.h"
#include "libs/blockstore/mmf.h"
#include "platform/file_mapping.h"

namespace QV {
namespace {

constexpr uint32_t MEGA = 1 << 20;
constexpr size_t GIGA = 1 << 30;

// Allocating and freeing one block while so many others live.
void AllocAndFree(benchmark::State& state) {
  std::vector<CMmfHandle> live(state.range(0));
  for (CMmfHandle& handle : live) CMmf::MemAlloc(1, handle);
  // The fixed seed picks the same sequence of blocks in every run.
  std::mt19937 random(1);
  for (auto _ : state) {
    CMmfHandle& handle = live[random() % live.size()];
    // The new block takes the slot of the freed one, so the number of live blocks stays at the
    // argument.
    CMmf::MemFree(handle);
    CMmf::MemAlloc(1, handle);
  }
  for (CMmfHandle& handle : live) CMmf::MemFree(handle);
}
BENCHMARK(AllocAndFree)->Arg(100)->Arg(10'000)->Arg(100'000);

void MapAndUnMap(benchmark::State& state) {
  std::vector<CMmfHandle> live(state.range(0));
  for (CMmfHandle& handle : live) CMmf::MemAlloc(1, handle);
  std::mt19937 random(1);
  for (auto _ : state) {
    const CMmfHandle handle = live[random() % live.size()];
    benchmark::DoNotOptimize(CMmf::Map(handle));
    CMmf::UnMap(handle);
  }
  for (CMmfHandle& handle : live) CMmf::MemFree(handle);
}
BENCHMARK(MapAndUnMap)->Arg(100)->Arg(100'000);

// One gigabyte, written in blocks of a megabyte, and the same through a single plain mapping of a file.
void WriteBlocks(benchmark::State& state) {
  std::vector<CMmfHandle> blocks(GIGA / MEGA);
  for (auto _ : state) {
    for (CMmfHandle& handle : blocks) {
      CMmf::MemAlloc(MEGA, handle);
      memset(CMmf::Map(handle), 1, MEGA);
      CMmf::UnMap(handle);
    }
    state.PauseTiming();
    // Frees all 1024 blocks untimed, so that the next round allocates again and doesn't overwrite
    // handles still in use.
    for (CMmfHandle& handle : blocks) CMmf::MemFree(handle);
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * GIGA);
}
BENCHMARK(WriteBlocks)->Unit(benchmark::kMillisecond)->MinWarmUpTime(1)->MinTime(3)->UseRealTime();

void WritePlainMapping(benchmark::State& state) {
  for (auto _ : state) {
    std::string path;
    File file = File::CreateUnique(NativePath(GetTemporaryPath()) + "qv_bench", ".tmp", 0600, path);
    // The name goes at once, while the open file stays usable; its space is given back when
    // mapping and file are closed, even if the run is cut short.
    DeleteFileByPath(std::u16string(path.begin(), path.end()));
    // The file needs its full length before it is written through the mapping, as pages past its
    // end can't be touched.
    if (!file.Resize(GIGA)) return state.SkipWithError("no space");
    FileMapping mapping(file, GIGA);
    memset(mapping.Data(), 1, GIGA);
    state.PauseTiming();
    mapping = {};
    file = {};
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * GIGA);
}
BENCHMARK(WritePlainMapping)->Unit(benchmark::kMillisecond)->MinWarmUpTime(1)->MinTime(3)->UseRealTime();

}  // namespace
}  // namespace QV

BENCHMARK_MAIN();
