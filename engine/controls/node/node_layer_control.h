#pragma once

#include <vector>

#include "engine/controls/node/hold_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

struct CNodeLayerKey : StoredKey<CNodeLayerKey, CTimeKey, "CNodeLayerControl", "CLayerKey", 1, 1> {
  uint32_t Layer = 0;
  std::vector<int32_t> RelativeLayer;  // an empty one leaves that of the keys before in force

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

// Keys the layer in which a selector node is drawn. Frequency only counts in the queries, which answer in the
// times of the keys.
class CNodeLayerControl
    : public Stored<CNodeLayerControl, CHoldControl<CNodeLayerKey>, "CNodeLayerControl", 1, 1> {
 public:
  using CLayerKey = CNodeLayerKey;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  bool IsDefinedAt(Time time) const override { return HasBegun(ScaleTime(time)); }
  int QueryLatestEvent(Time time, Activity& best) const override {
    return QueryLatestKey(ScaleTime(time), best);
  }
};

}  // namespace QV
