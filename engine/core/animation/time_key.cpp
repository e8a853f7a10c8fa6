#include "engine/core/animation/time_key.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CTimeKey::Transfer(Record& record) {
  record.KeyLevel(Info);
  record.Value(Time);
}

void CTimeKey::DescribeMembers(CMemberVisitor& visitor) {
  visitor.TimeMember(u"Time", Time);
}

void CTransitionKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(TransitionType);
  record.Value(TransitionStrength);
}

void CTransitionKey::DescribeMembers(CMemberVisitor& visitor) {
  visitor.EnumMember(u"TransitionType", TransitionType, TRANSITION_NAMES);
  visitor.Member(u"TransitionStrength", &TransitionStrength);
}

float EaseValue(float t, ETransitionType type, float strength) {
  if constexpr (OLDER_REVISION) {  // knows no strength, and steps only past the key
    if (type == ETransitionType::TT_STEP) return 0;
    strength = 50;
  }
  const float exponent =
      strength <= 50 ? 1.0f + (strength - 1.0f) * 0.020408163f : 2.0f + (strength - 50.0f) * 0.16f;
  const auto easeIn = [exponent](float x) { return PowFloat(x, exponent); };
  const auto easeOut = [&](float x) { return 1.0f - easeIn(1.0f - x); };
  const bool secondHalf = t >= 0.5f;
  switch (type) {
    case ETransitionType::TT_STEP:
      return t == 1.0f ? 1.0f : 0.0f;
    case ETransitionType::TT_EASE_OUT:
      return easeOut(t);
    case ETransitionType::TT_EASE_IN:
      return easeIn(t);
    case ETransitionType::TT_EASE_OUT_IN:
      return secondHalf ? 0.5f + 0.5f * easeIn(2 * t - 1) : 0.5f * easeOut(2 * t);
    case ETransitionType::TT_EASE_IN_OUT:
      return secondHalf ? 0.5f + 0.5f * easeOut(2 * t - 1) : 0.5f * easeIn(2 * t);
    default:
      return t;
  }
}

}  // namespace QV
