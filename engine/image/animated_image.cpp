#include "engine/image/animated_image.h"

#include <span>

#include "base/files.h"
#include "base/path.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/image/codecs/magick_codec.h"
#include "engine/image/linked_file_cache.h"

namespace QV {
namespace {

LinkedFileCache<CLink<CAnmImage>>& GetAnimationCache() {
  static LinkedFileCache<CLink<CAnmImage>> cache;
  return cache;
}

}  // namespace

CAnmImage::~CAnmImage() {
  GetAnimationCache().Remove(this);
}

void CAnmImage::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  if (!record.Since(2, 0)) record.Skip<int32_t>(record.Since(1, 1) ? 3 : 1);
  record.Text(LinkName);
  if (!LinkName.empty()) {
    if (record.Reading()) LoadLinked(record);
    return;
  }
  const bool wide = record.Since(2, 1);
  record.List(Frames, wide ? 28 : 24, [&](CFrame& frame) {
    record.Value(frame.Dispose);
    record.Value(frame.Delay);
    record.Value(frame.Pos);
    record.Value(frame.B);
    record.Value(frame.G);
    record.Value(frame.R);
    record.Value(frame.A);
    record.Link(frame.Image, wide);
  });
}

// A file that is missing or no picture leaves the animation without frames.
void CAnmImage::LoadLinked(Record& record) {
  const std::u16string path = FindLinkedFile(record);
  if (CAnmImage* living = GetAnimationCache().Find(path)) return record.Replace(living);
  if (LoadFile(path).Failed()) return Frames.clear();
  LinkName = path;
  GetAnimationCache().Add(path, this);
}

// Where it is named, else in the content's folder. There a path from elsewhere counts with its last part
// only, and one from within a folder without that folder.
std::u16string CAnmImage::FindLinkedFile(const Record& record) const {
  const bool absolute = LinkName.find(u':') != std::u16string::npos || LinkName.starts_with(u"\\\\") ||
                        LinkName.starts_with(u'/');
  if (absolute && FileExists(LinkName)) return LinkName;
  const std::u16string directory = record.SearchDirectory();
  if (directory.empty()) return directory;
  const size_t cut = absolute ? LinkName.find_last_of(u"\\/") : LinkName.find_first_of(u"\\/");
  return directory + u'\\' + LinkName.substr(cut + 1);
}

void CAnmImage::ForEachPart(Parts& parts) {
  for (CFrame& frame : Frames) parts.Own(frame.Image, Parts::SharedByCopy);
}

void CAnmImage::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CAnmImage Members");
  visitor.Member(u"Link Name", &LinkName);
  visitor.Open(u"Frames");
  for (uint32_t i = 0; i < Frames.size(); ++i) {
    CFrame& frame = Frames[i];
    visitor.OpenElement(i);
    visitor.Member(u"Dispose", &frame.Dispose);
    visitor.Member(u"Delay", &frame.Delay);
    visitor.Member(u"Pos.X", &frame.Pos.X);
    visitor.Member(u"Pos.Y", &frame.Pos.Y);
    visitor.Member(u"B", &frame.B);
    visitor.Member(u"G", &frame.G);
    visitor.Member(u"R", &frame.R);
    visitor.Member(u"A", &frame.A);
    visitor.Close();
  }
  visitor.Close();
  visitor.Close();
  CBase::DescribeMembers(visitor);
}

Result CAnmImage::GetFrame(uint32_t index, CFrame& frame) const {
  if (index >= Frames.size()) return QV_E_INVALIDARG;
  frame = Frames[index];
  return QV_S_OK;
}

Result CAnmImage::LoadFile(std::u16string_view path) {
  const EImageFileFormat format = ImageFileFormatFromExtension(GetPathExtension(path));
  if (format == IFF_UNKNOWN) return QV_E_INVALIDARG;
  std::vector<std::byte> bytes;
  if (const Result result = ReadWholeFile(path, bytes); result.Failed()) return result;

  const size_t first = Frames.size();
  const Result result = DecodeAnimation(format, bytes, [&](const AnimationFrame& frame) {
    const auto image = MakeObject<CImage>(PS_HEAP);
    image->EmbedFormat = format;
    Frames.push_back(
        {frame.dispose, frame.delay, {frame.x, frame.y}, frame.blue, frame.green, frame.red, 0, image});
    return &image->QVImage;
  });
  if (result.Failed() && Frames.size() > first) Frames.pop_back();  // the one that failed
  for (CFrame& frame : std::span(Frames).subspan(first)) {
    // A frame that is saved as GIF would lose its alpha.
    if (format == IFF_GIF && frame.Image->QVImage.format == PF_BGRA8) frame.Image->EmbedFormat = IFF_PNG;
  }
  return result;
}

}  // namespace QV
