/*
 * Provides a data source for control tests that answers as told and keeps the last evaluated time
 * and the number of writes.
 */
#pragma once

#include <optional>
#include <utility>

#include "engine/core/animation/data_control.h"
#include "engine/core/record.h"

namespace QV::Testing {

// A source that tells what it was asked to do.
class CProbe : public Stored<CProbe, CDataControl, "CProbe", 1, 0> {
 public:
  Time Start = 0;
  Result Answer = QV_S_OK;
  int Writes = 0;

  // Empties the stored time, so a second call without an evaluation in between gives nothing.
  std::optional<Time> TakeTime() { return std::exchange(evaluated, {}); }

  Result ApplyControls(Time time) override {
    evaluated = time;
    return Answer;
  }
  Result ApplyData() override {
    ++Writes;
    return Answer;
  }
  Time GetEndTime() const override { return 1000; }
  bool IsDefinedAt(Time time) const override { return time >= Start; }

 private:
  std::optional<Time> evaluated;
};

}  // namespace QV::Testing
