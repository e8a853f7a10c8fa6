#include "engine/core/unknown_record.h"

#include <new>

#include "engine/core/record.h"

namespace QV {

CUnknownRecord::CUnknownRecord(std::string_view className, std::span<const std::byte> stored)
    : className(className) {
  if (content.Set(stored.size(), stored.data()).Failed()) throw std::bad_alloc();
}

void CUnknownRecord::Transfer(Record& record) {
  record.Elements(content, content.size());
}

}  // namespace QV
