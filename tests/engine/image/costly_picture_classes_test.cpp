// What pictures may cost a load, in both revisions.

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <string>

#include "engine/image/image.h"
#include "engine/image/image_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;

Bytes Encoded(EImageFileFormat format, int32_t width, int32_t height) {
  Bytes bytes;
  EXPECT_EQ(EncodeImageData(MakePicture(PF_BGR8, width, height, {1, 2, 3}), format, 100, 0, bytes), QV_S_OK);
  return bytes;
}

// Works on its own copy. The caller keeps offset and values within the bytes, as nothing here
// grows them.
Bytes Patched(Bytes bytes, size_t offset, std::initializer_list<uint8_t> values) {
  for (const uint8_t value : values) bytes[offset++] = std::byte{value};
  return bytes;
}

// A grey progressive JPEG whose sides are multiples of 256, since the low byte of each is zero. A
// scan is a bare header of ten bytes without any data, yet a decoder may walk over the whole
// picture for it: 199 scans on 2048 x 2048 pixels make a file of 2098 bytes.
Bytes ProgressiveJpeg(uint8_t sideBy256, int scans) {
  ByteWriter file;
  file << std::array<uint8_t, 7>{0xFF, 0xD8, 0xFF, 0xDB, 0, 67, 0} << Bytes(64, std::byte{1})
       << std::array<uint8_t, 13>{0xFF, 0xC2, 0, 11, 8, sideBy256, 0, sideBy256, 0, 1, 1, 0x11, 0}
       << std::array<uint8_t, 22>{0xFF, 0xC4, 0, 20, 0x10, 1};
  while (scans--) file << std::array<uint8_t, 10>{0xFF, 0xDA, 0, 8, 1, 1, 0, 1, 63, 0};
  return (file << std::array<uint8_t, 2>{0xFF, 0xD9}).bytes;
}

// Grey, in tiles that all have the same bytes; every further tag claims the whole file as its value.
Bytes TiledTiff(uint32_t side, uint32_t tileSide, uint16_t moreTags = 0) {
  // Tiles are counted with the last one rounded up. For 16384 and 256 that is 64 across and 4096
  // in all; the lists start at 14 + 12 * 8 = 110 and the one shared block at 110 + 8 * 4096 =
  // 32878. So 98414 bytes stand for 268 million pixels.
  const uint32_t across = (side + tileSide - 1) / tileSide, tiles = across * across;
  const uint32_t lists = 14 + 12 * (8 + moreTags), pixels = lists + 8 * tiles, length = 1 << 16;
  ByteWriter file;
  file.Text("II") << uint16_t{42} << 8u << uint16_t(8 + moreTags);
  const auto tag = [&](int number, uint32_t count, uint32_t value) {
    file << uint16_t(number) << uint16_t{4} << count << value;
  };
  for (const auto& [number, value] :
       {std::pair(256, side), {257, side}, {258, 8}, {262, 1}, {322, tileSide}, {323, tileSide}})
    tag(number, 1, value);
  // A single value has to stand in the entry itself, so with one tile the tag holds the offset of
  // the block and not that of a list.
  tag(324, tiles, tiles > 1 ? lists : pixels);
  tag(325, tiles, tiles > 1 ? lists + 4 * tiles : length);
  // 16384 values of four bytes from offset 0 on, 64 KB for each tag. With 4000 tags they add up to
  // 262 million bytes, all lying within the file.
  for (int i = 0; i < moreTags; ++i) tag(60000 + i, length / 4, 0);
  file << 0u;
  for (uint32_t i = 0; i < 2 * tiles; ++i) file << (i < tiles ? pixels : length);
  return (file << Bytes(length)).bytes;
}

Bytes ImageRecord(EImageFileFormat format, const Bytes& picture, uint64_t identifier = 7) {
  ByteWriter level;
  level << 2 << CImage::Info.Version() % 100 << 0 << 0 << 0 << uint16_t{!OLDER_REVISION} << uint8_t{1}
        << format << uint32_t(picture.size()) << picture;
  return MakeRecord("CImage", identifier, level.bytes);
}

