#include "plugins/repacker/repacker.h"

#include <algorithm>
#include <cstring>
#include <set>

#include "base/byte_source.h"
#include "base/files.h"
#include "engine/core/record_sink.h"
#include "engine/core/records/raw_data.h"
#include "engine/core/stream.h"
#include "engine/core/unknown_record.h"

namespace QV {
namespace {

constexpr std::u16string_view MARK_NAME = u"Repacker";
constexpr CStream::SkipOptions SKIP_UNKNOWN =
    CStream::Thumbnail | CStream::RecordList | CStream::ExtendInfoList | CStream::Objects;
constexpr uint32_t PARSED = CStream::HeaderOnly | SKIP_UNKNOWN;
constexpr uint32_t RAW = (PARSED & ~CStream::Objects) | CStream::RawObjects;
constexpr int32_t PRESENT_VERSION = 301;

uint32_t ReadUint32(std::span<const std::byte> bytes) {
  uint32_t value = 0;
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}

bool HasMark(const CStream& stream) {
  for (uint32_t i = 0; i < stream.GetExtendInfoCount(); ++i) {
    const auto* data = dynamic_cast<const CRawData*>(stream.GetExtendInfo(i));
    if (data && data->Name == MARK_NAME) return true;
  }
  return false;
}

std::set<ObjectID> ReadIdentifiers(std::span<const std::byte> records) {
  std::set<ObjectID> identifiers;
  const auto skip = [&records](size_t size) { records = records.subspan(std::min(size, records.size())); };
  while (!records.empty()) {
    skip(sizeof(uint32_t) + ValueAt<uint32_t>(records, 0));  // the class name
    const auto size = ValueAt<uint32_t>(records, 0);
    skip(sizeof size);
    identifiers.insert(CUnknownRecord::StoredIdentifier(records));
    skip(size);
  }
  return identifiers;
}

Result SkipContainerHeader(std::span<const std::byte>& content) {
  if (content.size() < sizeof(uint32_t)) return QV_E_BADFORMAT;
  const uint64_t header = sizeof(uint32_t) + uint64_t{ReadUint32(content)};
  if (header >= content.size()) return QV_E_BADFORMAT;
  content = content.subspan(header);
  return QV_S_OK;
}

Result Load(CStream& stream, std::span<const std::byte> content, uint32_t sections) {
  CMemoryIo io(content);
  stream.SetIo(&io);
  return stream.Load(SKIP_UNKNOWN, sections);
}

}  // namespace

Result RepackedContent::Make(std::span<const std::byte> content, bool container, uint16_t hostVersion) {
  if (container) {
    if (const Result result = SkipContainerHeader(content); result.Failed()) return result;
  }
  CStream stream;
  stream.SetOpensLinkedFiles(false);  // downloaded content must not reach the files of this machine
  if (const Result result = Load(stream, content, CStream::HeaderOnly); result.Failed()) return result;
  const bool present = stream.GetVersion() == PRESENT_VERSION;
  if (const Result result = Load(stream, content, present ? RAW : PARSED); result.Failed()) return result;
  before = content;
  return present && !HasMark(stream) ? AddMark(content, hostVersion) : QV_S_OK;
}

// Everything but the list that gets the new record stays byte for byte as it came.
Result RepackedContent::AddMark(std::span<const std::byte> content, uint16_t hostVersion) {
  size_t offset = 15;  // behind the header come the thumbnail and the record list
  for (int section = 0; section < 2; ++section)
    offset += sizeof(uint32_t) + ReadUint32(content.subspan(offset));
  const uint32_t oldSize = ReadUint32(content.subspan(offset));
  std::span<const std::byte> list = content.subspan(offset + sizeof(uint32_t), oldSize);
  uint32_t count = 0;
  if (oldSize) {
    count = ReadUint32(list);
    list = list.subspan(sizeof count);
  }

  // The records keep their identifiers, so the mark needs one that none of them has.
  const std::set<ObjectID> taken = ReadIdentifiers(list);
  auto mark = MakeObject<CRawData>();
  while (taken.contains(mark->KestID)) mark = MakeObject<CRawData>();
  mark->Name = MARK_NAME;
  const uint32_t version = hostVersion;
  uint8_t bytes[sizeof version];
  std::memcpy(bytes, &version, sizeof version);
  if (const Result result = mark->SetBytes(bytes); result.Failed()) return result;
  const uint64_t markSize = mark->GetSaveSize();

  extendInfo.resize(2 * sizeof(uint32_t) + list.size() + markSize);
  if (extendInfo.size() - sizeof(uint32_t) > UINT32_MAX) return QV_E_OUTOFRANGE;
  uint64_t written = 0;
  CMemoryIo io(extendInfo, written);
  RecordSink sink(io, nullptr);
  sink.Value(static_cast<uint32_t>(extendInfo.size() - sizeof(uint32_t)));
  sink.Value(count + 1);
  if (!list.empty()) sink.Write(list.data(), list.size());
  sink.Object(*mark, markSize);
  before = content.first(offset);
  after = content.subspan(offset + sizeof(uint32_t) + oldSize);
  return sink.Flush();
}

Result RepackedContent::Write(std::u16string_view path) const {
  FileReplacement replacement(path);
  for (const std::span<const std::byte> piece : {before, std::span(extendInfo), after})
    replacement.Write(piece);
  return replacement.Commit();
}

}  // namespace QV
