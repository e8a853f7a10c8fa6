#include "engine/controls/transform/active_starts.h"

#include <algorithm>

namespace QV {
namespace {

using ActiveStart = CControl::ActiveStart;

// One of the two lists, and how far it has been taken over.
struct Side {
  const std::vector<ActiveStart>& Starts;
  size_t Next = 0;

  bool HasNext() const { return Next < Starts.size(); }

  // A priority holds until the next start.
  float PriorityAt(Time time) const {
    size_t end = Next;
    while (end < Starts.size() && !IsBefore(time, Starts[end].Start)) ++end;
    return end ? Starts[end - 1].Priority : 0;
  }
};

}  // namespace

std::vector<ActiveStart> MergeActiveStarts(const std::vector<ActiveStart>& a,
                                           const std::vector<ActiveStart>& b, float range) {
  if (a.empty()) return b;
  if (b.empty()) return a;
  std::vector<ActiveStart> merged;
  Side first{a}, second{b};
  const Side* last = nullptr;  // whose start was taken last
  const auto take = [&](const Side& side, const ActiveStart& start) {
    merged.push_back(start);
    last = &side;
  };

  while (first.HasNext() && second.HasNext()) {
    Side& event = IsBefore(first.Starts[first.Next].Start, second.Starts[second.Next].Start) ? first : second;
    const Time time = event.Starts[event.Next].Start;
    const float firstPriority = first.PriorityAt(time), secondPriority = second.PriorityAt(time);
    Side& winner = firstPriority == secondPriority ? event : firstPriority > secondPriority ? first : second;
    const float priority = std::max(firstPriority, secondPriority);

    if (last && last != &winner && IsBefore(merged.back().Start, time)) {
      const auto since = static_cast<float>(SubtractTimes(time, merged.back().Start));
      take(winner, {time, priority, std::min(range, since)});
      ++event.Next;
    } else if (last && &event != &winner) {
      ++event.Next;
    } else {
      const ActiveStart& start = winner.Starts[winner.Next++];
      take(winner, {start.Start, priority, start.Range});
    }
  }

  Side& rest = first.HasNext() ? first : second;
  for (; rest.HasNext(); ++rest.Next) {
    const ActiveStart& start = rest.Starts[rest.Next];
    if (last == &rest || start.Priority > merged.back().Priority) take(rest, start);
  }
  return merged;
}

}  // namespace QV
