/*
 * Checks how a CImage passes through save and load: embedded as an encoded picture, stored as
 * plain pixels, or linked to a file by name. Many tests send an image through SaveAndLoad and
 * compare pixels and encoded bytes; others write the bytes of a record by hand to pin down the
 * stored layout. An image holds its encoded bytes beside its pixels, and much here is about when
 * those bytes may be used again. LinkedImage adds a folder for each test and looks at when a
 * linked picture is shared, read anew or let go.
 */
#include "engine/image/image.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/files.h"
#include "engine/image/image_classes.h"
#include "libs/blockstore/mmf_io.h"
#include "tests/base/folder_watch.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Pixels = std::vector<uint8_t>;

const Pixels PIXELS{10, 20, 30, 40, 50, 60};

CPointer<CImage> MakeImage(EImageFileFormat format) {
  const auto image = MakeObject<CImage>();
  image->QVImage = MakePicture(PF_BGR8, 2, 1, PIXELS, PS_BLOCK);
  image->EmbedFormat = format;
  return image;
}

// What a save is expected to embed for MakeImage's pixels. The quality has to match the one that
// saving uses, as the tests compare the bytes exactly.
Bytes Encode(EImageFileFormat format) {
  Bytes bytes;
  EXPECT_EQ(EncodeImageData(MakeImage(format)->QVImage, format, 100, 0, bytes), QV_S_OK);
  return bytes;
}

Bytes BytesOf(const CImage& image) {
  return {image.Embedded.Bytes().begin(), image.Embedded.Bytes().end()};
}

class Image : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterImageClasses(); }

  static Bytes FileWith(const ByteWriter& level) {
    return MakeFile({}, {}, {}, (ByteWriter().Name("_Root") << MakeRecord("CImage", 7, level.bytes)).bytes);
  }
};

TEST_F(Image, IsEncodedAgainWhenItsFormatChanges) {
  auto image = MakeImage(IFF_PNG);
  // Each round starts from the image that the last one loaded, so the pixels have gone through
  // PNG, TIFF and TGA before they return to PNG. These formats lose nothing, which is why the
  // bytes equal a fresh encoding.
  for (const EImageFileFormat format : {IFF_PNG, IFF_TIF, IFF_TGA, IFF_PNG}) {
    image->EmbedFormat = format;
    image = SaveAndLoad(image.Get());
    ASSERT_TRUE(image) << format;
    EXPECT_EQ(BytesOf(*image), Encode(format));
  }
}

// The image still holds the pixels of its JPEG when new bytes and their format are put in. The
// save has to trust the bytes and not encode the old pixels over them.
TEST_F(Image, KeepsTheBytesThatACallerPutsInPlaceOfOthers) {
  const CPointer<CImage> image = SaveAndLoad(MakeImage(IFF_JPG).Get());
  ASSERT_TRUE(image);
  for (const EImageFileFormat format : {IFF_PNG, IFF_TGA}) {
    Bytes bytes;
    ASSERT_EQ(EncodeImageData(MakePicture(PF_BGR8, 1, 1, {7, 8, 9}), format, 100, 0, bytes), QV_S_OK);
    ASSERT_TRUE(image->Embedded.Assign(bytes));
    image->EmbedFormat = format;
    const CPointer<CImage> loaded = SaveAndLoad(image.Get());
    ASSERT_TRUE(loaded) << format;
    EXPECT_EQ(BytesOf(*loaded), bytes);
    EXPECT_EQ(ChannelsOf(loaded->QVImage), (Pixels{7, 8, 9}));
  }
}

