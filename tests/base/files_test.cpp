#include "base/files.h"

#include <gmock/gmock.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <ctime>
#include <filesystem>
#include <optional>

#include "base/byte_source.h"
#include "platform/code_page.h"
#include "tests/base/file_size_limit.h"
#include "tests/base/folder_watch.h"

namespace QV {
namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<std::byte>;

Bytes Numbered(size_t size) {
  Bytes bytes(size);
  uint32_t state = 1;
  for (std::byte& byte : bytes) byte = static_cast<std::byte>((state = state * 1664525 + 1013904223) >> 24);
  return bytes;
}

class Files : public testing::Test {
 protected:
  Files() {
    std::string name = testing::TempDir() + "qv_files_XXXXXX";
    folder = mkdtemp(name.data());
  }
  ~Files() override { fs::remove_all(folder); }

  std::u16string Path(std::u16string_view name) const {
    return Utf8ToWide(folder.native()).append(u"\\").append(name);
  }
  Bytes Read(std::u16string_view name) const {
    Bytes bytes;
    EXPECT_EQ(ReadWholeFile(Path(name), bytes), QV_S_OK);
    return bytes;
  }
  size_t Entries() const { return std::distance(fs::directory_iterator(folder), {}); }

  fs::path folder;
};

TEST_F(Files, LookUpIgnoresSlashAndCaseButPrefersTheExactName) {
  fs::create_directories(folder / "Textures/Été");
  ASSERT_EQ(WriteWholeFile(Path(u"Textures\\Été\\Skin.PNG"), Numbered(3)), QV_S_OK);
  EXPECT_EQ(Read(u"textures/ÉTÉ\\skin.png"), Numbered(3));
  EXPECT_EQ(GetFileSizeByPath(Path(u"textures\\été/SKIN.png")), 3);
  EXPECT_TRUE(FileExists(Path(u"TEXTURES")));

  ASSERT_EQ(WriteWholeFile(Path(u"Textures\\Été\\skin.png"), Numbered(5)), QV_S_OK);
  EXPECT_EQ(Read(u"Textures\\Été\\skin.png").size(), 5u);
  EXPECT_EQ(Read(u"Textures\\Été\\Skin.PNG").size(), 3u);
  DeleteFileByPath(Path(u"Textures\\Été\\SKIN.PNG"));  // only lookups ignore case
  EXPECT_EQ(Entries(), 1u);
  EXPECT_EQ(std::distance(fs::directory_iterator(folder / "Textures/Été"), {}), 2);
}

TEST_F(Files, LookUpFollowsDotsAndLinksInOnePass) {
  fs::create_directories(folder / "a/b");
  fs::create_directory_symlink("a/b", folder / "link");
  ASSERT_EQ(WriteWholeFile(Path(u"a/x"), Numbered(3)), QV_S_OK);
  EXPECT_EQ(Read(u"LINK/.//../X"), Numbered(3));
  EXPECT_TRUE(FileExists(Path(u"A/B/")));
  EXPECT_FALSE(FileExists(Path(u"A/X/")));
  EXPECT_FALSE(FileExists(Path(u"none/../A")));

  std::u16string winding;
  while (winding.size() < 3500) winding += u"./a/../";
  const std::clock_t start = std::clock();
  for (int i = 0; i < 20; ++i) EXPECT_TRUE(FileExists(Path(winding + u"A/X")));
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC);
}

TEST_F(Files, FinderListsAFolderOnce) {
  for (const char16_t* name : {u"Skin", u"Hair", u"hair"}) ASSERT_EQ(WriteWholeFile(Path(name), {}), QV_S_OK);
  Testing::FolderWatch watch(folder);
  FileFinder finder;
  EXPECT_EQ(finder.Find(Path(u"SKIN")), folder / "Skin");
  EXPECT_EQ(finder.Find(Path(u"hair")), folder / "hair");
  EXPECT_EQ(finder.Find(Path(u"eyes")), "");
  ASSERT_EQ(WriteWholeFile(Path(u"eyes"), {}), QV_S_OK);
  EXPECT_EQ(finder.Find(Path(u"eyes")), folder / "eyes");
  EXPECT_EQ(watch.Listings(), 1);
}

