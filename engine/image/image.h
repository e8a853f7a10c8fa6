#pragma once

#include <string>
#include <string_view>

#include "engine/core/stored.h"
#include "engine/image/codecs/image_codec.h"
#include "engine/image/embedded_data.h"
#include "engine/image/pixel_buffer.h"

namespace QV {

// A picture that other objects use. A content file names the image file that it comes from (LinkName), or has
// an image file's bytes in it (EnableEmbed), or the pixels themselves. Pictures that come from the same file
// are one object, whoever loads them.
class CImage : public Stored<CImage, CBase, "CImage", 2, 5> {
 public:
  std::u16string LinkName;
  std::u16string LastLoadName;  // where the linked file was found
  std::u16string RelName;       // kept for the host
  CPixelBuffer QVImage;
  EImageFileFormat EmbedFormat = IFF_JPG;  // of the embedded bytes, or what they will be encoded to
  bool EnableEmbed = true;
  CEmbeddedData Embedded;  // goes when the pixels change; the next save encodes them again

  explicit CImage(EPixelStorage storage = PS_BLOCK) : QVImage(storage) {}

  void Transfer(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
  Result PrepareSave(CProgress* progress) override;

  // These change the pixels, or nothing when they fail.
  Result CreatePixels(int32_t width, int32_t height, int32_t format);
  Result DrawImage(int32_t x, int32_t y, const CImage& source, int32_t sourceX, int32_t sourceY,
                   int32_t width, int32_t height, uint8_t opacity);
  Result LoadFile(std::u16string_view path);

 protected:
  size_t OwnSize() const override;

 private:
  void LoadLinked(Record& record);
  std::u16string FindLinkedFile(const Record& record) const;
  Result PixelsChanged(Result result);
};

}  // namespace QV
