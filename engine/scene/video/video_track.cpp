#include "engine/scene/video/video_track.h"

#include <algorithm>
#include <array>
#include <new>

#include "engine/core/loader.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CVideoTrack::TransferFields(Record& record) {
  record.Value(PlayIndex);
  record.Value(PlayFrame);
  record.Value(Volume);
  record.Value(Mute);
  record.Value(Still);
  record.Value(Loop);
  record.Links(Videos);
}

void CVideoTrack::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(Videos);
}

void CVideoTrack::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array frameNames{u"PF_FirstFrame", u"PF_UpdateFrame", u"PF_LastFrame"};
  visitor.TimeMember(u"StartTime", StartTime);
  visitor.Member(u"PlayIndex", &PlayIndex);
  visitor.EnumMember(u"PlayFrame", PlayFrame, frameNames);
  visitor.Member(u"Volume", &Volume);
  visitor.Member(u"Mute", &Mute);
  visitor.Member(u"Loop", &Loop);
  visitor.Member(u"Still", &Still);
}

CVideo* CVideoTrack::GetVideo(int32_t index) const {
  return index >= 0 && static_cast<size_t>(index) < Videos.size() ? Videos[index].Get() : nullptr;
}

Result CVideoTrack::AddVideo(CVideo* video) try {
  if (!video || Admit(video).Failed()) return QV_E_INVALIDARG;
  if (std::ranges::find(Videos, video, &CPointer<CVideo>::Get) != Videos.end()) return QV_E_FAIL;
  Videos.push_back(video);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CVideoTrack::GetVideoLength(int32_t index, Time& length) const {
  const CVideo* video = GetVideo(index);
  const bool playable = video && !video->LostVideo;
  length = playable ? video->Length : 0;
  return playable ? QV_S_OK : QV_S_FALSE;
}

Result CVideoTrack::ApplyControls(Time time) {
  if (const Result result = CTamor::ApplyControls(time); result.Failed()) return result;
  CVideo* video = GetVideo(PlayIndex);
  if (!video) return QV_S_FALSE;
  video->NoteDataControls();
  static_cast<void>(video->ApplyControlsAt(time, SubtractTimes(time, StartTime)));
  return QV_S_OK;
}

void TransferVideoTrack(Record& record, CPointer<CVideoTrack>& track, bool isTrack) {
  if (isTrack) return record.Link(track);
  CLink<CVideo> video;
  if (track && !track->Videos.empty()) video = track->Videos.front();
  record.Link(video);
  record.Later([&track, video](const CLoadContext& context) {
    CVideo* found = context.Find(video);
    if (!found) return QV_S_OK;
    track = MakeObject<CVideoTrack>();
    track->Videos = {found};  // unsearched: many may share it
    track->Modified = true;
    return QV_S_OK;
  });
}

}  // namespace QV
