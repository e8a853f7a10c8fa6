#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/stored.h"
#include "engine/image/image.h"
#include "engine/image/linked_file_cache.h"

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

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result GetFrame(uint32_t index, CFrame& frame) const;

  Result AddFrame(CImage* image, int32_t dispose, int32_t delay, int32_t x, int32_t y, uint8_t blue,
                  uint8_t green, uint8_t red);

  // Append the frames of an image file. A failure in the middle leaves those before it.
  Result LoadFile(std::u16string_view path) { return LoadAnimatedFrames(path, PS_HEAP); }
  Result LoadAnimatedFrames(std::u16string_view path, EPixelStorage storage);
  Result LoadAnimatedFramesFromMemory(EImageFileFormat format, std::span<const std::byte> bytes,
                                      EPixelStorage storage);

 private:
  friend class LinkedFileCache<CAnmImage>;

  void MarkAsRead();
  bool IsAsRead() const;  // with its frames

  void LoadLinked(Record& record);
  LinkedFile FindLinkedFile(const Record& record) const;

  Renewed<bool> cached;  // as an image
};

}  // namespace QV
