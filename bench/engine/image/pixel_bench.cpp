/*
 * Times conversion and blending of full HD pictures for a table of format pairs, next to a plain
 * memcpy. Pictures are filled with noise before the clock starts, and every figure goes through
 * Report. The pairs are registered while statics are initialised, not with the BENCHMARK macro, so
 * a new row in a table is all that a new case takes.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "engine/image/pixel_buffer.h"

namespace QV {
namespace {

constexpr int32_t WIDTH = 1920, HEIGHT = 1080;

CPixelBuffer MakeNoise(EPixelFormat format) {
  CPixelBuffer buffer;
  // A failed allocation returns the buffer unfilled, as there is nothing to write to.
  if (AllocatePixelBuffer(buffer, WIDTH, HEIGHT, format).Failed()) return buffer;
  std::minstd_rand random(1);
  // Drops the low eight bits, the least random ones of such a simple generator.
  for (size_t i = 0; i < buffer.PixelBytes(); ++i) buffer.data[i] = static_cast<uint8_t>(random() >> 8);
  return buffer;
}

// All figures count the bytes of both pictures.
void Report(benchmark::State& state, const CPixelBuffer& from, const CPixelBuffer& to) {
  // Counts what is read and what is written: BGRA8 to BGR8 makes 4 + 3 bytes a pixel, the plain
  // copy 4 + 4.
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * (from.PixelBytes() + to.PixelBytes())));
}

void PlainCopy(benchmark::State& state) {
  const CPixelBuffer from = MakeNoise(PF_BGRA8);
  CPixelBuffer to = MakeNoise(PF_BGRA8);
  for (auto _ : state) {
    std::memcpy(to.data, from.data, from.PixelBytes());
    benchmark::ClobberMemory();
  }
  Report(state, from, to);
}
BENCHMARK(PlainCopy);

struct Pair {
  const char* name;
  EPixelFormat from, to;
};
constexpr Pair CONVERSIONS[] = {
    {"BGRA8/BGR8", PF_BGRA8, PF_BGR8},     {"BGRA8/RGB8", PF_BGRA8, PF_RGB8},
    {"BGRA8/RGB565", PF_BGRA8, PF_RGB565}, {"BGR8/BGRA8", PF_BGR8, PF_BGRA8},
    {"BGR8/GREY8", PF_BGR8, PF_GREY8},     {"BGR8/RGB565", PF_BGR8, PF_RGB565},
    {"GREY8/BGRA8", PF_GREY8, PF_BGRA8},   {"GREY8/BGR8", PF_GREY8, PF_BGR8},
    {"GREY8/RGB8", PF_GREY8, PF_RGB8},     {"RGB8/BGRA8", PF_RGB8, PF_BGRA8},
    {"RGB8/GREY8", PF_RGB8, PF_GREY8},     {"RGB8/RGB565", PF_RGB8, PF_RGB565},
};
constexpr Pair BLENDS[] = {
    {"BGRA8/BGRA8", PF_BGRA8, PF_BGRA8},
    {"BGR8/BGRA8", PF_BGR8, PF_BGRA8},
    {"BGR8/BGR8", PF_BGR8, PF_BGR8},
    {"BGRA8/BGR8", PF_BGRA8, PF_BGR8},
};

void Convert(benchmark::State& state, const Pair& pair) {
  const CPixelBuffer from = MakeNoise(pair.from);
  CPixelBuffer to = MakeNoise(pair.to);
  for (auto _ : state) {
    // Stricter than Failed(): a success code other than QV_S_OK also stops the benchmark.
    if (ConvertPixelBuffer(from, pair.to, to) != QV_S_OK) state.SkipWithError("not converted");
  }
  Report(state, from, to);
}

void Composite(benchmark::State& state, const Pair& pair, uint8_t opacity) {
  const CPixelBuffer from = MakeNoise(pair.from);
  CPixelBuffer to = MakeNoise(pair.to);
  for (auto _ : state) {
    // The target comes first here, whereas ConvertPixelBuffer takes the source first. Each pass
    // draws over the result of the last.
    if (CompositePixelBuffer(to, 0, 0, from, 0, 0, WIDTH, HEIGHT, opacity) != QV_S_OK)
      state.SkipWithError("not drawn");
  }
  Report(state, from, to);
}

// The value means nothing; its initialiser is there to register the benchmarks before main runs.
const bool REGISTERED = [] {
  for (const Pair& pair : CONVERSIONS)
    benchmark::RegisterBenchmark(("Convert/" + std::string(pair.name)).c_str(), Convert, pair);
  for (const Pair& pair : BLENDS) {
    // Each pair is drawn twice, at full opacity and at 99 of 255, about 39 percent, so the two
    // cases can be told apart.
    benchmark::RegisterBenchmark(("Composite/" + std::string(pair.name)).c_str(), Composite, pair,
                                 uint8_t{255});
    benchmark::RegisterBenchmark(("CompositeFaint/" + std::string(pair.name)).c_str(), Composite, pair,
                                 uint8_t{99});
  }
  return true;
}();

}  // namespace
}  // namespace QV
