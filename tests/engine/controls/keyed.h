#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "engine/core/animation/time_key.h"
#include "tests/engine/controls/scene.h"

// Data controls and their keys, as objects and as bytes.
namespace QV::Testing {

using Vector = CVector3<float>;
using enum ETransitionType;

// With their number in front.
template <typename... Values>
Bytes List(const Values&... values) {
  return Pack(int32_t{sizeof...(values)}, values...);
}

// With the level of a base that stores nothing but its version.
inline Bytes FamilyLevels(float frequency = 1) {
  return Pack(DataLevels(frequency), 2, 0);
}

// As DataLevels, with a start in the place of the Weight.
inline Bytes OldDataLevels(float start, float frequency = 1) {
  return Pack(2, 0, 0, 0, 0, /* CControl */ 2, 0, 0, start, 0.f, 0.f, frequency, true, 0, 0, 2, 0);
}

inline Bytes TimeKey(int32_t time) {
  return Pack(1, 0, time);
}
inline Bytes TransitionKey(int32_t time, ETransitionType type = TT_LINEAR) {
  return Pack(TimeKey(time), 1, 0, type, 50.f);
}

inline CTransitionKey At(Time time, ETransitionType type = TT_LINEAR) {
  return {{time}, type};
}

template <typename Key>
std::vector<Time> TimesOf(const std::vector<Key>& keys) {
  std::vector<Time> times;
  for (const Key& key : keys) times.push_back(key.Time);
  return times;
}

// A new object that the control animates, evaluated at a time.
template <typename Target>
CPointer<Target> Animate(CControl* control, Time time) {
  auto target = MakeObject<Target>();
  EXPECT_EQ(target->AddControl(control), QV_S_OK);
  EXPECT_TRUE(target->ApplyControls(time).Ok());
  return target;
}

}  // namespace QV::Testing