Bytes Scene(EImageFileFormat format, const std::vector<Bytes>& pictures) {
  ByteWriter objects;
  for (size_t i = 0; i < pictures.size(); ++i)
    objects.Name("_Root") << ImageRecord(format, pictures[i], i + 1);
  return MakeFile({}, {}, {}, objects.bytes);
}

CImage& AsImage(CBase* object) {
  return dynamic_cast<CImage&>(*object);
}

class CostlyPicture : public testing::Test {
 protected:
  // Records name their class, so the image classes have to be registered before the first load.
  static void SetUpTestSuite() { RegisterImageClasses(); }
};

TEST_F(CostlyPicture, WaitsInEverySectionAndIsWrittenBack) {
  // Bytes 6 to 9 are the width and height of the GIF's screen, low byte first: 0, 64 is 16384. The
  // older revision gets a frame of 8192 x 8192 as well, five bytes behind the comma that opens it.
  const Bytes gif = Patched(Encoded(IFF_GIF, 1, 1), 6, {0, 64, 0, 64});
  const size_t gifPicture = std::ranges::find(gif, std::byte{','}) - gif.begin();
  // The patches change sizes in headers and leave the data as small as it was: the PNG's height at
  // 20 becomes 16384, the BMP's sides at 18 and the TGA's at 12 become 8192. A load has to see the
  // cost from the header, as the file's length says nothing about it.
  const struct {
    const char* what;
    EImageFileFormat format;
    Bytes picture;
  } cases[] = {
      {"a huge GIF", IFF_GIF, OLDER_REVISION ? Patched(gif, gifPicture + 5, {0, 32, 0, 32}) : gif},
      {"a PNG of one row", IFF_PNG, Patched(Encoded(IFF_PNG, 16384, 1), 22, {64, 0})},
      {"a huge JPEG", IFF_JPG, ProgressiveJpeg(64, 1)},
      {"empty scans", IFF_JPG, ProgressiveJpeg(8, 199)},
      {"the same by another name", IFF_PNG, ProgressiveJpeg(8, 199)},
      {"shared tiles", IFF_TIF, TiledTiff(16384, 256)},
      {"a pixel in a huge tile", IFF_TIF, TiledTiff(1, 16384)},
      {"shared tags", IFF_TIF, TiledTiff(1, 16, 4000)},
      {"a short BMP", IFF_BMP, Patched(Encoded(IFF_BMP, 1, 1), 18, {0, 32, 0, 0, 0, 32, 0, 0})},
      {"a short TGA", IFF_TGA, Patched(Encoded(IFF_TGA, 1, 1), 12, {0, 32, 0, 32})},
      {"a short HDR", IFF_HDR, ByteWriter().Text("FORMAT=32-bit_rle_rgbe\n\n-Y 9999 +X 9999\n").bytes},
  };
  for (const auto& [what, format, picture] : cases) {
    SCOPED_TRACE(what);
    const auto list = [&](uint64_t identifier) {
      return (ByteWriter() << 1 << ImageRecord(format, picture, identifier)).bytes;
    };
    // The same picture goes in as thumbnail, record, extend info and root, each under an
    // identifier of its own.
    const Bytes file = MakeFile(ImageRecord(format, picture, 1), list(2), list(3),
                                (ByteWriter().Name("_Root") << ImageRecord(format, picture, 4)).bytes);
    CStream stream;
    ASSERT_EQ(Load(stream, file), QV_S_OK);
    for (CBase* object :
         {stream.GetThumbnail(), stream.GetRecord(0), stream.GetExtendInfo(0), stream.GetRoot(0)}) {
      EXPECT_FALSE(PixelBufferHasData(AsImage(object).QVImage));
      EXPECT_TRUE(std::ranges::equal(AsImage(object).Embedded.Bytes(), picture));
    }
    EXPECT_EQ(Save(stream).size(), file.size());
  }
}

TEST_F(CostlyPicture, IsDecodedInTheLoadWhenItIsOrdinary) {
  for (const EImageFileFormat format : {IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF, IFF_HDR}) {
    const CPointer<CImage> image = LoadRoot<CImage>(Scene(format, {Encoded(format, 1024, 768)}));
    ASSERT_TRUE(image) << format;
    EXPECT_TRUE(PixelBufferHasData(image->QVImage)) << format;
  }
}

