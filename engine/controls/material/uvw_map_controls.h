#pragma once

#include <vector>

#include "engine/controls/clip.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/animation/key_search.h"

namespace QV {

// The base of the controls that animate the coordinates of a UVW map. They write them as they evaluate.
class CUvwMapDataControl : public Stored<CUvwMapDataControl, CDataControl, "CUvwMapDataControl", 2, 0> {
 public:
  void TransferFields(Record&) override {}
  Result ApplyData() override { return QV_S_FALSE; }
};

// Has all coordinates of the map for each key, and answers QV_S_FALSE where the map has more. A key of
// TT_STEP holds them up to the next one; any other goes there evenly.
class CUvwMapControl : public Stored<CUvwMapControl, CUvwMapDataControl, "CUvwMapControl", 2, 3> {
 public:
  std::vector<CVector3<float>> UVWData;         // key after key
  std::vector<Time> UVWTime;                    // ascending
  std::vector<ETransitionType> TransitionType;  // for each time
  uint32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(UVWTime); }
};

// Plays UVW map controls as clips, one at a time. Ahead of them all the map has the coordinates from before.
class CUvwMapClipControl
    : public Stored<CUvwMapClipControl, CClip<CUvwMapDataControl>, "CUvwMapClipControl", 2, 6> {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result UpdatePriority(Time time) override { return UpdateClipPriority(ScaleTime(time), 1); }

  // Brings the Priority up to date, too.
  int QueryLatestEvent(Time time, Activity& best) const override;

 protected:
  unsigned ChannelRules() const override { return CClip::ChannelRules() | Parts::Unresolved; }
};

}  // namespace QV
