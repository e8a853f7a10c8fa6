#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/core/animation/data_control.h"
#include "engine/scene/video/video_track.h"

namespace QV {

// Says which video a track plays, since when, and how loud. Once a video has played all its loops, the next
// one waits on its first frame; one that is lost has no length.
class CVideoTrackControl : public Stored<CVideoTrackControl, CDataControl, "CVideoTrackControl", 1, 3> {
 public:
  struct CVideoClipKey : StoredKey<CVideoClipKey, CTimeKey, "CVideoTrackControl", "CVideoClipKey", 1, 1> {
    int32_t VideoID = -1;  // its index in the track
    uint32_t LoopCount = 1;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  struct CTrackVolumeKey
      : StoredKey<CTrackVolumeKey, CTransitionKey, "CVideoTrackControl", "CTrackVolumeKey", 1, 1> {
    float Volume = 1;
    bool Mute = false;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CVideoClipKey> ClipKeys;  // both in the order of their times
  std::vector<CTrackVolumeKey> VolumeKeys;
  uint32_t LastClipIndex = 0;
  uint32_t LastVolumeIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLatestKeyTime(ClipKeys, VolumeKeys); }

 private:
  void ChooseVideo(Time time, CVideoTrack& track);
};

// Plays, pauses and stops a video, and fades its volume. What has no keys stays as the video has it.
class CVideoControl : public Stored<CVideoControl, CDataControl, "CVideoControl", 1, 2> {
 public:
  struct CVideoStateKey : StoredKey<CVideoStateKey, CTimeKey, "CVideoControl", "CVideoStateKey"> {
    EPlayState PlayState = EPlayState::PS_Playing;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  struct CVideoVolumeKey : StoredKey<CVideoVolumeKey, CTransitionKey, "CVideoControl", "CVideoVolumeKey"> {
    float Volume = 0;

    static void ForEachField(auto visit) { visit(u"Volume", &CVideoVolumeKey::Volume); }
  };

  std::vector<CVideoStateKey> StateKeys;  // both in the order of their times
  std::vector<CVideoVolumeKey> VolumeKeys;
  uint32_t LastStateIndex = 0;
  uint32_t LastVolumeIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLatestKeyTime(StateKeys, VolumeKeys); }
};

}  // namespace QV
