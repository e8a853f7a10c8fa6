#include "engine/image/pixel_record.h"

namespace QV {

void TransferPixels(Record& record, CPixelBuffer& buffer) {
  int32_t width = buffer.width, height = buffer.height, format = buffer.format;
  int32_t hasPixels = PixelBufferHasData(buffer);
  record.Value(width);
  record.Value(height);
  record.Value(format);
  record.Value(buffer.rowAlignment);
  record.Value(buffer.dpiX);
  record.Value(buffer.dpiY);
  record.Value(hasPixels);
  if (!hasPixels || record.Failed()) return;

  if (record.Reading()) {
    if (!record.Fits(static_cast<uint64_t>(int64_t{width} * height), 1)) return record.Fail(QV_E_STREAM);
    record.Check(AllocatePixelBuffer(buffer, width, height, format));
    if (record.Failed()) return;
  }
  const PixelMap map(buffer);
  record.Check(map.GetResult());
  record.ArrayBytes(buffer.data, buffer.PixelBytes());
}

}  // namespace QV