TEST_F(Image, KeepsTheBytesOfAnotherPicture) {
  const CPointer<CImage> image = SaveAndLoad(MakeImage(IFF_JPG).Get());
  const CPointer<CImage> other = SaveAndLoad(MakeImage(IFF_PNG).Get());
  image->Embedded = other->Embedded;
  image->EmbedFormat = IFF_PNG;
  EXPECT_EQ(BytesOf(*SaveAndLoad(image.Get())), BytesOf(*other));
  // Here the format changes but the bytes don't, so they no longer fit it and have to be encoded
  // again.
  image->EmbedFormat = IFF_TGA;
  EXPECT_NE(BytesOf(*SaveAndLoad(image.Get())), BytesOf(*other)) << "it is converted";
}

TEST_F(Image, StoresItsPixelsAsAnImageFile) {
  const CPointer<CImage> image = MakeImage(IFF_PNG);
  // Saving also leaves the encoded bytes in the image, where the next line picks them up.
  const Bytes saved = SaveRoot(image);
  const Bytes png = BytesOf(*image);
  ASSERT_FALSE(png.empty());
  ByteWriter level;
  // Version 2.5, three empty strings, two flags, the format, and then the picture with its length
  // in front. The second flag is 1 for an encoded picture and 0 for plain pixels.
  level << 2 << 5 << 0 << 0 << 0 << uint16_t{1} << uint8_t{1} << int32_t{IFF_PNG} << uint32_t(png.size())
        << png;
  EXPECT_EQ(saved,
            MakeFile({}, {}, {},
                     (ByteWriter().Name("_Root") << MakeRecord("CImage", image->KestID, level.bytes)).bytes));

  const CPointer<CImage> loaded = LoadRoot<CImage>(saved);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(ChannelsOf(loaded->QVImage), PIXELS);
  EXPECT_EQ(BytesOf(*loaded), png);

  // What failed changes nothing; new pixels are encoded anew.
  EXPECT_TRUE(loaded->LoadFile(u"/nowhere.png").Failed());
  EXPECT_TRUE(loaded->DrawImage(9, 9, *image, 0, 0, 1, 1, 255).Failed());
  EXPECT_EQ(BytesOf(*loaded), png);
  EXPECT_FALSE(loaded->Modified);
  // Copies the right pixel, 40, 50, 60, over the left one. The encoded bytes would now show the
  // wrong picture, so they have to go, and the next save encodes the pixels again.
  EXPECT_EQ(loaded->DrawImage(0, 0, *image, 1, 0, 1, 1, 255), QV_S_OK);
  EXPECT_TRUE(loaded->Embedded.Empty());
  EXPECT_TRUE(loaded->Modified);
  EXPECT_EQ(ChannelsOf(SaveAndLoad(loaded.Get())->QVImage), (Pixels{40, 50, 60, 40, 50, 60}));
}

TEST_F(Image, StoresRowsOfPixels) {
  const auto image = MakeObject<CImage>(PS_HEAP);
  image->EnableEmbed = false;
  // Rows of one byte without padding in memory. Loaded rows are padded to four bytes, so this
  // fails if the pixels are stored or read as one piece instead of row by row.
  image->QVImage.rowAlignment = 1;
  ASSERT_EQ(image->CreatePixels(1, 2, PF_GREY8), QV_S_OK);
  ASSERT_EQ(FillPixelBuffer(image->QVImage, "a"), QV_S_OK);
  const CPointer<CImage> loaded = SaveAndLoad(image.Get());
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->QVImage.stride, 4);
  EXPECT_EQ(ChannelsOf(loaded->QVImage), (Pixels{'a', 'a'}));
}

TEST_F(Image, WithoutPixelsIsStoredAndCopied) {
  for (const bool embed : {true, false}) {
    const auto image = MakeObject<CImage>();
    image->EnableEmbed = embed;
    const CPointer<CImage> loaded = SaveAndLoad(image.Get());
    ASSERT_TRUE(loaded);
    EXPECT_FALSE(PixelBufferHasData(loaded->QVImage));

    const CPointer<CImage> target = MakeImage(IFF_PNG);
    // The target has pixels and has been prepared for a save before it is assigned to, so neither
    // its pixels nor any encoded bytes may survive an empty source.
    EXPECT_EQ(target->PrepareSave(nullptr), QV_S_OK);
    ReleaseList released;
    EXPECT_EQ(image->AssignTo(target, released), QV_S_OK);
    EXPECT_FALSE(PixelBufferHasData(target->QVImage));
    EXPECT_TRUE(target->Embedded.Empty());
    CPointer<CBase> copy;
    EXPECT_EQ(image->CreateCopy(copy), QV_S_OK);
  }
}

