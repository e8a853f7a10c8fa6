/*
 * Checks how a stream reads and writes files, mostly against bytes put together by hand. A file
 * has a thumbnail, a list of records, a list of extended information and the objects, and the
 * flags of a load choose which of them are read and whether records are parsed or kept raw. The
 * tests cover the exact format, unknown classes, damaged input, links between objects, limits on
 * depth, time and memory, and the layout of version 2.05. The core classes must be registered
 * before anything is loaded, which the fixture does once.
 */
#include "engine/core/stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

#include "base/progress.h"
#include "engine/core/class_factory.h"
#include "engine/core/core_classes.h"
#include "engine/core/records/group_data.h"
#include "engine/core/records/info_records.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

class Stream : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterCoreClasses(); }

  static Bytes RawDataRecord(uint64_t identifier) {
    // Custom-data level, raw-data level with the bytes 1, 2, 3.
    ByteWriter levels;
    // The 64-bit zero is the identifier of the next record, so this one stands alone. The 3
    // further on is the number of bytes.
    levels << 2 << 3 << uint64_t{0} << 2 << 0 << 3 << 1 << uint8_t{1} << uint8_t{2} << uint8_t{3};
    return MakeRecord("CRawData", identifier, levels.bytes);
  }
  // A 32-bit count, then the records. Counted({}) is therefore four zero bytes, which is not the
  // same as the empty Bytes that leave a section out.
  static Bytes Counted(std::initializer_list<Bytes> records) {
    ByteWriter list;
    list << static_cast<uint32_t>(records.size());
    for (const Bytes& record : records) list << record;
    return list.bytes;
  }
  // The name marks the record behind it as a root. A record without it is loaded as well, but only
  // links lead to it and GetRootCount leaves it out.
  static Bytes Root(const Bytes& record) { return (ByteWriter().Name("_Root") << record).bytes; }
};

TEST_F(Stream, WritesTheFormatByteForByte) {
  const auto data = MakeObject<CRawData>();
  ASSERT_TRUE(data->SetBytes(std::array<uint8_t, 3>{1, 2, 3}).Ok());
  CStream stream;
  ASSERT_EQ(stream.AddRoot(data), QV_S_OK);
  stream.AddExtendInfo(data);
  // The object is both extended information and a root, and is written in full in both places
  // under one identifier.
  EXPECT_EQ(Save(stream),
            MakeFile({}, {}, Counted({RawDataRecord(data->KestID)}), Root(RawDataRecord(data->KestID))));
}

TEST_F(Stream, LoadsSelectedSectionsAndPassesOverTheOthers) {
  const Bytes file = MakeFile(RawDataRecord(1), Counted({RawDataRecord(2), RawDataRecord(3)}),
                              Counted({RawDataRecord(4)}), Root(RawDataRecord(5)));
  CStream stream;
  EXPECT_EQ(Load(stream, file, CStream::HeaderOnly), QV_S_OK);
  EXPECT_EQ(stream.GetThumbnail(), nullptr);
  EXPECT_EQ(Load(stream, file, CStream::RecordList), QV_S_OK);
  EXPECT_EQ(stream.GetRecordCount(), 2u);
  // The list was selected alone, so the extended information and the root of the same file are
  // passed over.
  EXPECT_EQ(stream.GetExtendInfoCount() + stream.GetRootCount(), 0u);
  EXPECT_EQ(Load(stream, file), QV_S_OK);
  EXPECT_NE(stream.GetThumbnail(), nullptr);
  EXPECT_EQ(stream.GetExtendInfoCount(), 1u);
  EXPECT_EQ(stream.GetRootCount(), 1u);
  // What a later file doesn't have stays.
  EXPECT_EQ(Load(stream, MakeFile({}, {}, {}, {})), QV_S_OK);
  EXPECT_NE(stream.GetThumbnail(), nullptr);
  EXPECT_EQ(stream.GetRecordCount(), 2u);
  // Roots are the exception: they are replaced even by a file that has none, while the thumbnail
  // and the records stay.
  EXPECT_EQ(stream.GetRootCount(), 0u);
}

