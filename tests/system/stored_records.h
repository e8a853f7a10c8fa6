#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/files.h"
#include "platform/code_page.h"
#include "tests/engine/core/content.h"

// A sound file of the present version, taken apart without the engine.
namespace QV::Testing {

inline constexpr const char* SAMPLE_NAME = OLDER_REVISION ? "older_scene.qvc" : "scene.qvc";

inline Bytes ReadFile(const std::string& path) {
  Bytes bytes;
  return ReadWholeFile(Utf8ToWide(path), bytes).Ok() ? bytes : Bytes();
}

template <typename T>
T ValueAt(std::span<const std::byte> bytes, size_t place) {
  T value;
  std::memcpy(&value, &bytes[place], sizeof value);
  return value;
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

// The same content in the frame of version 2.00, which has no record list and is always parsed in full.
inline Bytes InOldFrame(const Bytes& file) {
  const Sections sections(file);
  ByteWriter old;
  old.Text("_QVKest") << 2 << 0;
  old.Name(sections.thumbnail.empty() ? "" : "_Thumbnail") << sections.thumbnail;
  old.Name(sections.extendInfo.empty() ? "" : "_ExtendInfo") << sections.extendInfo;
  return (old << sections.objects).bytes;
}

struct StoredRecord {
  static constexpr size_t IDENTIFIER = 8;  // its place, behind the base level's version

  std::string className;
  Bytes data;                      // behind the size
  std::vector<size_t> links = {};  // where it has identifiers of other objects

  bool operator==(const StoredRecord&) const = default;
};

inline std::vector<StoredRecord> SplitRecords(std::span<const std::byte> bytes) {
  std::vector<StoredRecord> records;
  while (!bytes.empty()) {
    const auto name = TakeCounted(bytes);
    const std::string className(reinterpret_cast<const char*>(name.data()), name.size());
    if (className == "_Root") continue;
    const auto data = TakeCounted(bytes);
    records.push_back({className, {data.begin(), data.end()}});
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