TEST_F(Image, ReadsOldLevels) {
  const Bytes jpeg = Encode(IFF_JPG);
  ByteWriter old;
  // A record of version 1.50 has no field for the format: the length follows the flag directly,
  // and the picture is taken for a JPEG.
  old << 1 << 50 << 8 << 8 << 8 << 0 << uint16_t{0} << uint8_t{1} << uint32_t(jpeg.size()) << jpeg;
  CPointer<CImage> image = LoadRoot<CImage>(FileWith(old));
  ASSERT_TRUE(image);
  EXPECT_EQ(image->EmbedFormat, IFF_JPG);
  EXPECT_EQ(image->QVImage.width, 2);
  EXPECT_EQ(image->QVImage.storage, PS_BLOCK);
  EXPECT_EQ(BytesOf(*image), jpeg);

  image = LoadRoot<CImage>(FileWith(ByteWriter() << 2 << 2 << 1 << u'x' << uint16_t{0}));
  ASSERT_TRUE(image);
  EXPECT_EQ(image->LinkName, u"x");
  EXPECT_EQ(image->LastLoadName, u"x");

  // A shape of 4 x 4 with no pixel data behind it. The loaded image has no size, but its
  // resolution is kept.
  ByteWriter shapeWithoutPixels;
  shapeWithoutPixels << 2 << 5 << 0 << 0 << 0 << uint16_t{2} << uint8_t{0} << 4 << 4 << 1 << uint16_t{1} << 72
                     << 73 << 0;
  image = LoadRoot<CImage>(FileWith(shapeWithoutPixels));
  ASSERT_TRUE(image);
  EXPECT_EQ(image->QVImage.width, 0);
  EXPECT_EQ(image->QVImage.dpiY, 73);
  EXPECT_EQ(image->QVImage.storage, PS_HEAP);  // nobody lends memory any more
}

TEST_F(Image, RefusesWhatIsWrong) {
  const auto raw = [](int32_t width, int32_t height, int32_t format) {
    return ByteWriter() << 2 << 5 << 0 << 0 << 0 << uint16_t{1} << uint8_t{0} << width << height << format
                        << uint16_t{0} << 96 << 96 << 1;
  };
  const auto embedded = [](uint32_t size) {
    return ByteWriter() << 2 << 5 << 0 << 0 << 0 << uint16_t{1} << uint8_t{1} << int32_t{IFF_PNG} << size
                        << 0;
  };
  // The data behind each head is at most four bytes. So 40000 x 40000 pixels and an embedded
  // length of 5 reach beyond the file, and 0xFFFFFFFF is a length of -1 when read with a sign.
  // Each of them has to give an error code of its own kind and not an attempt to allocate.
  const struct {
    const char* what;
    ByteWriter level;
    Result result;
  } cases[] = {
      {"an unknown pixel format", raw(1, 1, 13) << 0, QV_E_INVALIDARG},
      {"more pixels than bytes", raw(40000, 40000, 5) << 0, QV_E_STREAM},
      {"negative sides", raw(-1, -1, 5) << 0, QV_E_INVALIDARG},
      {"a negative length", embedded(0xFFFFFFFF), QV_E_STREAM},
      {"a length beyond the file", embedded(5), QV_E_STREAM},
      {"a newer level", ByteWriter() << 2 << 6, QV_E_VERSION},
  };
  for (const auto& [what, level, result] : cases) {
    CStream stream;
    EXPECT_EQ(Load(stream, FileWith(level)), result) << what;
  }
  CStream stream;
  // Four bytes are there as promised, so the length passes and the decoder is the one to fail.
  EXPECT_TRUE(Load(stream, FileWith(embedded(4))).Failed()) << "no picture";
}