TEST_F(Stream, KeepsWhatItDoesNotKnow) {
  const Bytes unknown = MakeRecord("CFuture", 9, {std::byte{7}, std::byte{8}});
  const Bytes file =
      MakeFile(unknown, Counted({unknown}), Counted({unknown, RawDataRecord(3)}), Root(RawDataRecord(5)));
  CStream stream;
  ASSERT_EQ(Load(stream, file, RAW_ALL), QV_S_OK);
  EXPECT_EQ(stream.GetExtendInfo(0)->StoredName(), "CFuture");
  // Takes out the known record, so the expected list has only the unknown one left.
  EXPECT_EQ(stream.RemoveExtendInfoAt(1), QV_S_OK);
  EXPECT_EQ(Save(stream, RAW_ALL),
            MakeFile(unknown, Counted({unknown}), Counted({unknown}), Root(RawDataRecord(5))));

  // An older level of a class whose content is only carried keeps its version. The identifier is new.
  const Bytes author =
      MakeRecord("CAuthorInfo", 7, (ByteWriter() << 2 << 3 << uint64_t{0} << 1 << 4 << 77).bytes);
  const Bytes authors = MakeFile({}, Counted({author}), {}, {});
  CStream older;
  ASSERT_EQ(Load(older, authors), QV_S_OK);
  const Bytes saved = Save(older);
  ASSERT_EQ(saved.size(), authors.size());
  // The level has 4 + 4 + 8 + 4 + 4 + 4 = 28 bytes. The last 24 start at its minor version 3 and
  // so leave out the identifier, which lies further ahead and changes.
  EXPECT_TRUE(std::equal(saved.end() - 24, saved.end(), authors.end() - 24));

  // A scene does without them, unless it mustn't.
  const Bytes scene = MakeFile({}, {}, {}, (ByteWriter() << Root(unknown) << Root(RawDataRecord(5))).bytes);
  EXPECT_EQ(Load(stream, scene), QV_S_OK);
  EXPECT_EQ(stream.GetRootCount(), 1u);
  // Without the Objects flag among those that allow skipping, the unknown root that was just
  // passed over makes the load fail.
  EXPECT_EQ(Load(stream, scene, PARSE_ALL, SKIP_ALL & ~CStream::Objects), QV_E_UNKNOWNCLASS);
}

// An engine that knows their class would refuse two records of one number.
TEST_F(Stream, GivesUnknownRecordsNewNumbersWhereTheirsAreTaken) {
  const auto data = MakeObject<CRawData>();
  // The name "CRawDatA" is unknown, but its content is that of a CRawData. Changing the letter
  // back further down makes these records loadable, and the load then fails if two of them still
  // share an identifier.
  const Bytes level = Pack(2, 3, uint64_t{0}, 2, 0, 0, 0);
  const auto narrow = static_cast<uint32_t>(data->KestID);
  const Bytes unknown = MakeRecord("CRawDatA", data->KestID, level);
  // An older record head with an identifier of 32 bits: four numbers of four bytes, hence the 16
  // added to the size.
  const Bytes older =
      (ByteWriter().Name("CRawDatA") << uint32_t(16 + level.size()) << Pack(2, 0, narrow, 0) << level).bytes;
  const Bytes other = MakeRecord("CRawDatA", 1ull << 40, level);
  CStream stream;
  ASSERT_EQ(Load(stream, MakeFile({}, {}, Counted({unknown, older, unknown, other}), {})), QV_S_OK);
  stream.AddExtendInfo(data);
  Bytes saved = Save(stream);
  // The identifier 1 << 40 is used by no other record, so this one must be written without any
  // change.
  EXPECT_NE(std::ranges::search(saved, other).begin(), saved.end());
  std::ranges::replace(saved, std::byte{'A'}, std::byte{'a'});
  EXPECT_EQ(Load(stream, saved), QV_S_OK);
  EXPECT_EQ(stream.GetExtendInfoCount(), 5u);

  const Bytes odd = (ByteWriter().Name("CFuture") << 1 << uint8_t{1}).bytes;  // has none
  // One byte of content has no room for an identifier, so there is nothing to renumber and both
  // records are written back as they came.
  const Bytes file = MakeFile({}, {}, Counted({odd, odd}), {});
  EXPECT_EQ(Load(stream, file), QV_S_OK);
  EXPECT_EQ(Save(stream), file);
}

