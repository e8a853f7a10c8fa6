#pragma once

#include "engine/core/stored.h"

namespace QV {

// The base of the data records that are chained to a scene object.
class CCustomData : public Stored<CCustomData, CBase, "CCustomData", 2, 3> {
 public:
  CPointer<CCustomData> NextRecord;

  CBase* GetNextInChain() const override { return NextRecord; }
  Result SetNextRecord(CCustomData* record) { return SetPart(NextRecord, record); }

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
};

}  // namespace QV
