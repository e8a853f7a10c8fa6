/*
 * Builds a small GIF in a temporary folder and checks how an animation takes its frames from it,
 * either directly or through a link stored in content. SetUp writes the GIF before each test, and
 * Linked makes the record that names it, which the tests wrap with MakeFile and load. Loads of the
 * same unchanged file share one object, so some tests turn on whether two pointers are equal.
 * Tests that limit memory or end the process do so in a child process and report through its exit
 * code.
 */
#include "engine/image/animated_image.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/files.h"
#include "engine/image/image_classes.h"
#include "tests/base/process_end.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Pixels = std::vector<uint8_t>;

// Three frames of one pixel: red, then blue further right, then nothing but transparency.
Bytes MakeGif() {
  ByteWriter gif;
  // The disposal starts at bit 2 of the flags, so 2 << 2 comes back as Dispose 2. Bit 0 makes
  // colour 1 transparent, which is why the third frame shows nothing although it has the same
  // pixel byte as the blue second one.
  const auto frame = [&gif](uint8_t flags, uint8_t delay, uint8_t x, uint8_t pixel) {
    gif << std::array<uint8_t, 8>{0x21, 0xF9, 4, flags, delay, 0, 1, 0}
        << std::array<uint8_t, 10>{0x2C, x, 0, 0, 0, 1, 0, 1, 0, 0}
        << std::array<uint8_t, 5>{2, 2, pixel, 1, 0};
  };
  gif.Text("GIF89a") << std::array<uint8_t, 13>{4, 0, 1, 0, 0x80, 0, 0, 255, 0, 0, 0, 0, 255};
  frame(1 << 2, 10, 0, 0x44);
  frame(2 << 2, 20, 3, 0x4C);
  frame(1, 30, 0, 0x4C);
  return (gif << uint8_t{0x3B}).bytes;
}

class AnimatedImage : public testing::Test {
 protected:
  // Loading makes objects by class name, so the image classes must be registered before the first
  // test loads one.
  static void SetUpTestSuite() { RegisterImageClasses(); }
  void SetUp() override {
    std::filesystem::create_directories(folder);
    path = (folder / "walk.gif").u16string();
    ASSERT_EQ(WriteWholeFile(path, MakeGif()), QV_S_OK);
  }
  void TearDown() override { std::filesystem::remove_all(folder); }

  // The link is stored as a count of 16-bit units followed by the units, without a closing zero.
  // The identifier is a parameter because two records in one file need different ones.
  static Bytes Linked(std::u16string_view link, uint64_t identifier = 1) {
    ByteWriter level;
    level << 2 << 1 << static_cast<uint32_t>(link.size());
    for (const char16_t unit : link) level << unit;
    return (ByteWriter().Name("_Root") << MakeRecord("CAnmImage", identifier, level.bytes)).bytes;
  }

  // The name of the test is part of the path, so that tests running at the same time do not remove
  // each other's files.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() /
      (std::string("animated_") + testing::UnitTest::GetInstance()->current_test_info()->name());
  std::u16string path;
};

TEST_F(AnimatedImage, ReadsFramesAndStoresThem) {
  const auto animation = MakeObject<CAnmImage>();
  ASSERT_EQ(animation->LoadFile(path), QV_S_OK);
  const CPointer<CAnmImage> loaded = SaveAndLoad(animation.Get());
  ASSERT_TRUE(loaded);
  for (const CPointer<CAnmImage>& each : {animation, loaded}) {
    CAnmImage::CFrame frame;
    ASSERT_EQ(each->GetFrame(1, frame), QV_S_OK);
    EXPECT_EQ(frame.Dispose, 2);
    EXPECT_EQ(frame.Delay, 20);
    EXPECT_EQ(frame.Pos.X, 3);
    EXPECT_EQ(frame.Image->QVImage.format, PF_BGR8);
    // Channels come in the order blue, green, red, so this is the blue frame.
    EXPECT_EQ(ChannelsOf(frame.Image->QVImage), (Pixels{255, 0, 0}));
    ASSERT_EQ(each->GetFrame(2, frame), QV_S_OK);
    EXPECT_EQ(frame.Image->QVImage.format, PF_BGRA8);
    EXPECT_EQ(ChannelsOf(frame.Image->QVImage)[3], 0);
    EXPECT_EQ(each->GetFrame(3, frame), QV_E_INVALIDARG);
  }
  EXPECT_EQ(animation->LoadFile(u"walk.txt"), QV_E_INVALIDARG);
  EXPECT_EQ(animation->LoadFile(u"/nowhere.gif"), QV_E_FILENOTFOUND);
  // The two failed loads must leave the frames alone. A load that works adds to them, so the next
  // one makes 3 + 3 = 6, and the new frames have the storage that was asked for.
  EXPECT_EQ(animation->Frames.size(), 3u);
  ASSERT_EQ(animation->LoadAnimatedFramesFromMemory(IFF_GIF, MakeGif(), PS_BLOCK), QV_S_OK);
  ASSERT_EQ(animation->Frames.size(), 6u);
  EXPECT_EQ(animation->Frames[5].Image->QVImage.storage, PS_BLOCK);
}

