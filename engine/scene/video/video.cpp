#include "engine/scene/video/video.h"

#include <algorithm>
#include <vector>

#include "base/files.h"
#include "base/path.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

template <typename Exists>
void CVideo::FindFile(std::u16string_view searchDirectory, Exists exists) {
  std::u16string relative = ApRelativePath;
  for (char16_t& c : relative) {
    if (c >= u'A' && c <= u'Z') c += u'a' - u'A';
  }
  std::vector places{VideoPath, VideoSearchPath, relative};
  const std::u16string fileName = GetPathFileName(VideoPath);
  if (!searchDirectory.empty() && !fileName.empty()) {
    for (const std::u16string& name : {VideoPath, fileName})
      places.push_back(std::u16string(searchDirectory) + u'/' + name);
  }
  const auto found = std::ranges::find_if(places, exists);
  LostVideo = found == places.end();
  if (!LostVideo) VideoSearchPath = *found;
}

void CVideo::TransferFields(Record& record) {
  if (record.Since(1, 4) && !record.Since(1, 6)) {
    if (!record.Since(1, 5)) return record.Fail(QV_E_UNSUPPORTED);
    record.Skip<int32_t>();
  }
  record.Text(VideoPath);
  record.Value(PlayState);
  TransferVolume(record);
  record.Value(Mute);
  record.Value(Still);
  record.Value(Loop);
  if (record.Since(1, 1)) record.Text(VideoSearchPath);
  else if (record.Reading()) VideoSearchPath = VideoPath;
  if (record.Since(1, 2)) record.Text(ApRelativePath);
  else if (record.Reading()) ApRelativePath = VideoPath;
  if (!record.Reading()) return;
  LostVideo = true;
  const auto exists = [&record](const std::u16string& path) { return !record.FindFile(path).empty(); };
  if (record.OpensLinkedFiles()) FindFile(record.SearchDirectory(), exists);
}

// Before version 1.03 in percent.
void CVideo::TransferVolume(Record& record) {
  if (record.Since(1, 3)) return record.Value(Volume);
  auto percent = static_cast<uint32_t>(std::max(RoundToInt(Volume * 100), 0));
  record.Value(percent);
  if (record.Reading()) Volume = static_cast<float>(percent * 0.01);
}

void CVideo::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Mute", &Mute);
  visitor.Member(u"Still", &Still);
  visitor.Member(u"Loop", &Loop);
  visitor.Member(u"Volume", &Volume);
  visitor.Member(u"VideoPath", &VideoPath);
  visitor.Member(u"VideoSearchPath", &VideoSearchPath);
  visitor.Member(u"ApRelativePath", &ApRelativePath);
  visitor.Member(u"LostVideo", &LostVideo);
  visitor.TimeMember(u"Length", Length);
  visitor.TimeMember(u"SourceLength", SourceLength);
  visitor.EnumMember(u"PlayState", PlayState, PLAY_STATE_NAMES);
}

Result CVideo::AssignTo(CBase* target, ReleaseList& released) {
  const Result result = Stored::AssignTo(target, released);
  if (result.Ok()) static_cast<CVideo*>(target)->ResolveVideoPath({});
  return result;
}

void CVideo::ResolveVideoPath(std::u16string_view searchDirectory) {
  FindFile(searchDirectory, FileExists);
}

}  // namespace QV
