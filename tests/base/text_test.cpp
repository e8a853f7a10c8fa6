/*
 * Checks the conversions between code page 1252, UTF-16 and UTF-8, and how text is lowered and
 * numbers are written. The narrow functions stop at a zero, while UTF-8 carries even unpaired
 * surrogates there and back.
 */
#include "base/text.h"

#include <gtest/gtest.h>

#include "platform/code_page.h"

namespace QV {
namespace {

using namespace std::string_literals;

TEST(Text, ConvertsThroughCodePage1252) {
  // 0x81 has no character in the code page and becomes U+0081, so that the loop below gets it back
  // too.
  EXPECT_EQ(NarrowToWideString("a\x80\x81\x9F\xE9\xFF"), u"a\u20AC\u0081\u0178\u00E9\u00FF");
  for (int byte = 1; byte < 256; ++byte) {
    const std::string narrow(1, static_cast<char>(byte));
    EXPECT_EQ(WideToNarrowString(NarrowToWideString(narrow)), narrow) << byte;
  }
  // Some letters get a near one, others a question mark, and the emoji two, one for each half of
  // its surrogate pair. The literal is split because the d would otherwise belong to the hex
  // escape.
  EXPECT_EQ(WideToNarrowString(u"\u0141\u00F3d\u017A \uFF21 \u6587 \U0001F600"), "L\xF3"s + "dz A ? ??");
}

TEST(Text, StopsAtTheFirstZero) {
  EXPECT_EQ(WideToNarrowString(u"ab\0cd"s), "ab");
  EXPECT_EQ(NarrowToWideString("ab\0cd"s), u"ab");
  EXPECT_EQ(ToLowerNarrowString("AB\0CD"s), "ab");
}

TEST(Text, LowersLettersOfAsciiOnly) {
  EXPECT_EQ(ToLowerNarrowString("Node_ABC[Z]@12\xC9"), "node_abc[z]@12\xC9");
}

TEST(Text, WritesNumbersWithoutGrouping) {
  EXPECT_EQ(NumberToNarrowString(0), "0");
  EXPECT_EQ(NumberToWideString(4294967295), u"4294967295");
}

TEST(Text, EveryWideTextSurvivesUtf8) {
  const std::u16string texts[] = {
      u"a\u00E9\u6587\uFFFF\U0001F600\U0010FFFF", {0xD800}, {u'a', 0xDC00, 0xD800, u'b'}};
  for (const std::u16string& text : texts) EXPECT_EQ(Utf8ToWide(WideToUtf8(text)), text);
  EXPECT_EQ(WideToUtf8(u"\u00E9\u6587\U0001F600"), "\xC3\xA9\xE6\x96\x87\xF0\x9F\x98\x80");
}

TEST(Text, BytesThatAreNoUtf8AreReplaced) {
  EXPECT_EQ(Utf8ToWide("a\xFF\xC3"), u"a\uFFFD\uFFFD");                    // no lead byte, cut short
  EXPECT_EQ(Utf8ToWide("\xC0\xAF"), u"\uFFFD\uFFFD");                      // longer than need be
  EXPECT_EQ(Utf8ToWide("\xF4\x90\x80\x80"), u"\uFFFD\uFFFD\uFFFD\uFFFD");  // above the last character
}

}  // namespace
}  // namespace QV
