#include "engine/geometry/mirror_surface.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMirrorSurface::Transfer(Record& record) {
  CGeometry::Transfer(record);
  record.Level(Info);
  record.Links(UVWMaps);
}

void CMirrorSurface::DescribeMembers(CMemberVisitor& visitor) {
  UVWMapQuantity = static_cast<uint32_t>(UVWMaps.size());
  visitor.Open(u"CMirrorSurface Member");
  visitor.Member(u"UVWMapQuantity", &UVWMapQuantity);
  visitor.Close();
  CGeometry::DescribeMembers(visitor);
}

}  // namespace QV