TEST_F(Files, FailuresAreTold) {
  Bytes bytes;
  EXPECT_EQ(ReadWholeFile(Path(u"none"), bytes), QV_E_FILENOTFOUND);
  EXPECT_EQ(ReadWholeFile(Path(u""), bytes), QV_E_FILEIO);  // a directory
  EXPECT_EQ(GetFileSizeByPath(Path(u"none")), -1);
  EXPECT_EQ(GetFileStamp(Path(u"none")), FileStamp());
  EXPECT_EQ(WriteWholeFile(Path(u"none\\x"), bytes), QV_E_FILEIO);
  EXPECT_FALSE(FileExists(u""));
  std::u16string deep;
  while (deep.size() < 1'000'000) deep += u"a/";
  EXPECT_FALSE(FileExists(deep));  // at once
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  EXPECT_EQ(ReadWholeFile(Path(u"pipe"), bytes), QV_E_FILEIO);  // and doesn't wait for a writer
}

TEST_F(Files, ReplacementKeepsTheOldFileUntilCommit) {
  ASSERT_EQ(WriteWholeFile(Path(u"scene"), Numbered(10)), QV_S_OK);
  fs::permissions(folder / "scene", fs::perms(0666));
  fs::create_symlink("scene", folder / "link");
  {
    FileReplacement abandoned(Path(u"scene"));
    abandoned.Write(Numbered(20));
    EXPECT_EQ(Read(u"scene"), Numbered(10));
  }
  EXPECT_EQ(Entries(), 2u);

  FileReplacement replacement(Path(u"link"));
  replacement.Write(Numbered(30));
  EXPECT_EQ(replacement.Commit(), QV_S_OK);
  EXPECT_EQ(Read(u"scene"), Numbered(30));
  EXPECT_EQ(fs::status(folder / "scene").permissions(), fs::perms(0666));
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
  EXPECT_EQ(Entries(), 2u);

  FileReplacement nowhere(Path(u"none\\scene"));
  EXPECT_TRUE(nowhere.Commit().Failed());
  EXPECT_TRUE(FileReplacement(Path(u"scene") + u'\0' + u"x").Commit().Failed());
  EXPECT_EQ(Read(u"scene"), Numbered(30));
}

TEST_F(Files, ReplacementFollowsLinksToAFileThatIsNotThereYet) {
  fs::create_directories(folder / "packs/new");
  fs::create_directory_symlink("packs", folder / "linked");
  fs::create_symlink("new/scene", folder / "packs/scene");
  fs::create_symlink("linked/scene", folder / "link");
  EXPECT_EQ(FileReplacement(Path(u"link")).Commit(), QV_S_OK);
  EXPECT_TRUE(fs::is_regular_file(folder / "packs/new/scene"));

  fs::create_symlink("circle", folder / "circle");
  EXPECT_TRUE(FileReplacement(Path(u"circle")).Commit().Failed());
}

// Whoever may change the way to a file can't lead an administrator to another one in between.
TEST_F(Files, ReplacementStaysInTheFolderThatItHasFound) {
  for (const char* place : {"packs", "settings"}) fs::create_directories(folder / place);
  ASSERT_EQ(WriteWholeFile(Path(u"settings/scene"), Numbered(10)), QV_S_OK);
  FileReplacement replacement(Path(u"packs/scene"));
  fs::rename(folder / "packs", folder / "moved");
  fs::create_directory_symlink("settings", folder / "packs");
  EXPECT_EQ(replacement.Commit(), QV_S_OK);
  EXPECT_EQ(Read(u"settings/scene"), Numbered(10));
  EXPECT_EQ(Read(u"moved/scene"), Bytes{});
}

TEST_F(Files, ReplacementLeavesTheFileToThoseWhoHadIt) {
  constexpr uid_t ADMINISTRATOR = 0, MEMBER = 1000, FRIEND = 1001;
  constexpr gid_t SHARED = 2000, FOREIGN = 3000;
  using Access = std::array<unsigned, 3>;  // owner, group, mode
  const struct {
    uid_t installer;
    Access before, after;
  } cases[] = {{ADMINISTRATOR, {MEMBER, FOREIGN, 0640}, {MEMBER, FOREIGN, 0640}},
               {FRIEND, {MEMBER, SHARED, 0660}, {FRIEND, SHARED, 0660}},
               {FRIEND, {MEMBER, FOREIGN, 0662}, {FRIEND, FRIEND, 0622}}};
  const fs::path file = folder / "scene";
  fs::permissions(folder, fs::perms::all);
  for (const auto& [installer, before, after] : cases) {
    ASSERT_EQ(WriteWholeFile(Path(u"scene"), {}), QV_S_OK);
    if (chown(file.c_str(), before[0], before[1]) != 0) GTEST_SKIP() << "needs an administrator";
    fs::permissions(file, fs::perms(before[2]));
    const auto install = [&] {
      fs::current_path(folder);  // the way to it may be closed to others
      if (setgroups(1, &SHARED) != 0 || setgid(installer) != 0 || setuid(installer) != 0) _exit(1);
      _exit(FileReplacement(u"scene").Commit().Failed());
    };
    EXPECT_EXIT(install(), testing::ExitedWithCode(0), "");
    struct stat now {};
    stat(file.c_str(), &now);
    EXPECT_EQ((Access{now.st_uid, now.st_gid, now.st_mode & 0777}), after);
  }
}

