#pragma once

#include <string>
#include <vector>

#include "engine/core/animation/stored_key.h"
#include "engine/core/math/rts.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// Which motion of which motion graph a character is in at some times.
class CMoGraphInfo : public Stored<CMoGraphInfo, CCustomData, "CMoGraphInfo", 1, 0> {
 public:
  struct CInfoKey : StoredKey<CInfoKey, CTimeKey, "CMoGraphInfo", "CInfoKey"> {
    std::u16string GraphName;
    std::u16string MotionName;
    int32_t MotionValue = 0;
    CRts RootTransform;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CInfoKey> InfoKeys;  // in any order

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
