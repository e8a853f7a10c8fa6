#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/controls/clip.h"
#include "engine/controls/weight_layer.h"
#include "engine/core/animation/data_control.h"

namespace QV {

// The base of the controls that animate the weights of a CMorpherControl, which is their target.
class CMorphWeightBaseControl
    : public Stored<CMorphWeightBaseControl, CDataControl, "CMorphWeightBaseControl", 1, 0> {
 public:
  std::vector<float> MorphOffset;  // evaluated: the weight of each morph channel

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyData() override;

 protected:
  // A few bytes can ask a layer or a clip control for any number of weights: beyond this one its evaluation
  // answers QV_E_OUTOFRANGE. It is never below the number of the target's channels.
  size_t MostWeights() const;
  uint64_t StepsForWeights() const { return MostWeights() / VALUES_PER_STEP; }

  void ClearWeights() { ResizeWeights(MorphOffset.size()); }
  void ResizeWeights(size_t count) { MorphOffset.assign(count, 0); }
};

// Keys each weight on a track of its own; an empty track gives 0.
class CMorphWeightKeyControl
    : public Stored<CMorphWeightKeyControl, CMorphWeightBaseControl, "CMorphWeightKeyControl", 1, 0> {
 public:
  using CWeightKey = CChannelWeightKey<"CMorphWeightKeyControl", 0>;

  KeyTracks<CWeightKey> WeightKeys;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override;

 private:
  std::vector<uint32_t> lastIndices;  // where the last search ended, in each track
};

// Adds up the weights of its channels, each scaled and moved to a range of the morpher's channels.
class CMorphWeightLayerControl : public Stored<CMorphWeightLayerControl, CLayer<CMorphWeightBaseControl>,
                                               "CMorphWeightLayerControl", 1, 3> {
 public:
  std::vector<uint32_t> BeginChannel;  // where each channel's first weight goes; 0 where the list ends early
  std::vector<float> ChannelWeights;   // what each channel's weights are scaled by; 1 likewise

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !ChannelList.empty() || CLayer::HasContent(); }
  Result PostLoad(const CLoadContext& context) override;

  Result ApplyControls(Time time) override;

 protected:
  unsigned ChannelRules() const override { return CLayer::ChannelRules() | Parts::Unresolved; }
  void ForEachChannelValue(const ChannelValues& values) override;

 private:
  uint64_t BeginOf(size_t index) const { return index < BeginChannel.size() ? BeginChannel[index] : 0; }
  void AddWeightsOf(size_t index);
};

// Plays others of its family as clips. A clip fades into the next one's first frame within the next one's
// TransitionRange before that begins; weights that only one of them has are 0 in the other.
class CMorphWeightClipControl
    : public Stored<CMorphWeightClipControl, CClip<CMorphWeightBaseControl, ClipSearch::ByStart>,
                    "CMorphWeightClipControl", 1, 1> {
 public:
  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor&) override {}
  bool HasContent() override { return !ChannelList.empty() || CClip::HasContent(); }

  Result ApplyControls(Time time) override;

 protected:
  unsigned ChannelRules() const override { return CClip::ChannelRules() | Parts::Unresolved; }

 private:
  Result EvaluateClip(const CClipKey& clip, Time time, std::span<const float>& weights) const;
  Result ShowClip(const CClipKey& clip, Time time);
  Result FadeInto(const CClipKey& next, float share);
};

}  // namespace QV