TEST_F(Image, LoadsFromTheBlockThatItWasSavedTo) {
  CMmfIo io;
  CStream stream;
  stream.SetIo(&io);
  ASSERT_EQ(stream.AddRoot(MakeImage(IFF_PNG)), QV_S_OK);
  ASSERT_EQ(stream.Save(PARSE_ALL), QV_S_OK);
  // The load goes through the same io after a reset, so the pixels have to come from what was
  // saved. Remove comes last, once nothing needs the store.
  io.Reset();
  ASSERT_EQ(stream.Load(0, PARSE_ALL), QV_S_OK);
  EXPECT_EQ(ChannelsOf(dynamic_cast<CImage&>(*stream.GetRoot(0)).QVImage), PIXELS);
  io.Remove();
}

// Pictures in files of their own.
class LinkedImage : public Image {
 protected:
  // The folder has to exist before a test body calls Write.
  void SetUp() override { std::filesystem::create_directories(folder); }
  void TearDown() override { std::filesystem::remove_all(folder); }

  std::u16string Write(const std::string& name, const Bytes& bytes) const {
    const std::u16string path = (folder / name).u16string();
    EXPECT_EQ(WriteWholeFile(path, bytes), QV_S_OK);
    return path;
  }
  // One root with a name and no picture. The length counts UTF-16 units and not bytes, and the
  // results can be strung together as several roots.
  static Bytes Linked(std::u16string_view link, uint64_t identifier = 1) {
    ByteWriter level;
    level << 2 << 5 << static_cast<uint32_t>(link.size());
    for (const char16_t unit : link) level << unit;
    level << 0 << 0 << uint16_t{1};
    return (ByteWriter().Name("_Root") << MakeRecord("CImage", identifier, level.bytes)).bytes;
  }

  // Named after the running test, so tests that run at the same time don't share a folder.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() /
      (std::string("linked_") + testing::UnitTest::GetInstance()->current_test_info()->name());
};

TEST_F(LinkedImage, IsSharedUntilItsFileChanges) {
  const std::u16string path = Write("picture.png", Encode(IFF_PNG));
  const Bytes file = MakeFile({}, {}, {}, (ByteWriter() << Linked(path) << Linked(path, 2)).bytes);
  CStream stream;
  ASSERT_EQ(Load(stream, file), QV_S_OK);
  const CPointer<CImage> image = dynamic_cast<CImage*>(stream.GetRoot(0));
  ASSERT_TRUE(image);
  EXPECT_EQ(ChannelsOf(image->QVImage), PIXELS);
  EXPECT_EQ(image->LastLoadName, path);
  EXPECT_EQ(stream.GetRootCount(), 1u);  // both records are the same object

  // The image is still held here, and the file hasn't changed, so a second load has to return the
  // very same object.
  ASSERT_EQ(Load(stream, file), QV_S_OK);
  EXPECT_EQ(stream.GetRoot(0), image);
  // New content under the same name has to give a new object. It is a BMP in a file named .png, so
  // the decoder can't rely on the ending.
  Write("picture.png", Encode(IFF_BMP));  // the name lies, as users' files do
  ASSERT_EQ(Load(stream, file), QV_S_OK);
  EXPECT_NE(stream.GetRoot(0), image);

  const Bytes saved = Save(stream);
  // Each unit of the path counts four bytes, as the name is stored twice at two bytes a unit: once
  // as the link and once as the name last loaded. Neither pixels nor an encoded picture fit into
  // this size.
  EXPECT_EQ(saved.size(), FIRST_RECORD + 14 + 20 + 8 + 12 + 2 + 4 * path.size());  // names only
}

