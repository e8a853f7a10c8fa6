#pragma once

#include "engine/controls/node/hold_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

struct CNodeSelKey : StoredKey<CNodeSelKey, CTimeKey, "CNodeSelControl", "CSelKey"> {
  int32_t Sel = 0;  // a negative one shows no child

  static void ForEachField(auto visit) { visit(u"Sel", &CNodeSelKey::Sel); }
};

// Keys which child a selector node shows, and tells the node since when. Frequency doesn't count.
class CNodeSelControl : public Stored<CNodeSelControl, CHoldControl<CNodeSelKey>, "CNodeSelControl", 1, 2> {
 public:
  using CSelKey = CNodeSelKey;

  // The bits of the node's SelNodeNo that this control sets: all of them where the layout has no mask. Else a
  // new control sets none: a plain choice takes UINT32_MAX.
  uint32_t Mask = Info.Version() < 102 ? UINT32_MAX : 0;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  bool IsDefinedAt(Time time) const override { return HasBegun(time); }
  int QueryLatestEvent(Time time, Activity& best) const override { return QueryLatestKey(time, best); }

  // Since when the keys up to this one have the same Sel: 0 if from the first one on.
  Time GetRunStartTime(size_t index) const;
};

}  // namespace QV
