#pragma once

#include <vector>

#include "engine/controls/layer.h"
#include "engine/controls/material/material_data_control.h"

namespace QV {

// Adds up the values of its channels by their shares, which need not come to 1 and are equal without keys. A
// channel that never was Active has what the material has by then.
class CMaterialLayerControl
    : public Stored<CMaterialLayerControl, CLayer<CMaterialDataControl>, "CMaterialLayerControl", 2, 2> {
 public:
  std::vector<Time> ShareTimes;                  // ascending
  std::vector<std::vector<float>> ShareWeights;  // for each time, by channel; one that is missing is 0
  uint32_t SharedLastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  void KeepOwnValues(CStandardMaterial& material) override;
  void TakeOwnValues(CMaterialValues& values, const CMaterialValues& own) const override;

 protected:
  unsigned ChannelRules() const override { return CLayer::ChannelRules() | Parts::Unresolved; }

 private:
  float GetShare(size_t key, size_t channel) const;
};

}  // namespace QV
