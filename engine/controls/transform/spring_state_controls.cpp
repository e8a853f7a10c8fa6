#include "engine/controls/transform/spring_state_controls.h"

#include <algorithm>
#include <array>

#include "engine/controls/keys.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/core/math/rounding.h"

namespace QV {
namespace {

using enum ESpringState;

float GetFraction(Time time, Time from, Time to) {
  return static_cast<float>(SubtractTimes(time, from)) / static_cast<float>(SubtractTimes(to, from));
}

// Towards the time of an on key, from `earliest` on at the most.
float FadeIn(Time time, const CSpringKey& key, Time earliest) {
  const Time start = std::max(SubtractTimes(key.Time, key.TransitionRange), earliest);
  return key.On && time >= start ? GetFraction(time, start, key.Time) : 0;
}

}  // namespace

void CSpringStateBaseControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array stateNames{u"SPS_NOT_SET", u"SPS_INITIAL_OFF", u"SPS_NORMAL"};
  visitor.Member(u"Active Weight", &ActiveWeight);
  visitor.EnumMember(u"Active Weight", State, stateNames);
}

Result CSpringStateBaseControl::ApplyTransform() {
  if (!Active) return QV_S_FALSE;
  auto* springs = GetTargetAs<CSpringData>();
  if (!springs) return QV_E_INVALIDARG;
  springs->ActiveWeight = State == SPS_NORMAL ? std::max(ActiveWeight, 0.0f) : 0;
  return QV_S_OK;
}

SpringActivity GetSpringActivity(Time time, std::span<const CSpringKey> keys) {
  size_t cursor = 0;
  KeyInterval around;
  const KeyMatch match = FindKeyInterval(time, keys, cursor, around);
  if (match == KeyMatch::NoKeys) return {};
  const CSpringKey& key = keys[around.Previous];
  if (match == KeyMatch::BeforeFirst) {
    const bool begins = key.On && time >= SubtractTimes(key.Time, key.TransitionRange);
    return begins ? SpringActivity{SPS_NORMAL, FadeIn(time, key, TIME_ENDLESS_NEG)} : SpringActivity{};
  }
  if (key.On) return {SPS_NORMAL, 1};

  const CSpringKey* next = around.Next == around.Previous ? nullptr : &keys[around.Next];
  const Time end = AddTimes(key.Time, key.TransitionRange);
  if (next ? time >= end : time > end) return {SPS_NORMAL, next ? FadeIn(time, *next, end) : 0};
  const float left = end == key.Time ? 0 : 1 - GetFraction(time, key.Time, end);
  if (around.Previous == 0) return {SPS_INITIAL_OFF, left};
  return {SPS_NORMAL, keys[around.Previous - 1].On ? left : 0};
}

void CSpringStateKeyControl::TransferFields(Record& record) {
  record.Keys(WeightKeys);
}

void CSpringStateKeyControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"Weight Keys");
  DescribeKeys(visitor, WeightKeys);
  visitor.Close();
}

Result CSpringStateKeyControl::UpdateControls(Time time) {
  static_cast<SpringActivity&>(*this) = GetSpringActivity(time, WeightKeys);
  return QV_S_OK;
}

Time CSpringStateKeyControl::GetEndTime() const {
  return GetLastKeyTime(WeightKeys);
}

void CSpringStateClipControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  record.Keys(Clips);
  if (record.Since(1, 1)) TransferFlags(record);
}

Result CSpringStateClipControl::EvaluateClip(size_t index, Time time, SpringActivity& activity) const {
  CSpringStateBaseControl* source = GetSource(Clips[index]);
  activity = {};
  if (!source) return QV_S_OK;
  if (const Result result = source->UpdateControls(GetLocalTime(time, Clips[index])); result.Failed())
    return result;
  activity = *source;
  return QV_S_OK;
}

Result CSpringStateClipControl::UpdateControls(Time time) {
  if (!Active) return QV_S_FALSE;
  SpringActivity& activity = *this;
  const ClipPlace place = FindClipAt(time, Clips);
  if (Clips.empty()) {
    activity = {};
    return QV_S_FALSE;
  }
  const size_t index = place.Previous;
  if (const Result result = EvaluateClip(index, time, activity); result.Failed()) return result;
  if (index == 0) return QV_S_OK;

  SpringActivity other;
  if (State == SPS_INITIAL_OFF) {
    if (const Result result = EvaluateClip(index - 1, time, other); result.Failed()) return result;
    if (other.State == SPS_NORMAL) activity = {SPS_NORMAL, other.ActiveWeight * ActiveWeight};
  } else if (place.Next != index) {
    if (const Result result = EvaluateClip(place.Next, time, other); result.Failed()) return result;
    if (other.State != SPS_NORMAL) return QV_S_OK;
    ActiveWeight = IsNearZero(ActiveWeight) ? other.ActiveWeight : (ActiveWeight + other.ActiveWeight) * 0.5f;
  }
  return QV_S_OK;
}

}  // namespace QV
