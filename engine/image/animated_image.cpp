#include "engine/image/animated_image.h"

#include <algorithm>
#include <span>

#include "base/files.h"
#include "base/path.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/image/codecs/magick_codec.h"

namespace QV {

void CAnmImage::TransferFields(Record& record) {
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
  if (!record.OpensLinkedFiles()) return;
  const auto [name, place] = FindLinkedFile(record);
  const FileStamp stamp = GetFileStamp(place);
  if (CAnmImage* living = LinkedFileCache<CAnmImage>::Get().Find(name, stamp)) return record.Replace(living);
  const Result result = LoadFile(place);
  if (result == QV_E_OUTOFMEMORY) return record.Fail(result);
  if (result.Failed()) return Frames.clear();
  LinkName = name;
  LinkedFileCache<CAnmImage>::Get().Add(name, stamp, this);
}

void CAnmImage::MarkAsRead() {
  cached = true;
  for (CFrame& frame : Frames) frame.Image->MarkAsRead();
}

bool CAnmImage::IsAsRead() const {
  const auto isAsRead = [](const CFrame& frame) { return frame.Image && frame.Image->IsAsRead(); };
  return cached && !Modified && std::ranges::all_of(Frames, isAsRead);
}

// Where it is named, else in the content's folder. There a path from elsewhere counts with its last part
// only, and one from within a folder without that folder.
LinkedFile CAnmImage::FindLinkedFile(const Record& record) const {
  const bool absolute = LinkName.find(u':') != std::u16string::npos || LinkName.starts_with(u"\\\\") ||
                        LinkName.starts_with(u'/');
  if (absolute) {
    if (std::u16string place = record.FindFile(LinkName); !place.empty()) return {LinkName, place};
  }
  std::u16string directory = record.SearchDirectory();
  if (directory.empty()) return {};
  std::ranges::replace(directory, u'\\',
                       u'/');  // the answer becomes the name, whose first backslash must follow the folder
  const size_t cut = absolute ? LinkName.find_last_of(u"\\/") : LinkName.find(u'\\');
  const std::u16string name = directory + u'\\' + LinkName.substr(cut + 1);
  return {name, record.FindFile(name)};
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

Result CAnmImage::AddFrame(CImage* image, int32_t dispose, int32_t delay, int32_t x, int32_t y, uint8_t blue,
                           uint8_t green, uint8_t red) {
  if (!image) return QV_E_INVALIDARG;
  Frames.push_back({dispose, delay, {x, y}, blue, green, red, 0, image});
  cached = false;
  return QV_S_OK;
}

Result CAnmImage::LoadAnimatedFrames(std::u16string_view path, EPixelStorage storage) {
  const EImageFileFormat format = ImageFileFormatFromExtension(GetPathExtension(path));
  if (format == IFF_UNKNOWN) return QV_E_INVALIDARG;
  std::vector<std::byte> bytes;
  const Result result = ReadWholeFile(path, bytes);
  return result.Failed() ? result : LoadAnimatedFramesFromMemory(format, bytes, storage);
}

Result CAnmImage::LoadAnimatedFramesFromMemory(EImageFileFormat format, std::span<const std::byte> bytes,
                                               EPixelStorage storage) {
  const size_t first = Frames.size();
  const Result result = DecodeAnimation(format, bytes, [&](const AnimationFrame& frame) {
    const auto image = MakeObject<CImage>(storage);
    const Result added =
        AddFrame(image, frame.dispose, frame.delay, frame.x, frame.y, frame.blue, frame.green, frame.red);
    return added.Ok() ? &image->QVImage : nullptr;
  });
  if (result.Failed() && Frames.size() > first) Frames.pop_back();  // the one that failed
  for (CFrame& frame : std::span(Frames).subspan(first)) {
    // A frame that is saved as GIF would lose its alpha, and one without a format couldn't be saved.
    const bool needsPng =
        format == IFF_UNKNOWN || (format == IFF_GIF && frame.Image->QVImage.format == PF_BGRA8);
    frame.Image->EmbedFormat = needsPng ? IFF_PNG : format;
  }
  return result;
}

}  // namespace QV
