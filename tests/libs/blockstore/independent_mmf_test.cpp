#include "libs/blockstore/independent_mmf.h"

#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <vector>

#include "base/files.h"
#include "base/value_stream.h"
#include "tests/libs/blockstore/temporary_folder.h"

namespace QV {
namespace {

constexpr uint32_t BLOCK = 64 << 10;
constexpr uint32_t MEGA = 1 << 20;

class IndependentMmf : public testing::Test {
 protected:
  IndependentMmf() { Open(store); }

  void Open(CIndependentMmf& opened) {
    ASSERT_EQ(opened.Initialize(), QV_S_OK);
    ASSERT_TRUE(opened.SetDirectory(u"QV_", folder.StoreName(), 0));
  }
  uint32_t Alloc(uint32_t size, std::string_view text) {
    uint32_t handle = 0;
    EXPECT_TRUE(store.MemAlloc(size, handle));
    memcpy(store.Map(handle), text.data(), text.size());
    return handle;
  }
  std::u16string Header() const { return folder.StoreName() + u"QV_.mmfheader"; }
  std::vector<std::byte> ReadHeader() const {
    std::vector<std::byte> bytes;
    EXPECT_EQ(ReadWholeFile(Header(), bytes), QV_S_OK);
    return bytes;
  }
  size_t Files() const { return std::distance(std::filesystem::directory_iterator(folder.Store()), {}); }

