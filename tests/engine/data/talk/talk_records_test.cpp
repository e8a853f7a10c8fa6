/*
 * Checks that older talk records load into the current layout, and how copies and clones treat the
 * objects held. History tables feed ExpectHistory; other tests load one record and compare the
 * bytes it saves. Clip, layer and key records begin with a base level, TALK_LEVEL, before their
 * own. Depending on the class, a copy shares the objects or drops them, while a clone duplicates
 * them.
 */
#include "engine/data/talk/talk_classes.h"
#include "engine/data/talk/talk_data.h"
#include "engine/data/talk/talk_template.h"
#include "tests/engine/data/golden_records.h"

namespace QV {
namespace {

using namespace Testing;

class TalkRecords : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterTalkClasses(); }
};

const Bytes TALK_LEVEL = Pack(1, 1);

TEST_F(TalkRecords, KeysOfEveryVersion) {
  // Version 100 stores these as 16-bit integers; both ends of the range must reach the floats
  // unchanged.
  const std::array<int16_t, 8> shorts{1, -2, 0, 32767, -32768, 5, 6, 7};
  const Bytes floats = Pack(1.f, -2.f, 0.f, 32767.f, -32768.f, 5.f, 6.f, 7.f);
  // From 102 a key has two levels of its own, 1.0 before the time and 1.1 before the values.
  const History history{
      100,
      102,
      {
          {100, 100, Pack(2, 500, shorts, 8, 9, 100, Bytes(24))},
          {101, 101, Pack(2, 500, floats, 8, 9, 100, Bytes(40))},
          {102, NOW, Pack(2, 1, 0, 500, 1, 1, floats, 8, 9, 1, 0, 100, 1, 1, Bytes(40)), {}, 100},
      },
      TALK_LEVEL};
  ExpectHistory<CTalkData>(
      history,
      "CTalkData Member{CExtendKeys{#0{Time=500ms fVar1=1 fVar2=-2 fVar3=0 fVar4=32767 fVar5=-32768 "
      "fVar6=5 fVar7=6 fVar8=7 nVar1=8 nVar2=9} #1{Time=100ms fVar1=0 fVar2=0 fVar3=0 fVar4=0 fVar5=0 "
      "fVar6=0 fVar7=0 fVar8=0 nVar1=0 nVar2=0}}}");

  // On some processors, loading such a value as a float quiets it and changes its bits; the saved
  // record must still hold 0x7F800001.
  const Bytes values = Pack(0x7F800001, Bytes(36));  // a signalling NaN
  // One key at time 7 whose values have level 1.minor: 0 and 1 are both saved as 1, and 2 is
  // refused.
  const auto present = [&](int32_t minor) { return Pack(TALK_LEVEL, 1, 2, 1, 1, 0, 7, 1, minor, values); };
  RecordFile<CTalkData>(Pack(TALK_LEVEL, 1, 1, 1, 7, values)).ExpectSaved(present(1));
  RecordFile<CTalkData>(present(0)).ExpectSaved(present(1));
  EXPECT_EQ(RecordFile<CTalkData>(present(2)).result, QV_E_VERSION);
  EXPECT_EQ(RecordFile<CTalkData>(Pack(1, 2, 1, 2, 0)).result, QV_E_VERSION);
}

// First objects stored as A, B, C, D before 102 become A, C, D, B: the second moves to the end. X
// leads to no object and leaves an empty slot, so A keeps index 1. The 5 and 6 exist in 103 alone
// and aren't saved again.
const History LAYER{100,
                    104,
                    {
                        {100, 101, Pack(4, Narrow('A'), Narrow('B'), Narrow('C'), Narrow('D'))},
                        {102, NOW, Pack(4, Wide('A'), Wide('C'), Wide('D'), Wide('B')), {}, 100},
                        {100, 100, Pack(2, Narrow('X'), Narrow('A'))},
                        {101, NOW, Pack(2, NOWHERE, Wide('A')), {}, 100},
                        {103, 103, Pack(5, 6)},
                    },
                    TALK_LEVEL};

