#pragma once

#include <string>
#include <string_view>

namespace QV {

// Paths are wide texts whose separators are backslash and slash, both alike; drives and dots mean nothing
// here.

// The path without its last component. A path whose last component has no full stop is a directory already;
// one without a separator has none.
std::u16string GetPathDirectory(std::u16string_view path);

// What follows the last separator.
std::u16string GetPathFileName(std::u16string_view path);

// What follows the last full stop, wherever it stands.
std::u16string GetPathExtension(std::u16string_view path);

std::u16string RemoveTrailingPathSeparator(std::u16string_view path);

// GetPathDirectory of the directory, a slash, the name.
std::u16string CombinePath(std::u16string_view directory, std::u16string_view name);

// The path with backslashes for slashes.
std::u16string NormalizePath(std::u16string_view path);

}  // namespace QV
