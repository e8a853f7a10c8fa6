#include "engine/image/pixel_buffer.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <new>
#include <tuple>

namespace QV {
namespace {

// What stands after the last row, so that a pixel can be read as one word.
int32_t SpareBytes(int32_t format) {
  return std::max(0, 4 - BYTES_PER_PIXEL[format]);
}

void ReleaseStorage(CPixelBuffer& buffer) {
  static_cast<void>(UnMapPixelBufferAll(buffer));
  if (buffer.storage != PS_BORROWED) delete[] buffer.data;
  buffer.block.Clear();
  buffer.data = nullptr;
}

bool NewStorage(CPixelBuffer& buffer, size_t size) {
  ReleaseStorage(buffer);
  if (buffer.storage == PS_BLOCK) return buffer.block.Allocate(size);
  buffer.data = new (std::nothrow) uint8_t[size];
  return buffer.data != nullptr;
}

bool HasShape(const CPixelBuffer& buffer, int32_t width, int32_t height, int32_t format) {
  return PixelBufferHasData(buffer) && buffer.width == width && buffer.height == height &&
         buffer.format == format;
}

// Storage for the shape, with undefined content.
Result Reserve(CPixelBuffer& buffer, int32_t width, int32_t height, int32_t format) {
  if (!IsPixelFormat(format)) return QV_E_INVALIDARG;
  if (HasShape(buffer, width, height, format)) return buffer.PixelBytes() ? QV_S_OK : QV_E_INVALIDARG;
  if (buffer.storage == PS_BORROWED || width < 0 || height < 0) return QV_E_INVALIDARG;

  int64_t stride = int64_t{width} * BYTES_PER_PIXEL[format];
  if (buffer.rowAlignment) stride = (stride + 3) & ~int64_t{3};
  constexpr int64_t LIMIT = std::numeric_limits<int32_t>::max();
  if (stride > LIMIT || stride * height + SpareBytes(format) > LIMIT) return QV_E_INVALIDARG;
  const size_t size = static_cast<size_t>(stride * height + SpareBytes(format));
  if (size == 0) return QV_E_INVALIDARG;

  buffer.width = width;
  buffer.height = height;
  buffer.format = static_cast<EPixelFormat>(format);
  buffer.bytesPerPixel = BYTES_PER_PIXEL[format];
  buffer.stride = static_cast<int32_t>(stride);
  return NewStorage(buffer, size) ? QV_S_OK : QV_E_OUTOFMEMORY;
}

// Borrowed memory ends with its last row.
size_t StorageSize(const CPixelBuffer& buffer) {
  return buffer.PixelBytes() + (buffer.storage == PS_BORROWED ? 0 : SpareBytes(buffer.format));
}

uint8_t ToByte(float channel) {
  return static_cast<uint8_t>(std::fmin(std::fmax(channel * 255, 0.0f), 255.0f));  // not a number: 0
}

// Repeats the first `filled` bytes up to `size`.
void Repeat(uint8_t* bytes, size_t filled, size_t size) {
  while (filled < size) {
    const size_t count = std::min(filled, size - filled);
    std::memcpy(bytes + filled, bytes, count);
    filled += count;
  }
}

}  // namespace

CPixelBuffer::CPixelBuffer(const CPixelBuffer& other)
    : CPixelBuffer(other.storage == PS_BORROWED ? PS_HEAP : other.storage) {
  *this = other;
}

CPixelBuffer& CPixelBuffer::operator=(const CPixelBuffer& other) {
  if (!PixelBufferHasData(other)) {
    FreePixelBuffer(*this);
    width = other.width;
    height = other.height;
    dpiX = other.dpiX;
    dpiY = other.dpiY;
  } else if (CopyPixelBuffer(*this, other).Failed()) {
    throw std::bad_alloc();
  }
  return *this;
}

CPixelBuffer::~CPixelBuffer() {
  ReleaseStorage(*this);
}

void CPixelBuffer::Swap(CPixelBuffer& other) {
  const auto members = [](CPixelBuffer& b) {
    return std::tie(b.width, b.height, b.bytesPerPixel, b.format, b.data, b.dpiX, b.dpiY, b.stride, b.storage,
                    b.rowAlignment, b.block, b.mapCount);
  };
  auto mine = members(*this), theirs = members(other);
  mine.swap(theirs);
}

Result CreatePixelBuffer(CPixelBuffer& buffer, int32_t width, int32_t height, int32_t format,
                         const CColor& colour) {
  const bool keepsStorage = HasShape(buffer, width, height, format);
  if (const Result result = Reserve(buffer, width, height, format); result.Failed()) return result;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  std::memset(buffer.data, 0, StorageSize(buffer));
  if (OLDER_REVISION || keepsStorage || colour == CColor::CLEAR) return QV_S_OK;

  const uint8_t bytes[] = {ToByte(colour.b), ToByte(colour.g), ToByte(colour.r), ToByte(colour.a)};
  switch (format) {
    case PF_BGRA8:
    case PF_BGR8:
      return FillPixelBuffer(buffer, bytes);
    case PF_GREY8:
      return FillPixelBuffer(buffer, &bytes[3]);
    case PF_RGB_FLOAT:
      return FillPixelBuffer(buffer, &colour);
    default:
      return QV_S_OK;  // no colour is defined for the others
  }
}

Result AllocatePixelBuffer(CPixelBuffer& buffer, int32_t width, int32_t height, int32_t format) {
  if (const Result result = Reserve(buffer, width, height, format); result.Failed()) return result;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const size_t used = size_t(width) * size_t(buffer.bytesPerPixel);
  if (used < size_t(buffer.stride)) {
    for (int32_t y = 0; y < height; ++y) std::memset(buffer.Row(y) + used, 0, size_t(buffer.stride) - used);
  }
  std::memset(buffer.Row(height), 0, StorageSize(buffer) - buffer.PixelBytes());
  return QV_S_OK;
}

void FreePixelBuffer(CPixelBuffer& buffer) {
  ReleaseStorage(buffer);
  buffer.width = buffer.height = buffer.bytesPerPixel = buffer.stride = 0;
  buffer.format = PF_BGRA8;
}

bool PixelBufferHasData(const CPixelBuffer& buffer) {
  return buffer.data || !buffer.block.Empty();
}

Result MapPixelBuffer(const CPixelBuffer& buffer) {
  if (buffer.storage != PS_BLOCK) return QV_S_FALSE;
  if (buffer.block.Empty()) return QV_E_OUTOFMEMORY;
  buffer.data = reinterpret_cast<uint8_t*>(buffer.block.Bytes().data());
  ++buffer.mapCount;
  return QV_S_OK;
}

Result UnMapPixelBuffer(const CPixelBuffer& buffer) {
  if (buffer.mapCount <= 0) return QV_S_FALSE;
  if (--buffer.mapCount == 0) buffer.data = nullptr;
  return QV_S_OK;
}

Result UnMapPixelBufferAll(const CPixelBuffer& buffer) {
  while (buffer.mapCount > 0) static_cast<void>(UnMapPixelBuffer(buffer));
  return QV_S_OK;
}

Result CopyPixelBuffer(CPixelBuffer& destination, const CPixelBuffer& source) {
  if (&destination == &source) return QV_S_FALSE;
  if (!PixelBufferHasData(source)) return QV_E_INVALIDARG;
  if (destination.storage == PS_BORROWED) {
    if (!HasShape(destination, source.width, source.height, source.format)) return QV_E_FAIL;
  } else {
    const EPixelStorage storage = source.storage == PS_BORROWED ? PS_HEAP : source.storage;
    if (destination.storage != storage) FreePixelBuffer(destination);
    destination.storage = storage;
    const Result result = AllocatePixelBuffer(destination, source.width, source.height, source.format);
    if (result.Failed()) return result;
  }

  const PixelMap from(source), to(destination);
  if (from.Failed() || to.Failed()) return QV_E_OUTOFMEMORY;
  if (destination.stride == source.stride) {
    std::memcpy(destination.data, source.data, source.PixelBytes());
  } else {
    const size_t used = size_t(source.width) * size_t(source.bytesPerPixel);
    for (int32_t y = 0; y < source.height; ++y) std::memcpy(destination.Row(y), source.Row(y), used);
  }
  destination.dpiX = source.dpiX;
  destination.dpiY = source.dpiY;
  return QV_S_OK;
}

Result FillPixelBuffer(CPixelBuffer& buffer, const void* pixel) {
  if (!pixel || !PixelBufferHasData(buffer)) return QV_E_INVALIDARG;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const size_t pixelSize = size_t(buffer.bytesPerPixel), stride = size_t(buffer.stride);
  const size_t size = buffer.PixelBytes();
  if (size == 0) return QV_S_OK;
  std::memcpy(buffer.data, pixel, pixelSize);
  const bool packed = stride == size_t(buffer.width) * pixelSize;
  if (!packed) Repeat(buffer.data, pixelSize, stride);
  Repeat(buffer.data, packed ? pixelSize : stride, size);
  return QV_S_OK;
}

}  // namespace QV
