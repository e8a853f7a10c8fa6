#pragma once

#include <array>
#include <cstdint>

#include "engine/core/class_info.h"
#include "engine/core/time.h"

namespace QV {

class CMemberVisitor;
class Record;

// How a value goes from one key to the next.
enum class ETransitionType : int32_t {
  TT_LINEAR,
  TT_STEP,
  TT_EASE_OUT,
  TT_EASE_IN,
  TT_EASE_OUT_IN,
  TT_EASE_IN_OUT
};

inline constexpr std::array TRANSITION_NAMES{u"TT_LINEAR",  u"TT_STEP",        u"TT_EASE_OUT",
                                             u"TT_EASE_IN", u"TT_EASE_OUT_IN", u"TT_EASE_IN_OUT"};

// The base of the keys that keyed controls hold by value. Keys are no objects: they store themselves inside
// their control, each level with its version.
struct CTimeKey {
  static constexpr ClassInfo Info{"CTimeKey", nullptr, 1, 0, ClassIdFromName("CTimeKey")};

  QV::Time Time = TIME_ZERO;  // on the control's own timeline

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

// A key that says how the value comes to it from the one before.
struct CTransitionKey : CTimeKey {
  static constexpr ClassInfo Info{"CTransitionKey", &CTimeKey::Info, 1, 0, ClassIdFromName("CTransitionKey")};

  ETransitionType TransitionType = ETransitionType::TT_LINEAR;
  float TransitionStrength = 50;

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

// The eased form of a fraction from 0 to 1. A strength of 50 squares it; other types than the six leave it.
float EaseValue(float fraction, ETransitionType type, float strength);

inline float EaseByTransitionKey(float fraction, const CTransitionKey& key) {
  if (key.TransitionType == ETransitionType::TT_LINEAR) return fraction;
  return EaseValue(fraction, key.TransitionType, key.TransitionStrength);
}

}  // namespace QV