TEST_F(Stream, RefusesWhatIsWrong) {
  const Bytes good = RawDataRecord(5);
  const Bytes empty = Counted({});
  const Bytes tooMany = (ByteWriter() << 1000000000u << good).bytes;
  // Close to the limit of 32 bits: adding 16 to this length in 32 bits gives 0, so a check that
  // adds before it compares could take it for short.
  const Bytes longName = (ByteWriter() << 0xFFFFFFF0u << good).bytes;
  const Bytes longText =
      (ByteWriter().Name("_Root").Name("CRawData") << 16 << 2 << 1 << uint64_t{1} << -5).bytes;
  const Bytes newer = MakeRecord("CRawData", 1, (ByteWriter() << 2 << 4 << uint64_t{0}).bytes);
  // The array claims nine bytes and the file ends before the first of them.
  const Bytes cut =
      MakeRecord("CRawData", 1, (ByteWriter() << 2 << 3 << uint64_t{0} << 2 << 0 << 9 << 1).bytes);
  const struct {
    const char* what;
    Bytes file;
    Result result;
  } cases[] = {
      {"a list without records", MakeFile({}, empty, {}, {}), QV_E_BADFORMAT},
      {"more than the records in a list", MakeFile({}, {}, (ByteWriter() << Counted({good}) << 0).bytes, {}),
       QV_E_BADFORMAT},
      {"more records than bytes", MakeFile({}, {}, tooMany, {}), QV_E_OUTOFRANGE},
      {"a name longer than the file", MakeFile({}, {}, {}, longName), QV_E_OUTOFRANGE},
      {"a negative length", MakeFile({}, {}, {}, longText), QV_E_STREAM},
      {"fewer bytes than an array has", MakeFile({}, {}, {}, cut), QV_E_OUTOFRANGE},
      {"two objects of one identifier", MakeFile({}, {}, {}, (ByteWriter() << good << good).bytes),
       QV_E_STREAM},
      {"a newer level", MakeFile({}, {}, {}, newer), QV_E_VERSION},
      {"a newer file", (ByteWriter().Text("_QVKest") << 3 << 2).bytes, QV_E_VERSION},
      {"a wrong magic", (ByteWriter().Text("_QVKesT") << 3 << 1).bytes, QV_E_BADFORMAT},
      {"an old header without a version", ByteWriter().Text("QVTamor.........x.xx ").bytes, QV_E_BADFORMAT},
  };
  // Each case gets its own stream, so the result of one can't depend on what another left behind.
  for (const auto& [what, file, result] : cases) {
    CStream stream;
    EXPECT_EQ(Load(stream, file), result) << what;
  }
}