  TemporaryFolder folder;
  CIndependentMmf store;
};

TEST_F(IndependentMmf, HeaderRecordsRunsAndLeavesEmptySlotsInPlace) {
  Alloc(2 * BLOCK, "");
  uint32_t gap = Alloc(3 * BLOCK, "");
  Alloc(1, "");
  store.MemFree(gap);
  uint32_t large = Alloc(65 * MEGA, "");
  Alloc(66 * MEGA, "");
  store.MemFree(large);
  ASSERT_EQ(store.SaveHeaderFile(), QV_S_OK);

  const std::vector<std::byte> header = ReadHeader();
  CMemoryIo io(header);
  CValueStream stream(io);
  const auto expect = [&]<typename T>(T expected) {
    T value{};
    EXPECT_EQ(stream.Read(value), QV_S_OK);
    EXPECT_EQ(value, expected);
  };
  std::u16string path;
  expect(uint32_t{3});
  expect(uint8_t{1});
  ASSERT_EQ(stream.Read(path), QV_S_OK);
  EXPECT_TRUE(path.starts_with(folder.StoreName() + u"QV_") && path.ends_with(u".tmp"));
  expect(64 * MEGA);
  for (uint32_t value : {2, 0, 2, 5, 1}) expect(value);  // two runs: blocks 0 to 1, and 5
  for (int block = 0; block < 1024; ++block) expect(uint8_t{block < 2 || block == 5});
  expect(uint8_t{0});  // the slot of the block that was freed
  for (int value : {0, 0}) expect(value);
  expect(uint8_t{0});
  expect(0);
  expect(uint8_t{0});
  ASSERT_EQ(stream.Read(path), QV_S_OK);
  expect(66 * MEGA);
  expect(uint8_t{1});
  expect(1);  // mapped once
  EXPECT_TRUE(io.IsBufferEnd());
}

TEST_F(IndependentMmf, AnotherStoreTakesOverTheBlocks) {
  uint32_t freed = Alloc(5 * BLOCK, "");
  const uint32_t small = Alloc(1, "small");
  const uint32_t large = Alloc(65 * MEGA, "large");
  store.MemFree(freed);
  ASSERT_EQ(store.SaveHeaderFile(), QV_S_OK);

  CIndependentMmf other;
  Open(other);
  ASSERT_EQ(other.LoadHeaderFile(), QV_S_OK);
  EXPECT_EQ(other.LoadHeaderFile(), QV_E_NOTSUPPORTED);
  EXPECT_EQ(small, 0x10006u);
  EXPECT_EQ(other.GetSize(small), BLOCK);
  EXPECT_STREQ(static_cast<char*>(other.Map(small)), "small");
  EXPECT_STREQ(static_cast<char*>(other.Map(large)), "large");
  uint32_t added = 0;
  ASSERT_TRUE(other.MemAlloc(6 * BLOCK, added));
  EXPECT_EQ(added, 0x10007u);
}

TEST_F(IndependentMmf, FilesWithoutAStoreWaitForTheirHeader) {
  Alloc(1, "kept");
  ASSERT_EQ(store.SaveHeaderFile(), QV_S_OK);
  {
    CIndependentMmf passing;
    Open(passing);
    uint32_t handle = 0;
    ASSERT_TRUE(passing.MemAlloc(1, handle));
    EXPECT_EQ(Files(), 3u);
  }
  EXPECT_EQ(Files(), 2u);
}

// Without a slash at the folder's end, the header lies beside the folder.
TEST_F(IndependentMmf, TakesItsFilesAndItsFolderAlongButNotTheOneAbove) {
  const std::filesystem::path above = folder.Store().parent_path();
  for (const bool emptied : {false, true}) {
    for (const auto& name : {folder.Store(), folder.Store() / ""}) {
      CIndependentMmf passing;
      Open(passing);
      ASSERT_TRUE(passing.SetDirectory(u"QV_", name.u16string(), 0));
      uint32_t handle = 0;
      ASSERT_TRUE(passing.MemAlloc(1, handle));
      ASSERT_EQ(passing.SaveHeaderFile(), QV_S_OK);
      if (emptied) passing.MemFree(handle);
    }
    EXPECT_TRUE(std::filesystem::exists(above) && std::filesystem::is_empty(above));
  }
}

TEST_F(IndependentMmf, DamagedHeadersAreRefusedAndLoseNoFile) {
  Alloc(2 * BLOCK, "");
  Alloc(1, "");
  ASSERT_EQ(store.SaveHeaderFile(), QV_S_OK);
  const std::vector<std::byte> header = ReadHeader();
  const size_t files = Files();
  const auto load = [&](const std::vector<std::byte>& bytes) {
    EXPECT_EQ(WriteWholeFile(Header(), bytes), QV_S_OK);
    CIndependentMmf other;
    Open(other);
    const Result result = other.LoadHeaderFile();
    uint32_t handle = 0;
    EXPECT_TRUE(result.Ok() || other.GetSize(0x10001) == 0);
    EXPECT_TRUE(result.Ok() || other.MemAlloc(1, handle));
    return result;
  };
  for (size_t length = 0; length < header.size(); length += length < 200 ? 1 : 97) {
    EXPECT_TRUE(load({header.begin(), header.begin() + length}).Failed()) << length;
  }

  const size_t path = 9, pathEnd = path + 2 * (folder.StoreName().size() + strlen("QV_12345678.tmp"));
  const struct {
    size_t offset;
    uint32_t value;
    Result result;
  } cases[] = {
      {0, 0x4000, QV_E_BADFORMAT},           // more objects than handles can name
      {5, 0xFFFFFFFF, QV_E_STREAM},          // path length
      {pathEnd - 6, u'x', QV_E_BADFORMAT},   // no file of ours
      {pathEnd - 10, u'/', QV_E_BADFORMAT},  // another folder
      {pathEnd - 12, u'0' << 16 | u'0', QV_E_FILENOTFOUND},
      {pathEnd, BLOCK, QV_E_BADFORMAT},            // mapping size
      {pathEnd + 4, 1025, QV_E_BADFORMAT},         // run count
      {pathEnd + 8, 0x80000000, QV_E_BADFORMAT},   // first block
      {pathEnd + 12, 0x7FFFFFFF, QV_E_BADFORMAT},  // block count
      {pathEnd + 12, 3, QV_E_BADFORMAT},           // the runs overlap
      {pathEnd + 12, 1, QV_E_BADFORMAT},           // the block map says otherwise
  };
  for (const auto& [offset, value, result] : cases) {
    std::vector<std::byte> damaged = header;
    memcpy(damaged.data() + offset, &value, sizeof value);
    EXPECT_EQ(load(damaged), result) << offset << ' ' << value;
  }
  EXPECT_EQ(Files(), files);
  EXPECT_EQ(load(header), QV_S_OK);
}

TEST_F(IndependentMmf, RefusesWithoutAManager) {
  CIndependentMmf empty;
  uint32_t handle = 0;
  EXPECT_FALSE(empty.SetDirectory(u"QV_", folder.StoreName(), 0));
  EXPECT_FALSE(empty.MemAlloc(1, handle));
  EXPECT_EQ(empty.Map(0x10001), nullptr);
  EXPECT_EQ(empty.SaveHeaderFile(), QV_E_INVALIDARG);
  EXPECT_EQ(store.LoadHeaderFile(), QV_E_FILENOTFOUND);
}

}  // namespace
}  // namespace QV
