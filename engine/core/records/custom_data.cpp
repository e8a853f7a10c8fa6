#include "engine/core/records/custom_data.h"

#include "engine/core/animation/tamor.h"
#include "engine/core/loader.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CCustomData::Transfer(Record& record) {
  CBase::Transfer(record);

  // Up to files of version 3.00 a record was a scene object, with a chain of records of its own.
  CLink<CCustomData> chained;
  if (record.Reading() && record.FileVersion() <= 300) {
    CLink<CBase> unused;
    record.Level(CTamor::Info);
    const bool wide = record.Since(2, 1);
    record.Link(unused, wide);
    if (record.Since(1, 1)) {
      record.Link(unused, wide);
      record.Link(chained, wide);
    }
  }

  record.Level(Info);
  if (!record.Since(2, 2)) {
    std::u16string unused;
    record.Text(unused);
    record.Skip<int32_t>(2);
  }
  record.Link(NextRecord, record.Since(2, 1));
  if (!chained) return;
  record.Later([this, chained](const CLoadContext& context) {
    if (CCustomData* first = context.Find(chained); first && first != this) {
      if (NextRecord) first->NextRecord = NextRecord;
      NextRecord = first;
    }
    return QV_S_OK;
  });
}

void CCustomData::ForEachPart(Parts& parts) {
  parts.Own(NextRecord, Parts::Unowned | Parts::Chained);
}

}  // namespace QV
