#pragma once

#include <vector>

#include "engine/controls/deform/ffd_data.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// Moves the points of a lattice from key to key. The result stays here, for a layer control to take it.
class CFFDDataControl : public Stored<CFFDDataControl, CDataControl, "CFFDDataControl", 1, 0> {
 public:
  struct CFFDKey : StoredKey<CFFDKey, CTransitionKey, "CFFDDataControl", "CFFDKey"> {
    ControlPoints Points;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CFFDKey> ControlKeys;  // in the order of their times
  int32_t LastIndex = 0;
  Personal<ControlPoints> CurrentPoints;  // of the last evaluation; none ahead of the first key

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(ControlKeys); }
};

}  // namespace QV
