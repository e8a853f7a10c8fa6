#include "engine/image/image.h"

#include <array>
#include <functional>
#include <new>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "base/path.h"
#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/image/pixel_record.h"

namespace QV {
namespace {

// Images of before 2.05 always had their pixels in blocks, whatever they stored. Borrowed memory is gone with
// the process that lent it.
void TransferStorage(Record& record, EPixelStorage& storage) {
  EPixelStorage stored = record.Since(2, 5) && storage != PS_BORROWED ? storage : PS_HEAP;
  record.Value(stored);
  if (!record.Reading()) return;
  if (!record.Since(2, 5)) storage = PS_BLOCK;
  else storage = stored == PS_BORROWED ? PS_HEAP : stored;
}

size_t SumPixels(const CPixelBuffer& pixels) {
  const PixelMap map(pixels);
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(pixels.data), pixels.PixelBytes()});
}

EImageFileFormat ChooseFormat(const CPixelBuffer& pixels, EImageFileFormat wanted) {
  const bool isWritten = wanted >= IFF_BMP && wanted <= IFF_HDR;
  return isWritten && !LosesTransparency(pixels, wanted) ? wanted : IFF_PNG;
}

}  // namespace

void CImage::TransferFields(Record& record) {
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
  TransferEmbedded(record);
}

void CImage::TransferEmbedded(Record& record) {
  if (Embedded.Size() > INT32_MAX) return record.Fail(QV_E_OUTOFRANGE);
  const size_t size = record.Count(Embedded.Size(), 1);
  if (size == 0) return;
  if (record.Reading() && !Embedded.Allocate(size)) return record.Fail(QV_E_OUTOFMEMORY);
  record.ArrayBytes(Embedded.Bytes().data(), size);
  if (!record.Reading()) return;
  Embedded.Format = EmbedFormat;
  record.Check(DecodeWithin(record.Allowance()));
}

// The decoder fills a buffer of its own, so that a failure leaves nothing behind.
template <typename Decode>
Result CImage::ReplacePixels(Decode decode) const {
  CPixelBuffer decoded(QVImage.storage);
  decoded.rowAlignment = QVImage.rowAlignment;
  const Result result = decode(decoded);
  if (result.Ok()) QVImage.Swap(decoded);
  return result;
}

Result CImage::DecodeWithin(LoadAllowance& allowance) {
  PictureHeader header;
  if (const Result result = ReadImageHeader(EmbedFormat, Embedded.Bytes(), header); result.Failed())
    return result;
  QVImage.width = static_cast<int32_t>(header.width);
  QVImage.height = static_cast<int32_t>(header.height);
  return allowance.Spend(header.Cost()) ? DecodeIfWaiting() : QV_S_OK;
}

Result CImage::DecodeIfWaiting() const {
  if (Embedded.Empty() || PixelBufferHasData(QVImage)) return QV_S_FALSE;
  if (Embedded.Damage.Failed()) return Embedded.Damage;
  const Result result = ReplacePixels([&](CPixelBuffer& pixels) {
    return DecodeImageData(pixels, Embedded.Format.value_or(EmbedFormat), Embedded.Bytes());
  });
  if (result != QV_E_OUTOFMEMORY) Embedded.Damage = result;
  Embedded.PixelSum.reset();
  return result;
}

Result CImage::MapPixels() const {
  if (const Result result = DecodeIfWaiting(); result.Failed()) return result;
  const Result result = MapPixelBuffer(QVImage);
  WatchPixels();
  return result;
}

void CImage::WatchPixels() const {
  if (QVImage.data && !Embedded.Empty() && !Embedded.PixelSum) Embedded.PixelSum = SumPixels(QVImage);
}

// Modified alone may stand for a new name, which is no reason to encode a picture again.
void CImage::DropBytesIfPainted() const {
  if (!Modified || !Embedded.PixelSum || !PixelBufferHasData(QVImage)) return;
  if (SumPixels(QVImage) != *Embedded.PixelSum) Embedded.Clear();
}

// Copies aren't Modified, so the bytes have to be right before.
CBase* CImage::Duplicate() const {
  DropBytesIfPainted();
  return Stored::Duplicate();
}

Result CImage::AssignTo(CBase* target, ReleaseList& released) {
  DropBytesIfPainted();
  return Stored::AssignTo(target, released);
}

