#pragma once

#include <vector>

#include "engine/controls/data/cut_clip.h"
#include "engine/core/animation/data_control.h"

namespace QV {

// Plays data controls of any kind as clips, without blending them.
class CDataClipControl : public Stored<CDataClipControl, CCutClip<CDataControl>, "CDataClipControl", 2, 2> {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyData() override;  // of the source that was evaluated

  Result UpdatePriority(Time time) override { return UpdateClipPriority(time); }  // whatever the Frequency
  int QueryLatestEvent(Time time, Activity& best) const override { return QueryLatestClipEvent(time, best); }
  void CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const override {
    CollectClipStarts(time, duration, starts);
  }
  bool IsPersistentAt(Time time) const override { return IsClipPersistentAt(ScaleTime(time)); }
  float GetPriorityAt(Time time) const override { return GetClipPriorityAt(ScaleTime(time)); }

 protected:
  const CClipKey* GetLastClip() const;  // null when LastClip names none
};

}  // namespace QV
