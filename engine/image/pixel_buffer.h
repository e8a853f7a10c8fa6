#pragma once

#include <cstddef>
#include <cstdint>

#include "base/result.h"
#include "engine/core/math/vector.h"
#include "engine/core/revision.h"
#include "libs/blockstore/stored_block.h"

namespace QV {

// How the bytes of a pixel lie. The values are stored in content files. A biased 16-bit value holds v as
// 16,383 + v * 32,768, so that it reaches below black and above white.
enum EPixelFormat : int32_t {
  PF_BGRA8 = 0,
  PF_BGR8 = 1,
  PF_RGB565 = 2,  // red in the high bits
  PF_FORMAT3 = 3,
  PF_FORMAT4 = 4,
  PF_GREY8 = 5,
  PF_RGB_FLOAT = 6,
  PF_RGB16 = 7,
  PF_RGBA16 = 8,
  PF_RGB16_BIASED = 9,
  PF_GREY16 = 10,
  PF_GREY16_BIASED = 11,
  PF_RGB8 = 12,
};

inline constexpr int32_t BYTES_PER_PIXEL[] = {4, 3, 2, 2, 2, 1, 12, 6, 8, 6, 2, 2, 3};

// The older revision has no formats after PF_RGB_FLOAT.
constexpr bool IsPixelFormat(int32_t format) {
  return format >= 0 && format <= (OLDER_REVISION ? PF_RGB_FLOAT : PF_RGB8);
}

enum EPixelStorage : uint16_t {
  PS_HEAP = 0,
  PS_BLOCK = 1,     // a StoredBlock: map the buffer while you use its pixels
  PS_BORROWED = 2,  // the memory belongs to someone else
};

// One picture: its shape and its pixels, row 0 first. The functions below work on it; whoever makes a buffer
// chooses the storage and the row alignment before it gets its first pixels.
struct CPixelBuffer {
  int32_t width = 0;
  int32_t height = 0;
  int32_t bytesPerPixel = 0;
  EPixelFormat format = PF_BGRA8;
  mutable uint8_t* data = nullptr;  // null while a block isn't mapped
  int32_t dpiX = 96;
  int32_t dpiY = 96;
  int32_t stride = 0;  // bytes from a row to the next
  EPixelStorage storage = PS_HEAP;
  uint16_t rowAlignment = 0;  // not 0: rows start at multiples of 4 bytes
  mutable StoredBlock block;
  mutable int32_t mapCount = 0;

  CPixelBuffer() = default;
  explicit CPixelBuffer(EPixelStorage storage) : storage(storage) {}
  // As by CopyPixelBuffer, where want of memory throws bad_alloc; a buffer without pixels has a copy without.
  CPixelBuffer(const CPixelBuffer& other);
  CPixelBuffer& operator=(const CPixelBuffer& other);
  ~CPixelBuffer();

  void Swap(CPixelBuffer& other);

  uint8_t* Row(int32_t y) const { return data + ptrdiff_t{y} * stride; }
  size_t PixelBytes() const { return size_t(height) * size_t(stride); }
};

// Gives the buffer this shape, with every pixel in the colour. A shape that it has already keeps its storage
// and is cleared to 0 whatever the colour, as every picture is in the older revision. Sides below 0 and
// pictures of 2 GB and more are refused.
Result CreatePixelBuffer(CPixelBuffer& buffer, int32_t width, int32_t height, int32_t format,
                         const CColor& colour = CColor::CLEAR);

// The same for a caller that writes every pixel itself: their bytes are undefined, those between rows 0.
Result AllocatePixelBuffer(CPixelBuffer& buffer, int32_t width, int32_t height, int32_t format);

// Back to an empty buffer of the same storage and row alignment.
void FreePixelBuffer(CPixelBuffer& buffer);

bool PixelBufferHasData(const CPixelBuffer& buffer);

// Map and unmap in pairs; `data` is valid in between. QV_S_FALSE where there is nothing to do.
Result MapPixelBuffer(const CPixelBuffer& buffer);
Result UnMapPixelBuffer(const CPixelBuffer& buffer);
Result UnMapPixelBufferAll(const CPixelBuffer& buffer);

// Makes the destination an equal picture in the same kind of storage; one from borrowed memory is on the
// heap. A destination in borrowed memory has to have the source's shape already.
Result CopyPixelBuffer(CPixelBuffer& destination, const CPixelBuffer& source);

// Writes one pixel's bytes into every pixel.
Result FillPixelBuffer(CPixelBuffer& buffer, const void* pixel);

// Gives the destination the source's picture in another format. The source itself may be the destination.
// From or to a format that nothing converts, the picture comes out blank.
Result ConvertPixelBuffer(const CPixelBuffer& source, int32_t format, CPixelBuffer& destination);

// Draws a rectangle of the source onto the destination at (x, y), cut to what both have, weighted with the
// opacity and the source's alpha. QV_E_FAIL for formats that can't be mixed.
Result CompositePixelBuffer(CPixelBuffer& destination, int32_t x, int32_t y, const CPixelBuffer& source,
                            int32_t sourceX, int32_t sourceY, int32_t width, int32_t height, uint8_t opacity);

// Keeps a buffer mapped while it lives. Ask for Failed() before the pixels are touched.
class PixelMap {
 public:
  explicit PixelMap(const CPixelBuffer& buffer) : buffer(buffer), result(MapPixelBuffer(buffer)) {}
  ~PixelMap() {
    if (result.Ok()) static_cast<void>(UnMapPixelBuffer(buffer));
  }
  PixelMap(const PixelMap&) = delete;
  PixelMap& operator=(const PixelMap&) = delete;

  bool Failed() const { return result.Failed(); }
  Result GetResult() const { return result; }

 private:
  const CPixelBuffer& buffer;
  Result result;
};

}  // namespace QV
