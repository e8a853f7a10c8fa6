#pragma once

#include <vector>

#include "engine/controls/layer.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// Evaluates the channel that its keys name, or the next one that is Active. What a channel keeps for
// ApplyData doesn't reach the target.
class CDataSwitcherControl
    : public Stored<CDataSwitcherControl, CLayer<CDataControl>, "CDataSwitcherControl", 1, 1> {
 public:
  struct CChannelKey : StoredKey<CChannelKey, CTimeKey, "CDataSwitcherControl", "CChannelKey"> {
    int32_t Channel = 0;

    static void ForEachField(auto visit) { visit(u"Channel", &CChannelKey::Channel); }
  };

  std::vector<CChannelKey> Keys;  // in the order of their times
  Personal<int32_t> LastKeyIndex;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_OK; }
};

}  // namespace QV
