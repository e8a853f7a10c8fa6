#include "libs/blockstore/mmf.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <csignal>
#include <cstring>
#include <random>
#include <thread>
#include <vector>

#include "base/files.h"
#include "libs/blockstore/smart_map.h"
#include "tests/base/process_end.h"
#include "tests/libs/blockstore/temporary_folder.h"

namespace QV {
namespace {

constexpr uint32_t BLOCK = 64 << 10;
constexpr uint32_t MEGA = 1 << 20;

class Mmf : public testing::Test {
 protected:
  Mmf() {
    for (int index = 0; index < 4; ++index) SetLimit(index, 0);
  }
  void SetLimit(int index, uint32_t limit) {
    ASSERT_TRUE(CMmf::SetDirectory(index, u"QV_", folder.StoreName(), limit));
  }
  CMmfHandle Alloc(uint32_t size) {
    CMmfHandle handle = 0;
    EXPECT_TRUE(CMmf::MemAlloc(size, handle));
    return handle;
  }
  int Files() const { return CMmf::GetDirectoryMMFQuantity(folder.StoreName()); }

  TemporaryFolder folder;
};

TEST_F(Mmf, HandlesTellWhereTheFirstFitIs) {
  std::vector<CMmfHandle> handles;
  for (uint32_t blocks : {2, 1, 7}) handles.push_back(Alloc(blocks * BLOCK));
  EXPECT_EQ(handles, (std::vector<CMmfHandle>{0x10001, 0x10003, 0x10004}));
  CMmf::MemFree(handles[1]);
  EXPECT_EQ(handles[1], 0u);

  const CMmfHandle pair = Alloc(BLOCK + 1), single = Alloc(1);
  EXPECT_EQ(pair, 0x1000Bu);  // block 2 alone is too small
  EXPECT_EQ(single, 0x10003u);
  EXPECT_EQ(CMmf::GetSize(pair), 2 * BLOCK);
  EXPECT_EQ(CMmf::GetSize(single), BLOCK);
  EXPECT_EQ(Files(), 1);
  for (CMmfHandle handle : {handles[0], handles[2], pair, single}) CMmf::MemFree(handle);
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

TEST_F(Mmf, AboveSixtyFourMegabytesABlockHasAFileOfItsOwn) {
  CMmfHandle full = Alloc(64 * MEGA), own = Alloc(64 * MEGA + 1), small = Alloc(1);
  EXPECT_EQ(full, 0x10001u);
  EXPECT_EQ(own, 0x20001u);
  EXPECT_EQ(small, 0x30001u);
  EXPECT_EQ(CMmf::GetSize(own), 64 * MEGA + 1);
  EXPECT_EQ(Files(), 3);

  auto* bytes = static_cast<uint8_t*>(CMmf::Map(own));
  bytes[0] = 1;
  bytes[64 * MEGA] = 2;
  EXPECT_EQ(*static_cast<uint8_t*>(CMmf::MapWindow(own, 64 * MEGA, 1)), 2);
  for (CMmfHandle* handle : {&own, &full, &small}) CMmf::MemFree(*handle);
}

TEST_F(Mmf, CountsMapsAndKeepsWindowsInside) {
  uint8_t* view = nullptr;
  CMmfHandle handle = 0;
  ASSERT_TRUE(CMmf::MemAlloc(BLOCK, handle, true, &view));
  CMmfHandle next = Alloc(1);
  EXPECT_EQ(CMmf::Map(handle), view);
  EXPECT_EQ(CMmf::GetRefCount(handle), 2);
  for (int i = 0; i < 3; ++i) CMmf::UnMap(handle);
  EXPECT_EQ(CMmf::GetRefCount(handle), 0);
  EXPECT_EQ(CMmf::Map(handle), view);  // an UnMap too many does no harm

  EXPECT_EQ(CMmf::MapWindow(handle, BLOCK - 8, 8), view + BLOCK - 8);
  EXPECT_EQ(CMmf::MapWindow(handle, BLOCK - 8, 9), nullptr);
  EXPECT_EQ(CMmf::MapWindow(handle, 8, UINT32_MAX - 4), nullptr);
  CMmf::MemFree(handle);
  CMmf::MemFree(next);
}

TEST_F(Mmf, HandlesWithoutABlockDoNothing) {
  CMmfHandle kept = Alloc(2 * BLOCK), freed = Alloc(1);
  const CMmfHandle stale = freed;
  CMmf::MemFree(freed);
  for (CMmfHandle handle : {0u, 1u, 65536u, 0x10002u, 0x10000u, stale, 0x20001u, 0x40010001u, 0xFFFFFFFFu}) {
    EXPECT_EQ(CMmf::Map(handle), nullptr) << handle;
    EXPECT_EQ(CMmf::GetSize(handle), 0u);
    EXPECT_EQ(CMmf::GetRefCount(handle), 0);
    CMmf::UnMap(handle);
    CMmf::MemFree(handle);
    EXPECT_EQ(handle, 0u);
  }
  EXPECT_EQ(CMmf::GetSize(kept), 2 * BLOCK);
  CMmfHandle untouched = 5;
  EXPECT_FALSE(CMmf::MemAlloc(0, untouched));
  EXPECT_EQ(untouched, 5u);
  CMmf::MemFree(kept);
}

TEST_F(Mmf, ALimitPassesRequestsOnToTheNextDirectory) {
  SetLimit(0, 100 * MEGA);
  CMmfHandle first = Alloc(50 * MEGA), second = Alloc(40 * MEGA), third = Alloc(30 * MEGA);
  EXPECT_EQ(first >> 30, 0u);
  EXPECT_EQ(second >> 30, 1u);  // 64 + 40 > 100
  EXPECT_EQ(third >> 30, 0u);
  EXPECT_EQ(CMmf::GetSize(second), 40 * MEGA);
  for (int index = 0; index < 4; ++index) SetLimit(index, 100 * MEGA);
  CMmfHandle tooLarge = 5;
  EXPECT_FALSE(CMmf::MemAlloc(101 * MEGA, tooLarge));
  EXPECT_EQ(tooLarge, 0u);
  for (CMmfHandle* handle : {&first, &second, &third}) CMmf::MemFree(*handle);
}

TEST_F(Mmf, DirectorySettings) {
  EXPECT_FALSE(CMmf::SetDirectory(4, u"QV_", folder.StoreName(), 0));
  EXPECT_FALSE(CMmf::SetDirectory(-1, u"QV_", folder.StoreName(), 0));
  EXPECT_FALSE(CMmf::SetDirectory(0, u"", folder.StoreName(), 0));
  EXPECT_FALSE(CMmf::SetDirectory(0, u"QV_", GetTemporaryPath(), 0));
  std::array<char16_t, 6> name;
  CMmf::QueryDirectoryString(0, name.data(), name.size());
  EXPECT_EQ(name.data(), folder.StoreName().substr(0, 5));
  CMmf::QueryDirectoryString(4, name.data(), name.size());
  EXPECT_EQ(name[0], 0);
  EXPECT_EQ(CMmf::GetBlockSize(0), 0u);
  EXPECT_EQ(CMmf::GetBlockSize(CMmf::GetPageSize() + 1), 2 * CMmf::GetPageSize());
}

TEST_F(Mmf, OnlyFilesThatNobodyHoldsAreDeleted) {
  CMmfHandle ours = Alloc(1);
  const pid_t child = fork();
  if (child == 0) {
    CMmfHandle lost = 0;
    _exit(CMmf::MemAlloc(65 * MEGA, lost) ? 0 : 1);  // dies without a chance to clean up
  }
  int status = 0;
  waitpid(child, &status, 0);
  ASSERT_EQ(status, 0);
  EXPECT_EQ(Files(), 2);
  CMmf::DeleteMMFDirectory(folder.StoreName());
  EXPECT_EQ(Files(), 1);
  CMmf::MemFree(ours);
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

// Each time, the parent writes first.
TEST_F(Mmf, AForkedProcessHasBlocksOfItsOwn) {
  constexpr uint32_t PAGE = 4096;
  const auto allocFilled = [&](uint8_t value) {
    const CMmfHandle handle = Alloc(BLOCK);
    memset(CMmf::Map(handle), value, BLOCK);
    return handle;
  };
  CMmfHandle picture = allocFilled(1);
  auto* bytes = static_cast<uint8_t*>(CMmf::Map(picture));
  for (int round = 0; round < 3; ++round) {
    CMmfHandle old = allocFilled(7);
    const auto* oldBytes = static_cast<const uint8_t*>(CMmf::Map(old));
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
      char go;
      bool good = read(ready[0], &go, 1) == 1 && bytes[PAGE] == 1 && oldBytes[0] == 7;
      bytes[PAGE] = 9;
      CMmf::MemFree(old);
      for (int i = 0; i < 3; ++i) good = allocFilled(9) && good;
      exit(good && Files() == 2 ? 0 : 1);
    }
    CMmfHandle fresh = allocFilled(8);
    EXPECT_EQ(write(ready[1], "", 1), 1);
    int status = 0;
    waitpid(child, &status, 0);
    for (const int end : ready) close(end);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(bytes[PAGE], 1);
    EXPECT_EQ(*static_cast<uint8_t*>(CMmf::Map(fresh)), 8);
    EXPECT_EQ(Files(), 1);
    const CMmfHandle freed = old;
    CMmf::MemFree(old);
    CMmfHandle next = Alloc(BLOCK);
    EXPECT_EQ(next, freed) << "its room is free again";
    for (CMmfHandle* handle : {&fresh, &next}) CMmf::MemFree(*handle);
  }
  CMmf::MemFree(picture);
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

// The caches of other libraries give their blocks back when the process is almost gone.
TEST_F(Mmf, StaticObjectsMayFreeBlocksLate) {
  struct Cache {
    CMmfHandle freed = 0, forgotten = 0;
    ~Cache() {
      *static_cast<uint8_t*>(CMmf::Map(freed)) = 1;
      CMmf::MemFree(freed);
    }
  };
  const auto run = [&] {
    static Cache cache;  // made before the first block is
    cache.freed = Alloc(1);
    cache.forgotten = Alloc(65 * MEGA);
    exit(CMmf::GetDirectoryMMFQuantity(folder.StoreName()));
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(2), "");
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

TEST_F(Mmf, TheProcessMayEndWhileAThreadUsesBlocks) {
  Testing::ExpectToEndDuring([&] {
    return [handle = Alloc(1)] {
      *static_cast<volatile uint8_t*>(CMmf::Map(handle)) = 1;
      CMmf::UnMap(handle);
    };
  });
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

TEST_F(Mmf, ASignalMayEndTheProcessWhileTheStoreMakesAFile) {
  static CMmfHandle freedAtExit = 0;
  const auto run = [&] {
    alarm(10);
    freedAtExit = Alloc(1);
    atexit([] { CMmf::MemFree(freedAtExit); });
    signal(SIGIO, [](int) { exit(0); });
    if (fcntl(open(folder.Store().c_str(), O_RDONLY), F_NOTIFY, DN_CREATE) != 0) exit(1);
    Alloc(64 * MEGA);
    exit(2);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// In a new process, where nobody has used the store yet. A long name makes the first use last.
TEST(MmfDeathTest, AForkDuringTheFirstUseLeavesAStoreThatWorks) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [] {
    std::string name = "/tmp";
    for (int i = 0; i < 1000; ++i) name += "/.";
    setenv("TMPDIR", name.c_str(), 1);
    std::atomic<bool> begun = false;
    std::jthread first([&] {
      begun = true;
      CMmf::GetSize(0);
    });
    while (!begun) {
    }
    const pid_t child = fork();
    if (child == 0) {
      alarm(10);
      _exit(CMmf::GetSize(0));
    }
    int status = 0;
    waitpid(child, &status, 0);
    _exit(status == 0 ? 0 : 1);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// Allocates, fills, checks and frees blocks at random; the folder comes and goes under everybody's hands.
bool Churn(uint32_t seed) {
  uint8_t* const none = nullptr;
  std::mt19937 random(seed);
  std::array<CMmfHandle, 4> blocks = {};
  bool good = true;
  for (int step = 0; step < 3000; ++step) {
    CMmfHandle& handle = blocks[random() % blocks.size()];
    const uint32_t mark = seed << 16 | (handle & 0xFFFF);
    if (handle == 0) {
      good = good && CMmf::MemAlloc(random() % (3 * BLOCK) + 1, handle);
      const CQVSmartMap map(handle);
      const uint32_t fresh = seed << 16 | (handle & 0xFFFF);
      for (uint32_t at = 0; at < CMmf::GetSize(handle); at += 4096)
        memcpy(map.GetMapAddress(none) + at, &fresh, 4);
    } else {
      const CQVSmartMap map(handle);
      for (uint32_t at = 0; at < CMmf::GetSize(handle); at += 4096) {
        good = good && memcmp(map.GetMapAddress(none) + at, &mark, 4) == 0;
      }
      CMmf::MemFree(handle);
    }
  }
  for (CMmfHandle& handle : blocks) CMmf::MemFree(handle);
  return good;
}

TEST_F(Mmf, ProcessesAndThreadsLoseNothing) {
  const pid_t child = fork();
  std::array<bool, 8> good = {};
  {
    std::vector<std::jthread> threads;
    for (uint32_t i = 0; i < good.size(); ++i) threads.emplace_back([&, i] { good[i] = Churn(i + 1); });
  }
  const bool all = std::ranges::count(good, true) == 8;
  if (child == 0) _exit(all ? 0 : 1);
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(all);
  EXPECT_EQ(status, 0);
  EXPECT_FALSE(std::filesystem::exists(folder.Store()));
}

TEST_F(Mmf, SmartMapsGiveTheBlockOrTheFallback) {
  uint8_t heap[4];
  EXPECT_EQ(CQVSmartMap(0).GetMapAddress(heap), heap);
  CMmfHandle handle = Alloc(20 * MEGA);
  {
    const CQVSmartMap one(handle), other(handle);
    EXPECT_EQ(one.GetMapAddress(heap), other.GetMapAddress(heap));
    EXPECT_EQ(CMmf::GetRefCount(handle), 2);
    const CQVSmartWindowMap window(handle, 16 * MEGA);
    EXPECT_EQ(window.GetMapAddress(nullptr, 16 * MEGA), one.GetMapAddress(heap) + 16 * MEGA);
    EXPECT_EQ(window.GetMapAddress(nullptr, 20 * MEGA), nullptr);
    EXPECT_EQ(window.GetMapAddress(heap, 3), heap + 3);
  }
  EXPECT_EQ(CMmf::GetRefCount(handle), 0);
  CMmf::MemFree(handle);
}

}  // namespace
}  // namespace QV
