#pragma once

#include "engine/controls/deform/ffd_data_control.h"
#include "engine/controls/weight_layer.h"

namespace QV {

using CFFDLayerWeightKey = CChannelWeightKey<"CFFDDataLayerControl">;

// Adds up the first four points of its channels by their weights, and writes them into its lattice.
class CFFDDataLayerControl
    : public Stored<CFFDDataLayerControl, CWeightLayer<CFFDDataControl, CFFDLayerWeightKey>,
                    "CFFDDataLayerControl", 1, 0> {
 public:
  using CWeightKey = CFFDLayerWeightKey;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
};

}  // namespace QV
