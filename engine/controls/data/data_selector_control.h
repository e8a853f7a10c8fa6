#pragma once

#include "engine/controls/layer.h"
#include "engine/core/animation/data_control.h"

namespace QV {

// Evaluates the channel with the best claim to a time, and the first one where none has any. What a channel
// keeps for ApplyData doesn't reach the target.
class CDataSelectorControl
    : public Stored<CDataSelectorControl, CLayer<CDataControl>, "CDataSelectorControl", 2, 0> {
 public:
  void TransferFields(Record& record) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_OK; }

  // QV_E_INVALIDARG without channels.
  Result SelectChannel(Time time, size_t& selected);
};

}  // namespace QV
