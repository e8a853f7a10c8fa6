/*
 * Runs the repacker's shared library on contents built in memory and checks the files that it
 * writes. A test first names a host and its version, without which repacking ends with 99, then
 * repacks into a folder of its own and reads the output back with the engine linked into the test.
 * Present content must come out with one more record at the end of its extend info, which holds
 * the host's version, and otherwise unchanged. The library stays loaded for all tests, while plug,
 * folder and path belong to one.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "base/files.h"
#include "engine/core/core_classes.h"
#include "engine/core/records/raw_data.h"
#include "plugins/repacker/repacker_plug.h"
#include "tests/base/file_size_limit.h"
#include "tests/engine/core/content.h"

// The plug-in as a host sees it: bound by its path, driven through its exports.
namespace QV {
namespace {

using namespace Testing;

class Repacker : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    RegisterCoreClasses();
    // RTLD_NOW makes an unresolved function fail here instead of in the middle of a test. The
    // library has to be loaded before the first fixture object exists, because the initializer of
    // plug already looks up an export.
    library = dlopen(PLUGIN_PATH, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(library) << dlerror();
  }

  // The cast checks nothing: Function has to be the type of the export with that name, and an
  // unknown name gives null.
  template <typename Function>
  static Function* Export(const char* name) {
    return reinterpret_cast<Function*>(dlsym(library, name));
  }

  void SetUp() override {
    ASSERT_TRUE(plug);
    std::filesystem::create_directory(folder);
  }
  void TearDown() override {
    Export<decltype(QVRepackerUnlinkPlug)>("QVRepackerUnlinkPlug")(plug);
    std::filesystem::remove_all(folder);
  }

  bool Serve(const char* code, uint16_t host, uint16_t last) {
    return Export<decltype(QVRepackerSetPlugParam)>("QVRepackerSetPlugParam")(plug, code, host, last);
  }
  int Repack(const Bytes& content, bool container = false) {
    return plug->Repack(u"content", content.data(), static_cast<uint32_t>(content.size()), path.c_str(),
                        container);
  }
  Bytes Output() const {
    Bytes bytes;
    EXPECT_TRUE(ReadWholeFile(path, bytes).Ok());
    return bytes;
  }
  size_t FileCount() const {
    return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(folder), {}));
  }

  static inline void* library = nullptr;
  CQVTmrRepackerQ* plug = Export<decltype(QVRepackerLinkPlug)>("QVRepackerLinkPlug")();
  // The process number keeps test programs that run side by side out of each other's folders. It
  // is declared ahead of path, whose initializer uses it.
  std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("repacker_test." + std::to_string(getpid()));
  std::u16string path = (folder / "output").u16string();
};

// A present file with a record and raw objects that nobody knows.
Bytes MakeContent(const Bytes& extendInfo) {
  const Bytes unknown = MakeRecord("CFuture", 9, {std::byte{7}, std::byte{8}});
  return MakeFile(unknown, {}, extendInfo, (ByteWriter().Name("_Root") << unknown).bytes);
}

TEST_F(Repacker, ServesHostsFromTheirFirstVersionOn) {
  EXPECT_EQ(Repack(MakeContent({})), 99);
  EXPECT_TRUE(Serve("od", 430, 429));
  EXPECT_TRUE(Serve("vtx", 100, 99));
  EXPECT_FALSE(Serve("od", 429, 0));
  EXPECT_FALSE(Serve("od", 430, 430));
  EXPECT_FALSE(Serve("other", 500, 0));
  EXPECT_FALSE(Serve(nullptr, 500, 0));
  // The refused calls also end the service that the two accepted ones had started.
  EXPECT_EQ(Repack(MakeContent({})), 99);
}

TEST_F(Repacker, MarksPresentContentOnceAndChangesNothingElse) {
  // Two different bytes show the order in the mark: 0x1234 is stored as 34 12 00 00.
  ASSERT_TRUE(Serve("od", 0x1234, 0));
  const Bytes unknown = MakeRecord("CFuture", 3, {std::byte{1}});
  const Bytes list = (ByteWriter() << 1 << unknown).bytes;
  for (const Bytes& extendInfo : {Bytes(), list}) {
    const Bytes content = MakeContent(extendInfo);
    ASSERT_EQ(Repack(content), 0);
    const Bytes output = Output();

    CStream stream;
    ASSERT_EQ(Load(stream, output, RAW_ALL), QV_S_OK);
    const uint32_t last = stream.GetExtendInfoCount() - 1;
    const auto* mark = dynamic_cast<CRawData*>(stream.GetExtendInfo(last));
    ASSERT_TRUE(mark);
    EXPECT_EQ(mark->Name, u"Repacker");
    EXPECT_EQ(std::vector(mark->Bytes.begin(), mark->Bytes.end()), (std::vector<uint8_t>{0x34, 0x12, 0, 0}));
    ASSERT_EQ(stream.RemoveExtendInfoAt(last), QV_S_OK);
    // Without the mark, saving must give the input byte for byte, so identifiers, links and
    // unknown data all came through.
    EXPECT_EQ(Save(stream, RAW_ALL), content);

    // Content that already has the mark gets no second one.
    ASSERT_EQ(Repack(output), 0);
    EXPECT_EQ(Output(), output);
  }
}

// Were the engine to save them, they would get new identifiers, lose their links and take their present names
// and layouts.
TEST_F(Repacker, ParsesKnownRecordsInTheListsAndLeavesThemAsTheyAre) {
  ASSERT_TRUE(Serve("od", 430, 0));
  const auto list = [](uint32_t templates) {
    ByteWriter hair, collection;
    hair << 2 << 3 << uint64_t{2} << 2 << 0 << Bytes(64 + 8);
    collection << 2 << 3 << uint64_t{0} << 1 << 0 << templates << 1;
    return (ByteWriter() << 2 << MakeRecord("CFaceData", 1, hair.bytes)
                         << MakeRecord("CTalkTemplateCollection", 2, collection.bytes))
        .bytes;
  };
  ASSERT_EQ(Repack(MakeFile({}, list(1), list(1), {})), 0);
  const Bytes output = Output();
  CStream stream;
  ASSERT_EQ(Load(stream, output, RAW_ALL),
            QV_S_OK);  // here the two classes are unknown, and kept as they are
  // The list had two records, 0 and 1, so the mark is at 2.
  ASSERT_EQ(stream.RemoveExtendInfoAt(2), QV_S_OK);
  EXPECT_EQ(Save(stream, RAW_ALL), MakeFile({}, list(1), list(1), {}));
  // Just one number in the second record differs. That it turns success into 2 shows that the
  // plug-in reads such records and doesn't merely carry them over.
  EXPECT_EQ(Repack(MakeFile({}, list(1000), {}, {})), 2);
}

TEST_F(Repacker, GivesTheMarkANumberThatNoRecordHas) {
  ASSERT_TRUE(Serve("od", 430, 0));
  constexpr uint32_t COUNT = 5000;
  const Bytes level = Pack(2, 3, uint64_t{0}, 2, 0, 0, 0);
  ByteWriter list;
  list << COUNT;
  for (uint32_t number = COUNT; number < 2 * COUNT; ++number) {  // the engine counts its objects up to there
    // Even numbers are written out by hand: the size covers four numbers of 4 bytes, which are 16,
    // and the level after them.
    if (number % 2) list << MakeRecord("CRawData", number, level);
    else list.Name("CRawData") << uint32_t(16 + level.size()) << 2 << 0 << number << 0 << level;
  }
  ASSERT_EQ(Repack(MakeFile({}, {}, list.bytes, {})), 0);
  CStream stream;
  EXPECT_EQ(Load(stream, Output()), QV_S_OK);
  EXPECT_EQ(stream.GetExtendInfoCount(), COUNT + 1);
}

TEST_F(Repacker, ParsesOldContentAndPassesItOn) {
  ASSERT_TRUE(Serve("vtx", 100, 0));
  ByteWriter old;
  old.Text("QVTamor.........2.05 ").Name("").Name("");
  EXPECT_EQ(Repack(old.bytes), 0);
  EXPECT_EQ(Output(), old.bytes);
  // Announces 100 with nothing after it. Old content comes out without a mark, but it is still
  // parsed, so this is refused.
  old.Name("_Root").Name("CRawData") << 100;
  EXPECT_EQ(Repack(old.bytes), 2);
}

TEST_F(Repacker, PassesOverTheContainerHeader) {
  ASSERT_TRUE(Serve("od", 430, 0));
  const Bytes content = MakeContent({});
  ASSERT_EQ(Repack((ByteWriter().Name("identifier") << content).bytes, true), 0);
  const Bytes output = Output();
  ASSERT_EQ(Repack(content), 0);
  // Equal sizes show that the container header isn't passed on to the output.
  EXPECT_EQ(Output().size(), output.size());
  // A length far beyond the input must end as damage and not wrap round when it is added to a
  // position.
  EXPECT_EQ(Repack((ByteWriter() << 0xFFFFFFFFu << content).bytes, true), 2);
}

TEST_F(Repacker, OpensNoFileThatTheContentNames) {
  ASSERT_TRUE(Serve("od", 430, 0));
  const std::filesystem::path linked = folder / "private.gif";
  ASSERT_TRUE(WriteWholeFile(linked.u16string(), Bytes(9)).Ok());
  ByteWriter name, list;
  name << uint32_t(linked.u16string().size());
  for (const char16_t unit : linked.u16string()) name << unit;
  list << 2 << MakeRecord("CImage", 1, (ByteWriter() << 2 << 5 << name.bytes << 0 << 0 << uint16_t{1}).bytes)
       << MakeRecord("CAnmImage", 2, (ByteWriter() << 2 << 1 << name.bytes).bytes);

  // The watch begins after the file is written, so the test's own opening doesn't count. Without
  // IN_NONBLOCK the read would wait forever when nothing has opened the file; with it, no event
  // gives -1.
  const int watcher = inotify_init1(IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(watcher, linked.c_str(), IN_OPEN), 0);
  EXPECT_EQ(Repack(MakeContent(list.bytes)), 0);
  char events[256];
  EXPECT_EQ(read(watcher, events, sizeof events), -1);
  close(watcher);
}

TEST_F(Repacker, OutlivesALimitOnTheSizeOfFiles) {
  ASSERT_TRUE(Serve("od", 430, 0));
  int code = 0;
  WithFileSizeLimit(20, [&] { code = Repack(MakeContent({})); });
  EXPECT_EQ(code, 3);
  // Neither the target nor a partly written file may stay behind.
  EXPECT_EQ(FileCount(), 0u);
}

TEST_F(Repacker, SaysWhyItFailsAndLeavesTheTargetAlone) {
  ASSERT_TRUE(Serve("od", 430, 0));
  const Bytes content = MakeContent({});
  // Each call has one unusable argument: a null name, null data, a size of zero or a null path.
  EXPECT_EQ(plug->Repack(nullptr, content.data(), 1, path.c_str(), false), 1);
  EXPECT_EQ(plug->Repack(u"content", nullptr, 1, path.c_str(), false), 1);
  EXPECT_EQ(plug->Repack(u"content", content.data(), 0, path.c_str(), false), 1);
  EXPECT_EQ(plug->Repack(u"content", content.data(), 1, nullptr, false), 1);

  const Bytes old{std::byte{1}};
  ASSERT_TRUE(WriteWholeFile(path, old).Ok());
  EXPECT_EQ(Repack(Bytes(content.begin(), content.end() - 1)), 2);
  EXPECT_EQ(Repack((ByteWriter().Text("_QVKest") << 3 << 2).bytes), 98);
  EXPECT_EQ(Output(), old);
  // One entry is the old target itself, so the failed attempts left no other file beside it.
  EXPECT_EQ(FileCount(), 1u);

  path = (folder / "missing" / "output").u16string();
  EXPECT_EQ(Repack(content), 3);
}

}  // namespace
}  // namespace QV
