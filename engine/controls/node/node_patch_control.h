#pragma once

#include <vector>

#include "engine/controls/node/combination_map.h"
#include "engine/controls/node/hold_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

struct CNodePatchKey : StoredKey<CNodePatchKey, CTimeKey, "CNodePatchControl", "CPatchObjKey"> {
  std::vector<PatchPair> Pairs;

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

// Keys the patches of a node. Evaluating leaves the key in force at LastIndex, and the target as it is.
class CNodePatchControl
    : public Stored<CNodePatchControl, CHoldControl<CNodePatchKey>, "CNodePatchControl", 1, 0> {
 public:
  using CPatchObjKey = CNodePatchKey;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  bool IsDefinedAt(Time time) const override { return HasBegun(ScaleTime(time)); }
  int QueryLatestEvent(Time time, Activity& best) const override;
};

}  // namespace QV