TEST_F(Stream, LinksObjectsWhateverTheirOrder) {
  const auto node = MakeObject<CNode>();
  const auto child = MakeObject<CNode>();
  const auto group = MakeObject<CGroupData>();
  child->Name = u"child";
  ASSERT_EQ(node->AddChild(child), QV_S_OK);
  group->Members = {child, nullptr, node};  // comes first, and owns neither
  CStream stream;
  ASSERT_EQ(stream.AddRoot(group), QV_S_OK);
  ASSERT_EQ(stream.AddRoot(node), QV_S_OK);
  const Bytes saved = Save(stream);

  CStream loaded;
  ASSERT_EQ(Load(loaded, saved), QV_S_OK);
  ASSERT_EQ(loaded.GetRootCount(), 2u);
  auto* newGroup = dynamic_cast<CGroupData*>(loaded.GetRoot(0));
  auto* newNode = dynamic_cast<CNode*>(loaded.GetRoot(1));
  ASSERT_TRUE(newGroup && newNode);
  ASSERT_EQ(newGroup->Members.size(), 3u);
  // Pointers are compared, so the group must lead to the very objects below the node and not to
  // further copies. The links can be set only once the objects behind the group are read.
  EXPECT_EQ(newGroup->Members[0], newNode->GetChild(0));
  EXPECT_EQ(newGroup->Members[1], nullptr);
  EXPECT_EQ(newGroup->Members[2], newNode);
  EXPECT_EQ(newNode->GetChild(0)->Name, u"child");
  EXPECT_EQ(newNode->GetChild(0)->Parent, newNode);
}

TEST_F(Stream, KeepsWhatNobodyOwns) {
  const auto group = MakeObject<CGroupData>();
  const auto member = MakeObject<CNode>();
  group->Members = {member};
  const Bytes saved = SaveRoot(group);
  CStream stream;
  ASSERT_EQ(Load(stream, saved), QV_S_OK);
  // The node is neither a root nor owned by the group. If the load dropped it, the second file
  // would be shorter. Sizes are compared because the identifiers differ.
  EXPECT_EQ(Save(stream).size(), saved.size());
}

TEST_F(Stream, MeasuresWhileObjectsWaitToBeDeleted) {
  struct Listener : CBaseListener {
    void OnDestroyed(CBase*) override {
      // Called in the middle of a deletion: the group still has links to children that are going
      // away, and measuring must get past them.
      EXPECT_EQ(stream.GetSaveSize(size), QV_S_OK);
      ++told;
    }
    CStream stream;
    uint32_t size = 0;
    int told = 0;
  } listener;
  const auto group = MakeObject<CGroupData>();
  ASSERT_EQ(listener.stream.AddRoot(group), QV_S_OK);
  auto parent = MakeObject<CNode>();
  for (int i = 0; i < 5; ++i) {
    const auto child = MakeObject<CNode>();
    ASSERT_EQ(parent->AddChild(child), QV_S_OK);
    child->AddListener(&listener);
    group->Members.push_back(child);
  }
  // Releases the last pointer to the parent and with it the five children, which nothing else
  // owns. The group's links don't keep them alive and are null afterwards.
  parent = nullptr;
  EXPECT_EQ(listener.told, 5);
  EXPECT_TRUE(std::ranges::none_of(group->Members, &CLink<CBase>::Get));
}

TEST_F(Stream, RefusesRingsAndLinksToOtherClasses) {
  // A UVW map whose indexing is said to be the object given.
  const auto map = [](uint64_t identifier, uint64_t control, uint64_t data) {
    ByteWriter levels;
    levels << 2 << 1 << control << uint64_t{0} << uint64_t{0} << 2 << 1 << 0 << data;
    return MakeRecord("CUvwMap", identifier, levels.bytes);
  };
  // Both links name the map itself, whose class fits neither. Such links are left empty and the
  // load succeeds, unlike the rings of records below.
  const CPointer<CUvwMap> loaded = LoadRoot<CUvwMap>(MakeFile({}, {}, {}, Root(map(1, 1, 1))));
  ASSERT_TRUE(loaded);
  EXPECT_FALSE(loaded->Controls);
  EXPECT_FALSE(loaded->UvwMapData);

  const auto data = [](uint64_t identifier, uint64_t next) {
    return MakeRecord("CRawData", identifier, (ByteWriter() << 2 << 3 << next << 2 << 0 << 0 << 0).bytes);
  };
  CStream stream;
  // Record 1 leads to 2 and 2 back to 1; the next case is a record that follows itself. Walking
  // either chain would have no end, so the whole load is refused.
  EXPECT_EQ(Load(stream, MakeFile({}, {}, {}, (ByteWriter() << Root(data(1, 2)) << data(2, 1)).bytes)),
            QV_E_BADFORMAT);
  EXPECT_EQ(Load(stream, MakeFile({}, {}, {}, Root(data(1, 1)))), QV_E_BADFORMAT);
  // The same two records without the ring. That 2 comes before the record leading to it does no
  // harm.
  EXPECT_EQ(Load(stream, MakeFile({}, {}, {}, (ByteWriter() << data(2, 0) << Root(data(1, 2))).bytes)),
            QV_S_OK);
}

