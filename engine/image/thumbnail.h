#pragma once

#include "engine/core/stored.h"
#include "engine/image/pixel_buffer.h"

namespace QV {

// The small picture that stands for a content file. The engine only carries the frames and the key colour.
class CThumbnail : public Stored<CThumbnail, CBase, "CThumbnail", 2, 1> {
 public:
  CPixelBuffer QVImage;
  uint32_t TotalFrame = 1;
  uint32_t CurrentFrame = 0;
  bool EnableKeyColor = false;
  uint32_t KeyColor = 0;

  CThumbnail() = default;
  CThumbnail(const CThumbnail& other) : CThumbnail() {
    *this = other;
    Name.clear();
  }
  CThumbnail& operator=(const CThumbnail&) = default;

  void Transfer(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
