#pragma once

#include <vector>

#include "engine/controls/transform/keyframe_control.h"

namespace QV {

// The keys of a keyframe control as they were stored up to version 2.07: a list for each part of the
// transform. The parts share their times, or each has times of its own.
class KeyframeTracks {
 public:
  explicit KeyframeTracks(const std::vector<CKeyframeControl::CRtsKey>& keys);

  void Transfer(Record& record, float start);
  Result MakeKeys(std::vector<CKeyframeControl::CRtsKey>& keys) const;

 private:
  void TransferRotations(Record& record);
  Result MakeSharedKeys(std::vector<CKeyframeControl::CRtsKey>& keys) const;
  Result MergeTracks(std::vector<CKeyframeControl::CRtsKey>& keys) const;

  std::vector<Time> times, rotationTimes, positionTimes, scaleTimes;
  std::vector<CQuaternion> rotations, stretches;
  std::vector<CVector3<float>> positions, scales;
  std::vector<float> signs;
  std::vector<ETransitionType> transitions;
};

}  // namespace QV
