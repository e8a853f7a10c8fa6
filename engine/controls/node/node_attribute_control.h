#pragma once

#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// Fades a selector node. While it is not Active, the node goes on getting the last opacity.
class CNodeAttributeControl
    : public Stored<CNodeAttributeControl, CDataControl, "CNodeAttributeControl", 1, 1> {
 public:
  struct CAttributeKey : StoredKey<CAttributeKey, CTransitionKey, "CNodeAttributeControl", "CAttributeKey"> {
    float Opacity = 1;

    static void ForEachField(auto visit) { visit(u"Opacity", &CAttributeKey::Opacity); }
  };

  std::vector<CAttributeKey> Keys;  // in the order of their times
  Unassigned<uint32_t> LastIndex = 0;
  float Opacity = 1;  // as evaluated

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
  Time GetEndTime() const override;

 private:
  float ComputeOpacity(Time time);
};

}  // namespace QV
