#include "engine/controls/transform/keyframe_tracks.h"

#include <algorithm>
#include <span>

#include "engine/core/record.h"

namespace QV {
namespace {

// Quaternions were once stored with w first.
CQuaternion FromWFirst(const CQuaternion& q) {
  return {q.y, q.z, q.w, q.x};
}
CQuaternion ToWFirst(const CQuaternion& q) {
  return {q.w, q.x, q.y, q.z};
}

CVector3<float> Blend(const CVector3<float>& a, const CVector3<float>& b, float t) {
  return LerpVector3(a, b, t);
}
CQuaternion Blend(const CQuaternion& a, const CQuaternion& b, float t) {
  return QuaternionSlerp(a, b, t);
}

// One part's value at a time, the given one when the track is empty.
template <typename Value>
Value ValueAt(Time time, const std::vector<Time>& times, const std::vector<Value>& values, size_t& cursor,
              const Value& none) {
  KeyInterval interval;
  if (FindTimeInterval(time, std::span(times), cursor, interval) == KeyMatch::NoKeys) return none;
  return Blend(values[interval.Previous], values[interval.Next], interval.Fraction);
}

}  // namespace

KeyframeTracks::KeyframeTracks(const std::vector<CKeyframeControl::CRtsKey>& keys) {
  for (const CKeyframeControl::CRtsKey& key : keys) {
    times.push_back(key.Time);
    rotations.push_back(key.Rotate);
    stretches.push_back(key.Stretch);
    positions.push_back(key.Translate);
    scales.push_back(key.Scale);
    signs.push_back(key.Sign);
    transitions.push_back(key.TransitionType);
  }
}

void KeyframeTracks::Transfer(Record& record, float start) {
  if (!record.Since(2, 1)) {
    record.Skip<CMatrix4>();
    record.Skip<uint8_t>();
  }
  TransferRotations(record);
  record.Array(positions);
  record.Array(scales);
  for (std::vector<Time>* list : {&times, &rotationTimes, &positionTimes, &scaleTimes}) {
    record.Times(*list, 3, 0);
    if (!record.Reading() || record.Since(2, 1)) continue;
    for (Time& time : *list) time = SubtractTimes(time, ToTime(start));
  }
  if (!record.Since(2, 1)) record.Skip<int32_t>();
  if (record.Since(2, 2)) {
    std::vector<float> unused(times.size());
    std::vector<ETransitionType> unusedTypes(times.size());
    record.Array(unused);
    record.Array(record.Since(2, 3) ? transitions : unusedTypes);
  }
  if (record.Since(2, 6)) record.Array(stretches);
  if (record.Since(2, 7)) record.Array(signs);
}

void KeyframeTracks::TransferRotations(Record& record) {
  const bool wFirst = !record.Since(2, 6);
  if (wFirst) std::ranges::transform(rotations, rotations.begin(), ToWFirst);
  record.Array(rotations);
  if (wFirst) std::ranges::transform(rotations, rotations.begin(), FromWFirst);
}

Result KeyframeTracks::MakeKeys(std::vector<CKeyframeControl::CRtsKey>& keys) const {
  keys.clear();
  return times.empty() ? MergeTracks(keys) : MakeSharedKeys(keys);
}

Result KeyframeTracks::MakeSharedKeys(std::vector<CKeyframeControl::CRtsKey>& keys) const {
  const size_t count = times.size();
  const auto isShort = [count](size_t size) { return size && size < count; };
  if (rotations.size() < count || positions.size() < count || scales.size() < count ||
      isShort(stretches.size()) || isShort(signs.size()) || isShort(transitions.size()))
    return QV_E_BADFORMAT;
  keys.resize(count);
  for (size_t i = 0; i < count; ++i) {
    CKeyframeControl::CRtsKey& key = keys[i];
    key.Time = times[i];
    if (!signs.empty()) key.Sign = signs[i];
    if (!stretches.empty()) key.Stretch = stretches[i];
    if (!transitions.empty()) key.TransitionType = transitions[i];
    key.Scale = scales[i];
    key.Rotate = rotations[i];
    key.Translate = positions[i];
  }
  return QV_S_OK;
}

// A key for every time at which one of the parts has a value.
Result KeyframeTracks::MergeTracks(std::vector<CKeyframeControl::CRtsKey>& keys) const {
  if (rotations.size() < rotationTimes.size() || positions.size() < positionTimes.size() ||
      scales.size() < scaleTimes.size())
    return QV_E_BADFORMAT;
  std::vector<Time> all;
  for (const std::vector<Time>* list : {&rotationTimes, &positionTimes, &scaleTimes})
    all.insert(all.end(), list->begin(), list->end());
  std::ranges::sort(all);
  all.erase(std::ranges::unique(all, IsSameTime).begin(), all.end());

  size_t rotation = 0, position = 0, scale = 0;
  for (const Time time : all) {
    CKeyframeControl::CRtsKey& key = keys.emplace_back();
    key.Time = time;
    key.Rotate = ValueAt(time, rotationTimes, rotations, rotation, CQuaternion::IDENTITY);
    key.Translate = ValueAt(time, positionTimes, positions, position, CVector3<float>::ZERO);
    key.Scale = ValueAt(time, scaleTimes, scales, scale, CVector3<float>::ONE);
  }
  return QV_S_OK;
}

}  // namespace QV
