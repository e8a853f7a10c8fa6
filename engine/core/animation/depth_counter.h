#pragma once

#include <algorithm>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "base/result.h"
#include "engine/core/time.h"

namespace QV {

class CSpatial;
class CTamor;

// What a selector hides stands still, unless an object that is shown follows it.
struct WokenObjects {
  std::vector<CSpatial*> InOrder;
  std::unordered_set<const CSpatial*> Known;  // whether they had to be woken or not
};

// Counts how late an object has to be evaluated: after all that it reads. Objects can follow each other in
// rows of any length, and in rings, so their depths are settled in a loop and not by recursion.
class DepthCounter {
 public:
  // Raises the counter to the depth that an object needs, asking those that it reads.
  using Compute = Result (*)(CTamor& object, Time time, DepthCounter& depth);

  DepthCounter(int32_t value = 0) : value(value) {}
  explicit DepthCounter(WokenObjects& woken) : woken(&woken) {}
  operator int32_t() const { return value; }

  void RaiseTo(int32_t depth) { value = std::max(value, depth); }

  // To the depth that an object keeps in `kept`, which is computed first while the object is Dirty. All are
  // asked for the time of the first one: a control has a time of its own, but what it reads hasn't.
  Result RaiseToKept(CTamor& object, int32_t& kept, Time time, Compute compute);

  // Who needs an object that may be hidden wants it to be evaluated in that case, too.
  void WakeIfHidden(CSpatial& object);

  // Above what `ask` raises a counter of its own to.
  template <typename Ask>
  Result RaiseAbove(Ask ask) {
    DepthCounter other = *this;
    other.value = 0;
    const Result result = ask(other);
    if (result.Ok()) RaiseTo(other + 1);
    return result.Failed() ? result : QV_S_OK;
  }

 private:
  struct Job {
    CTamor* object;
    int32_t* kept;
    Compute compute;
    bool begun = false;
  };

  Result Settle(Job job, Time time) const;

  int32_t value = 0;
  std::vector<Job>* waiting = nullptr;  // of the loop that asks
  WokenObjects* woken = nullptr;
};

}  // namespace QV
