#include "engine/image/image.h"

#include <array>
#include <vector>

#include "base/files.h"
#include "base/path.h"
#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/image/linked_file_cache.h"
#include "engine/image/pixel_record.h"

namespace QV {
namespace {

LinkedFileCache<CPointer<CImage>>& GetImageCache() {
  static LinkedFileCache<CPointer<CImage>> cache;
  return cache;
}

// Images of before 2.05 always had their pixels in blocks, whatever they stored. Borrowed memory is gone with
// the process that lent it.
void TransferStorage(Record& record, EPixelStorage& storage) {
  EPixelStorage stored = record.Since(2, 5) && storage != PS_BORROWED ? storage : PS_HEAP;
  record.Value(stored);
  if (!record.Reading()) return;
  if (!record.Since(2, 5)) storage = PS_BLOCK;
  else storage = stored == PS_BORROWED ? PS_HEAP : stored;
}

}  // namespace

void CImage::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  if (!record.Since(2, 0)) record.Skip<int32_t>(record.Since(1, 1) ? 3 : 1);
  record.Text(LinkName);
  if (record.Since(2, 3)) record.Text(LastLoadName);
  if (record.Since(2, 4)) record.Text(RelName);
  if (record.Reading() && LastLoadName.empty()) LastLoadName = LinkName;
  TransferStorage(record, QVImage.storage);
  if (!LinkName.empty()) {
    if (record.Reading()) LoadLinked(record);
    return;
  }

  record.Value(EnableEmbed);
  if (!EnableEmbed) return TransferPixels(record, QVImage);
  if (record.Since(2, 0)) record.Value(EmbedFormat);
  Embedded.Transfer(record);
  if (record.Reading() && !Embedded.Empty())
    record.Check(DecodeImageData(QVImage, EmbedFormat, CEmbeddedData::View(Embedded).Bytes()));
}

// A file that is missing or no picture leaves the image without pixels.
void CImage::LoadLinked(Record& record) {
  EnableEmbed = false;
  const std::u16string path = FindLinkedFile(record);
  if (const CPointer<CImage> living = GetImageCache().Find(path)) return record.Replace(living);
  const bool loaded = LoadFile(path).Ok();
  LastLoadName = loaded ? path : LinkName;
  Modified = false;
  if (loaded) GetImageCache().Add(path, this);
}

std::u16string CImage::FindLinkedFile(const Record& record) const {
  if (FileExists(LinkName)) return LinkName;
  if (FileExists(LastLoadName)) return LastLoadName;
  const std::u16string directory = record.SearchDirectory();
  return directory.empty() ? directory : directory + u'/' + GetPathFileName(LinkName);
}

Result CImage::PrepareSave(CProgress*) {
  if (!LinkName.empty() || !EnableEmbed || !Embedded.Empty() || !PixelBufferHasData(QVImage))
    return QV_S_FALSE;
  std::vector<std::byte> bytes;
  const Result result = EncodeImageData(QVImage, EmbedFormat, 100, 0, bytes);
  return result.Failed() ? result : Embedded.Set(bytes);
}

void CImage::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array formats{u"IFF_UNKNOWN", u"IFF_BMP", u"IFF_JPG", u"IFF_PNG",
                                      u"IFF_TGA",     u"IFF_GIF", u"IFF_TIF", u"IFF_HDR"};
  visitor.Open(u"CImage Member");
  visitor.Member(u"LinkName", &LinkName);
  visitor.Member(u"LastLoadName", &LastLoadName);
  visitor.Member(u"RelName", &RelName);
  visitor.PixelMember(u"QVImage", QVImage);
  visitor.EnumMember(u"EmbedFormat", EmbedFormat, formats);
  visitor.Member(u"EnableEmbed", &EnableEmbed);
  visitor.TextMember(u"EmbedSize", NumberToWideString(Embedded.Size()));
  visitor.TextMember(u"lMMFID", NumberToWideString(Embedded.Handle()));
  visitor.Close();
  CBase::DescribeMembers(visitor);
}

// What is stored as pixels is counted with the stored arrays.
size_t CImage::OwnSize() const {
  return Stored::OwnSize() + (EnableEmbed || !LinkName.empty() ? QVImage.PixelBytes() : 0);
}

Result CImage::CreatePixels(int32_t width, int32_t height, int32_t format) {
  return PixelsChanged(CreatePixelBuffer(QVImage, width, height, format));
}

Result CImage::DrawImage(int32_t x, int32_t y, const CImage& source, int32_t sourceX, int32_t sourceY,
                         int32_t width, int32_t height, uint8_t opacity) {
  return PixelsChanged(
      CompositePixelBuffer(QVImage, x, y, source.QVImage, sourceX, sourceY, width, height, opacity));
}

Result CImage::LoadFile(std::u16string_view path) {
  CPixelBuffer loaded(QVImage.storage);
  loaded.rowAlignment = QVImage.rowAlignment;
  EImageFileFormat format = EmbedFormat;
  const Result result = DecodeImageFile(loaded, &format, path);
  if (result.Ok()) {
    QVImage.Swap(loaded);
    EmbedFormat = format;
  }
  return PixelsChanged(result);
}

Result CImage::PixelsChanged(Result result) {
  if (result.Ok()) {
    Embedded.Clear();
    Modified = true;
  }
  return result;
}

}  // namespace QV
