#include "engine/core/animation/depth_counter.h"

#include "engine/core/spatial/spatial.h"

namespace QV {

void DepthCounter::WakeIfHidden(CSpatial& object) {
  if (!woken || !woken->Known.insert(&object).second || !object.IsHidden()) return;
  object.Dirty = true;
  woken->InOrder.push_back(&object);
}

Result DepthCounter::RaiseToKept(CTamor& object, int32_t& kept, Time time, Compute compute) {
  if (object.Dirty) {
    const Job job{&object, &kept, compute};
    if (waiting) waiting->push_back(job);
    else if (const Result result = Settle(job, time); result.Failed()) return result;
  }
  RaiseTo(kept);
  return QV_S_OK;
}

// A job that meets Dirty objects waits for them and runs again. In a ring, the second time round finds the
// object begun, and takes it for one that reads nothing.
Result DepthCounter::Settle(Job job, Time time) const {
  std::vector<Job> jobs;
  for (;;) {
    if (job.begun || job.object->Dirty) {
      if (!std::exchange(job.begun, true)) *job.kept = 0;
      job.object->Dirty = false;
      const auto before = std::ssize(jobs);
      DepthCounter depth = *this;
      depth.value = 0;
      depth.waiting = &jobs;
      if (const Result result = job.compute(*job.object, time, depth); result.Failed()) return result;
      if (std::ssize(jobs) == before) {
        *job.kept = depth;
      } else {
        jobs.push_back(job);
        std::reverse(jobs.begin() + before, jobs.end());
      }
    }
    if (jobs.empty()) return QV_S_OK;
    job = jobs.back();
    jobs.pop_back();
  }
}

}  // namespace QV
