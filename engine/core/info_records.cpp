/*
 * Moves custom-data records through a Record, each class passing its base's part before its own.
 * Version data has two forms: four separate fields or, when the stored bytes don't parse as
 * exactly these, the raw bytes in Content, which are then what a later transfer passes on.
 */
#include "engine/core/info_records.h"

#include "base/value_stream.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CCarriedData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(GetClassInfo());
  record.Rest(Content);
}

void CVersionData::Transfer(Record& record) {
  if (!record.Reading() && Content.empty()) {
    CCustomData::Transfer(record);
    record.Level(Info);
    record.Text(AppName);
    record.Text(Description);
    record.Value(AppVersion);
    record.Value(DataVersion);
    return;
  }
  CCarriedData::Transfer(record);
  if (!record.Reading()) return;

  // A record that holds anything else than these four stays as it is.
  CMemoryIo io{std::span<const std::byte>(Content)};
  CValueStream values(io);
  // The end check turns down trailing bytes too. On a mismatch Content stays filled, which steers
  // later transfers past the branch above.
  const bool known = values.Read(AppName).Ok() && values.Read(Description).Ok() &&
                     values.Read(AppVersion).Ok() && values.Read(DataVersion).Ok() && io.IsBufferEnd();
  if (known) Content.clear();
}

void CVersionData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CVersionData Member");
  visitor.Member(u"AppName", &AppName);
  visitor.Member(u"Description", &Description);
  visitor.Member(u"AppVersion", &AppVersion);
  visitor.Member(u"DataVersion", &DataVersion);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

void CXmlRawData::Transfer(Record& record) {
  CRawData::Transfer(record);
  record.Level(Info);
  record.Rest(content);
}

}  // namespace QV
