#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/core/animation/data_control.h"

namespace QV {

// Switches a spatial object on and off. Each child stays on, unless it has a control with ReferenceParent,
// which needs no keys.
class CBooleanControl : public Stored<CBooleanControl, CDataControl, "CBooleanControl", 2, 4> {
 public:
  struct CBoolKey : StoredKey<CBoolKey, CTimeKey, "CBooleanControl", "CBoolKey"> {
    bool Boolean = false;

    static void ForEachField(auto visit) { visit(u"Boolean", &CBoolKey::Boolean); }
  };

  std::vector<CBoolKey> Keys;    // in the order of their times
  bool ReferenceParent = false;  // the object is on only while its parent is
  mutable uint32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Result GetDataUpdateDepth(Time time, DepthCounter& depth) override;

  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
  bool IsDefinedAt(Time time) const override { return HasReachedKeys(time, Keys); }
  int QueryLatestEvent(Time time, Activity& best) const override;
};

}  // namespace QV
