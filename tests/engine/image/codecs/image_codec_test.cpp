/*
 * Takes pictures through the codecs in both directions: files from elsewhere or built by hand are
 * decoded, and pictures are encoded and read back. FromHex turns strings into files, MakeBmp
 * builds bitmaps with chosen headers, and Stripes gives the picture that the damage tests cut or
 * alter. Other tests concern limits: refusals must come with the expected code and before room is
 * made for the pixels, and altered files must not cause output on stderr.
 */
#include "engine/image/codecs/image_codec.h"

#include <gtest/gtest.h>

#include <array>
#include <charconv>
#include <cstdlib>
#include <random>
#include <string_view>

#include "base/files.h"
#include "engine/image/codecs/magick_codec.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Pixels = std::vector<uint8_t>;

// Two digits make a byte, so an odd last digit is dropped. A pair that does not begin with a hex
// digit leaves 0.
Bytes FromHex(std::string_view hex) {
  Bytes bytes(hex.size() / 2);
  for (size_t i = 0; i < bytes.size(); ++i) {
    uint8_t byte = 0;
    std::from_chars(hex.data() + 2 * i, hex.data() + 2 * i + 2, byte, 16);
    bytes[i] = std::byte{byte};
  }
  return bytes;
}

// Files that another program wrote.
constexpr std::string_view PALETTE_PNG =
    "89504e470d0a1a0a0000000d4948445200000002000000010103000000ceecedc900000006504c54450a141e28323cd51bb4"
    "e90000000274524e5300809b2b4e180000000a4944415478da637000000042004184bf8e620000000049454e44ae426082";
constexpr std::string_view GREY16_PNG =
    "89504e470d0a1a0a0000000d494844520000000200000001100000000081d9fc150000000d49444154789c631032f9ff1f00"
    "03e602452e4296750000000049454e44ae426082";
// Differs from the file above in one digit. The test expects the same pixels from both, so a wrong
// checksum must not stop the decoder.
constexpr std::string_view WRONG_CHECKSUM_PNG =
    "89504e470d0a1a0a0000000d494844520000000200000001100000000081d9fc150000000d49444154789c631032f9ff1f00"
    "03e602462e4296750000000049454e44ae426082";
// The pixels are stored in several passes, and the test expects them back in reading order,
// starting with 1 to 6.
constexpr std::string_view INTERLACED_PNG =
    "89504e470d0a1a0a0000000d4948445200000003000000020800000001cf1809500000001249444154789c63606460666062"
    "6061650300004e00163121d02c0000000049454e44ae426082";
constexpr std::string_view GREY_ALPHA_TGA =  // in runs, from the bottom up
    "00000b00000000000000000002000200100881c832010708090a";
constexpr std::string_view GIF =
    "474946383761020001008100000a141e28323c0000000000002c00000000020001000008050001040808003b";
constexpr std::string_view CMYK_JPEG =
    "ffd8ffee000e41646f626500640000000000ffdb0043000302020302020303030304030304050805050404050a070706080c"
    "0a0c0c0b0a0b0b0d0e12100d0e110e0b0b1016101113141515150c0f171816141812141514ffc00014080008000804431100"
    "4d11005911004b1100ffc4001500010100000000000000000000000000000900ffc400141001000000000000000000000000"
    "00000000ffda000e0443004d0059004b00003f0054c5522a6fffd9";
constexpr std::string_view GREY_JPEG =  // 300 dots per inch
    "ffd8ffe000104a46494600010101012c012c0000ffdb004300080606070605080707070909080a0c140d0c0b0b0c1912130f"
    "141d1a1f1e1d1a1c1c20242e2720222c231c1c2837292c30313434341f27393d38323c2e333432ffc0000b08000800080101"
    "1100ffc40014000100000000000000000000000000000006ffc40014100100000000000000000000000000000000ffda0008"
    "010100003f0018ffd9";

