#pragma once

#include <string>
#include <vector>

#include "engine/core/animation/control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// Texts along a timeline, for whoever reads the content. It animates nothing.
class CDataDescriptionControl
    : public Stored<CDataDescriptionControl, CControl, "CDataDescriptionControl", 1, 0> {
 public:
  struct CDescriptionKey
      : StoredKey<CDescriptionKey, CTimeKey, "CDataDescriptionControl", "CDescriptionKey"> {
    std::u16string ID;
    std::u16string Description;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CDescriptionKey> Keys;  // in the order of their times

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result UpdateControls(Time) override { return QV_S_FALSE; }
  Result ApplyControls(Time) override { return QV_S_FALSE; }
  Result ApplyTransform() override { return QV_S_FALSE; }
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

}  // namespace QV