TEST_F(AnimatedImage, SharesFramesWithCopiesButNotWithClones) {
  const auto animation = MakeObject<CAnmImage>();
  ASSERT_EQ(animation->LoadFile(path), QV_S_OK);
  CPointer<CBase> copy, clone;
  ASSERT_EQ(animation->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CAnmImage&>(*copy).Frames[1].Image, animation->Frames[1].Image);
  PointerMap map;
  ASSERT_EQ(animation->CloneWithMap(clone, map), QV_S_OK);
  const CPointer<CImage>& image = dynamic_cast<CAnmImage&>(*clone).Frames[1].Image;
  // Another object with the same pixels, so a change to the clone's frame does not reach the
  // original.
  EXPECT_NE(image, animation->Frames[1].Image);
  EXPECT_EQ(ChannelsOf(image->QVImage), (Pixels{255, 0, 0}));
}

TEST_F(AnimatedImage, ReadsOldFrames) {
  ByteWriter level;
  // This layout keeps the frames in the record itself. There is one frame; the last of its numbers
  // 3, 4, 5 and 6 is the Y position, and its image is named by identifier 9, which the second
  // record carries.
  level << 2 << 0 << 0 << 1 << 3 << 4 << 5 << 6 << 0 << 9u;
  ByteWriter image, objects;
  image << 2 << 5 << 0 << 0 << 0 << uint16_t{0} << uint8_t{1} << 2 << 0;
  objects.Name("_Root") << MakeRecord("CAnmImage", 1, level.bytes) << MakeRecord("CImage", 9, image.bytes);
  const CPointer<CAnmImage> loaded = LoadRoot<CAnmImage>(MakeFile({}, {}, {}, objects.bytes));
  ASSERT_TRUE(loaded);
  ASSERT_EQ(loaded->Frames.size(), 1u);
  EXPECT_EQ(loaded->Frames[0].Pos.Y, 6);
  EXPECT_TRUE(loaded->Frames[0].Image);
}

TEST_F(AnimatedImage, FindsItsLinkedFile) {
  // As it is named, or in the folder of the content: a foreign path by its last part, a relative one without
  // its first folder.
  for (const std::u16string& link : {path, std::u16string(u"D:\\films\\walk.gif"),
                                     std::u16string(u"anims\\walk.gif"), std::u16string(u"walk.gif")}) {
    const std::u16string content = (folder / "content.file").u16string();
    ASSERT_EQ(WriteWholeFile(content,
                             MakeFile({}, {}, {}, (ByteWriter() << Linked(link) << Linked(link, 2)).bytes)),
              QV_S_OK);
    // The stream reads from a real file here, because links are looked up in the folder of the
    // content. The io is declared before the stream that points to it, so it is destroyed later.
    CFileIo io;
    ASSERT_EQ(io.OpenForReading(content), QV_S_OK);
    CStream stream;
    stream.SetIo(&io);
    ASSERT_EQ(stream.Load(SKIP_ALL, PARSE_ALL), QV_S_OK);
    EXPECT_EQ(stream.GetRootCount(), 1u);  // both records are the same object
    EXPECT_EQ(dynamic_cast<CAnmImage&>(*stream.GetRoot(0)).Frames.size(), 3u);
  }
}

TEST_F(AnimatedImage, FindsItsFileAgainAfterASave) {
  const std::u16string content = std::filesystem::relative(folder / "content.file").u16string();
  Bytes file = MakeFile({}, {}, {}, Linked(u"anims\\walk.gif"));
  // Each round after the first loads what the round before it saved, so a link that a save had
  // spoilt would show up as missing frames. The last round switches linked files off and expects
  // no frames.
  for (const bool opens : {true, true, true, false}) {
    ASSERT_EQ(WriteWholeFile(content, file), QV_S_OK);
    CFileIo io;
    ASSERT_EQ(io.OpenForReading(content), QV_S_OK);
    CStream stream;
    stream.SetIo(&io);
    stream.SetOpensLinkedFiles(opens);
    ASSERT_EQ(stream.Load(SKIP_ALL, PARSE_ALL), QV_S_OK);
    EXPECT_EQ(dynamic_cast<CAnmImage&>(*stream.GetRoot(0)).Frames.size(), opens ? 3u : 0u);
    file = Save(stream);
  }
}

