#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "engine/core/load_allowance.h"
#include "engine/core/stored.h"
#include "engine/image/codecs/image_codec.h"
#include "engine/image/linked_file_cache.h"
#include "engine/image/pixel_buffer.h"
#include "libs/blockstore/stored_block.h"

namespace QV {

// An image file's bytes, with what is known of them until others take their place.
class ImageFileBytes : public StoredBlock {
 public:
  std::optional<EImageFileFormat> Format;   // unless a caller has put them there
  Result Damage = QV_S_OK;                  // that a first use found
  Renewed<std::optional<size_t>> PixelSum;  // of their picture, once others can write into it

  ImageFileBytes() = default;
  ImageFileBytes(StoredBlock bytes) noexcept : StoredBlock(std::move(bytes)) {}

  [[nodiscard]] bool Allocate(size_t size) { return StoredBlock::Allocate(size) && Forget(); }
  [[nodiscard]] bool Assign(std::span<const std::byte> source) {
    return StoredBlock::Assign(source) && Forget();
  }
  void Clear() { *this = {}; }
  void Swap(ImageFileBytes& other) noexcept { std::swap(*this, other); }

 private:
  bool Forget() {
    Format.reset();
    Damage = QV_S_OK;
    PixelSum.reset();
    return true;
  }
};

// A picture that other objects use. A content file names the image file that it comes from (LinkName), or has
// an image file's bytes in it (EnableEmbed), or the pixels themselves. Pictures that come from the same file
// are one object, whoever loads them. An embedded picture that was too costly for its load has only its width
// and height in QVImage until its first use: reach the pixels through MapPixels.
class CImage : public Stored<CImage, CBase, "CImage", 2, 5> {
 public:
  std::u16string LinkName;      // stored alone then, whatever was painted
  std::u16string LastLoadName;  // where the linked file was found
  std::u16string RelName;       // kept for the host
  mutable CPixelBuffer QVImage;
  // A save encodes the picture, unless its bytes have this format; as PNG if it would lose transparency, or
  // if nothing writes the format.
  EImageFileFormat EmbedFormat = IFF_JPG;
  bool EnableEmbed = true;
  mutable ImageFileBytes Embedded;  // go when the pixels change; the next save encodes them again

  explicit CImage(EPixelStorage storage = PS_BLOCK) : QVImage(storage) {}

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result PrepareSave(CProgress* progress) override;
  Result AssignTo(CBase* target, ReleaseList& released) override;

  // QVImage.data is valid between the two. Mapping decodes a picture that is still waiting, and fails if it
  // can't. Whoever writes into the pixels sets Modified, and who replaces QVImage itself maps it before, or
  // the next save has the old picture.
  Result MapPixels() const;
  Result UnMapPixels() const { return UnMapPixelBuffer(QVImage); }

  // These change the pixels, or nothing when they fail.
  Result CreatePixels(int32_t width, int32_t height, int32_t format);
  Result DrawImage(int32_t x, int32_t y, const CImage& source, int32_t sourceX, int32_t sourceY,
                   int32_t width, int32_t height, uint8_t opacity);
  Result LoadFile(std::u16string_view path);  // without the file's bytes: saving a JPEG costs quality
  Result DecodeEmbeddedData(EImageFileFormat format, std::span<const std::byte> bytes);  // keeps them

 protected:
  CBase* Duplicate() const override;
  size_t OwnSize() const override;

 private:
  friend class CAnmImage;
  friend class LinkedFileCache<CImage>;

  void MarkAsRead() { cached = true; }
  bool IsAsRead() const { return cached && !Modified; }

  void TransferEmbedded(Record& record);
  Result DecodeWithin(LoadAllowance& allowance);
  Result DecodeIfWaiting() const;
  void WatchPixels() const;
  void DropBytesIfPainted() const;
  template <typename Decode>
  Result ReplacePixels(Decode decode) const;
  void LoadLinked(Record& record);
  LinkedFile FindLinkedFile(const Record& record) const;
  Result PixelsChanged(Result result);

  Renewed<bool> cached;  // while the object is what was read from its linked file
};

}  // namespace QV
