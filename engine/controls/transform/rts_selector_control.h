#pragma once

#include <vector>

#include "engine/controls/layer.h"
#include "engine/controls/transform/rts_control.h"
#include "engine/core/animation/time_key.h"

namespace QV {

// Shows the channel with the highest priority, and blends ahead to the one that takes over from it.
class CRTSSelectorControl
    : public Stored<CRTSSelectorControl, CLayer<CRTSControl>, "CRTSSelectorControl", 2, 2> {
 public:
  float fTransitionTime = 200;  // how long before; near zero, it cuts
  ETransitionType TransitionType = ETransitionType::TT_EASE_IN_OUT;
  int32_t LastActiveChannel = 0;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;
  void CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const override;

 private:
  // What is shown at a time: a channel, and within the transition also its successor, as that will be when it
  // takes over.
  struct Blend {
    size_t Channel, Next;
    Time Local, Start;
    float Weight;
  };
  Blend ChooseChannels(Time time);

  // The channel that acts at a time, and since when.
  struct Selection {
    size_t Channel = 0;
    Activity Best{TIME_BEFORE_ZERO, TIME_ENDLESS, 0};
    bool IsExact = false;
  };
  Selection Select(Time time);
  Selection HandOver(const Selection& selection, Time time);
  void SearchAt(Time time, Selection& selection);
  Time FindShownSince(const Selection& selection, Time end);

  // The channel that takes over from another one, and when.
  struct Successor {
    size_t Channel;
    Time Start;
  };
  Successor FindSuccessor(const Selection& selection, Time time) const;
};

}  // namespace QV