TEST_F(Stream, LoadsAnyNumberOfRoots) {
  ByteWriter objects;
  for (uint64_t i = 1; i <= 100'000; ++i) objects << Root(RawDataRecord(i));
  const Bytes file = MakeFile({}, {}, {}, objects.bytes);
  CStream stream;
  // Processor time, not time on the clock. Comparing each root with those before it would take
  // about five billion comparisons, far more than four seconds allow.
  const std::clock_t start = std::clock();
  ASSERT_EQ(Load(stream, file), QV_S_OK);
  EXPECT_EQ(stream.GetRootCount(), 100'000u);
  EXPECT_LT(std::clock() - start, 4 * CLOCKS_PER_SEC);
}

// Chains may have any length, but what lies below each other is walked by recursion here and there.
TEST_F(Stream, RefusesWhatLiesTooDeep) {
  const auto nest = [](int depth) {
    auto top = MakeObject<CNode>();
    // Builds from the bottom up, each new parent taking the tree so far as its child. A depth of 1
    // is a single node.
    for (int i = 1; i < depth; ++i) {
      const auto parent = MakeObject<CNode>();
      EXPECT_EQ(parent->AddChild(top), QV_S_OK);
      top = parent;
    }
    return top;
  };
  const auto loaded = SaveAndLoad(nest(4000).Get());
  ASSERT_TRUE(loaded);
  // Loading isn't enough: the walks over the tree must also manage the greatest depth that a load
  // lets through. The count of 4000 includes the topmost node.
  std::vector<CSpatial*> objects;
  EXPECT_EQ(loaded->CollectObjects(objects), QV_S_OK);
  EXPECT_EQ(loaded->ComputeBoundingBox(), QV_S_OK);
  EXPECT_EQ(objects.size(), 4000u);
  CStream stream;
  EXPECT_EQ(Load(stream, SaveUnchecked(nest(100'000))), QV_E_BADFORMAT);

  // The hulls hang on each other through NextMesh, one behind the other and not one below the
  // other, so a length that is refused as depth is accepted here.
  const auto hulls = MakeObject<CNode>();
  for (int i = 0; i < 100'000; ++i) {
    const auto hull = MakeObject<CBoundingMesh>();
    hull->NextMesh = hulls->BoundingMeshes;
    hulls->BoundingMeshes = hull;
  }
  EXPECT_TRUE(SaveAndLoad(hulls.Get()));
}

// Geometries of version 2.04 make room for the vertices of their data, which many of them can share.
TEST_F(Stream, TakesNoMemoryOutOfProportion) {
  // The shared identifier lies above those of the meshes, which run from 1 to 100, as two objects
  // of one identifier would be refused.
  constexpr uint64_t none = 0, shared = 1000;
  constexpr int vertices = 100'000;
  const Bytes tamor = (ByteWriter() << 2 << 1 << none << none << none).bytes;
  ByteWriter data, mesh;
  data << tamor << 1 << 0 << vertices << Bytes(vertices * 12) << 0 << none << none << none << 0 << 0;
  mesh << tamor << 2 << 7 << CRts() << 0 << none << none << true << false << false << 2 << none;
  mesh << 2 << 4 << none << 1 << shared << false << false << 0 << 2 << 5 << 0;
  ByteWriter objects;
  objects << MakeRecord("CGeometryData", shared, data.bytes);
  for (uint64_t i = 1; i <= 100; ++i) objects << Root(MakeRecord("CTriMesh", i, mesh.bytes));
  CStream stream;
  ASSERT_EQ(Load(stream, MakeFile({}, {}, {}, objects.bytes)), QV_S_OK);
  const auto& world = dynamic_cast<CGeometry&>(*stream.GetRoot(99)).WorldXYZ;
  // The vertices take 100,000 * 12 bytes, about 1.2 MB. Room for them in each of 100 meshes would
  // be 120 MB, so a geometry knows the number but puts off taking the memory.
  EXPECT_TRUE(world.size() == vertices && world.IsDeferred());
}

TEST_F(Stream, ReadsOldLayouts) {
  // 2.05: an empty thumbnail marker, one record behind "_ExtendInfo", then the objects. Data records still
  // have the three links of a scene object, the last of which leads to more records.
  const auto oldData = [](uint64_t identifier, uint64_t chained, uint64_t next) {
    ByteWriter levels;
    levels << 2 << 1 << uint64_t{0} << uint64_t{0} << chained << 2 << 3 << next << 2 << 0 << 0 << 0;
    return MakeRecord("CRawData", identifier, levels.bytes);
  };
  ByteWriter file;
  file.Text("QVTamor.........2.05 ").Name("").Name("_ExtendInfo") << 2 << oldData(1, 0, 0);
  file << MakeRecord("CFuture", 4, {});  // passed over: written to a present file, it would be wrong
  // Record 1 names record 2 in its third old link and record 3 as its next. Both must end up in
  // one chain behind it, or the second step through NextRecord finds nothing.
  file << Root(oldData(1, 2, 3)) << oldData(2, 0, 0) << oldData(3, 0, 0);
  CStream stream;
  ASSERT_EQ(Load(stream, file.bytes), QV_S_OK);
  EXPECT_EQ(stream.GetVersion(), 205);
  EXPECT_EQ(stream.GetExtendInfoCount(), 1u);
  const auto* first = dynamic_cast<CRawData*>(stream.GetRoot(0));
  ASSERT_TRUE(first && first->NextRecord);
  EXPECT_TRUE(first->NextRecord->NextRecord);

  // Without the thumbnail nothing is read, without the list nothing behind it.
  EXPECT_EQ(Load(stream, file.bytes, CStream::Objects), QV_S_OK);
  EXPECT_EQ(stream.GetRootCount(), 0u);
  EXPECT_EQ(Load(stream, file.bytes, CStream::Thumbnail | CStream::Objects), QV_S_OK);
  EXPECT_EQ(stream.GetRootCount(), 0u);
  // Old objects can't be kept raw: they are parsed instead.
  EXPECT_EQ(Load(stream, file.bytes, RAW_ALL), QV_S_OK);
  EXPECT_EQ(stream.GetRootCount(), 1u);
}

TEST_F(Stream, ManagesItsRoots) {
  const auto a = MakeObject<CRawData>(), b = MakeObject<CRawData>();
  CStream stream;
  EXPECT_EQ(stream.AddRoot(nullptr), QV_E_INVALIDARG);
  EXPECT_EQ(stream.AddRoot(a), QV_S_OK);
  // QV_S_FALSE tells that nothing had to change, here because the root is already there. An index
  // past the end is an error instead.
  EXPECT_EQ(stream.AddRoot(a), QV_S_FALSE);
  EXPECT_EQ(stream.SetRoot(1, b), QV_E_INVALIDARG);
  EXPECT_EQ(stream.SetRoot(0, a), QV_S_FALSE);
  EXPECT_EQ(stream.SetRoot(0, b), QV_S_OK);
  EXPECT_EQ(stream.RemoveRoot(a), QV_S_FALSE);
  EXPECT_EQ(stream.RemoveRoot(b), QV_S_OK);
  EXPECT_EQ(stream.RemoveExtendInfoAt(0), QV_E_OUTOFRANGE);
  // Replacing the root must also have released it: only the local pointer still counts.
  EXPECT_EQ(a->References(), 1u);
}

TEST_F(Stream, ReportsItsProgress) {
  // Maps fractions of a nested range to the whole. At 0.25, PushRange(0.5) followed by
  // SetPosition(0.5) gives 0.25 + 0.5 * 0.5 = 0.5, and PopRange moves on to 0.75. PopRange goes
  // back to the full range, so one level of nesting is followed, not more.
  struct Watcher : CProgress {
    void SetPosition(float fraction) override { position = start + fraction * range; }
    void Step(float fraction) override { position += fraction * range; }
    void PushRange(float fraction) override {
      start = position;
      range = fraction;
    }
    void PopRange() override {
      position = start + range;
      start = 0;
      range = 1;
    }
    float position = 0, start = 0, range = 1;
  } watcher;
  const Bytes file = MakeFile({}, {}, {}, (ByteWriter() << Root(RawDataRecord(5)) << RawDataRecord(6)).bytes);
  CMemoryIo io(file);
  CStream stream;
  stream.SetIo(&io);
  EXPECT_EQ(stream.Load(SKIP_ALL, PARSE_ALL, &watcher), QV_S_OK);
  EXPECT_FLOAT_EQ(watcher.position, 1);
}

TEST_F(Stream, PassesOverANodeOfAnUnknownLayoutWhereItMay) {
  RegisterCoreClasses();
  const auto root = MakeObject<CNode>();
  ASSERT_EQ(root->AddChild(new CNode), QV_S_OK);
  Bytes file = SaveRoot(root);
  // Two numbers, five flags and a float follow the minor version, 17 bytes in all. The version
  // itself takes the four bytes before them, with its low byte first, so the byte to change lies
  // 21 from the end.
  constexpr size_t nodeFields = 4 + 4 + 5 + 4;  // behind the minor version of the child, the last record
  // The exchange also proves the place: unless a 5 stood there, the test stops instead of going on
  // with some other byte changed.
  ASSERT_EQ(std::exchange(file[file.size() - nodeFields - 4], std::byte{4}), std::byte{5});

  CStream stream;
  EXPECT_EQ(Load(stream, file, PARSE_ALL, 0), QV_E_UNKNOWNCLASS);
  ASSERT_EQ(Load(stream, file), QV_S_OK);
  // Only the child is passed over. The root still loads, and its link to the child is dropped.
  EXPECT_TRUE(static_cast<CNode*>(stream.GetRoot(0))->Children.empty());
}

// Else each of many records could make the load read all the others.
TEST_F(Stream, DoesNotPassOverARecordThatRunsBeyondItsSize) {
  for (const auto& [minor, result] : {std::pair(4, QV_E_UNKNOWNCLASS), {5, QV_S_OK}}) {
    ByteWriter levels, node;
    levels << 2 << 1 << Bytes(24) << 2 << 7 << CRts() << Bytes(35) << 2 << minor << Bytes(17);
    // The size of 20 ends right behind the 7, the length of the name. Seven characters of two
    // bytes are 14 bytes: the length of "CNovel", its six letters and the size behind it. The node
    // thus reads on through what also looks like a record of its own, which is accepted with a
    // known layout and can't be passed over with an unknown one.
    node.Name("CNode") << 20 << 2 << 1 << uint64_t{1} << 7;  // its name is the head of a further record
    node.Name("CNovel") << static_cast<uint32_t>(levels.bytes.size()) << levels.bytes;
    CStream stream;
    EXPECT_EQ(Load(stream, MakeFile({}, {}, {}, node.bytes)), result);
  }
}

}  // namespace
}  // namespace QV
