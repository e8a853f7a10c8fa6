#pragma once

#include <cstddef>
#include <set>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/buffer.h"
#include "engine/core/stored.h"

namespace QV {

// A record of a class that this engine doesn't have, kept so that it is written back as it was stored.
class CUnknownRecord : public Stored<CUnknownRecord, CBase, "CUnknownRecord", 1, 0> {
 public:
  CUnknownRecord(std::string_view className, std::span<const std::byte> content);

  std::string_view StoredName() const override { return className; }
  void Transfer(Record& record) override;

  // Takes an identifier that no other record of its list has: the stored one, where that is free.
  void TakeIdentifier(std::set<ObjectID>& taken);

  // The identifier in the content of any record.
  static ObjectID StoredIdentifier(std::span<const std::byte> content);

 private:
  std::string className;
  CBuffer<std::byte> content;
};

}  // namespace QV
