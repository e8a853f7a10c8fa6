#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/stored.h"
#include "engine/image/image.h"

namespace QV {

// A moving picture: images that are shown one after the other. A content file names the animated file that it
// comes from, or holds the frames.
class CAnmImage : public Stored<CAnmImage, CBase, "CAnmImage", 2, 1> {
 public:
  struct CFrame {
    int32_t Dispose = 0;  // 0 undefined, 1 none, 2 background, 3 previous
    int32_t Delay = 0;    // in hundredths of a second
    struct {
      int32_t X = 0, Y = 0;
    } Pos;
    uint8_t B = 0, G = 0, R = 0, A = 0;
    CPointer<CImage> Image;
  };

  std::u16string LinkName;
  std::vector<CFrame> Frames;

  CAnmImage() = default;
  CAnmImage(const CAnmImage&) = default;
  CAnmImage& operator=(const CAnmImage&) = default;
  ~CAnmImage() override;

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result GetFrame(uint32_t index, CFrame& frame) const;

  // Appends the frames of an image file.
  Result LoadFile(std::u16string_view path);

 private:
  void LoadLinked(Record& record);
  std::u16string FindLinkedFile(const Record& record) const;
};

}  // namespace QV
