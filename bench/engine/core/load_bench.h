#pragma once

#include <benchmark/benchmark.h>

#include "tests/engine/core/content.h"

namespace QV::Testing {

// Loads a file again and again. Letting go of the objects doesn't count.
inline void MeasureLoad(benchmark::State& state, const Bytes& file) {
  for (auto _ : state) {
    CStream stream;
    if (Load(stream, file).Failed()) state.SkipWithError("load");
    state.PauseTiming();
    stream.Reset();
    state.ResumeTiming();
  }
}

}  // namespace QV::Testing
