#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// The bytes of a tree model as a stream of tokens and values, for reading or for writing. A read past the
// end throws SylFileError.
class CTreeFileAccess {
 public:
  CTreeFileAccess() = default;
  // Reads a block that outlives this object.
  explicit CTreeFileAccess(std::span<const std::byte> sModel) : m_sLeft(sModel) {}

  size_t BytesLeft() const { return m_sLeft.size(); }
  int32_t PeekInt() const;
  int32_t ParseInt();
  float ParseFloat();
  uint8_t ParseByte();
  bool ParseBool() { return ParseByte() != 0; }
  SylVec3 ParseVector();
  std::string ParseString();
  // An int in a field of 8 bytes, whose upper half says nothing.
  int32_t ParseInt64();

  void SaveInt(int32_t n);
  void SaveFloat(float f);
  void SaveByte(uint8_t n);
  void SaveBool(bool b) { SaveByte(b ? 1 : 0); }
  void SaveVector(const SylVec3& v);
  void SaveString(std::string_view str);
  void SaveInt64(int32_t n);

  std::vector<std::byte> TakeWritten() { return std::move(m_vWritten); }

 private:
  std::span<const std::byte> Take(size_t nBytes);
  void Append(const void* pBytes, size_t nBytes);

  std::span<const std::byte> m_sLeft;
  std::vector<std::byte> m_vWritten;
};

}  // namespace Sylvrane
