#pragma once

#include "engine/core/animation/time_key.h"

namespace QV {

// One clip on a clip control's timeline: which of the control's sources plays, when and how.
struct CClipKey : CTransitionKey {
  static constexpr ClassInfo Info{"CClipKey", &CTransitionKey::Info, 1, 2, ClassIdFromName("CClipKey")};

  float Frequency = 1;
  int32_t ClipID = -1;     // the source's index
  uint32_t LoopCount = 1;  // 0 plays for ever
  QV::Time BeginTime = 0;  // cut off the source's start
  QV::Time EndTime = 0;    // cut off its end
  QV::Time Padding = 0;    // added to each pass
  float TransitionRange = 200;
  float Priority = 0;
  bool Persist = false;  // goes on acting after its end
  uint32_t Channel = UINT32_MAX;
  bool Reverse = false;
  ETransitionType TimeWarpType = ETransitionType::TT_LINEAR;
  float TimeWarpStrength = 50;

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);

  // The length of one pass over a source of this length, and the beginning of the pass that runs at a time.
  QV::Time GetLoopLength(QV::Time sourceLength) const;
  QV::Time GetLoopStart(QV::Time time, QV::Time loopLength) const;
};

}  // namespace QV
