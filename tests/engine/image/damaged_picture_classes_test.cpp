// What damaged pictures show, in both revisions.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <vector>

#include "engine/image/animated_image.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Pixels = std::vector<uint8_t>;

constexpr int32_t SIDE = 16;

Bytes Encoded(EImageFileFormat format) {
  Pixels channels(SIDE * SIDE * 3);
  // Values run from 80 to 176, so no channel is zero and a zero after decoding marks a place that
  // was never filled.
  for (size_t i = 0; i < channels.size(); ++i) channels[i] = static_cast<uint8_t>(80 + i % 97);
  Bytes bytes;
  EXPECT_EQ(EncodeImageData(MakePicture(PF_BGR8, SIDE, SIDE, channels), format, 100, 0, bytes), QV_S_OK);
  return bytes;
}

// Its first scan wants a table that isn't there.
Bytes JpegWithoutTable() {
  Bytes jpeg = Encoded(IFF_JPG);
  constexpr std::array SCAN{std::byte{0xFF}, std::byte{0xDA}};
  // Behind the two bytes of the marker come two for the length, one for the number of components
  // and one for the first component's identifier. Byte 6 then names its tables, and 0x33 asks for
  // number 3 of both kinds.
  std::ranges::search(jpeg, SCAN).begin()[6] = std::byte{0x33};
  return jpeg;
}

Bytes HalfAnHdr() {
  Bytes hdr = Encoded(IFF_HDR);
  hdr.resize(hdr.size() / 2);
  return hdr;
}

// Black and white, with its rows beyond the end of the file.
Bytes FaxWithoutRows() {
  ByteWriter file;
  // Nine tags make a file of 122 bytes, so the strip at 9999 lies wholly outside.
  file.Text("II") << uint16_t{42} << 8 << uint16_t{9};
  for (const auto& [tag, value] : {std::pair(256, SIDE),
                                   {257, SIDE},
                                   {258, 1},
                                   {259, 3},
                                   {262, 0},
                                   {273, 9999},
                                   {277, 1},
                                   {278, SIDE},
                                   {279, 99}})
    file << uint16_t(tag) << uint16_t{4} << 1 << value;
  return (file << 0).bytes;
}

// An animation that doesn't load gives an empty list, which callers can tell from a black frame by
// its size.
Pixels FirstFrame(EImageFileFormat format, const Bytes& file) {
  const auto animation = MakeObject<CAnmImage>();
  const Result result = animation->LoadAnimatedFramesFromMemory(format, file, PS_HEAP);
  return result.Ok() ? ChannelsOf(animation->Frames.at(0).Image->QVImage) : Pixels();
}

TEST(DamagedPicture, ShowsNothingWhereNothingWasRead) {
  for (const auto& [format, file] : {std::pair(IFF_JPG, JpegWithoutTable()), {IFF_TIF, FaxWithoutRows()}}) {
    CPixelBuffer single;
    const bool decoded = DecodeImageData(single, format, file).Ok();
    // Failing is allowed, for the animation as for the single picture: all_of holds for an empty
    // list. What must not appear is a channel other than zero.
    for (const Pixels& pixels : {FirstFrame(format, file), decoded ? ChannelsOf(single) : Pixels()})
      EXPECT_TRUE(std::ranges::all_of(pixels, [](uint8_t channel) { return channel == 0; })) << format;
  }
}

TEST(DamagedPicture, ShowsTheRowsThatItHas) {
  const Pixels whole = FirstFrame(IFF_HDR, Encoded(IFF_HDR)), half = FirstFrame(IFF_HDR, HalfAnHdr());
  ASSERT_EQ(half.size(), whole.size());
  // The first channel that differs from the whole picture. It has to lie beyond the first row, or
  // 48 channels, to prove that rows before the damage were kept.
  const auto damage = std::ranges::mismatch(half, whole).in1 - half.begin();
  EXPECT_GT(damage, SIDE * 3);
  const auto behind = half.begin() + damage + SIDE * 3;  // the row in which the file ends
  EXPECT_EQ(std::count(behind, half.end(), 0), half.end() - behind);
}

}  // namespace
}  // namespace QV
