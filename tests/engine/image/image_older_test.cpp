/*
 * Checks what the older revision does with pictures: which pixel formats it accepts and converts,
 * how it decodes files and which version it stores. The tests drive the codecs directly through
 * memory; the last one compares a saved CImage byte for byte with a record written by hand.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/image/image.h"
#include "engine/image/image_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Pixels = std::vector<uint8_t>;

TEST(OlderImage, HasSevenPixelFormatsAndEightConverters) {
  CPixelBuffer buffer;
  for (int32_t format = 7; format <= 12; ++format) {
    EXPECT_EQ(CreatePixelBuffer(buffer, 1, 1, format), QV_E_INVALIDARG);
    EXPECT_EQ(ConvertPixelBuffer(MakePicture(PF_BGR8, 1, 1, {}), format, buffer), QV_E_INVALIDARG);
  }
  // The colour passed in is ignored here, and the new pixel comes out as zeros.
  ASSERT_EQ(CreatePixelBuffer(buffer, 1, 1, PF_BGR8, CColor{1, 1, 1, 1}), QV_S_OK);
  EXPECT_EQ(ChannelsOf(buffer), Pixels(3));

  std::set<int> converted;
  for (int from = 0; from < 7; ++from) {
    for (int to = 0; to < 7; ++to) {
      ASSERT_EQ(ConvertPixelBuffer(MakePicture(EPixelFormat(from), 1, 1, Pixels(12, 0x3F)), to, buffer),
                QV_S_OK);
      // Each pair of formats reports success, but most leave the target at zero. Those that fill
      // it are noted as 16 * from + to, so 0x16 is format 1 to format 6. Equal formats are left
      // out, as they need no converter.
      if (from != to && ChannelsOf(buffer) != Pixels(buffer.bytesPerPixel)) converted.insert(16 * from + to);
    }
  }
  EXPECT_EQ(converted, (std::set{0x01, 0x02, 0x06, 0x10, 0x12, 0x16, 0x60, 0x61}));
}

TEST(OlderImage, DecodesToColoursWithDotsPerInch) {
  const CPixelBuffer grey = MakePicture(PF_GREY8, 1, 1, {128});
  for (const EImageFileFormat format : {IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF}) {
    Bytes file, poor;
    ASSERT_EQ(EncodeImageData(grey, format, 100, 0, file), QV_S_OK);
    ASSERT_EQ(EncodeImageData(grey, format, 1, 0, poor), QV_S_OK);
    EXPECT_EQ(poor, file);  // there is one quality
    // Each file is also decoded without naming its format. TGA is the exception, since it doesn't
    // begin with a signature to be known by.
    for (const EImageFileFormat named : {format, format == IFF_TGA ? format : IFF_UNKNOWN}) {
      CPixelBuffer decoded;
      ASSERT_EQ(DecodeImageData(decoded, named, file), QV_S_OK) << format;
      EXPECT_EQ(ChannelsOf(decoded), Pixels(3, 128)) << format;
      if (format != IFF_BMP && format != IFF_TIF) {
        EXPECT_EQ(decoded.dpiX, 300) << format;
      }
    }
  }
}

TEST(OlderImage, KeepsTheTransparencyOfAGif) {
  Bytes file;
  CPixelBuffer decoded;
  ASSERT_EQ(EncodeImageData(MakePicture(PF_BGRA8, 2, 1, {1, 2, 3, 255, 0, 0, 0, 0}), IFF_GIF, 100, 0, file),
            QV_S_OK);
  ASSERT_EQ(DecodeImageData(decoded, IFF_GIF, file), QV_S_OK);
  ASSERT_EQ(decoded.format, PF_BGRA8);
  EXPECT_EQ(ChannelsOf(decoded)[7], 0);
}

// Eight tags end at 110, where one pixel of two samples lies. Tag 338 is 0, which leaves the
// meaning of the second sample open; it is taken for alpha, and the grey 3 is not multiplied by
// it.
TEST(OlderImage, TakesAFurtherChannelOfATiffForAlpha) {
  ByteWriter file;
  file.Text("II") << uint16_t{42} << 8u << uint16_t{8};
  for (const auto& [tag, value] :
       {std::pair(256, 1), {257, 1}, {258, 8}, {262, 1}, {273, 110}, {277, 2}, {279, 2}, {338, 0}})
    file << uint16_t(tag) << uint16_t{4} << 1u << value;
  file << 0u << uint8_t{3} << uint8_t{4};
  CPixelBuffer decoded;
  ASSERT_EQ(DecodeImageData(decoded, IFF_TIF, file.bytes), QV_S_OK);
  EXPECT_EQ(ChannelsOf(decoded), (Pixels{3, 3, 3, 4}));
}

// The bytes are a complete picture of one pixel in a format outside the list. Each named format
// has to refuse it, though a library could recognise it from its content.
TEST(OlderImage, NeverLetsTheLibraryGuess) {
  const Bytes otherFormat = ByteWriter().Text("P3 1 1 255 1 2 3\n").bytes;
  CPixelBuffer buffer;
  for (int32_t format = 0; format <= 8; ++format)
    EXPECT_EQ(DecodeImageData(buffer, EImageFileFormat{format}, otherFormat), QV_E_FILEIO) << format;
}

// A save writes minor version 4, and the same record marked 5 is refused as too new.
TEST(OlderImage, StoresItsOwnVersion) {
  RegisterImageClasses();
  const auto image = MakeObject<CImage>();
  image->EnableEmbed = false;
  image->QVImage = MakePicture(PF_GREY8, 1, 1, {9}, PS_BLOCK);
  const auto file = [&](int32_t minor) {
    ByteWriter level;
    level << 2 << minor << 0 << 0 << 0 << uint16_t{0} << uint8_t{0} << 1 << 1 << 5 << uint16_t{0} << 96 << 96
          << 1 << uint8_t{9};
    return MakeFile({}, {}, {},
                    (ByteWriter().Name("_Root") << MakeRecord("CImage", image->KestID, level.bytes)).bytes);
  };
  EXPECT_EQ(SaveRoot(image), file(4));
  CStream stream;
  EXPECT_EQ(Load(stream, file(5)), QV_E_VERSION);
}

}  // namespace
}  // namespace QV