TEST_F(LinkedImage, IsReadAnewOnceItWasPaintedOver) {
  Bytes picture = Encode(IFF_BMP);
  const std::u16string path = Write("picture.bmp", picture);
  const Bytes file = MakeFile({}, {}, {}, Linked(path));
  const CPointer<CImage> image = LoadRoot<CImage>(file);
  ASSERT_EQ(ChannelsOf(image->QVImage), PIXELS);
  // The headers of a BMP take 14 + 40 = 54 bytes, so this is the first channel of the first pixel.
  picture[54] = std::byte{99};
  // The new file is as long as the old one, and a quick rewrite may get the same time. Writing
  // goes on until the stamp differs, or the change couldn't be noticed.
  for (const FileStamp old = GetFileStamp(path); GetFileStamp(path) == old;) Write("picture.bmp", picture);
  EXPECT_EQ(ChannelsOf(LoadRoot<CImage>(file)->QVImage)[0], 99);
  EXPECT_EQ(ChannelsOf(image->QVImage), PIXELS);
}

TEST_F(LinkedImage, GoesWithTheLastOneWhoHoldsIt) {
  CLink<CImage> link;
  {
    const CPointer<CImage> image =
        LoadRoot<CImage>(MakeFile({}, {}, {}, Linked(Write("picture.png", Encode(IFF_PNG)))));
    link = image;
    ASSERT_TRUE(link);
  }
  // Loading keeps no hold of its own on a shared picture: when the last pointer goes, so does the
  // image.
  EXPECT_FALSE(link);
}

TEST_F(LinkedImage, IsFoundInAnyLetterCaseByOneLookIntoTheFolder) {
  const std::u16string start = folder.u16string() + u'/';
  ByteWriter records;
  for (const int i : {1, 2, 3, 4}) {
    Write("Picture" + std::to_string(i) + ".PNG", Encode(IFF_PNG));
    records << Linked(start + u"picture" + char16_t(u'0' + i) + u".png", i);
  }
  // With this file gone the fourth link finds nothing, and its image is expected to have a width
  // of 0.
  std::filesystem::remove(folder / "Picture4.PNG");
  const Bytes file = MakeFile({}, {}, {}, records.bytes);
  const auto pictures = [&] {
    CStream stream;
    EXPECT_EQ(Load(stream, file), QV_S_OK);
    std::vector<int32_t> widths;
    for (uint32_t i = 0; i < stream.GetRootCount(); ++i)
      widths.push_back(dynamic_cast<CImage&>(*stream.GetRoot(i)).QVImage.width);
    return widths;
  };
  // Created after the files are written, so it counts the listings of the load alone. One has to
  // do for all four names.
  FolderWatch watch(folder);
  EXPECT_EQ(pictures(), (std::vector{2, 2, 2, 0}));
  EXPECT_EQ(watch.Listings(), 1);
  Bytes wider;
  ASSERT_EQ(EncodeImageData(MakePicture(PF_BGR8, 5, 1, {}), IFF_PNG, 100, 0, wider), QV_S_OK);
  Write("picture2.png", wider);  // the exact name goes first
  Write("PICTURE4.png", wider);
  // The second load has to see the files added since the first, so the listing can't be carried
  // over from one load to the next. The five pixels of width tell the new pictures from the old.
  EXPECT_EQ(pictures(), (std::vector{2, 5, 2, 5}));
}