TEST_F(CostlyPicture, ComesOutTheSameAtItsFirstUse) {
  const Bytes sound = Encoded(IFF_PNG, 1000, 1000);
  // Together these are more than one load decodes: the first picture has its pixels afterwards,
  // while number 20 still waits with its encoded bytes.
  std::vector<Bytes> pictures(24, sound);
  pictures.emplace_back(sound.begin(), sound.begin() + 42);  // ends before its first row
  CStream stream;
  ASSERT_EQ(Load(stream, Scene(IFF_PNG, pictures)), QV_S_OK);
  const auto image = [&](uint32_t index) -> CImage& { return AsImage(stream.GetRoot(index)); };
  const auto isFirst = [&](const CPixelBuffer& buffer) {
    const CPixelBuffer& first = image(0).QVImage;
    return buffer.dpiX == first.dpiX && buffer.format == first.format &&
           std::ranges::equal(buffer.block.Bytes(), first.block.Bytes());
  };
  ASSERT_TRUE(PixelBufferHasData(image(0).QVImage));
  ASSERT_FALSE(PixelBufferHasData(image(20).QVImage));

  CPointer<CBase> copy;
  // Copying a waiting picture succeeds and the copy already knows its width. Decoding it later
  // isn't a change, so Modified stays false.
  ASSERT_EQ(image(20).CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(AsImage(copy).QVImage.width, 1000);
  ASSERT_EQ(AsImage(copy).MapPixels(), QV_S_OK);
  EXPECT_TRUE(isFirst(AsImage(copy).QVImage));
  EXPECT_FALSE(copy->Modified);

  // Both target and source are still waiting, so the drawing has to decode the two. Their pixels
  // are equal, which leaves the target the same as the first picture.
  ASSERT_EQ(image(21).DrawImage(0, 0, image(22), 0, 0, 5, 5, 255), QV_S_OK);
  EXPECT_TRUE(isFirst(image(21).QVImage));
  // Without embedding the pixels themselves are stored, so the save has to decode first.
  image(23).EnableEmbed = false;
  EXPECT_TRUE(isFirst(SaveAndLoad(&image(23))->QVImage));

  EXPECT_TRUE(image(24).MapPixels().Failed());
  EXPECT_TRUE(image(0).DrawImage(0, 0, image(24), 0, 0, 1, 1, 255).Failed());
  EXPECT_EQ(image(24).Embedded.Size(), 42u);
  // A failure isn't remembered: with sound bytes in place of the damaged ones the same image can
  // be mapped.
  ASSERT_TRUE(image(24).Embedded.Assign(Encoded(IFF_PNG, 1, 1)));
  EXPECT_EQ(image(24).MapPixels(), QV_S_OK);

  // Damage fails the load within the allowance, and beyond it when the header shows it.
  EXPECT_TRUE(Load(stream, Scene(IFF_PNG, {pictures.back()})).Failed());
  // Twenty bytes end after the width, so the header itself is cut short. That fails the load even
  // for a picture that would have waited.
  pictures.back().resize(20);
  EXPECT_TRUE(Load(stream, Scene(IFF_PNG, pictures)).Failed());
}

TEST_F(CostlyPicture, HasALimitOnItsScansAtAnyTime) {
  CPixelBuffer buffer;
  EXPECT_EQ(DecodeImageData(buffer, IFF_JPG, ProgressiveJpeg(1, 200)), QV_S_OK);
  EXPECT_TRUE(DecodeImageData(buffer, IFF_JPG, ProgressiveJpeg(1, 201)).Failed());
}

// A decoder that parses this profile takes many minutes.
TEST_F(CostlyPicture, HasItsProfilesPassedOver) {
  std::string xmp = "<a";
  for (int i = 0; i < 400'000; ++i) xmp += " a" + std::to_string(i) + "=''";
  xmp += "/>";

  // Seven tags end at 8 + 2 + 84 + 4 = 98, where the one pixel lies; the profile of about four
  // million bytes starts at 99.
  ByteWriter tiff;
  tiff.Text("II") << uint16_t{42} << 8u << uint16_t{7};
  for (const auto& [tag, value] : {std::pair(256, 1), {257, 1}, {258, 8}, {262, 1}, {273, 98}, {279, 1}})
    tiff << uint16_t(tag) << uint16_t{4} << 1u << value;
  (tiff << uint16_t{700} << uint16_t{1} << uint32_t(xmp.size()) << 99u << 0u << uint8_t{3}).Text(xmp);

  // In the GIF the profile is wrapped in a Photoshop resource, whose length is stored high byte
  // first, and cut into blocks of at most 255 bytes.
  ByteWriter resource, gif;
  (resource.Text("8BIM\x04\x24") << uint16_t{0} << __builtin_bswap32(xmp.size())).Text(xmp);
  gif.Text("GIF89a") << std::array<uint8_t, 13>{1, 0, 1, 0, 0x80, 0, 0, 3, 3, 3};
  gif.Text("!\xFF\x0BMGK8BIM0000");
  for (auto next = resource.bytes.begin(); next != resource.bytes.end();) {
    const auto length = std::min<ptrdiff_t>(255, resource.bytes.end() - next);
    gif << uint8_t(length) << Bytes(next, next + length);
    next += length;
  }
  // The zero ends the profile's blocks. The picture's data, 0x44 and 1, read as codes of 3 bits
  // from the lowest up, are 4 for clear, 0 for the first colour and 5 for the end. The first
  // colour is 3, 3, 3.
  gif << std::array<uint8_t, 17>{0, ',', 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0, ';'};

  for (const auto& [format, file] : {std::pair(IFF_TIF, tiff.bytes), {IFF_GIF, gif.bytes}}) {
    CPixelBuffer buffer;
    ASSERT_EQ(DecodeImageData(buffer, format, file), QV_S_OK) << format;
    EXPECT_EQ(ChannelsOf(buffer)[0], 3) << format;
  }
}

TEST_F(CostlyPicture, FailsInSilenceWhenMemoryIsShort) {
  const Bytes tga = Encoded(IFF_TGA, 1000, 1000);
  const auto decodeWithLittleMemory = [&] {
    LimitMemory();
    CPixelBuffer buffer;
    return DecodeImageData(buffer, IFF_TGA, tga);
  };
  // The limit is set in a child process and so doesn't reach the other tests. Exit code 1 means
  // that the comparison held, and the pattern asks for nothing at all on stderr.
  EXPECT_EXIT(_exit(decodeWithLittleMemory() == QV_E_OUTOFMEMORY), testing::ExitedWithCode(1), "^$");
}

TEST_F(CostlyPicture, TakesNoBlockWhenItIsSmall) {
  const CPointer<CImage> image = LoadRoot<CImage>(Scene(IFF_GIF, {Encoded(IFF_GIF, 1, 1)}));
  ASSERT_TRUE(image);
  EXPECT_EQ(ChannelsOf(image->QVImage), (std::vector<uint8_t>{1, 2, 3}));
  EXPECT_EQ(image->QVImage.block.Handle(), 0u);
  EXPECT_EQ(image->Embedded.Handle(), 0u);
}

TEST_F(CostlyPicture, LoadsAsWideAsItWasSaved) {
  for (const EImageFileFormat format : {IFF_BMP, IFF_TGA, IFF_GIF, IFF_PNG, IFF_TIF}) {
    for (const auto& [width, height] : {std::pair(16383, 3), std::pair(2, 16384)}) {
      const EPixelFormat pixels = width == 2 && format != IFF_GIF ? PF_BGRA8 : PF_BGR8;
      std::vector<uint8_t> channels(width * height * BYTES_PER_PIXEL[pixels]);
      // The pattern repeats after 31 channels, which gives 31 different BGR colours, few enough
      // for a GIF's palette. Every format in the list has to return them exactly; JPEG and HDR
      // would not.
      for (size_t i = 0; i < channels.size(); ++i) channels[i] = uint8_t(i % 31 * 8);
      const auto image = MakeObject<CImage>();
      image->QVImage = MakePicture(pixels, width, height, channels);
      image->EmbedFormat = format;
      const CPointer<CImage> loaded = SaveAndLoad(image.Get());
      ASSERT_TRUE(loaded && loaded->MapPixels().Ok()) << format << " " << width;
      EXPECT_EQ(loaded->QVImage.width, width);
      EXPECT_TRUE(ChannelsOf(loaded->QVImage) == channels) << format << " " << width;
    }
  }
}

}  // namespace
}  // namespace QV