TEST(ImageCodec, DecodesFilesOfOtherPrograms) {
  const struct {
    std::string_view file;
    EImageFileFormat format;
    EPixelFormat pixels;
    Pixels start;
    int32_t dpi;
  } cases[] = {
      {PALETTE_PNG, IFF_PNG, PF_BGRA8, {30, 20, 10, 0, 60, 50, 40, 128}, 96},
      {GREY16_PNG, IFF_PNG, PF_BGR8, {0x12, 0x12, 0x12, 255, 255, 255}, 96},
      {WRONG_CHECKSUM_PNG, IFF_PNG, PF_BGR8, {0x12, 0x12, 0x12, 255, 255, 255}, 96},
      {INTERLACED_PNG, IFF_PNG, PF_BGR8, {1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 6, 6, 6}, 96},
      {GREY_ALPHA_TGA,
       IFF_TGA,
       PF_BGRA8,
       {7, 7, 7, 8, 9, 9, 9, 10, 200, 200, 200, 50, 200, 200, 200, 50},
       300},
      {GIF, IFF_GIF, PF_BGR8, {30, 20, 10, 60, 50, 40}, 96},
      {CMYK_JPEG, IFF_JPG, PF_BGR8, {128, 0, 255, 128, 0, 255}, 96},
      {GREY_JPEG, IFF_JPG, PF_GREY8, {77, 77}, 11811},
      {GREY_JPEG, IFF_UNKNOWN, PF_BGR8, {77, 77, 77}, 96},    // told from its bytes
      {PALETTE_PNG, IFF_JPG, PF_BGRA8, {30, 20, 10, 0}, 96},  // with the wrong name
      {GIF, EImageFileFormat{9}, PF_BGR8, {30, 20, 10}, 96},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file.substr(0, 60));
    CPixelBuffer buffer;
    // A resolution that the decoder does not touch stays at 96. The TGA comes out with 300, and
    // the JPEG read under its own format turns 300 per inch into 300 / 0.0254 = 11811 per metre.
    buffer.dpiX = buffer.dpiY = 96;
    ASSERT_EQ(DecodeImageData(buffer, c.format, FromHex(c.file)), QV_S_OK);
    EXPECT_EQ(buffer.format, c.pixels);
    EXPECT_EQ(buffer.dpiX, c.dpi);
    Pixels pixels = ChannelsOf(buffer);
    // A case lists only the first channels that matter to it, so the rest are cut off before the
    // comparison.
    pixels.resize(c.start.size());
    EXPECT_EQ(pixels, c.start);
  }
}

// With masks (red, green, blue, alpha) it has the longer header.
Bytes MakeBmp(int32_t width, int32_t height, uint16_t bits, uint32_t compression,
              const std::vector<uint32_t>& masks, const Bytes& pixels) {
  // The plain header has 40 bytes and a mask adds 4, so four masks make 56. The pixels then start
  // at 14 + 56 = 70, behind the 14 bytes of the file header.
  const auto header = uint32_t(40 + 4 * masks.size());
  ByteWriter file;
  // The 16 zero bytes at the end fill the last four fields of the header, which hold the
  // resolution and the palette counts.
  file.Text("BM") << uint32_t(14 + header + pixels.size()) << 0 << 14 + header << header << width << height
                  << uint16_t{1} << bits << compression << uint32_t(pixels.size()) << Bytes(16);
  for (const uint32_t mask : masks) file << mask;
  return (file << pixels).bytes;
}

