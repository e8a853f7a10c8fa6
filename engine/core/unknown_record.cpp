#include "engine/core/unknown_record.h"

#include <cstring>
#include <new>

#include "base/byte_source.h"
#include "engine/core/record.h"
#include "platform/identifier.h"

namespace QV {
namespace {

constexpr size_t IDENTIFIER = 2 * sizeof(int32_t);  // its offset, behind the version of the base level

size_t IdentifierSize(std::span<const std::byte> content) {
  const int64_t version = int64_t{ValueAt<int32_t>(content, 0)} * 100 + ValueAt<int32_t>(content, 4);
  return version > 200 ? sizeof(uint64_t) : sizeof(uint32_t);
}

}  // namespace

CUnknownRecord::CUnknownRecord(std::string_view className, std::span<const std::byte> stored)
    : className(className) {
  if (content.Set(stored.size(), stored.data()).Failed()) throw std::bad_alloc();
}

void CUnknownRecord::Transfer(Record& record) {
  record.Elements(content, content.size());
}

ObjectID CUnknownRecord::StoredIdentifier(std::span<const std::byte> content) {
  const bool wide = IdentifierSize(content) == sizeof(uint64_t);
  return wide ? ValueAt<uint64_t>(content, IDENTIFIER) : ValueAt<uint32_t>(content, IDENTIFIER);
}

void CUnknownRecord::TakeIdentifier(std::set<ObjectID>& taken) {
  const size_t size = IdentifierSize(content);
  if (content.size() < IDENTIFIER + size) return;  // no engine reads it
  while (!taken.insert(StoredIdentifier(content)).second) {
    const ObjectID other = QueryUniqueID();
    std::memcpy(content.data() + IDENTIFIER, &other, size);
  }
}

}  // namespace QV