TEST_F(TalkRecords, LayerOfEveryVersion) {
  ExpectHistory<CTalkLayer>(LAYER, "");

  // Only a list of four is reordered.
  for (const std::string_view names : {"", "ABC", "ABCDA"}) {
    Bytes narrow = Pack(static_cast<uint32_t>(names.size())), wide = narrow;
    for (const char name : names) {
      narrow = Pack(narrow, Narrow(name));
      wide = Pack(wide, Wide(name));
    }
    // The closing 0 is the count of an empty second list.
    RecordFile<CTalkLayer>(Pack(TALK_LEVEL, 1, 0, narrow, 0)).ExpectSaved(Pack(TALK_LEVEL, 1, 4, wide, 0));
  }
}

TEST_F(TalkRecords, LayerIsEmptyWhenCopiedAndWholeWhenCloned) {
  const RecordFile<CTalkLayer> file(LAYER.StoredAt(104));
  EXPECT_FALSE(CopyOf(*file)->HasContent());
  const CPointer<CTalkLayer> clone = CloneOf(*file);
  EXPECT_NE(clone->FirstObjects[0].Get(), file.Object('A'));
  // A stands in both lists, and in the clone both slots still point to one object.
  EXPECT_EQ(clone->FirstObjects[0].Get(), clone->SecondObjects[1].Get());
  EXPECT_FALSE(clone->SecondObjects[0]);
}

TEST_F(TalkRecords, ClipsAndCollectionsOfEveryVersionShareTheirObjectsWithCopies) {
  History history{100,
                  101,
                  {
                      {100, 100, Pack(3, Narrow('B'), 0, Narrow('B'))},
                      {101, NOW, Pack(3, Wide('B'), NOWHERE, Wide('B')), {}, 100},
                  }};
  ExpectHistory<CTalkTemplateCollection>(history, "");
  const RecordFile<CTalkTemplateCollection> collection(history.StoredAt(101));
  EXPECT_EQ(CopyOf(*collection)->Templates.at(2).Get(), collection.Object('B'));
  EXPECT_NE(CloneOf(*collection)->Templates.at(2).Get(), collection.Object('B'));

  // A clip stores its objects as the collection does, then three counted lists: times 1 to 3, clip
  // id 4 and no loops.
  history.baseLevels = TALK_LEVEL;
  history.rows.push_back({100, NOW, Pack(3, 1, 2, 3, 1, 4, 0)});
  ExpectHistory<CTalkClip>(history, "CTalkClip Member{Times=1..3 ClipIDs=4 Loops=}");
  const RecordFile<CTalkClip> clip(history.StoredAt(101));
  EXPECT_EQ(CopyOf(*clip)->ClipObjects.at(2).Get(), clip.Object('B'));
  EXPECT_NE(CloneOf(*clip)->ClipObjects.at(2).Get(), clip.Object('B'));
}

// A 1.0 record has only weights and six angles; saved as 1.2 it gains a zero JawMove, the
// Bytes(12), and an empty CustomWeight.
TEST_F(TalkRecords, TemplateOfEveryVersion) {
  const History history{101,
                        102,
                        {
                            {101, NOW, Pack(2, Floats(1, 11))},
                            {102, NOW, Pack(1, 12.f), Pack(0)},
                        }};
  ExpectHistory<CTalkTemplate>(
      history, "CTalkTemplate Member{MorphWeight=1,2 CustomWeight=12 Head=3..5 Jaw=6..8 JawMove=9..11}");

  // The angles of the oldest, converted with every step rounded to a float.
  RecordFile<CTalkTemplate>(Pack(1, 0, 1, 7.f, 1.5707964f, -1.5f, .1f, 0.f, .2f, -.3f))
      .ExpectSaved(Pack(1, 2, 1, 7.f, -0.0017812252f, 0.0364088416f, 0.747106075f, -0.704906225f,
                        0.568056762f, 0.797368348f, Bytes(12), 0));
}

}  // namespace
}  // namespace QV