TEST(ImageCodec, GivesTheSamePixelsWithEveryVersionOfTheLibrary) {
  // A pixel of two bytes is padded to four, because the rows of a bitmap take a multiple of four
  // bytes. They run from the bottom up, so the second row, all ones, comes out first, as white.
  const Bytes words = FromHex("63fc0000ffff0000");  // two rows of one pixel
  // Nothing but the very last byte differs from zero, so the decoder cannot tell from the start of
  // the picture whether the fourth byte is in use as alpha.
  Bytes wide(4 * 40000);
  wide.back() = std::byte{1};
  ByteWriter footed;  // its extension says that there is no alpha
  // The 22 is the offset of the extension: the 18 bytes of the header and the 4 of the single
  // pixel come before it.
  footed << FromHex("00000200000000000000000001000100200801020304ef01") << Bytes(493) << 22 << 0;
  // A reader knows the footer by this signature, which has to stand at the very end of the file
  // with its closing zero.
  footed.Text("TRUEVISION-XFILE.") << uint8_t{0};
  // The first three cases read the same two words under different layouts. With five bits of green
  // the lower pixel has a green of 24, with six bits it has 142, and a mask for alpha adds a
  // fourth channel.
  const struct {
    const char* what;
    EImageFileFormat format;
    Bytes file;
    Pixels end;  // none: refused
  } cases[] = {
      {"5 bits", IFF_BMP, MakeBmp(1, 2, 16, 0, {}, words), {255, 255, 255, 24, 24, 255}},
      {"6 of green", IFF_BMP, MakeBmp(1, 2, 16, 3, {0xF800, 0x7E0, 31, 0}, words), {24, 142, 255}},
      {"1 of alpha", IFF_BMP, MakeBmp(1, 2, 16, 3, {0x7C00, 0x3E0, 31, 0x8000}, words), {24, 24, 255, 255}},
      {"a fourth byte in use", IFF_BMP, MakeBmp(40000, 1, 32, 0, {}, wide), {0, 0, 0, 1}},
      {"a JPEG file inside", IFF_BMP, MakeBmp(8, 8, 0, 4, {}, FromHex(GREY_JPEG)), {}},
      {"a name", IFF_TGA, FromHex("0200020000000000000000000100010018006869010203"), {1, 2, 3}},
      {"a footer", IFF_TGA, footed.bytes, {1, 2, 3, 4}},
  };
  for (const auto& [what, format, file, end] : cases) {
    CPixelBuffer buffer;
    EXPECT_EQ(DecodeImageData(buffer, format, file), end.empty() ? QV_E_FILEIO : QV_S_OK) << what;
    const Pixels pixels = ChannelsOf(buffer);
    // Compares the last channels only. The smaller of the two sizes keeps the start from falling
    // before the first pixel when too few came out, and then the comparison fails by length.
    EXPECT_EQ(Pixels(pixels.end() - std::min(end.size(), pixels.size()), pixels.end()), end) << what;
  }
}

TEST(ImageCodec, KeepsPixelsInFormatsWithoutLoss) {
  const struct {
    EImageFileFormat format;
    EPixelFormat pixels;
  } cases[] = {{IFF_BMP, PF_BGR8},  {IFF_BMP, PF_BGRA8},  {IFF_PNG, PF_BGR8},  {IFF_PNG, PF_BGRA8},
               {IFF_TGA, PF_BGR8},  {IFF_TGA, PF_BGRA8},  {IFF_TIF, PF_BGR8},  {IFF_TIF, PF_BGRA8},
               {IFF_TIF, PF_GREY8}, {IFF_TIF, PF_GREY16}, {IFF_TIF, PF_RGB16}, {IFF_TIF, PF_RGBA16}};
  // The fixed seed gives the same pixels in each run, so that a failure can be repeated.
  std::mt19937 random(1);
  for (const auto& c : cases) {
    // Five pixels of three bytes make 15, which is no multiple of four, so the alignment can
    // decide where the next row starts.
    for (const uint16_t alignment : {0, 1}) {
      SCOPED_TRACE(testing::Message() << c.format << " " << c.pixels << " " << alignment);
      CPixelBuffer picture, decoded;
      picture.rowAlignment = decoded.rowAlignment = alignment;
      ASSERT_EQ(CreatePixelBuffer(picture, 5, 3, c.pixels), QV_S_OK);
      std::generate_n(picture.data, picture.PixelBytes(), [&] { return uint8_t(random()); });
      Bytes file;
      ASSERT_EQ(EncodeImageData(picture, c.format, 100, 0, file), QV_S_OK);
      ASSERT_EQ(DecodeImageData(decoded, c.format, file), QV_S_OK);
      EXPECT_EQ(decoded.format, c.pixels);
      EXPECT_EQ(ChannelsOf(decoded), ChannelsOf(picture));
    }
  }
}

