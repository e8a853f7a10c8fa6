#pragma once

#include "tests/engine/core/content.h"

namespace QV::Testing {

// A file with one object, as new but for the last level of its class: that is given, in some old layout. The
// present layout of a new object's level takes presentSize bytes.
template <typename T>
Bytes FileWithLevel(size_t presentSize, const ByteWriter& level) {
  const Bytes file = SaveRoot(MakeObject<T>());
  constexpr std::string_view name = T::Info.name;
  const auto data = file.begin() + static_cast<std::ptrdiff_t>(FIRST_RECORD + 4 + name.size() + 4);
  ByteWriter record;
  record << Bytes(data, file.end() - static_cast<std::ptrdiff_t>(presentSize)) << level.bytes;
  ByteWriter objects;
  objects.Name("_Root").Name(name) << static_cast<uint32_t>(record.bytes.size()) << record.bytes;
  return MakeFile({}, {}, {}, objects.bytes);
}

template <typename T>
CPointer<T> LoadLevel(size_t presentSize, const ByteWriter& level) {
  return LoadRoot<T>(FileWithLevel<T>(presentSize, level));
}

}  // namespace QV::Testing
