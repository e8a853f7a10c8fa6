#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"

namespace QV {

// A data control whose keys each hold until the next one; the first holds ahead of all too. The times of its
// helpers are those of the keys: each class says whether it scales the caller's.
template <typename Key>
class CHoldControl : public CDataControl {
 public:
  std::vector<Key> Keys;               // in the order of their times
  Unassigned<uint32_t> LastIndex = 0;  // of the key that was found last

  void ForEachPart(Parts& parts) override {
    CDataControl::ForEachPart(parts);
    CountValues(parts, Keys.size());  // a search may pass all of them
  }

  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }

 protected:
  // Null without keys.
  const Key* FollowKey(Time time) { return FindKeyInForce(time, Keys, LastIndex.value); }
  bool HasBegun(Time time) const { return HasReachedKeys(time, Keys); }

  int QueryLatestKey(Time time, Activity& best) const {
    if (!HasBegun(time)) return 0;
    uint32_t cursor = LastIndex;
    return OfferKeyEvent(FindKeyInForce(time, Keys, cursor)->Time, Priority, best);
  }
};

}  // namespace QV
