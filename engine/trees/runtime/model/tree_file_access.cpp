/*
 * Moves through a block of bytes from front to back when reading, and appends to a buffer of its
 * own when writing. Reads go through Take, which checks the length and shortens what is left;
 * writes go through Append. The Save methods lay out bytes as their Parse counterparts expect
 * them.
 */
#include "engine/trees/runtime/model/tree_file_access.h"

#include <bit>
#include <cstring>

#include "engine/trees/runtime/model/errors.h"

namespace Sylvrane {

// Numbers are copied byte for byte, with no swapping in either direction.
static_assert(std::endian::native == std::endian::little, "models are stored little-endian");

std::span<const std::byte> CTreeFileAccess::Take(size_t nBytes) {
  if (nBytes > m_sLeft.size()) throw SylFileError("premature end of file reached");
  const auto sTaken = m_sLeft.first(nBytes);
  m_sLeft = m_sLeft.subspan(nBytes);
  return sTaken;
}

void CTreeFileAccess::Append(const void* pBytes, size_t nBytes) {
  const auto* p = static_cast<const std::byte*>(pBytes);
  m_vWritten.insert(m_vWritten.end(), p, p + nBytes);
}

int32_t CTreeFileAccess::PeekInt() const {
  // The read moves a temporary reader over the same bytes, so this one keeps its place.
  return CTreeFileAccess(m_sLeft).ParseInt();
}

int32_t CTreeFileAccess::ParseInt() {
  int32_t n;
  std::memcpy(&n, Take(sizeof n).data(), sizeof n);
  return n;
}

float CTreeFileAccess::ParseFloat() {
  return std::bit_cast<float>(ParseInt());
}

uint8_t CTreeFileAccess::ParseByte() {
  return std::to_integer<uint8_t>(Take(1)[0]);
}

SylVec3 CTreeFileAccess::ParseVector() {
  SylVec3 v;
  v.x = ParseFloat();
  v.y = ParseFloat();
  v.z = ParseFloat();
  return v;
}

std::string CTreeFileAccess::ParseString() {
  // A negative length turns into 2^31 or more, which Take refuses unless that many bytes are left.
  const auto nLength = static_cast<uint32_t>(ParseInt());
  const auto sText = Take(nLength);
  return {reinterpret_cast<const char*>(sText.data()), sText.size()};
}

int32_t CTreeFileAccess::ParseInt64() {
  const int32_t n = ParseInt();
  ParseInt();
  return n;
}

void CTreeFileAccess::SaveInt(int32_t n) {
  Append(&n, sizeof n);
}

void CTreeFileAccess::SaveFloat(float f) {
  Append(&f, sizeof f);
}

void CTreeFileAccess::SaveByte(uint8_t n) {
  Append(&n, sizeof n);
}

void CTreeFileAccess::SaveVector(const SylVec3& v) {
  SaveFloat(v.x);
  SaveFloat(v.y);
  SaveFloat(v.z);
}

void CTreeFileAccess::SaveString(std::string_view str) {
  // The length goes first and no zero ends the text: "oak" takes 7 bytes.
  SaveInt(static_cast<int32_t>(str.size()));
  Append(str.data(), str.size());
}

void CTreeFileAccess::SaveInt64(int32_t n) {
  SaveInt(n);
  SaveInt(0);
}

}  // namespace Sylvrane