// A file that is missing, is no picture or finds no memory leaves the image without pixels.
void CImage::LoadLinked(Record& record) try {
  EnableEmbed = false;
  if (!record.OpensLinkedFiles()) return;
  const auto [name, place] = FindLinkedFile(record);
  const FileStamp stamp = GetFileStamp(place);
  if (CImage* living = LinkedFileCache<CImage>::Get().Find(name, stamp)) return record.Replace(living);
  const Result result = LoadFile(place);
  Modified = false;
  LastLoadName = result.Ok() ? name : LinkName;
  if (result.Ok()) LinkedFileCache<CImage>::Get().Add(name, stamp, this);
} catch (const std::bad_alloc&) {
}

LinkedFile CImage::FindLinkedFile(const Record& record) const {
  const std::u16string directory = record.SearchDirectory();
  const std::u16string beside = directory.empty() ? directory : directory + u'/' + GetPathFileName(LinkName);
  for (const std::u16string* name : {&LinkName, &LastLoadName, &beside}) {
    if (std::u16string place = record.FindFile(*name); !place.empty()) return {*name, place};
  }
  return {};
}

Result CImage::PrepareSave(CProgress*) {
  if (!LinkName.empty()) return QV_S_FALSE;
  DropBytesIfPainted();
  if (EnableEmbed && !Embedded.Empty() && Embedded.Format.value_or(EmbedFormat) == EmbedFormat)
    return QV_S_FALSE;
  if (const Result result = DecodeIfWaiting(); result.Failed() || !EnableEmbed) return result;
  if (!PixelBufferHasData(QVImage)) return QV_S_FALSE;
  const EImageFileFormat format = ChooseFormat(QVImage, EmbedFormat);
  std::vector<std::byte> bytes;
  const Result result = EncodeImageData(QVImage, format, 100, 0, bytes);
  if (result.Failed()) return result;
  if (!Embedded.Assign(bytes)) return QV_E_OUTOFMEMORY;
  Embedded.Format = EmbedFormat = format;
  WatchPixels();
  return QV_S_OK;
}

void CImage::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array formats{u"IFF_UNKNOWN", u"IFF_BMP", u"IFF_JPG", u"IFF_PNG",
                                      u"IFF_TGA",     u"IFF_GIF", u"IFF_TIF", u"IFF_HDR"};
  visitor.Member(u"LinkName", &LinkName);
  visitor.Member(u"LastLoadName", &LastLoadName);
  visitor.Member(u"RelName", &RelName);
  static_cast<void>(DecodeIfWaiting());  // the visitor sees a damaged picture as one without pixels
  visitor.PixelMember(u"QVImage", QVImage);
  visitor.EnumMember(u"EmbedFormat", EmbedFormat, formats);
  visitor.Member(u"EnableEmbed", &EnableEmbed);
  visitor.TextMember(u"EmbedSize", NumberToWideString(Embedded.Size()));
  visitor.TextMember(u"lMMFID", NumberToWideString(Embedded.Handle()));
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
  for (const CImage* image : {static_cast<const CImage*>(this), &source}) {
    if (const Result result = image->DecodeIfWaiting(); result.Failed()) return result;
  }
  return PixelsChanged(
      CompositePixelBuffer(QVImage, x, y, source.QVImage, sourceX, sourceY, width, height, opacity));
}

Result CImage::LoadFile(std::u16string_view path) {
  EImageFileFormat format = EmbedFormat;
  const Result result =
      ReplacePixels([&](CPixelBuffer& pixels) { return DecodeImageFile(pixels, &format, path); });
  if (result.Ok()) EmbedFormat = format;
  return PixelsChanged(result);
}

Result CImage::DecodeEmbeddedData(EImageFileFormat format, std::span<const std::byte> bytes) {
  StoredBlock kept;
  if (!kept.Assign(bytes)) return QV_E_OUTOFMEMORY;
  const Result result = PixelsChanged(
      ReplacePixels([&](CPixelBuffer& pixels) { return DecodeImageData(pixels, format, bytes); }));
  if (result.Failed()) return result;
  Embedded = std::move(kept);
  Embedded.Format = EmbedFormat = format;
  return result;
}

Result CImage::PixelsChanged(Result result) {
  if (result.Ok()) {
    Embedded.Clear();
    cached = false;
    Modified = true;
  }
  return result;
}

}  // namespace QV
