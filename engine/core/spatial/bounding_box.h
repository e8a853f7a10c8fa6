#pragma once

#include <array>

#include "engine/core/animation/tamor.h"
#include "engine/core/math/matrix.h"

namespace QV {

// A box by its corners, which a transform may turn in space: around the lower face from the minimum, by Y
// first, then around the upper face.
class CBoundingBox : public Stored<CBoundingBox, CTamor, "CBoundingBox", 2, 0> {
 public:
  using CornerPoints = std::array<CVector3<float>, 8>;

  CornerPoints Corners;

  void SetCorners(const CVector3<float>& min, const CVector3<float>& max) { Corners = MakeCorners(min, max); }

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  static CornerPoints MakeCorners(const CVector3<float>& min, const CVector3<float>& max);
  static CornerPoints Transform(const CornerPoints& corners, const CMatrix4& matrix);

  // The box along the axes around two boxes.
  static CornerPoints MakeAxisAligned(const CornerPoints& a, const CornerPoints& b);
};

}  // namespace QV
