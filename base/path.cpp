#include "base/path.h"

#include <algorithm>

namespace QV {
namespace {

constexpr std::u16string_view SEPARATORS = u"\\/";
constexpr size_t NONE = std::u16string_view::npos;

}  // namespace

std::u16string GetPathDirectory(std::u16string_view path) {
  const size_t separator = path.find_last_of(SEPARATORS);
  if (separator == NONE) return {};
  const bool ends = separator + 1 == path.size();
  const bool names_file = path.find(u'.', separator) != NONE;
  return std::u16string(ends || names_file ? path.substr(0, separator) : path);
}

std::u16string GetPathFileName(std::u16string_view path) {
  return std::u16string(path.substr(path.find_last_of(SEPARATORS) + 1));  // npos + 1 is 0
}

std::u16string GetPathExtension(std::u16string_view path) {
  const size_t stop = path.rfind(u'.');
  return std::u16string(stop == NONE ? u"" : path.substr(stop + 1));
}

std::u16string RemoveTrailingPathSeparator(std::u16string_view path) {
  if (!path.empty() && SEPARATORS.find(path.back()) != NONE) path.remove_suffix(1);
  return std::u16string(path);
}

std::u16string CombinePath(std::u16string_view directory, std::u16string_view name) {
  return GetPathDirectory(directory).append(u"/").append(name);
}

std::u16string NormalizePath(std::u16string_view path) {
  std::u16string result(path);
  std::ranges::replace(result, u'/', u'\\');
  return result;
}

}  // namespace QV
