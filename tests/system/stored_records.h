#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "base/files.h"
#include "engine/core/class_factory.h"
#include "engine/core/records/custom_data.h"
#include "platform/code_page.h"
#include "tests/engine/core/content.h"

// A sound file of the present version, taken apart without the engine.
namespace QV::Testing {

inline constexpr const char* SAMPLE_NAME = OLDER_REVISION ? "older_scene.qvc" : "scene.qvc";

inline Bytes ReadFile(const std::string& path) {
  Bytes bytes;
  return ReadWholeFile(Utf8ToWide(path), bytes).Ok() ? bytes : Bytes();
}

// What has its length in front.
inline std::span<const std::byte> TakeCounted(std::span<const std::byte>& bytes) {
  const auto taken = bytes.subspan(4, ValueAt<uint32_t>(bytes, 0));
  bytes = bytes.subspan(4 + taken.size());
  return taken;
}

struct Sections {
  Bytes thumbnail, records, extendInfo, objects;

  explicit Sections(std::span<const std::byte> file) {
    file = file.subspan(15);
    for (Bytes* section : {&thumbnail, &records, &extendInfo, &objects}) {
      const auto bytes = TakeCounted(file);
      section->assign(bytes.begin(), bytes.end());
    }
  }
};

struct StoredRecord {
  static constexpr size_t IDENTIFIER = 8;  // its place, behind the base level's version

  std::string className;
  Bytes data;  // behind the size
  bool isRoot = false;
  std::vector<size_t> links = {};  // where it has identifiers of other objects
};

inline std::vector<StoredRecord> SplitRecords(std::span<const std::byte> bytes) {
  std::vector<StoredRecord> records;
  for (bool isRoot = false; !bytes.empty();) {
    const auto name = TakeCounted(bytes);
    const std::string className(reinterpret_cast<const char*>(name.data()), name.size());
    if (className == "_Root") {
      isRoot = true;
      continue;
    }
    const auto data = TakeCounted(bytes);
    records.push_back({className, {data.begin(), data.end()}, std::exchange(isRoot, false)});
  }
  return records;
}

// Those of the scene first.
inline std::vector<StoredRecord> AllRecords(const Bytes& file) {
  const Sections sections(file);
  ByteWriter all;
  all << sections.objects << sections.thumbnail;
  for (const Bytes& list : {sections.records, sections.extendInfo}) {
    if (!list.empty()) all << Bytes(list.begin() + 4, list.end());
  }
  return SplitRecords(all.bytes);
}

// Up to version 3.00 the thumbnail and data records had the level of a scene object behind the base level.
inline Bytes AsOldRecords(std::span<const std::byte> bytes) {
  const Bytes level = (ByteWriter() << 2 << 1 << std::array<ObjectID, 3>{}).bytes;
  ByteWriter old;
  for (StoredRecord& record : SplitRecords(bytes)) {
    const ClassCreator create = GetClassFactoryMap().Find(record.className);
    if (record.className == "CThumbnail" ||
        (create && CPointer<CBase>(create())->DynamicCast(CCustomData::Info))) {
      const uint32_t nameLength = ValueAt<uint32_t>(record.data, 16);
      record.data.insert(record.data.begin() + 20 + 2 * nameLength, level.begin(), level.end());
    }
    if (record.isRoot) old.Name("_Root");
    old.Name(record.className) << static_cast<uint32_t>(record.data.size()) << record.data;
  }
  return old.bytes;
}

// The same content in the frame of version 3.00, which has no record list and is always parsed in full.
inline Bytes InOldFrame(const Bytes& file) {
  const Sections sections(file);
  const std::span<const std::byte> list = sections.extendInfo;
  ByteWriter old;
  old.Text("_QVKest") << 3 << 0;
  old.Name(sections.thumbnail.empty() ? "" : "_Thumbnail") << AsOldRecords(sections.thumbnail);
  if (list.empty()) old.Name("");
  else old.Name("_ExtendInfo") << ValueAt<uint32_t>(list, 0) << AsOldRecords(list.subspan(4));
  return (old << AsOldRecords(sections.objects)).bytes;
}

// Objects get new identifiers in every load. Given the same records from two files, this finds the links of
// the first by that, and gives them the identifiers of the second.
inline void MatchIdentifiers(std::vector<StoredRecord>& records, const std::vector<StoredRecord>& others) {
  const size_t count = std::min(records.size(), others.size());
  std::map<uint32_t, uint32_t> counterparts;  // their lower halves, which is all that old links have
  for (size_t i = 0; i < count; ++i) {
    counterparts[ValueAt<uint32_t>(records[i].data, StoredRecord::IDENTIFIER)] =
        ValueAt<uint32_t>(others[i].data, StoredRecord::IDENTIFIER);
  }
  for (size_t i = 0; i < count; ++i) {
    Bytes& data = records[i].data;
    for (size_t place = 0; place + 4 <= std::min(data.size(), others[i].data.size()); ++place) {
      const auto other = counterparts.find(ValueAt<uint32_t>(data, place));
      if (other == counterparts.end() || other->second != ValueAt<uint32_t>(others[i].data, place)) continue;
      std::memcpy(&data[place], &other->second, 4);
      if (place != StoredRecord::IDENTIFIER) records[i].links.push_back(place);
      place += 3;
    }
  }
}

}  // namespace QV::Testing