TEST(ImageCodec, KeepsAsManyColoursAsAGifCanHold) {
  Pixels colours;
  // The first channel makes the 256 colours differ, and 16 x 16 pixels hold each of them once. A
  // GIF palette ends at 256 entries, so an encoder that kept one back, say for transparency, would
  // lose a colour.
  for (int i = 0; i < 256; ++i) colours.insert(colours.end(), {uint8_t(i), 100, uint8_t(i / 2)});
  Bytes file;
  CPixelBuffer decoded;
  ASSERT_EQ(EncodeImageData(MakePicture(PF_BGR8, 16, 16, colours), IFF_GIF, 100, 0, file), QV_S_OK);
  ASSERT_EQ(DecodeImageData(decoded, IFF_GIF, file), QV_S_OK);
  EXPECT_EQ(ChannelsOf(decoded), colours);
}

// No pixel format may come out blank, whatever its way to the encoder.
TEST(ImageCodec, EncodesAnyPixels) {
  const CPixelBuffer pictures[] = {
      MakePicture(PF_BGRA8, 1, 1, {0, 128, 255, 255}),
      MakePicture(PF_BGR8, 1, 1, {0, 128, 255}),
      MakePicture<uint16_t>(PF_RGB565, 1, 1, {0xFC00}),
      MakePicture<float>(PF_RGB_FLOAT, 1, 1, {1, 0.5f, 0}),
      MakePicture<uint16_t>(PF_RGB16, 1, 1, {65535, 32896, 0}),
      MakePicture<uint16_t>(PF_RGBA16, 1, 1, {65535, 32896, 0, 65535}),
      MakePicture<uint16_t>(PF_RGB16_BIASED, 1, 1, {49151, 32768, 16383}),
      MakePicture(PF_RGB8, 1, 1, {255, 128, 0}),
      MakePicture(PF_GREY8, 1, 1, {128}),
      MakePicture<uint16_t>(PF_GREY16, 1, 1, {32896}),
      MakePicture<uint16_t>(PF_GREY16_BIASED, 1, 1, {32768}),
  };
  // The list holds one orange and one middle grey in different formats. The biased formats have
  // black at 16383 and full strength at 49151, so 32768 is their middle and must come out near
  // 128.
  for (const CPixelBuffer& picture : pictures) {
    // RGB565 takes two bytes for a pixel, as the 16-bit greys do, but it has colour.
    const bool grey = picture.bytesPerPixel < 3 && picture.format != PF_RGB565;
    for (const EImageFileFormat format : {IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF, IFF_HDR}) {
      SCOPED_TRACE(testing::Message() << picture.format << " as " << format);
      Bytes file;
      CPixelBuffer decoded, colours;
      ASSERT_EQ(EncodeImageData(picture, format, 100, 0, file), QV_S_OK);
      const EImageFileFormat named = format == IFF_TIF ? IFF_UNKNOWN : format;  // so 16 bits become 8
      ASSERT_EQ(DecodeImageData(decoded, named, file), QV_S_OK);
      // In one common format the channels to expect are blue 0, green 128 and red 255, or 128
      // throughout. The margin of 5 allows for the losses of JPEG and for coarse steps: the green
      // of 0xFC00 is 32 of 63, which is about 130.
      ASSERT_TRUE(ConvertPixelBuffer(decoded, PF_BGR8, colours).Ok());
      const Pixels pixel = ChannelsOf(colours);
      EXPECT_NEAR(pixel[0], grey ? 128 : 0, 5);
      EXPECT_NEAR(pixel[1], 128, 5);
      EXPECT_NEAR(pixel[2], grey ? 128 : 255, 5);
    }
  }
}

TEST(ImageCodec, StoresTheResolutionWhenAskedTo) {
  CPixelBuffer picture = MakePicture(PF_GREY8, 1, 1, {1});
  picture.dpiX = picture.dpiY = 2835;  // per metre: 72 per inch
  for (const EImageFileFormat format : {IFF_JPG, IFF_TIF}) {
    // Unit 1 counts per inch: 2835 x 0.0254 is 72, which comes back as 2835 per metre. Unit 2
    // counts per centimetre: 28.35 is cut to 28 and comes back as 2800.
    for (const auto& [unit, expected] : {std::pair(1, 2835), std::pair(2, 2800)}) {
      Bytes file;
      CPixelBuffer decoded;
      ASSERT_EQ(EncodeImageData(picture, format, 100, unit, file), QV_S_OK);
      ASSERT_EQ(DecodeImageData(decoded, format, file), QV_S_OK);
      EXPECT_EQ(decoded.dpiX, expected);
    }
  }
}

