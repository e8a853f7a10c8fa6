#pragma once

#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {

// The levels of every material and texture, without controls.
inline const ByteWriter MaterialLevels = ByteWriter() << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0}
                                                      << 2 << 0 << 2 << 0;

inline Bytes CubeMapRecord(uint64_t identifier) {
  return MakeRecord("CCubeMap", identifier, (ByteWriter() << MaterialLevels.bytes << 2 << 0).bytes);
}

// As LoadLevel, from a file with further records that the level can have links to.
template <typename T>
CPointer<T> LoadLinkedLevel(size_t presentSize, const ByteWriter& level, const Bytes& records) {
  Bytes file = FileWithLevel<T>(presentSize, level);
  file.insert(file.end(), records.begin(), records.end());
  constexpr size_t frame = 15 + 4 * 4;
  const auto size = static_cast<uint32_t>(file.size() - frame);
  std::memcpy(file.data() + frame - sizeof size, &size, sizeof size);
  return LoadRoot<T>(file);
}

}  // namespace QV::Testing
