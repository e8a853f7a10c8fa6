#pragma once

#include <string>
#include <string_view>

namespace Sylvrane {

// Neither error is a std::exception: a public call reports both in its words for unknown exceptions.
// The empty brackets at the end of the text are the place of a system error, which the runtime never has.
struct SylError {
  explicit SylError(std::string_view strMessage) : m_strText(std::string(strMessage) + " []") {}

  std::string m_strText;
};

// A model can't be read.
struct SylFileError : SylError {
  using SylError::SylError;
};

// A tree can't be computed.
struct SylRuntimeError : SylError {
  using SylError::SylError;
};

}  // namespace Sylvrane
