#pragma once

#include <vector>

#include "engine/controls/transform/rts_control.h"
#include "engine/controls/weight_layer.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// In which order the channels constrain each other's weights, and how weights go from key to key.
enum class ELayerType : int32_t { LAYER_TYPE_BACKWARD_CONSTRAINT, LAYER_TYPE_FORWARD_CONSTRAINT };
enum class ELayerTransition : int32_t { LAYER_TRANSITION_WEIGHT, LAYER_TRANSITION_RTS };

struct CRTSLayerWeightKey : StoredKey<CRTSLayerWeightKey, CTransitionKey, "CRTSLayerControl", "CWeightKey"> {
  float Weight = 1;
  float Constraint = 1;  // what is left of the weights of the channels after this one, or before it

  static void ForEachField(auto visit) {
    visit(u"Weight", &CRTSLayerWeightKey::Weight);
    visit(u"Constraint", &CRTSLayerWeightKey::Constraint);
  }
};

// Stacks its channels: the weighted transforms follow on each other.
class CRTSLayerControl : public Stored<CRTSLayerControl, CWeightLayer<CRTSControl, CRTSLayerWeightKey>,
                                       "CRTSLayerControl", 2, 8> {
 public:
  using CWeightKey = CRTSLayerWeightKey;

  ELayerType LayerType = ELayerType::LAYER_TYPE_FORWARD_CONSTRAINT;
  ELayerTransition LayerTransition = ELayerTransition::LAYER_TRANSITION_WEIGHT;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override {
    return RaiseChannelDepths(ScaleTime(time), depth);
  }

 private:
  struct Share {
    float Weight;
    float Constraint;
  };
  Share ShareAt(size_t channel, Time time);
  std::vector<float> WeightsAt(Time time);

  void TransferColumns(Record& record);
  void TransferTable(Record& record);
  void ComputeConstraints(bool fromWeights);
};

}  // namespace QV