TEST_F(Files, ReplacementRemovesWhatAKilledOneLeftAndNothingElse) {
  const Bytes large = Numbered(9'000'000);
  FileReplacement underWay(Path(u"first"));
  underWay.Write(Numbered(3));
  ASSERT_EQ(WriteWholeFile(Path(u".qvnotes.tmp"), {}), QV_S_OK);
  const auto dieHalfWay = [&] {
    FileReplacement one(Path(u"second")), two(Path(u"third"));
    _exit(static_cast<int>(Entries()));
  };
  EXPECT_EXIT(dieHalfWay(), testing::ExitedWithCode(4), "");
  Testing::FolderWatch watch(folder);
  EXPECT_EQ(FileReplacement(Path(u"fourth")).Commit(), QV_S_OK);
  EXPECT_EQ(watch.Listings(), 0);  // which would take long in a large folder
  EXPECT_EQ(Entries(), 3u);
  underWay.Write(large);
  EXPECT_EQ(underWay.Commit(), QV_S_OK);
  EXPECT_TRUE(std::ranges::equal(std::span<const std::byte>(Read(u"first")).subspan(3), large));
  EXPECT_EQ(Entries(), 3u);
}

TEST_F(Files, ReplacementThatFailsLeavesOthersAlone) {
  std::optional<FileReplacement> failing(Path(u"first"));
  Testing::WithFileSizeLimit(20, [&] { failing->Write(Numbered(30)); });
  EXPECT_EQ(Entries(), 0u);  // its room is free at once
  FileReplacement other(Path(u"second"));
  other.Write(Numbered(40));
  EXPECT_TRUE(failing->Commit().Failed());
  failing.reset();
  EXPECT_EQ(other.Commit(), QV_S_OK);
  EXPECT_EQ(Entries(), 1u);
}

TEST_F(Files, ReplacementLocksItsFileForItself) {
  FileReplacement replacement(Path(u"scene"));
  const File other = File::OpenForReading(fs::directory_iterator(folder)->path());
  EXPECT_EQ(flock(other.Descriptor(), LOCK_SH | LOCK_NB), -1);
}

TEST_F(Files, FileSourceReadsWhatWasWrittenInAnyPieces) {
  const Bytes content = Numbered(1'000'000);
  const size_t pieces[] = {1, 4, 70'000, 3, 65'536, 65'535, 200'000, 0, 17};
  CFileIo io;
  ASSERT_EQ(io.OpenForWriting(Path(u"big.bin")), QV_S_OK);
  for (size_t at = 0, i = 0; at < content.size(); ++i) {
    const size_t length = std::min(pieces[i % std::size(pieces)], content.size() - at);
    ASSERT_EQ(io.WriteOut(content.data() + at, length), QV_S_OK);
    at += length;
  }
  ASSERT_EQ(io.Close(), QV_S_OK);
  EXPECT_EQ(Read(u"big.bin"), content);

  ASSERT_EQ(io.OpenForReading(Path(u"BIG.BIN")), QV_S_OK);
  Bytes read(content.size());
  for (size_t at = 0, i = 0; !io.IsBufferEnd(); ++i) {
    ASSERT_EQ(io.GetRemainingSize(), content.size() - at);
    const size_t length = std::min(pieces[i % std::size(pieces)], content.size() - at);
    const std::span<const std::byte> ahead = io.Peek();
    ASSERT_TRUE(std::ranges::equal(ahead, std::span(content).subspan(at, ahead.size())));
    if (i % 3 == 2) {
      ASSERT_EQ(io.Skip(length), QV_S_OK);
      std::copy_n(content.data() + at, length, read.data() + at);
    } else {
      ASSERT_EQ(io.ReadIn(read.data() + at, length, length), QV_S_OK);
    }
    at += length;
  }
  EXPECT_EQ(read, content);
  EXPECT_EQ(io.Skip(1), QV_E_STREAM);
  EXPECT_EQ(io.ReadIn(read.data(), 1, 1), QV_E_STREAM);

  std::u16string directory;
  ASSERT_EQ(io.GetSearchDirectory(directory), QV_S_OK);
  EXPECT_EQ(directory + u"\\", Path(u""));
  EXPECT_TRUE(io.CheckFileExist(Path(u"Big.bin\\")));
  EXPECT_EQ(io.OpenForReading(Path(u"none")), QV_E_FILENOTFOUND);
}

