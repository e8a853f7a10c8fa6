/*
 * Feeds hand-made token streams to CTreeRecord and compares the values read, the error texts and
 * the bytes written back. One Transfer method serves both directions, so the same small structs
 * are read and written here. The first test covers each rule for ending a section, the next two
 * cover nested sections, counts and names, and the last two apply the same reading to the wind and
 * tree sections.
 */
#include "engine/trees/runtime/model/tree_record.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/trees/runtime/model/tree_info.h"
#include "engine/trees/runtime/model/wind_info.h"
#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {
namespace {

// Two numbers in a section of any kind.
template <SylEnd eEnd, bool bStrict = true>
struct SPair {
  // The third value picks the rule for the end token. The fourth is the text for a token that does
  // not fit, and a null there lets such tokens be skipped; the last is the text for data that
  // stops inside the section.
  static constexpr SSylSection SECTION{10, 11, eEnd, bStrict ? "bad pair (token %d)" : nullptr, "cut short"};
  void Transfer(CTreeRecord& record) {
    record.Value(12, m_nFirst);
    record.Value(13, m_nSecond);
  }
  int32_t m_nFirst = 0, m_nSecond = 0;
};

template <SylEnd eEnd, bool bStrict = true>
std::string ReadPair(const Bytes& vBytes) {
  SPair<eEnd, bStrict> sPair;
  const std::string strError = Read(sPair, vBytes);
  return strError.empty() ? std::to_string(sPair.m_nFirst) + "," + std::to_string(sPair.m_nSecond) : strError;
}

TEST(TreeRecordTest, EndsOfSections) {
  // Field 12 occurs twice in the swapped stream, first with 7 and then with 1; the later value
  // wins.
  const Bytes vFull = Stream(10, 12, 1, 13, 2, 11), vSwapped = Stream(10, 13, 2, 12, 7, 12, 1, 11);
  const Bytes vEmpty = Stream(10, 11), vTwice = Stream(10, 11, 12, 1, 11),
              vUnknown = Stream(10, 12, 1, 14, 11);

  EXPECT_EQ(ReadPair<SylEnd::AfterField>(vFull), "1,2");
  EXPECT_EQ(ReadPair<SylEnd::AfterField>(vSwapped), "1,2");
  EXPECT_EQ(ReadPair<SylEnd::AfterField>(vEmpty), "bad pair (token 11) []");
  EXPECT_EQ(ReadPair<SylEnd::AfterField>(vUnknown), "bad pair (token 14) []");
  EXPECT_EQ(ReadPair<SylEnd::AfterField>(Stream(10, 12, 1)), "cut short []");

  EXPECT_EQ(ReadPair<SylEnd::Anywhere>(vSwapped), "1,2");
  EXPECT_EQ(ReadPair<SylEnd::Anywhere>(vEmpty), "0,0");
  // The first 11 already ends the section here, which leaves 12, 1 and 11 unread.
  EXPECT_EQ(ReadPair<SylEnd::Anywhere>(vTwice), "bytes left");

  EXPECT_EQ(ReadPair<SylEnd::NotFirst>(vSwapped), "1,2");
  // An 11 straight after the start token is passed over, so field 12 is still read and the second
  // 11 ends the section.
  EXPECT_EQ(ReadPair<SylEnd::NotFirst>(vTwice), "1,0");
  EXPECT_EQ(ReadPair<SylEnd::NotFirst>(vUnknown), "bad pair (token 14) []");
  EXPECT_EQ((ReadPair<SylEnd::NotFirst, false>(vUnknown)), "1,0");

  EXPECT_EQ(ReadPair<SylEnd::InOrder>(vFull), "1,2");
  EXPECT_EQ(ReadPair<SylEnd::InOrder>(vSwapped), "bad pair (token 13) []");
  EXPECT_EQ(ReadPair<SylEnd::InOrder>(Stream(10, 12, 1, 13, 2, 12)), "bad pair (token 12) []");

  // Such a section needs no end token: it runs to the end of the data and passes over the unknown
  // 14.
  EXPECT_EQ(ReadPair<SylEnd::WithData>(Stream(10, 13, 2)), "0,2");
  EXPECT_EQ(ReadPair<SylEnd::WithData>(Stream(10, 13, 2, 14)), "0,2");
}

// Records in records, the way that branch levels, meshes and leaf textures are stored.
struct SGroup {
  static constexpr SSylSection SECTION{20, 21, SylEnd::AfterField, "bad group"};
  void Transfer(CTreeRecord& record) {
    if (record.Token(22)) {
      // Written as 26, but its value is not checked on reading: the streams with 0 in this place
      // get as far as the count or the pairs.
      record.Mark(26);
      // The count has to be checked before the resize, or a damaged model could ask for 2000000000
      // entries.
      m_vCounted.resize(record.Count(m_vCounted.size(), 12));
      record.Ordered("no pair", [&] {
        for (auto& sPair : m_vCounted) record.Section(sPair);
      });
    }
    // These pairs start with the same token 10 as the counted ones. Of the three pairs in the
    // stream below, the count of 2 takes the first two and the third lands here.
    record.Sections(m_vLoose);
    record.Values(23, m_vNumbers);
    record.FileName(24, m_strName);
    record.PaddedInt(25, m_nColor);
  }
  std::vector<SPair<SylEnd::AfterField>> m_vCounted;
  std::vector<SPair<SylEnd::Anywhere>> m_vLoose;
  std::vector<float> m_vNumbers;
  std::string m_strName;
  uint32_t m_nColor = 0;
};

TEST(TreeRecordTest, NestedRecordsComeBack) {
  const Bytes vBytes = Stream(20, 22, 26, 2, 10, 12, 1, 13, 2, 11, 10, 12, 3, 13, 4, 11, 10, 12, 5, 13, 6, 11,
                              23, 0.5f, 23, 1.5f, 24, std::string("a.tga"), 25, 0xFF123456u, 0, 21);
  SGroup sGroup;
  ASSERT_EQ(Read(sGroup, vBytes), "");
  EXPECT_EQ(sGroup.m_vCounted[1].m_nSecond, 4);
  EXPECT_EQ(sGroup.m_vLoose.at(0).m_nFirst, 5);
  EXPECT_THAT(sGroup.m_vNumbers, testing::ElementsAre(0.5f, 1.5f));
  EXPECT_EQ(sGroup.m_nColor, 0xFF123456u);
  EXPECT_EQ(Write(sGroup), vBytes);
  // Every shorter piece must fail, since the group's end token is complete only with the last
  // byte.
  for (size_t n = 0; n < vBytes.size(); ++n) {
    EXPECT_NE(Read(sGroup, Bytes(vBytes.begin(), vBytes.begin() + n)), "") << n << " bytes";
  }
}

TEST(TreeRecordTest, CountsAndNamesAreChecked) {
  SGroup sGroup;
  EXPECT_EQ(Read(sGroup, Stream(20, 22, 0, -1, 21)), "bad group []");
  EXPECT_EQ(Read(sGroup, Stream(20, 22, 0, 2000000000, 10, 12, 1, 11, 21)), "bad group []");
  EXPECT_EQ(Read(sGroup, Stream(20, 22, 0, 1, 12, 1, 11, 21)), "no pair []");
  // A name of length -1 counts as data that ended too soon, not as a bad group.
  EXPECT_EQ(Read(sGroup, Stream(20, 24, -1, 21)), "premature end of file reached []");
  ASSERT_EQ(Read(sGroup, Stream(20, 24, std::string("textures\\leaves/oak.tga"), 21)), "");
  EXPECT_EQ(sGroup.m_strName, "oak.tga");
}

TEST(WindInfoTest, KeepsWhatItUses) {
  const SylVec3 v{2, 3, 7}, zero;
  SSylGeneralWindInfo sInfo;
  EXPECT_EQ(Read(sInfo, Stream(1011, 1012)), "malformed general wind information []");
  ASSERT_EQ(Read(sInfo, Stream(1011, 5006, true, 5000, v, 5004, v, 5005, 0.75f, 1012)), "");
  // The values given for 5000 and 5006 were read but come back as defaults; only 5004 and 5005 are
  // kept.
  EXPECT_EQ(Write(sInfo), Stream(1011, 5000, zero, 5001, zero, 5002, SylVec3{-22.5f, 22.5f, 1.0f}, 5003, zero,
                                 5004, v, 5005, 0.75f, 5006, false, 1012));
}

TEST(TreeInfoTest, SeedsAreWishes) {
  SSylTreeInfo sInfo;
  EXPECT_EQ(Write(sInfo), Stream(1002, 2000, std::string(), 2001, 1100.0f, 2002, false, 2003, 100.0f, 2005,
                                 1200, 2006, 50.0f, 2004, 0, 2007, 0.0f, 1003));
  // Seed 1 leaves the 1200 in place, -7 replaces it, and 0 draws a new one of at least 2.
  ASSERT_EQ(Read(sInfo, Stream(1002, 2004, 9, 2005, 1, 1003)), "");
  EXPECT_EQ(sInfo.m_nSeed, 1200);
  ASSERT_EQ(Read(sInfo, Stream(1002, 2005, -7, 1003)), "");
  EXPECT_EQ(sInfo.m_nSeed, -7);
  ASSERT_EQ(Read(sInfo, Stream(1002, 2005, 0, 1003)), "");
  EXPECT_GE(sInfo.m_nSeed, 2);
  EXPECT_EQ(Read(sInfo, Stream(1002, 2005, 5, 1005)), "malformed general tree information []");
}

}  // namespace
}  // namespace Sylvrane
