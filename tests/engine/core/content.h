#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/byte_source.h"
#include "engine/core/record_sink.h"
#include "engine/core/stream.h"

// Content files for tests: written by the engine, or by hand value by value.
namespace QV::Testing {

using Bytes = std::vector<std::byte>;

constexpr size_t FIRST_RECORD = 15 + 4 * 4 + 9;  // its offset in a file without a thumbnail

constexpr uint32_t SKIP_ALL = 30;
constexpr uint32_t PARSE_ALL = 31;
constexpr uint32_t RAW_ALL = 47;

class ByteWriter {
 public:
  template <typename T>
  requires std::is_trivially_copyable_v<T> ByteWriter& operator<<(const T& value) {
    return Raw(&value, sizeof value);
  }
  ByteWriter& operator<<(const Bytes& bytes) { return Raw(bytes.data(), bytes.size()); }

  // With its length in front.
  ByteWriter& Name(std::string_view text) {
    *this << static_cast<uint32_t>(text.size());
    return Raw(text.data(), text.size());
  }
  ByteWriter& Text(std::string_view text) { return Raw(text.data(), text.size()); }

  Bytes bytes;

 private:
  ByteWriter& Raw(const void* data, size_t size) {
    const auto* first = static_cast<const std::byte*>(data);
    bytes.insert(bytes.end(), first, first + size);
    return *this;
  }
};

// Values as they are stored; a literal becomes a wide text with its length.
template <typename... Values>
Bytes Pack(const Values&... values) {
  ByteWriter writer;
  const auto put = [&writer]<typename T>(const T& value) {
    if constexpr (std::is_array_v<T>) {
      writer << static_cast<uint32_t>(sizeof value - 1);
      for (const char letter : std::string_view(value)) writer << static_cast<char16_t>(letter);
    } else {
      writer << value;
    }
  };
  (put(values), ...);
  return writer.bytes;
}

// The record of an object that has only the base level and what is given.
inline Bytes MakeRecord(std::string_view className, uint64_t identifier, const Bytes& levels) {
  ByteWriter base;
  base << 2 << 1 << identifier << uint32_t{0} << levels;
  ByteWriter record;
  record.Name(className) << static_cast<uint32_t>(base.bytes.size()) << base.bytes;
  return record.bytes;
}

inline Bytes MakeFile(const Bytes& thumbnail, const Bytes& records, const Bytes& extendInfo,
                      const Bytes& objects) {
  ByteWriter file;
  file.Text("_QVKest") << 3 << 1;
  for (const Bytes* section : {&thumbnail, &records, &extendInfo, &objects}) {
    file << static_cast<uint32_t>(section->size()) << *section;
  }
  return file.bytes;
}

inline Bytes Save(CStream& stream, uint32_t sections = PARSE_ALL) {
  uint32_t size = 0;
  if (stream.GetSaveSize(size).Failed()) return {};
  Bytes bytes(size);
  uint64_t written = 0;
  CMemoryIo io(bytes, written);
  stream.SetIo(&io);
  if (stream.Save(sections).Failed()) return {};
  bytes.resize(written);
  return bytes;
}

inline Bytes SaveRoot(CBase* root) {
  CStream stream;
  static_cast<void>(stream.AddRoot(root));
  return Save(stream);
}

// As a writer would that checks nothing.
inline Bytes SaveUnchecked(CBase* root) {
  std::vector<CBase*> objects;
  root->FindAllByName(objects, {});
  size_t size = Pack(0).size() + std::string_view("_Root").size();
  for (CBase* object : objects) size += object->GetSaveSize();
  Bytes bytes(size);
  uint64_t written = 0;
  CMemoryIo io(bytes, written);
  RecordSink sink(io, nullptr);
  sink.Name("_Root");
  for (CBase* object : objects) sink.Object(*object, object->GetSaveSize());
  return sink.Flush().Ok() ? MakeFile({}, {}, {}, bytes) : Bytes();
}

// Whether an object without parts saves these bytes as its last ones.
inline bool SavesAs(CBase* object, const Bytes& last) {
  const Bytes file = SaveRoot(object);
  return file.size() > last.size() && std::equal(last.rbegin(), last.rend(), file.rbegin());
}

inline Result Load(CStream& stream, std::span<const std::byte> bytes, uint32_t sections = PARSE_ALL,
                   uint32_t skip = SKIP_ALL) {
  CMemoryIo io(bytes);
  stream.SetIo(&io);
  return stream.Load(skip, sections);
}

// Loads a file whose first root has the given class.
template <typename T>
CPointer<T> LoadRoot(std::span<const std::byte> bytes) {
  CStream stream;
  if (Load(stream, bytes).Failed()) return nullptr;
  return dynamic_cast<T*>(stream.GetRoot(0));
}

template <typename T>
CPointer<T> SaveAndLoad(T* root) {
  return LoadRoot<T>(SaveRoot(root));
}

}  // namespace QV::Testing
