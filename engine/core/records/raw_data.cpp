#include "engine/core/records/raw_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

Result CRawData::SetBytes(std::span<const uint8_t> bytes) {
  Bytes.Clear();
  ByteSize = 0;
  if (const Result result = Bytes.Set(bytes.size(), bytes.data()); result.Failed()) return result;
  ByteSize = static_cast<uint32_t>(bytes.size());
  Modified = true;
  return QV_S_OK;
}

void CRawData::TransferFields(Record& record) {
  record.Value(ByteSize);
  int32_t hasBytes = !Bytes.empty() && Bytes.size() == ByteSize;
  record.Value(hasBytes);
  if (!hasBytes) return;
  if (GetStorageMode() == StorageMode::Plain) return record.Elements(Bytes, ByteSize);

  const auto invert = [](CBuffer<uint8_t>& bytes) {
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(~byte);
  };
  if (!record.Reading()) invert(Bytes);
  record.Elements(Bytes, ByteSize);
  invert(Bytes);
}

void CRawData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"ByteSize", &ByteSize);
}

}  // namespace QV
