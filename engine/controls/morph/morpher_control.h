#pragma once

#include <span>
#include <vector>

#include "engine/controls/morph/morph_data.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// Changes the shape of a geometry by morph targets, each in a channel with a weight. The weights come from
// the morpher's own controls.
class CMorpherControl : public Stored<CMorpherControl, CDataControl, "CMorpherControl", 1, 2> {
 public:
  // Lowers the weight of Channel until it and that of TargetChannel make Maximum at the most, but not below
  // 0. Where the two are one channel, it is that weight's limit.
  struct CConstraintData {
    static constexpr ClassInfo Info{
        "CConstraintData", nullptr, 1, 0,
        NestedClassId(FixedString("CMorpherControl"), FixedString("CConstraintData"))};
    int32_t Channel = -1;
    int32_t TargetChannel = -1;
    float Maximum = 0;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  int32_t Quantity = 0;    // of the channels, for the host
  CBuffer<float> Weights;  // one for each channel
  std::vector<CConstraintData> Constraints;
  std::vector<CPointer<CBase>> OwnedObjects;
  std::vector<CPointer<CMorphData>> ChannelMorphData;  // null for a channel that does nothing

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override;

  // A channel gets 0 where there is no weight or no morph data for it. Then the constraints act, in order.
  void SetWeights(std::span<const float> source);

  Result ApplyControls(Time time) override;  // moves the target's WorldXYZ itself
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }

 private:
  const CMorphData* GetMorphData(size_t channel) const {
    return channel < ChannelMorphData.size() ? ChannelMorphData[channel].Get() : nullptr;
  }
  void Constrain(const CConstraintData& constraint);
};

}  // namespace QV
