#include "engine/core/spatial/bounding_box.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CBoundingBox::TransferFields(Record& record) {
  record.Value(Corners);
}

void CBoundingBox::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CBoundingBox Corners");
  for (uint32_t i = 0; i < Corners.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member({}, &Corners[i]);
    visitor.Close();
  }
  visitor.Close();
  CTamor::DescribeMembers(visitor);
}

CBoundingBox::CornerPoints CBoundingBox::MakeCorners(const CVector3<float>& min, const CVector3<float>& max) {
  return {{{min.x, min.y, min.z},
           {min.x, max.y, min.z},
           {max.x, max.y, min.z},
           {max.x, min.y, min.z},
           {min.x, min.y, max.z},
           {min.x, max.y, max.z},
           {max.x, max.y, max.z},
           {max.x, min.y, max.z}}};
}

CBoundingBox::CornerPoints CBoundingBox::Transform(const CornerPoints& corners, const CMatrix4& matrix) {
  CornerPoints moved;
  std::ranges::transform(corners, moved.begin(),
                         [&](const CVector3<float>& corner) { return Vec3TransformCoord(corner, matrix); });
  return moved;
}

CBoundingBox::CornerPoints CBoundingBox::MakeAxisAligned(const CornerPoints& a, const CornerPoints& b) {
  CVector3<float> min = a[0], max = a[0];
  for (const CornerPoints* corners : {&a, &b}) {
    for (const CVector3<float>& corner : *corners) {
      min = MinVector(min, corner);
      max = MaxVector(max, corner);
    }
  }
  return MakeCorners(min, max);
}

}  // namespace QV