TEST_F(LinkedImage, IsReadAnewOnceThereIsMemoryAndOnlyAnEmbeddedOneFailsTheLoad) {
  Bytes large;
  ASSERT_EQ(EncodeImageData(MakePicture(PF_BGR8, 1000, 1000, {}), IFF_TGA, 100, 0, large), QV_S_OK);
  const Bytes linked = MakeFile({}, {}, {}, Linked(Write("large.tga", large)));
  const Bytes embedded = FileWith(ByteWriter() << 2 << 5 << 0 << 0 << 0 << uint16_t{1} << uint8_t{1}
                                               << int32_t{IFF_TGA} << uint32_t(large.size()) << large);
  // Even without pixels the image has to be there, with its names in place and not marked as
  // modified. Exit code 2 sets a breach of this apart from a plain wrong answer.
  const auto hasPixels = [&] {
    const CPointer<CImage> image = LoadRoot<CImage>(linked);
    if (!image || image->LastLoadName != image->LinkName || image->Modified) _exit(2);
    return PixelBufferHasData(image->QVImage);
  };
  const auto loadWithLittleMemory = [&] {
    LimitMemory();
    CStream stream;
    // A linked picture that doesn't fit into memory costs the load its pixels only, while an
    // embedded one makes the whole load fail.
    const bool asItShould = !hasPixels() && Load(stream, embedded) == QV_E_OUTOFMEMORY;
    // With the limit lifted the linked picture has to be read again, so a failed attempt must not
    // be kept for sharing. All this runs in the child process of EXPECT_EXIT.
    const rlimit unlimited{RLIM_INFINITY, RLIM_INFINITY};
    return asItShould && setrlimit(RLIMIT_AS, &unlimited) == 0 && hasPixels();
  };
  EXPECT_EXIT(_exit(loadWithLittleMemory()), testing::ExitedWithCode(1), "^$");
}

TEST_F(LinkedImage, IsNotSharedOnceItWasAssignedTo) {
  const Bytes file = MakeFile({}, {}, {}, Linked(Write("picture.png", Encode(IFF_PNG))));
  const CPointer<CImage> image = LoadRoot<CImage>(file);
  ReleaseList released;
  // The image now has the content of an empty one, though it was loaded from the file and is still
  // held. Sharing it would hand that emptiness to the next load.
  ASSERT_EQ(MakeObject<CImage>()->AssignTo(image, released), QV_S_OK);
  EXPECT_EQ(ChannelsOf(LoadRoot<CImage>(file)->QVImage), PIXELS);
}

TEST_F(LinkedImage, IsLookedForBesideTheContent) {
  Write("picture.png", Encode(IFF_PNG));
  // The link has a Windows path with backslashes and other letter cases. Just its last part can be
  // found, in the folder of the content file, which is why this test loads through an opened file.
  const std::u16string content =
      Write("content.file", MakeFile({}, {}, {}, Linked(u"C:\\Users\\Someone\\Picture.PNG")));
  CFileIo io;
  ASSERT_EQ(io.OpenForReading(content), QV_S_OK);
  CStream stream;
  stream.SetIo(&io);
  ASSERT_EQ(stream.Load(SKIP_ALL, PARSE_ALL), QV_S_OK);
  EXPECT_EQ(ChannelsOf(dynamic_cast<CImage&>(*stream.GetRoot(0)).QVImage), PIXELS);
}

TEST_F(LinkedImage, KeepsItsNameWithoutTheFile) {
  const std::u16string broken = Write("broken.png", Bytes(9));
  // The file up to the zero is a sound picture. Were the name passed on as a C string, the zero
  // would end it and that file would be opened; the whole name has to count, and it matches no
  // file.
  const std::u16string cutShort = Write("secret", Encode(IFF_PNG)) + u'\0' + u".png";
  for (const std::u16string& path : {broken, cutShort, std::u16string(u"/nowhere/picture.png")}) {
    const CPointer<CImage> image = LoadRoot<CImage>(MakeFile({}, {}, {}, Linked(path)));
    ASSERT_TRUE(image);
    EXPECT_FALSE(PixelBufferHasData(image->QVImage));
    EXPECT_EQ(image->LinkName, path);
    EXPECT_EQ(image->LastLoadName, path);
    EXPECT_EQ(SaveAndLoad(image.Get())->LinkName, path);
  }
}

}  // namespace
}  // namespace QV
