#include "engine/controls/media/video_controls.h"

#include <span>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

struct VideoTrackValues {
  using Target = CVideoTrack;
  static auto Fields(CVideoTrack& track) {
    return std::tie(track.PlayIndex, track.StartTime, track.PlayFrame, track.Volume, track.Mute, track.Loop);
  }
};

struct VideoValues {
  using Target = CVideo;
  static auto Fields(CVideo& video) { return std::tie(video.PlayState, video.Volume); }
};

// Both controls have had the same layouts: keys of one value, and since version 1.01 those of the volume.
template <typename Key, typename T, typename VolumeKey>
void TransferVideoKeys(Record& record, std::vector<Key>& keys, T Key::*value,
                       std::vector<VolumeKey>& volumeKeys) {
  if (record.Since(1, 2)) {
    record.Keys(keys);
    record.Keys(volumeKeys);
    return;
  }
  KeyColumns columns(record, keys);
  columns.Times(1, 2);
  columns.Value(value);
  if (!record.Since(1, 1)) return;
  KeyColumns volumes(record, volumeKeys);
  volumes.Times(1, 2);
  volumes.Records(8, [&record](VolumeKey& key) {
    record.Value(key.Volume);
    record.Value(key.TransitionType);
  });
}

}  // namespace

void CVideoTrackControl::CVideoClipKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  if (!record.Since(1, 1)) return record.Skip<int32_t>();
  record.Value(VideoID);
  record.Value(LoopCount);
}

void CVideoTrackControl::CVideoClipKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Video ID", &VideoID);
  visitor.Member(u"Loop Count", &LoopCount);
}

void CVideoTrackControl::CTrackVolumeKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(Volume);
  if (record.Since(1, 1)) record.Value(Mute);
}

void CVideoTrackControl::CTrackVolumeKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Volume", &Volume);
  visitor.Member(u"Mute", &Mute);
  CTransitionKey::DescribeMembers(visitor);
}

void CVideoTrackControl::TransferFields(Record& record) {
  TransferVideoKeys(record, ClipKeys, &CVideoClipKey::VideoID, VolumeKeys);
}

void CVideoTrackControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"Video State Key", u"LastIndex", LastClipIndex, ClipKeys);
  DescribeKeyGroup(visitor, u"Volume Key", u"LastIndex", LastVolumeIndex, VolumeKeys);
}

Result CVideoTrackControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  auto* track = GetTargetAs<CVideoTrack>();
  if (!track) return QV_E_INVALIDARG;
  const ShownValues<VideoTrackValues> shown(*track);
  ChooseVideo(time, *track);
  const auto keys = FindKeysAround(time, VolumeKeys, LastVolumeIndex);
  track->Volume = keys ? keys.Between(&CTrackVolumeKey::Volume, keys.Eased()) : 1;
  track->Mute = keys && keys.Previous->Mute;
  return QV_S_OK;
}

void CVideoTrackControl::ChooseVideo(Time time, CVideoTrack& track) {
  const auto show = [&track](int32_t index, Time start, EPlayFrame frame, bool loop = false) {
    track.PlayIndex = index;
    track.StartTime = start;
    track.PlayFrame = frame;
    track.Loop = loop;
  };
  const auto keys = FindKeysAround(time, ClipKeys, LastClipIndex);
  if (!keys) return show(-1, TIME_ZERO, EPlayFrame::PF_FirstFrame);
  const CVideoClipKey& key = *keys.Previous;
  if (IsBefore(time, key.Time)) return show(0, key.Time, EPlayFrame::PF_FirstFrame);

  Time length = TIME_ZERO;
  static_cast<void>(track.GetVideoLength(key.VideoID, length));
  const Time end = ToTime(key.Time + static_cast<double>(key.LoopCount) * length);
  if (!IsBefore(end, time))
    show(key.VideoID, key.Time, EPlayFrame::PF_UpdateFrame, key.LoopCount > 1 && IsBefore(time, end));
  else if (keys.Next == &key) show(key.VideoID, key.Time, EPlayFrame::PF_LastFrame);
  else show(keys.Next->VideoID, keys.Next->Time, EPlayFrame::PF_FirstFrame);
}

void CVideoControl::CVideoStateKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(PlayState);
}

void CVideoControl::CVideoStateKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.EnumMember(u"PlayStates", PlayState, std::span(PLAY_STATE_NAMES).first(3));
}

void CVideoControl::TransferFields(Record& record) {
  TransferVideoKeys(record, StateKeys, &CVideoStateKey::PlayState, VolumeKeys);
}

void CVideoControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"PlayState", u"LastIndex", LastStateIndex, StateKeys);
  DescribeKeyGroup(visitor, u"Volume", u"LastIndex", LastVolumeIndex, VolumeKeys);
}

Result CVideoControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  auto* video = GetTargetAs<CVideo>();
  if (!video) return QV_E_INVALIDARG;
  if (StateKeys.empty() && VolumeKeys.empty()) return QV_S_FALSE;
  const ShownValues<VideoValues> shown(*video);
  if (const CVideoStateKey* key = FindKeyInForce(time, StateKeys, LastStateIndex))
    video->PlayState = key->PlayState;
  if (const auto keys = FindKeysAround(time, VolumeKeys, LastVolumeIndex))
    video->Volume = keys.Between(&CVideoVolumeKey::Volume, keys.Eased());
  return QV_S_OK;
}

}  // namespace QV
