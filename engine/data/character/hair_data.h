#pragma once

#include <vector>

#include "engine/core/buffer.h"
#include "engine/core/math/matrix.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// The points of a character's hair and the poses of its bones. No list follows from another, nor does its
// length.
class CHairData : public Stored<CHairData, CCustomData, "CHairData", 2, 2> {
 public:
  CMatrix4 HairOffset;
  CBuffer<CVector3<float>> HairXYZ;
  CBuffer<CVector3<float>> WorldHairXYZ;
  std::vector<CMatrix4> BonePose;
  std::vector<CMatrix4> SecondBonePose;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
