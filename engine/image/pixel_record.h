#pragma once

#include "engine/core/record.h"
#include "engine/image/pixel_buffer.h"

namespace QV {

// The stored form of a pixel buffer: its shape, then the rows as they lie in memory. A stored buffer without
// pixels brings only its resolution and row alignment.
void TransferPixels(Record& record, CPixelBuffer& buffer);

}  // namespace QV
