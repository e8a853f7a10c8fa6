#include "engine/core/records/info_records.h"

#include <tuple>
#include <utility>

#include "base/value_stream.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CarriedLevel::Transfer(Record& record, const ClassInfo& info) {
  if (record.Reading()) {
    record.Level(info);
    Version = record.StoredVersion(info);
  } else {
    ClassInfo stored = info;
    if (Version >= 0) std::tie(stored.major, stored.minor) = std::pair(Version / 100, Version % 100);
    record.KeyLevel(stored);
  }
  record.Rest(Content);
}

void CCarriedData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  Level.Transfer(record, GetClassInfo());
}

void CVersionData::Transfer(Record& record) {
  if (!record.Reading() && Level.Content.empty()) {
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
  CMemoryIo io{std::span<const std::byte>(Level.Content)};
  CValueStream values(io);
  const bool known = Level.Version == Info.Version() && values.Read(AppName).Ok() &&
                     values.Read(Description).Ok() && values.Read(AppVersion).Ok() &&
                     values.Read(DataVersion).Ok() && io.IsBufferEnd();
  if (known) Level.Content.clear();
}

void CVersionData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"AppName", &AppName);
  visitor.Member(u"Description", &Description);
  visitor.Member(u"AppVersion", &AppVersion);
  visitor.Member(u"DataVersion", &DataVersion);
}

void CXmlRawData::Transfer(Record& record) {
  CRawData::Transfer(record);
  level.Transfer(record, Info);
}

}  // namespace QV