TEST(ImageCodec, RefusesWhatIsNoPicture) {
  CPixelBuffer buffer;
  Bytes bytes{std::byte{1}};
  EXPECT_EQ(DecodeImageData(buffer, IFF_PNG, {}), QV_E_INVALIDARG);
  EXPECT_EQ(DecodeImageData(buffer, IFF_PNG, bytes), QV_E_FAIL);
  EXPECT_EQ(DecodeImageData(buffer, IFF_JPG, bytes), QV_E_BADFORMAT);
  EXPECT_EQ(DecodeImageData(buffer, IFF_TIF, bytes), QV_E_FAIL);
  EXPECT_EQ(DecodeImageData(buffer, IFF_TGA, bytes), QV_E_FILEIO);
  EXPECT_EQ(EncodeImageData(buffer, IFF_PNG, 100, 0, bytes), QV_E_INVALIDARG);
  EXPECT_EQ(EncodeImageData(MakePicture(PF_GREY8, 1, 1, {1}), IFF_UNKNOWN, 100, 0, bytes), QV_E_FILEIO);
  EXPECT_EQ(EncodeImageData(MakePicture(PF_FORMAT3, 1, 1, {1, 1}), IFF_PNG, 100, 0, bytes), QV_E_UNSUPPORTED);
  // JPEG has 16 bits for the width, so 70,000 pixels do not fit.
  EXPECT_EQ(EncodeImageData(MakePicture(PF_GREY8, 70000, 1, {1}), IFF_JPG, 100, 0, bytes), QV_E_BADFORMAT);
  // The failed encodings must leave the output as it was, with its single byte.
  EXPECT_EQ(bytes.size(), 1u);
}

TEST(ImageCodec, ChoosesTheDecoderByExtension) {
  CPixelBuffer buffer;
  EImageFileFormat format = IFF_UNKNOWN;
  EXPECT_EQ(DecodeImageFile(buffer, &format, u"picture.webp"), QV_E_UNSUPPORTED);
  EXPECT_EQ(DecodeImageFile(buffer, &format, u"picture"), QV_E_UNSUPPORTED);
  // An extension without a decoder leaves the format alone. A known one sets it before the file is
  // opened, which is why the missing file below still reports IFF_PNG.
  EXPECT_EQ(format, IFF_UNKNOWN);
  EXPECT_EQ(DecodeImageFile(buffer, &format, u"missing.png"), QV_E_FILENOTFOUND);
  EXPECT_EQ(format, IFF_PNG);

  // Capitals and the longer spelling of the extension must lead to the JPEG decoder too.
  const std::u16string path = GetTemporaryPath() + u"engine_image_test Photo.JPEG";
  ASSERT_EQ(WriteWholeFile(path, FromHex(GREY_JPEG)), QV_S_OK);
  EXPECT_EQ(DecodeImageFile(buffer, &format, path), QV_S_OK);
  EXPECT_EQ(format, IFF_JPG);
  DeleteFileByPath(path);
}

TEST(ImageCodec, GivesAnAnimationsFrames) {
  // A canvas of 3 x 1, red for 0.1 s; then its right end is green for 0.5 s.
  const Bytes file = FromHex(
      "47494638396103000100810000ff000000ff0000000000000021ff0b4e45545343415045322e30030100000021f904040a00"
      "00002c00000000030001000008050001080c080021f90404320000002c020000000100010081ff000000ff00000000000000"
      "080400030404003b");
  std::vector<AnimationFrame> frames;
  // The decoder is given plain pointers to the buffers. Behind a unique_ptr a buffer keeps its
  // address when the vector grows; held directly, the first could move as the second is added.
  std::vector<std::unique_ptr<CPixelBuffer>> buffers;
  const auto add = [&](const AnimationFrame& frame) {
    frames.push_back(frame);
    return buffers.emplace_back(std::make_unique<CPixelBuffer>()).get();
  };
  ASSERT_EQ(DecodeAnimation(IFF_GIF, file, add), QV_S_OK);
  ASSERT_EQ(frames.size(), 2u);
  // Delays count hundredths of a second, so 50 is half a second.
  EXPECT_EQ(frames[1].delay, 50);
  EXPECT_EQ(frames[1].dispose, 1);
  EXPECT_EQ(frames[1].x, 2);
  EXPECT_EQ(buffers[1]->width, 1);
  // A callback that has no buffer to give ends the decoding, which is reported as a lack of
  // memory.
  EXPECT_EQ(DecodeAnimation(IFF_GIF, file, [](const AnimationFrame&) { return nullptr; }), QV_E_OUTOFMEMORY);
  // With its first byte gone, the file no longer starts with the signature that would show it to
  // be a GIF.
  EXPECT_EQ(DecodeAnimation(IFF_UNKNOWN, std::span(file).subspan(1), add), QV_E_FILEIO);
}

