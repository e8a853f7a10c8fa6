#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace QV {

// Content on its way into a product's folder: the downloaded bytes, and what is new among them.
class RepackedContent {
 public:
  // Loads the content to see that it's whole. What the present engine wrote is marked with the host's
  // version, unless it has the mark already; older content stays as it is. The bytes have to stay until
  // Write.
  Result Make(std::span<const std::byte> content, bool container, uint16_t hostVersion);

  Result Write(std::u16string_view path) const;

 private:
  Result AddMark(std::span<const std::byte> content, uint16_t hostVersion);

  std::span<const std::byte> before;
  std::vector<std::byte> extendInfo;  // the section with the new mark
  std::span<const std::byte> after;
};

}  // namespace QV
