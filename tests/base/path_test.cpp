/*
 * Checks how paths are split, joined and trimmed, with tables that pair an input with its expected
 * result.
 */
#include "base/path.h"

#include <gtest/gtest.h>

namespace QV {
namespace {

struct Case {
  std::u16string_view path, result;
};

TEST(Path, Directory) {
  // A last part with a dot counts as a file name and is dropped, one without stays. Without a
  // separator the result is empty.
  const Case cases[] = {
      {u"C:\\Temp\\", u"C:\\Temp"},
      {u"C:\\Temp\\a.wav", u"C:\\Temp"},
      {u"C:\\Temp", u"C:\\Temp"},
      {u"C:\\my.dir", u"C:"},
      {u"C:\\my.dir\\", u"C:\\my.dir"},
      {u"a.b\\c", u"a.b\\c"},
      {u"dir/sub/x.y", u"dir/sub"},
      {u"file.txt", u""},
      {u"C:", u""},
      {u"\\", u""},
  };
  for (const auto& [path, result] : cases) EXPECT_EQ(GetPathDirectory(path), result);
}

TEST(Path, FileNameAndExtension) {
  const Case names[] = {
      {u"C:\\Temp\\a.wav", u"a.wav"}, {u"dir/a", u"a"}, {u"C:\\Temp\\", u""}, {u"a.wav", u"a.wav"}};
  for (const auto& [path, result] : names) EXPECT_EQ(GetPathFileName(path), result);
  // The extension is whatever follows the last dot, even across a separator.
  const Case extensions[] = {
      {u"a.tar.GZ", u"GZ"}, {u"C:\\my.dir\\file", u"dir\\file"}, {u"file", u""}, {u"file.", u""}};
  for (const auto& [path, result] : extensions) EXPECT_EQ(GetPathExtension(path), result);
}

TEST(Path, JoinsAndTrims) {
  for (std::u16string_view directory : {u"C:\\Temp", u"C:\\Temp\\", u"C:\\Temp\\old.wav"}) {
    EXPECT_EQ(CombinePath(directory, u"x.wav"), u"C:\\Temp/x.wav");
  }
  // Temp has no separator, so its directory part is empty and just the slash and the name remain.
  EXPECT_EQ(CombinePath(u"Temp", u"x.wav"), u"/x.wav");
  EXPECT_EQ(NormalizePath(u"a/b//c"), u"a\\b\\\\c");
  // One separator at most is removed.
  const Case cases[] = {{u"a\\\\", u"a\\"}, {u"a/", u"a"}, {u"/", u""}, {u"", u""}, {u"a", u"a"}};
  for (const auto& [path, result] : cases) EXPECT_EQ(RemoveTrailingPathSeparator(path), result);
}

}  // namespace
}  // namespace QV
