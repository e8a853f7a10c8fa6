/*
 * Checks the settings sections of a model one by one: the defaults they are saved with, the values
 * that survive reading and writing, and the text each gives for malformed data. Simple sections go
 * through ExpectSection. Sections that may be absent, depend on an earlier one or hold lists have
 * tests of their own, which often read several streams into one object, so what an earlier read
 * left behind matters there.
 */
#include "engine/trees/runtime/model/tree_settings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/trees/runtime/model/collision_info.h"
#include "engine/trees/runtime/model/floor_info.h"
#include "engine/trees/runtime/model/lod_info.h"
#include "engine/trees/runtime/model/map_bank.h"
#include "engine/trees/runtime/model/tex_coord_info.h"
#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {
namespace {

const std::string NONE;

// What a model without the section gets when it is saved, the section with other values, and a malformed one.
template <class T>
void ExpectSection(const Bytes& vDefaults, const Bytes& vOther, const Bytes& vMalformed,
                   const std::string& strError) {
  // Write takes a copy, so the defaults are checked apart from the item that is read next.
  EXPECT_EQ(Write(T()), vDefaults);
  T item;
  ASSERT_EQ(Read(item, vOther), "");
  // The values read differ from the defaults in most fields, so a field that was read but not
  // stored, or stored but not written, shows up here.
  EXPECT_EQ(Write(item), vOther);
  EXPECT_EQ(Read(item, vMalformed), strError);
  // Cuts the section at every byte, also in the middle of a token or a value; each cut has to give
  // an error and not a half-read section.
  for (size_t n = 0; n < vOther.size(); ++n) {
    EXPECT_NE(Read(item, Bytes(vOther.begin(), vOther.begin() + n)), "") << n << " bytes";
  }
}

TEST(TreeSettingsTest, SectionsComeBack) {
  // Tokens 9005 and 9006 enclose a block within the section. In the malformed stream 9006 comes
  // without its 9005, so the outer section refuses it.
  ExpectSection<SSylLodInfo>(
      Stream(9000, 9002, 1, 9003, 0.07f, 9004, 0.7f, 9009, 0.5f, 9005, 9007, 6, 9008, 0.5f, 9010, 0.3f, 9011,
             4, 9012, 1.0f, 9013, 0.0f, 9014, 0.05f, 9006, 9001),
      Stream(9000, 9002, 2, 9003, 1.0f, 9004, 2.0f, 9009, 3.0f, 9005, 9007, 256, 9008, 4.0f, 9010, 5.0f, 9011,
             0, 9012, 6.0f, 9013, 7.0f, 9014, 8.0f, 9006, 9001),
      Stream(9000, 9006), "malformed lod info []");
  ExpectSection<SSylWindLevelInfo>(Stream(11000, 11002, 1, 11001), Stream(11000, 11002, 3, 11001),
                                   Stream(11000, 11001), "malformed new wind info []");
  ExpectSection<SSylFloorInfo>(
      Stream(27000, 27002, false, 27003, 0.0f, 27004, 1, 27005, 1.0f, 27006, 1.0f, 27001),
      Stream(27000, 27002, true, 27003, 2.0f, 27004, 3, 27005, 4.0f, 27006, 5.0f, 27001),
      Stream(27000, 27007), "malformed floor info []");
  // The malformed stream has both fields with good values but in the wrong order: 24002 must come
  // before 24003.
  ExpectSection<SSylLeafPlacementInfo>(
      Stream(24000, 24002, 0.0f, 24003, 0, 24001), Stream(24000, 24002, 0.5f, 24003, 7, 24001),
      Stream(24000, 24003, 7, 24002, 0.5f, 24001), "malformed supplemental leaf placement info []");
  ExpectSection<SSylClusterInfo>(Stream(29000, 29002, 0, 29001), Stream(29000, 29002, 2, 29001),
                                 Stream(29000, 29003), "malformed cluster info []");
  ExpectSection<SSylShaderInfo>(Stream(30000, 30002, 1.0f, 30003, 1.0f, 30004, 1.0f, 30005, 1.0f, 30006, 0.5f,
                                       30007, 1.0f, 30008, 0.5f, 30009, 1.0f, 30001),
                                Stream(30000, 30002, 1.0f, 30003, 2.0f, 30004, 3.0f, 30005, 4.0f, 30006, 5.0f,
                                       30007, 6.0f, 30008, 8.0f, 30009, 7.0f, 30001),
                                Stream(30000, 30002, 1.0f),
                                "premature end of file reached parsing standard shader support info []");
  ExpectSection<SSylGlobalInfo>(Stream(74000, 74002, 0.0f, 74001), Stream(74000, 74002, 30.0f, 74001),
                                Stream(74000, 74003), "malformed supplemental global info []");
  // The third stream is accepted, unlike those of the other sections: the end token straight after
  // the start and the unknown 99 are passed over, and the second 75001 ends the section.
  ExpectSection<SSylGeometryInfo>(Stream(75000, 75002, 0.0f, 75003, 0.0f, 75004, false, 75005, 0.0f, 75001),
                                  Stream(75000, 75002, 1.0f, 75003, 2.0f, 75004, true, 75005, 3.0f, 75001),
                                  Stream(75000, 75001, 99, 75004, true, 75001), "");
}

TEST(LodInfoTest, RefusesUselessNumbersOfLevels) {
  SSylLodInfo sInfo;
  // Both tokens carry a number of levels. 256 is accepted in the test above, so 257 is the first
  // one too many; 65536 would look like 0 if it were cut to 16 bits.
  for (int nToken : {9007, 9011}) {
    for (int nLevels : {-1, 257, 65536}) {
      EXPECT_EQ(Read(sInfo, Stream(9000, 9005, nToken, nLevels, 9006, 9001)), "malformed engine lod data []");
    }
  }
  EXPECT_EQ(Read(sInfo, Stream(9000, 9005, 9009, 1.0f)), "malformed engine lod data []");
  // Data that stops in the outer section has a text of its own, apart from that of the inner
  // block.
  EXPECT_EQ(Read(sInfo, Stream(9000, 9002, 1)), "premature end of file reached parsing new lod info []");
}

TEST(UserDataTest, IsWrittenOnlyIfThereIsAny) {
  std::string strData;
  // The lambda holds on to strData, so each read below works on what the read before it left
  // there.
  const auto UserData = [&](CTreeRecord& record) { TransferUserData(record, strData); };
  EXPECT_EQ(WriteFields(UserData), Bytes());
  const Bytes vBytes = Stream(19000, 19002, std::string("by hand"), 19001);
  ASSERT_EQ(ReadFields(vBytes, UserData), "");
  EXPECT_EQ(WriteFields(UserData), vBytes);
  // The first 19001 does not end the section because no text has come yet, and the 5 is skipped.
  // The text that follows replaces the one from the earlier read, so nothing is left to write.
  ASSERT_EQ(ReadFields(Stream(19000, 19001, 5, 19002, NONE, 19001), UserData), "");
  EXPECT_EQ(WriteFields(UserData), Bytes());
}

TEST(CollisionInfoTest, ObjectsKeepTheirOrder) {
  std::optional<SSylCollisionInfo> oInfo;
  // An absent optional writes no bytes at all, in contrast to the sections above that write their
  // defaults.
  EXPECT_EQ(Write(oInfo), Bytes());
  const SylVec3 a{1, 2, 3}, b{4, 5, 6};
  // The token tells the kind of object: 12004 has three numbers after its position, 12002 one and
  // 12003 two. They stand in mixed order, so a writer that grouped them by kind would fail.
  const Bytes vBytes = Stream(12000, 12004, a, 7.0f, 8.0f, 9.0f, 12002, b, 1.5f, 12003, a, 2.5f, 3.5f, 12001);
  ASSERT_EQ(Read(oInfo, vBytes), "");
  EXPECT_EQ(Write(oInfo), vBytes);
  ASSERT_EQ(Read(oInfo, vBytes), "");
  EXPECT_EQ(oInfo->m_vObjects.size(), 3u);  // a second section takes the place of the first

  // The supplement has no list of its own. Its blocks belong to the collision objects by position,
  // so the objects must have been read first.
  const auto Supplement = [&](CTreeRecord& record) { oInfo->TransferSupplement(record); };
  ASSERT_EQ(
      ReadFields(Stream(73000, 73002, 73003, 73002, 73006, 6.0f, 55, 73004, 4.0f, 73003, 73001), Supplement),
      "");
  // The first block was empty and the third object had none, so both are written with zeros. The
  // second got 6 and 4, which may come in any order, and the unknown 55 was skipped.
  EXPECT_EQ(WriteFields(Supplement),
            Stream(73000, 73002, 73004, 0.0f, 73005, 0.0f, 73006, 0.0f, 73003, 73002, 73004, 4.0f, 73005,
                   0.0f, 73006, 6.0f, 73003, 73002, 73004, 0.0f, 73005, 0.0f, 73006, 0.0f, 73003, 73001));
  EXPECT_EQ(ReadFields(Stream(73000, 73002, 73003, 5), Supplement),
            "malformed supplemental collision object info []");
  // Three objects were read, so the fourth 73002 is refused as soon as it appears.
  EXPECT_EQ(ReadFields(Stream(73000, 73002, 73003, 73002, 73003, 73002, 73003, 73002), Supplement),
            "too many collision objects specified in supplemental info []");
  EXPECT_EQ(Read(oInfo, Stream(12000, 12001)), "malformed collision object info []");
}

TEST(TexCoordInfoTest, TwoSectionsShareARecord) {
  std::optional<SSylEmbeddedTexCoords> oTexCoords;
  EXPECT_EQ(Write(oTexCoords), Bytes());
  const std::array<float, 8> af{1, 2, 3, 4, 5, 6, 7, 8};
  // The -1 after 10002 counts as an empty list and is saved as 0. The name after 10005 loses its
  // folder and does not return in this section, but in the controls below.
  ASSERT_EQ(Read(oTexCoords, Stream(10000, 10007, true, 10005, std::string("maps\\all.tga"), 10003, 2, af, af,
                                    10002, -1, 10001)),
            "");
  EXPECT_EQ(Write(oTexCoords), Stream(10000, 10002, 0, 10003, 2, af, af, 10004, 0, 10001));

  // Works on the same object as the section above, which therefore has to be read first; the
  // optional must hold a value.
  const auto Controls = [&](CTreeRecord& record) { oTexCoords->TransferControls(record); };
  EXPECT_EQ(WriteFields(Controls), Stream(20000, 20002, std::string("all.tga"), 20003, true, 20004, false,
                                          20005, std::array<float, 8>{1, 1, 0, 1, 0, 0, 1, 0}, 20001));
  // A section with one field changes that field alone and ends properly.
  ASSERT_EQ(ReadFields(Stream(20000, 20005, af, 20001), Controls), "");
  EXPECT_EQ(oTexCoords->m_afShadowTexCoords, af);
  // Only one set of eight numbers follows the count of 100000000, so the count must be refused
  // before memory is set aside for it.
  EXPECT_EQ(Read(oTexCoords, Stream(10000, 10004, 100000000, af)), "malformed texture coord info []");
  EXPECT_EQ(Read(oTexCoords, Stream(10000, 10007, true)),
            "premature end of file reached parsing texture coordinate info []");
}

TEST(FrondInfoTest, ComesBack) {
  // The profile is stored as text, so the expected bytes take it from a default object rather than
  // repeat it.
  const std::string strProfile = SSylFrondInfo().m_cProfile.Save();
  // The 1 after 13008 announces one texture, whose own section 14000 to 14001 follows before 13001
  // ends the fronds.
  const Bytes vOther =
      Join({Stream(13000, 13002, 2, 13003, 0, 13004, 3, 13005, strProfile, 13006, 5, 13007, true, 13009, 6,
                   13010, 7.0f, 13011, 8.0f, 13012, 9.0f, 13013, 10.0f, 14007, 11, 14008, 12, 13008, 1),
            Stream(14000, 14002, std::string("palm.tga"), 14003, 1.0f, 14004, 2.0f, 14005, 3.0f, 14006, 4.0f,
                   14001, 13001)});
  ExpectSection<SSylFrondInfo>(
      Stream(13000, 13002, 1, 13003, 1, 13004, 2, 13005, strProfile, 13006, 4, 13007, false, 13009, 4, 13010,
             1.0f, 13011, 0.0f, 13012, 0.0f, 13013, 0.05f, 14007, 2, 14008, 1, 13008, 0, 13001),
      vOther, Stream(13000, 12999), "malformed frond info (token 12999) []");
  // Field 25003 is written before 25002, so the expected bytes do not follow the order of the
  // token numbers.
  ExpectSection<SSylSupplementalFrondInfo>(
      Stream(25000, 25003, 0, 25002, 0.0f, 25004, 0, 25005, 0, 25006, 1, 25007, false, 25001),
      Stream(25000, 25003, 1, 25002, 2.0f, 25004, 3, 25005, 4, 25006, 5, 25007, true, 25001),
      Stream(25000, 25001), "malformed supplemental frond info (token 25001) []");

  SSylFrondInfo sInfo;
  ASSERT_EQ(Read(sInfo, vOther), "");
  // The 5 stands where a texture's start token 14000 belongs and is accepted; its value is not
  // checked. Both kinds of slash end a folder, which leaves c.tga.
  ASSERT_EQ(Read(sInfo, Stream(13000, 13008, 1, 5, 14002, std::string("a\\b/c.tga"), 14001, 13001)), "");
  EXPECT_EQ(sInfo.m_vTextures.at(0).m_strFilename, "c.tga");
  EXPECT_EQ(Read(sInfo, Stream(13000, 13008, 1, 14000, 14001, 13001, 0)),
            "malformed frond texture information (token 14001) []");
  // A count of 0 clears the textures left by the earlier reads.
  ASSERT_EQ(Read(sInfo, Stream(13000, 13008, 0, 13001)), "");
  EXPECT_TRUE(sInfo.m_vTextures.empty());
}

TEST(MapBankTest, ListsAddUp) {
  CMapBank sBank;
  ASSERT_EQ(Read(sBank, Stream(60000, 60001)), "");
  const std::string strMap = "a.tga";
  // Two lists of one leaf map each give two maps, as a later list adds to an earlier one. The -1
  // after 60008 counts as no frond maps.
  ASSERT_EQ(Read(sBank, Stream(60000, 60003, 60007, 1, 70000, 70003, strMap, 70001, 60003, 60007, 1, 70000,
                               70001, 60004, 60008, -1, 60005, 70000, 70008, strMap, 70001, 60001)),
            "");
  ASSERT_EQ(sBank.m_vLeafMaps.size(), 2u);
  // A layer's index is its token less 70002, so 70003 fills entry 1 and 70008 fills entry 6, the
  // last.
  EXPECT_EQ(sBank.m_vLeafMaps[0].m_astrMaps[1], strMap);
  EXPECT_EQ(sBank.m_sEmbeddedMaps.m_astrMaps[6], strMap);
  // The bank is compared after a second round because the first stream, with its split list and
  // missing layers, is not the form in which a bank is saved.
  CMapBank sRead;
  ASSERT_EQ(Read(sRead, Write(sBank)), "");
  EXPECT_EQ(Write(sRead), Write(sBank));

  EXPECT_EQ(Read(sBank, Stream(60000, 60007)), "malformed map bank []");
  // A list must start with its own count token: 60007 for leaves, 60008 for fronds. Each is
  // refused in the other's place.
  EXPECT_EQ(Read(sBank, Stream(60000, 60003, 60008)), "malformed map bank (expected num leaf maps) []");
  EXPECT_EQ(Read(sBank, Stream(60000, 60004, 60007)), "malformed map bank (expected num frond maps) []");
  EXPECT_EQ(Read(sBank, Stream(60000, 60002, 70001)), "malformed map collection []");
  // Layer tokens end at 70008, so 70009 is outside the collection.
  EXPECT_EQ(Read(sBank, Stream(60000, 60002, 70000, 70009)), "malformed map collection []");
}

TEST(MapBankTest, DefaultsNameTheFirstLayers) {
  CMapBank sBank;
  std::vector<SSylLeafTexture> vLeaves(1);
  std::vector<SFrondTexture> vFronds(1);
  vLeaves[0].m_strFilename = "leaf";
  vFronds[0].m_strFilename = "frond";
  sBank.FillDefaults("bark", vLeaves, vFronds, "all", "shadow");

  // Builds a saved collection in which just the first of the seven layers has a name.
  const auto Maps = [](const char* sz) {
    const std::string& e = NONE;
    return Stream(70000, 70002, std::string(sz), 70003, e, 70004, e, 70005, e, 70006, e, 70007, e, 70008, e,
                  70001);
  };
  // The sections come in the order of writing, not of their tokens: 60009 stands between 60005 and
  // 60006.
  EXPECT_EQ(Write(sBank), Join({Stream(60000, 60002), Maps("bark"), Stream(60003, 60007, 1), Maps("leaf"),
                                Stream(60004, 60008, 1), Maps("frond"), Stream(60005), Maps("all"),
                                Stream(60009), Maps(""), Stream(60006, std::string("shadow"), 60001)}));
}

}  // namespace
}  // namespace Sylvrane