TEST_F(AnimatedImage, IsReadAnewOnceAFrameHasChanged) {
  const Bytes file = MakeFile({}, {}, {}, Linked(path));
  const auto first = LoadRoot<CAnmImage>(file);
  ASSERT_EQ(LoadRoot<CAnmImage>(file), first);
  ReleaseList released;
  // The first change goes through AssignTo, the one further down through CreatePixels with the
  // size and format that the frame already had. After either of them the next load must not hand
  // out the same object again.
  ASSERT_EQ(MakeObject<CImage>()->AssignTo(first->Frames.at(1).Image, released), QV_S_OK);
  const auto second = LoadRoot<CAnmImage>(file);
  ASSERT_NE(second, first);
  ASSERT_EQ(second->Frames.at(1).Image->CreatePixels(1, 1, PF_BGR8), QV_S_OK);
  EXPECT_NE(LoadRoot<CAnmImage>(file), second);
}

TEST_F(AnimatedImage, OfAnyLengthLoadsWithinTheLibrarysLimits) {
  // In this style the child is a new start of the test program that runs this test alone, so the
  // limit is set before earlier tests could have used the library.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto countFrames = [&] {
    LimitImageLibrary("200000");  // for two frames
    Bytes frame, film;
    if (EncodeImageData(MakePicture(PF_BGR8, 100, 100, {}), IFF_GIF, 100, 0, frame).Failed()) return 0;
    // In a GIF a comma opens an image block. What comes before it is copied once as the header,
    // then the block is repeated 20 times without the last byte of the file, which would end the
    // film after one frame.
    const auto picture = std::ranges::find(frame, std::byte{','});
    film.assign(frame.begin(), picture);
    for (int i = 0; i < 20; ++i) film.insert(film.end(), picture, frame.end() - 1);
    const auto animation = MakeObject<CAnmImage>();
    const Result result = animation->LoadAnimatedFramesFromMemory(IFF_GIF, film, PS_HEAP);
    return result.Ok() ? static_cast<int>(animation->Frames.size()) : 0;
  };
  EXPECT_EXIT(_exit(countFrames()), testing::ExitedWithCode(20), "");
}

TEST_F(AnimatedImage, ForWhichMemoryIsShortFailsTheLoad) {
  // Built before the limit is set, so that the shortage strikes during the load.
  const Bytes file = MakeFile({}, {}, {}, Linked(path));
  const auto loadWithLittleMemory = [&] {
    LimitMemory();
    CStream stream;
    return Load(stream, file);
  };
  // A true comparison gives exit code 1, and the pattern demands that nothing is printed to
  // stderr.
  EXPECT_EXIT(_exit(loadWithLittleMemory() == QV_E_OUTOFMEMORY), testing::ExitedWithCode(1), "^$");
}

// A host may hold its scene in a variable that goes after everything that was made later.
CPointer<CAnmImage> heldUntilExit;

TEST_F(AnimatedImage, CanBeHeldUntilTheProcessEnds) {
  const auto run = [&] {
    heldUntilExit = LoadRoot<CAnmImage>(MakeFile({}, {}, {}, Linked(path)));
    // Unlike _exit, exit destroys static objects, so the animation is released at the end of the
    // process, after whatever was made later than the variable. The code 3 is its number of
    // frames.
    exit(static_cast<int>(heldUntilExit->Frames.size()));
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(3), "");
}

TEST_F(AnimatedImage, CanBeLoadedWhileTheProcessEnds) {
  const Bytes content = MakeFile({}, {}, {}, Linked(path));
  ExpectToEndDuring([&] { return [&] { LoadRoot<CAnmImage>(content); }; });
}

TEST_F(AnimatedImage, KeepsItsLinkWithoutTheFile) {
  // Content loaded from memory has no folder, so even the bare name is not found, although SetUp
  // wrote a file of that name. The load must succeed all the same and keep the link as it was
  // written.
  for (const std::u16string_view link : {u"D:\\films\\walk.gif", u"walk.gif"}) {
    const CPointer<CAnmImage> loaded = LoadRoot<CAnmImage>(MakeFile({}, {}, {}, Linked(link)));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->LinkName, link);
    EXPECT_TRUE(loaded->Frames.empty());
  }
}

}  // namespace
}  // namespace QV