TEST(ImageCodec, EncodesAGifThatTheLibraryCantHold) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  constexpr int32_t SIDE = 1024, AREA = 32;
  CPixelBuffer picture = MakePicture(PF_BGRA8, SIDE, SIDE, {});
  for (int32_t i = 0; i < SIDE * SIDE; ++i) {
    // The quarters of x and y give 256 x 256 = 65,536 colours, far more than a palette holds, so
    // the encoder has to mix neighbouring pixels. The first pixel alone is transparent.
    const int32_t colour[] = {i % SIDE / 4, i / SIDE / 4, 99, i == 0 ? 0 : 255};
    std::ranges::copy(colour, picture.data + 4 * i);
  }
  // The child process cannot hand its bytes back, so it writes them to a file that the parent
  // reads. Its exit code is 1 when both the encoding and the writing went well.
  const std::u16string path = GetTemporaryPath() + u"engine_image_test large.gif";
  const auto encode = [&] {
    LimitImageLibrary("8000000");
    Bytes file;
    return EncodeImageData(picture, IFF_GIF, 100, 0, file).Ok() && WriteWholeFile(path, file).Ok();
  };
  ASSERT_EXIT(_exit(encode()), testing::ExitedWithCode(1), "");

  Bytes file;
  CPixelBuffer frame;
  ASSERT_EQ(ReadWholeFile(path, file), QV_S_OK);
  DeleteFileByPath(path);
  ASSERT_EQ(DecodeAnimation(IFF_GIF, file, [&](const AnimationFrame&) { return &frame; }), QV_S_OK);
  ASSERT_EQ(frame.format, PF_BGRA8);
  EXPECT_EQ(frame.data[3], 0);
  // Mixing changes single pixels but should keep the shade of an area, so areas of 32 x 32 are
  // compared as a whole. A border of four areas, or 128 pixels, is left out on each side.
  for (int32_t y = 4 * AREA; y < SIDE - 4 * AREA; y += AREA) {
    for (int32_t x = 4 * AREA; x < SIDE - 4 * AREA; x += AREA) {
      std::array<int, 3> change{};
      // One counter runs through pixels and channels: 100 is channel 1 of pixel 33, which lies in
      // row 1 and column 1 of the area.
      for (int32_t i = 0; i < AREA * AREA * 3; ++i) {
        // The offset is worked out from the frame's stride and serves both pictures, so their rows
        // must take the same number of bytes.
        const ptrdiff_t at = (y + i / 3 / AREA) * frame.stride + 4 * (x + i / 3 % AREA) + i % 3;
        change[i % 3] += frame.data[at] - picture.data[at];
      }
      // The sums run over 1,024 pixels, so the limit allows a mean difference of 1 in a channel.
      for (const int sum : change) EXPECT_LE(std::abs(sum), AREA * AREA) << x << " " << y;  // keeps its shade
    }
  }
}

// A picture of 64 x 64 whose rows differ.
CPixelBuffer Stripes() {
  CPixelBuffer picture = MakePicture(PF_BGR8, 64, 64, {});
  // A row has 64 x 3 = 192 bytes, so row 10 holds values from 30 to 36. The largest value, 63 x 3
  // + 6 = 195, still fits a byte.
  for (size_t i = 0; i < picture.PixelBytes(); ++i)
    picture.data[i] = static_cast<uint8_t>(i / 192 * 3 + i % 7);
  return picture;
}