TEST_F(Files, FileSourceSearchesBesideItsFileWhateverTheName) {
  const fs::path before = fs::current_path();
  fs::current_path(folder);
  fs::create_directory("a.b");
  const std::u16string here = fs::current_path().u16string();
  const std::pair<std::u16string, std::u16string> cases[] = {
      {u"scene.qvc", here}, {u"scene", here}, {u"a.b\\scene", u"a.b"}, {here + u"/scene", here}};
  CFileIo io;
  std::u16string directory = u"of no file";
  EXPECT_EQ(io.GetSearchDirectory(directory), QV_S_OK);
  EXPECT_EQ(directory, u"");
  for (const auto& [name, expected] : cases) {
    ASSERT_EQ(io.OpenForWriting(name), QV_S_OK);
    EXPECT_EQ(io.GetSearchDirectory(directory), QV_S_OK);
    EXPECT_EQ(directory, expected);
  }
  fs::current_path(before);
}

TEST_F(Files, FileSourceReachesBeyondFourGigabytes) {
  constexpr uint64_t SIZE = uint64_t{5} << 30;
  ASSERT_EQ(WriteWholeFile(Path(u"huge"), {}), QV_S_OK);
  fs::resize_file(folder / "huge", SIZE);
  CFileIo io;
  ASSERT_EQ(io.OpenForReading(Path(u"huge")), QV_S_OK);
  EXPECT_EQ(io.GetSize(), SIZE);
  EXPECT_EQ(io.Skip(SIZE - 4), QV_S_OK);
  int value = 1;
  EXPECT_EQ(io.ReadIn(&value, 4, 4), QV_S_OK);
  EXPECT_EQ(value, 0);
  EXPECT_TRUE(io.IsBufferEnd());
}

TEST(FileIo, FullDiskIsReportedAtTheLatestByClose) {
  if (!fs::exists("/dev/full")) GTEST_SKIP();
  const Bytes content = Numbered(100'000);
  CFileIo io;
  ASSERT_EQ(io.OpenForWriting(u"/dev/full"), QV_S_OK);
  EXPECT_EQ(io.WriteOut(content.data(), 100), QV_S_OK);
  EXPECT_EQ(io.Close(), QV_E_STREAM);
  ASSERT_EQ(io.OpenForWriting(u"/dev/full"), QV_S_OK);
  EXPECT_EQ(io.WriteOut(content.data(), content.size()), QV_E_STREAM);
  EXPECT_EQ(io.Close(), QV_E_STREAM);
}

TEST(MemoryIo, KeepsWithinItsBlock) {
  Bytes block = Numbered(10), out(10);
  uint64_t written = 8;
  CMemoryIo io(block, written);
  EXPECT_EQ(io.ReadIn(out.data(), 3, 4), QV_E_INVALIDARG);
  EXPECT_EQ(io.ReadIn(out.data(), 10, 4), QV_S_OK);
  EXPECT_EQ(io.Skip(7), QV_E_OUTOFRANGE);
  EXPECT_EQ(io.Skip(UINT64_MAX), QV_E_OUTOFRANGE);
  EXPECT_EQ(io.ReadIn(out.data(), 10, 7), QV_E_OUTOFRANGE);
  EXPECT_EQ(io.Peek().data(), block.data() + 4);
  EXPECT_EQ(io.Skip(6), QV_S_OK);
  EXPECT_TRUE(io.IsBufferEnd());

  EXPECT_EQ(io.WriteOut(out.data(), 3), QV_E_OUTOFRANGE);
  EXPECT_EQ(io.WriteOut(out.data(), 2), QV_S_OK);
  EXPECT_EQ(written, 10u);
  EXPECT_EQ(block[8], out[0]);
  EXPECT_EQ(CMemoryIo(block).WriteOut(out.data(), 1), QV_E_NOTSUPPORTED);
}

}  // namespace
}  // namespace QV
