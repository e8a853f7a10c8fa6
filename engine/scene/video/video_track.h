#pragma once

#include <vector>

#include "engine/scene/video/video.h"

namespace QV {

enum class EPlayFrame : int32_t { PF_FirstFrame, PF_UpdateFrame, PF_LastFrame };

// Videos on a timeline, of which one plays at a time.
class CVideoTrack : public Stored<CVideoTrack, CTamor, "CVideoTrack", 1, 0> {
 public:
  std::vector<CPointer<CVideo>> Videos;
  int32_t PlayIndex = -1;  // of the video that plays; negative for none
  Time StartTime = 0;      // when it starts
  EPlayFrame PlayFrame = EPlayFrame::PF_FirstFrame;
  float Volume = 1;
  bool Mute = false;
  bool Loop = false;
  bool Still = false;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result AddVideo(CVideo* video);  // each only once

  // QV_S_FALSE and 0 when there is no such video or its file is lost.
  Result GetVideoLength(int32_t index, Time& length) const;

  // Evaluates the video that plays too, in its own time. QV_S_FALSE when there is none.
  Result ApplyControls(Time time) override;

 protected:
  void ForgetControls() override { StartTime = 0; }

 private:
  CVideo* GetVideo(int32_t index) const;
};

// A link to a track. Old layouts have a single video in its place, which gets a track of its own.
void TransferVideoTrack(Record& record, CPointer<CVideoTrack>& track, bool isTrack);

}  // namespace QV