TEST(ImageCodec, ShowsWhatIsLeftOfADamagedPicture) {
  const CPixelBuffer picture = Stripes();
  for (const EImageFileFormat format : {IFF_PNG, IFF_GIF, IFF_TGA}) {
    Bytes file;
    CPixelBuffer whole, part;
    ASSERT_EQ(EncodeImageData(picture, format, 100, 0, file), QV_S_OK);
    ASSERT_EQ(DecodeImageData(whole, format, file), QV_S_OK);
    // Drops the last tenth of the file. The first eight rows must come through unharmed, while the
    // comparison of the whole picture makes sure that the cut did reach some pixels.
    file.resize(file.size() * 9 / 10);
    ASSERT_EQ(DecodeImageData(part, format, file), QV_S_OK);
    EXPECT_TRUE(std::equal(part.Row(0), part.Row(8), whole.Row(0)));
    EXPECT_FALSE(std::equal(part.Row(0), part.Row(64), whole.Row(0)));
  }
}

TEST(ImageCodec, RefusesHugePicturesBeforeItMakesRoom) {
  Bytes png = FromHex(GREY16_PNG), gif = FromHex(GIF), jpeg = FromHex(GREY_JPEG);
  // The bytes changed are those worth 65,536 in the width and the height: 7 x 65,536 = 458,752,
  // plus the 2 and the 1 that the file already has.
  png[17] = png[21] = std::byte{7};                             // 458,754 x 458,753
  gif[6] = gif[7] = gif[8] = gif[9] = std::byte{255};           // 65,535 x 65,535
  jpeg[94] = jpeg[95] = jpeg[96] = jpeg[97] = std::byte{0xFE};  // 65,278 x 65,278
  const Bytes hdr = ByteWriter().Text("FORMAT=32-bit_rle_rgbe\n\n-Y 99999 +X 99999\n").bytes;
  CPixelBuffer buffer;
  EXPECT_EQ(DecodeImageData(buffer, IFF_PNG, png), QV_E_FAIL);
  EXPECT_EQ(DecodeImageData(buffer, IFF_GIF, gif), QV_E_FAIL);
  EXPECT_EQ(DecodeImageData(buffer, IFF_JPG, jpeg), QV_E_INVALIDARG);
  EXPECT_EQ(DecodeImageData(buffer, IFF_HDR, hdr), QV_E_INVALIDARG);
  // The same buffer went through all four refusals, and none of them may have left pixels in it.
  EXPECT_FALSE(PixelBufferHasData(buffer));
}

TEST(ImageCodec, SurvivesChangedFilesInSilence) {
  // Image libraries can print warnings of their own, so stderr is caught for the whole run and
  // must be empty at the end.
  testing::internal::CaptureStderr();
  const CPixelBuffer picture = Stripes();
  std::mt19937 random(1);
  for (const EImageFileFormat format : {IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF, IFF_HDR}) {
    Bytes file;
    ASSERT_EQ(EncodeImageData(picture, format, 100, 0, file), QV_S_OK);
    for (int i = 0; i < 100; ++i) {
      Bytes changed = file;
      // One change falls in the first 60 bytes, where sizes and formats tend to be, and the other
      // two anywhere in the file.
      for (int j = 0; j < 3; ++j) changed[random() % (j == 0 ? 60 : changed.size())] = std::byte(random());
      // One file in four is cut as well, to a length that may be 0.
      if (i % 4 == 0) changed.resize(random() % changed.size());
      CPixelBuffer buffer;
      PictureHeader header;
      // The header is read without decoding the pixels, yet its answer must hold for a picture
      // that the decoder accepts: no refusal, the same size, and a cost no lower than the bytes of
      // the pixels.
      const bool refused = ReadImageHeader(format, changed, header).Failed();
      const bool decoded = DecodeImageData(buffer, format, changed).Ok();
      // A refusal is a fair answer to a damaged file, so there is nothing more to compare.
      if (!decoded) continue;
      EXPECT_FALSE(refused) << format << " " << i;
      EXPECT_EQ(std::pair(header.width, header.height),
                (std::pair<int64_t, int64_t>(buffer.width, buffer.height)));
      EXPECT_GE(header.Cost(), buffer.PixelBytes());
    }
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace QV
