/*
 * Checks how a pixel buffer gets, maps, copies and gives up its memory. Heap pixels can be reached
 * at once, block pixels have an address only while mapped, and borrowed pixels belong to the
 * caller. ChannelsOf maps a buffer for the time it reads and leaves out row padding, so expected
 * values hold whatever the stride.
 */
#include "engine/image/pixel_buffer.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>

#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Bytes = std::vector<uint8_t>;

class EveryStorage : public testing::TestWithParam<EPixelStorage> {};
INSTANTIATE_TEST_SUITE_P(PixelBuffer, EveryStorage, testing::Values(PS_HEAP, PS_BLOCK));

TEST_P(EveryStorage, CreatesClearedRowsAndKeepsThemForTheSameShape) {
  CPixelBuffer buffer(GetParam());
  buffer.rowAlignment = 1;
  EXPECT_FALSE(PixelBufferHasData(buffer));
  ASSERT_EQ(CreatePixelBuffer(buffer, 5, 2, PF_BGR8), QV_S_OK);
  // Five pixels of 3 bytes take 15 bytes, which the row alignment raises to 16.
  EXPECT_EQ(buffer.stride, 16);
  EXPECT_EQ(ChannelsOf(buffer), Bytes(30));
  ASSERT_EQ(FillPixelBuffer(buffer, "abc"), QV_S_OK);
  // Index 29 is byte 14 of the second row, at offset 30 in memory. A pattern running on through
  // the padding byte would put 'a' there; 'c' shows that it stays in step with the pixels.
  EXPECT_EQ(ChannelsOf(buffer)[29], 'c');

  const std::byte* storage = buffer.block.Bytes().data();
  const uint8_t* data = buffer.data;
  // The same shape keeps its memory and is cleared to zeros, although a colour is passed. Both
  // addresses are compared because data is null in an unmapped block.
  ASSERT_EQ(CreatePixelBuffer(buffer, 5, 2, PF_BGR8, CColor::WHITE), QV_S_OK);
  EXPECT_EQ(ChannelsOf(buffer), Bytes(30));
  EXPECT_EQ(buffer.block.Bytes().data(), storage);
  EXPECT_EQ(buffer.data, data);

  // A new shape does take the colour, stored as blue, green, red, alpha: 0.5 * 255 is 127.5, cut
  // to 127.
  ASSERT_EQ(CreatePixelBuffer(buffer, 2, 1, PF_BGRA8, {1, 0.5f, 0, 1}), QV_S_OK);
  EXPECT_EQ(ChannelsOf(buffer), (Bytes{0, 127, 255, 255, 0, 127, 255, 255}));
  FreePixelBuffer(buffer);
  EXPECT_FALSE(PixelBufferHasData(buffer));
  EXPECT_EQ(buffer.storage, GetParam());
}

// The sizes are picked to fool simple checks: -4 times -4 is a positive 16, and 65536 times 65537
// wraps to 65536 in 32 bits.
TEST(PixelBuffer, RefusesShapesThatNoPictureHas) {
  constexpr int32_t most = std::numeric_limits<int32_t>::max();
  const struct {
    int32_t width, height, format;
    Result result;
  } cases[] = {
      {1, 1, -1, QV_E_INVALIDARG},
      {1, 1, 13, QV_E_INVALIDARG},
      {0, 1, PF_BGRA8, QV_E_INVALIDARG},
      {0, 1, PF_BGR8, QV_S_OK},  // the spare byte
      {-4, -4, PF_BGRA8, QV_E_INVALIDARG},
      {65536, 65537, PF_GREY8, QV_E_INVALIDARG},
      {most, most, PF_RGB_FLOAT, QV_E_INVALIDARG},
  };
  for (const auto& [width, height, format, result] : cases) {
    CPixelBuffer buffer;
    EXPECT_EQ(CreatePixelBuffer(buffer, width, height, format), result) << width << " x " << height;
  }
}

TEST(PixelBuffer, StaysMappedUntilTheLastUnmap) {
  CPixelBuffer heap = MakePicture(PF_GREY8, 1, 1, {7});
  EXPECT_EQ(MapPixelBuffer(heap), QV_S_FALSE);
  EXPECT_EQ(UnMapPixelBuffer(heap), QV_S_FALSE);

  CPixelBuffer block = MakePicture(PF_GREY8, 1, 1, {7}, PS_BLOCK);
  EXPECT_EQ(block.data, nullptr);
  EXPECT_EQ(MapPixelBuffer(block), QV_S_OK);
  EXPECT_EQ(MapPixelBuffer(block), QV_S_OK);
  // Two maps and one unmap leave one map open, so the address must still be valid.
  EXPECT_EQ(UnMapPixelBuffer(block), QV_S_OK);
  ASSERT_NE(block.data, nullptr);
  EXPECT_EQ(block.data[0], 7);
  EXPECT_EQ(UnMapPixelBufferAll(block), QV_S_OK);
  EXPECT_EQ(block.data, nullptr);
  EXPECT_EQ(UnMapPixelBuffer(block), QV_S_FALSE);

  CPixelBuffer empty(PS_BLOCK);
  EXPECT_EQ(MapPixelBuffer(empty), QV_E_OUTOFMEMORY);
  // A failed map is not counted and needs no unmap.
  EXPECT_EQ(empty.mapCount, 0);
}

TEST(PixelBuffer, CopiesBetweenKindsOfStorageAndAlignment) {
  const Bytes pixels{1, 2, 3, 4, 5, 6};
  const CPixelBuffer source = MakePicture(PF_BGR8, 1, 2, pixels, PS_BLOCK);
  CPixelBuffer aligned;
  aligned.rowAlignment = 1;
  ASSERT_EQ(CopyPixelBuffer(aligned, source), QV_S_OK);
  // The copy takes over the storage kind of the source but keeps its own row alignment, so 3 bytes
  // become a stride of 4.
  EXPECT_EQ(aligned.storage, PS_BLOCK);
  EXPECT_EQ(aligned.stride, 4);
  EXPECT_EQ(ChannelsOf(aligned), pixels);

  std::array<uint8_t, 6> memory{};
  CPixelBuffer borrowed(PS_BORROWED);
  borrowed.width = 1;
  borrowed.height = 2;
  borrowed.bytesPerPixel = borrowed.stride = 3;
  borrowed.format = PF_BGR8;
  borrowed.data = memory.data();
  ASSERT_EQ(CopyPixelBuffer(borrowed, aligned), QV_S_OK);
  EXPECT_EQ(memory, (std::array<uint8_t, 6>{1, 2, 3, 4, 5, 6}));
  // Both pictures have 6 bytes, but 2 x 1 is not 1 x 2: borrowed memory cannot be reshaped, and a
  // refused call leaves it untouched.
  EXPECT_EQ(CopyPixelBuffer(borrowed, MakePicture(PF_BGR8, 2, 1, {9, 9, 9, 9, 9, 9})), QV_E_FAIL);
  EXPECT_EQ(CreatePixelBuffer(borrowed, 2, 1, PF_BGR8), QV_E_INVALIDARG);
  EXPECT_EQ(memory[0], 1);

  // Copy construction moves the pixels to heap memory of their own, so they outlive the borrowed
  // buffer.
  const CPixelBuffer copy = borrowed;
  EXPECT_EQ(copy.storage, PS_HEAP);
  FreePixelBuffer(borrowed);
  EXPECT_EQ(memory[0], 1);
  EXPECT_EQ(ChannelsOf(copy), pixels);
  EXPECT_EQ(CopyPixelBuffer(aligned, CPixelBuffer()), QV_E_INVALIDARG);
}

}  // namespace
}  // namespace QV
