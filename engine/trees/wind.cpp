#include "engine/trees/wind.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CWind::TransferFields(Record& record) {
  if (record.Reading()) Read(record);
  else record.Text(prepared);
}

void CWind::Read(Record& record) {
  std::string text;
  record.Text(text);
  if (!text.empty() && !Definition.Load(text)) return record.Fail(QV_E_FILEIO);

  const auto angles = static_cast<size_t>(Definition.GetNumLeafAngles());
  if (!record.MayAllocate(2 * angles * sizeof(float))) return;
  RockAngles.assign(angles, 0);
  RustleAngles.assign(angles, 0);
}

void CWind::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"RockAngles", &RockAngles);
  visitor.Member(u"RustleAngles", &RustleAngles);
  visitor.Member(u"SaveSize", &SaveSize);
}

Result CWind::PrepareSave(CProgress*) {
  prepared = Definition.Save();
  SaveSize = static_cast<uint32_t>(prepared.size());
  return prepared.empty() ? QV_E_OUTOFMEMORY : QV_S_OK;
}

}  // namespace QV
