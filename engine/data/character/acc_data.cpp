#include "engine/data/character/acc_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CAccData::TransferFields(Record& record) {
  TransferRuns(record, OffsetMap);
  if (record.Since(2, 1)) record.Text(DefBoneName);
  if (record.Since(2, 3)) record.Value(ActiveIdleMotion.value);
  else if (record.Since(2, 2)) record.SkipBytes(1);
  if (record.Since(2, 5)) record.Value(ExtraInt);

  if (record.Reading() && !record.Since(2, 4)) {
    for (auto& [name, offset] : OffsetMap) {
      const auto [w, x, y, z] = offset.Rotation;
      offset.Rotation = {x, y, z, w};
    }
  }
}

void CAccData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"ActiveIdleMotion", &ActiveIdleMotion);
  visitor.Member(u"DefBoneName", &DefBoneName);
  visitor.Open(u"OffsetMap");
  for (auto& [name, offset] : OffsetMap) {
    visitor.Open(name);
    visitor.Member(u"Rotation", &offset.Rotation);
    visitor.Member(u"Translate", &offset.Translate);
    visitor.Close();
  }
  visitor.Close();
}

}  // namespace QV
