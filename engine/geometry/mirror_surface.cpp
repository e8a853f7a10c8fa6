#include "engine/geometry/mirror_surface.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMirrorSurface::TransferFields(Record& record) {
  record.Links(UVWMaps);
}

void CMirrorSurface::DescribeFields(CMemberVisitor& visitor) {
  UVWMapQuantity = static_cast<uint32_t>(UVWMaps.size());
  visitor.Member(u"UVWMapQuantity", &UVWMapQuantity);
}

}  // namespace QV
