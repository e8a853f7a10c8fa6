#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/layer.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

// Shows one of its channels at a time, as its keys say, and blends from one to the next.
class CRTSSwitcherControl
    : public Stored<CRTSSwitcherControl, CLayer<CRTSControl>, "CRTSSwitcherControl", 1, 1> {
 public:
  struct CSwChannelKey : StoredKey<CSwChannelKey, CTransitionKey, "CRTSSwitcherControl", "CSwChannelKey"> {
    int32_t Channel = 0;

    static void ForEachField(auto visit) { visit(u"Channel", &CSwChannelKey::Channel); }
  };

  std::vector<CSwChannelKey> Keys;  // in the order of their times

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override {
    return RaiseChannelDepths(MapRepeatTime(time), depth);
  }

 private:
  int32_t lastKey = 0;
};

}  // namespace QV
