#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <vector>

#include "libs/blockstore/independent_mmf_io.h"
#include "libs/blockstore/mmf_io.h"
#include "libs/blockstore/stored_block.h"
#include "tests/base/file_size_limit.h"
#include "tests/libs/blockstore/temporary_folder.h"

namespace QV {
namespace {

constexpr uint32_t BLOCK = 64 << 10;

// Both streams share their behaviour; these give them one face.
struct StaticStream : CMmfIo {
  explicit StaticStream(const TemporaryFolder& folder) {
    EXPECT_TRUE(CMmf::SetDirectory(0, u"QV_", folder.StoreName(), 0));
  }
  Result Create(uint32_t length) { return CMmfIo::Create(length, u"a/b.c"); }
  Result Open(uint32_t block) { return CMmfIo::Open(block, u"a/b.c"); }
};
struct IndependentStream : CIndependentMmfIo {
  explicit IndependentStream(const TemporaryFolder& folder) {
    EXPECT_EQ(Initialize(u"QV_", folder.StoreName()), QV_S_OK);
  }
};

template <typename Stream>
class BlockIo : public testing::Test {
 protected:
  ~BlockIo() override { io.Remove(); }
  TemporaryFolder folder;
  Stream io{folder};
};
using Streams = testing::Types<StaticStream, IndependentStream>;
TYPED_TEST_SUITE(BlockIo, Streams);

TYPED_TEST(BlockIo, GrowsWithoutLosingWhatWasWritten) {
  auto& io = this->io;
  std::vector<uint8_t> written(3 * BLOCK), read(written.size());
  std::iota(written.begin(), written.end(), 1);
  ASSERT_EQ(io.SetOutputInfo(100, 100), QV_S_OK);
  ASSERT_EQ(io.WriteOut(written.data(), 100), QV_S_OK);
  EXPECT_TRUE(io.IsBufferEnd());
  ASSERT_EQ(io.SetOutputInfo(written.size() - 100, 1), QV_S_OK);
  ASSERT_EQ(io.WriteOut(written.data() + 100, written.size() - 100), QV_S_OK);

  io.Reset();
  io.SetWindowSize(BLOCK);
  EXPECT_EQ(io.Peek().size(), BLOCK);
  ASSERT_EQ(io.Skip(10), QV_S_OK);
  EXPECT_EQ(memcmp(io.Peek().data(), written.data() + 10, BLOCK), 0);
  ASSERT_EQ(io.ReadIn(read.data() + 10, read.size(), read.size() - 10), QV_S_OK);
  EXPECT_TRUE(std::equal(read.begin() + 10, read.end(), written.begin() + 10));
  EXPECT_TRUE(io.Peek().empty());
  EXPECT_EQ(io.SetOutputInfo(UINT32_MAX, 1), QV_E_OUTOFMEMORY);
}

TYPED_TEST(BlockIo, EndsWithWhatWasWrittenNotWithWhatWasAnnounced) {
  auto& io = this->io;
  ASSERT_EQ(io.Create(100), QV_S_OK);
  for (const uint32_t length : {5, 3}) {
    ASSERT_EQ(io.SetOutputInfo(6, 6), QV_S_OK);
    ASSERT_EQ(io.WriteOut("bytes", length), QV_S_OK);
    EXPECT_EQ(io.GetSize(), length);
    ASSERT_EQ(io.Open(io.Handle()), QV_S_OK);
    EXPECT_EQ(io.GetSize(), length);
  }
  EXPECT_EQ(io.WriteOut("too many", 7), QV_E_FAIL);
}

TYPED_TEST(BlockIo, StopsAtTheEnd) {
  auto& io = this->io;
  char bytes[10];
  ASSERT_EQ(io.Create(100), QV_S_OK);
  ASSERT_EQ(io.Open(io.Handle()), QV_S_OK);
  EXPECT_EQ(io.GetSize(), BLOCK);  // the block's, not the request's
  ASSERT_EQ(io.Skip(BLOCK - 5), QV_S_OK);
  EXPECT_EQ(io.Skip(6), QV_E_FAIL);
  EXPECT_EQ(io.Index(), BLOCK - 5);
  EXPECT_EQ(io.ReadIn(bytes, 10, 10), QV_E_FAIL);
  EXPECT_EQ(io.Index(), BLOCK);
  EXPECT_EQ(io.WriteOut(bytes, 1), QV_E_FAIL);
  EXPECT_EQ(io.ReadIn(bytes, 10, 0), QV_S_OK);
  io.Index() = BLOCK + 1;
  EXPECT_EQ(io.ReadIn(bytes, 10, 1), QV_E_FAIL);
  io.Size() = 2 * BLOCK;  // more than the block holds
  EXPECT_EQ(io.ReadIn(bytes, 10, 1), QV_E_OUTOFMEMORY);
}

TYPED_TEST(BlockIo, HasToBeOpen) {
  auto& io = this->io;
  char byte = 0;
  EXPECT_EQ(io.Open(0), QV_E_INVALIDARG);
  ASSERT_EQ(io.Create(100), QV_S_OK);
  EXPECT_EQ(io.Create(BLOCK), QV_S_FALSE);
  EXPECT_EQ(io.ReadIn(&byte, 1, 1), QV_E_INVALIDARG);
  ASSERT_EQ(io.Open(io.Handle()), QV_S_OK);
  EXPECT_EQ(io.ReadIn(&byte, 1, 1), QV_S_OK);
  EXPECT_EQ(io.Close(), QV_S_OK);
  EXPECT_EQ(io.Close(), QV_S_FALSE);
  EXPECT_EQ(io.Skip(1), QV_E_INVALIDARG);
  EXPECT_TRUE(io.Peek().empty());
}

TEST(MmfIo, CreateKeepsThePositionAndTheNameGivesTheSearchDirectory) {
  const TemporaryFolder folder;
  StaticStream io(folder);
  std::u16string directory;
  io.Index() = 7;
  ASSERT_EQ(io.Create(100), QV_S_OK);
  EXPECT_EQ(io.Index(), 7u);
  ASSERT_EQ(io.GetSearchDirectory(directory), QV_S_OK);
  EXPECT_EQ(directory, u"a");
  io.Remove();
}

TEST(StoredBlock, LiesOnTheHeapWhenSmallOrWhenTheStoreCannotServe) {
  const TemporaryFolder folder;
  const StaticStream setsDirectory(folder);
  const std::vector large(StoredBlock::SMALLEST_IN_STORE, std::byte{7});
  StoredBlock block;
  ASSERT_TRUE(block.Allocate(large.size() - 1));
  EXPECT_EQ(block.Handle(), 0u);

  bool assigned = false;
  Testing::WithFileSizeLimit(1 << 20, [&] { assigned = block.Assign(large); });
  ASSERT_TRUE(assigned);
  EXPECT_EQ(block.Handle(), 0u);

  const StoredBlock copy = block;
  EXPECT_NE(copy.Handle(), 0u);
  EXPECT_TRUE(std::ranges::equal(copy.Bytes(), large));
}

TEST(IndependentMmfIo, TheStoreLastsAsLongAsItsLastStream) {
  const TemporaryFolder folder;
  CIndependentMmfIo second;
  EXPECT_EQ(second.Create(1), QV_E_OUTOFMEMORY);
  EXPECT_EQ(second.SaveHeaderFile(), QV_E_INVALIDARG);
  {
    IndependentStream first(folder);
    ASSERT_EQ(first.SetOutputInfo(5, 5), QV_S_OK);
    ASSERT_EQ(first.WriteOut("bytes", 5), QV_S_OK);
    ASSERT_EQ(second.Initialize(first), QV_S_OK);
  }
  EXPECT_EQ(second.Index(), 5u);
  ASSERT_EQ(second.Open(second.Handle()), QV_S_OK);
  EXPECT_EQ(memcmp(second.Peek().data(), "bytes", 5), 0);
  ASSERT_EQ(second.SaveHeaderFile(), QV_S_OK);
  EXPECT_TRUE(std::filesystem::exists(folder.Store()));
  ASSERT_EQ(second.Initialize(CIndependentMmfIo()), QV_S_OK);
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

}  // namespace
}  // namespace QV
