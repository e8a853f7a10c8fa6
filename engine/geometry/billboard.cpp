#include "engine/geometry/billboard.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CBillboard::TransferFields(Record& record) {
  record.Value(BlendMode);
  record.Value(Type);
  record.Links(UVWMaps, record.Since(2, 1));
}

void CBillboard::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array modeNames{u"BM_AlphaBlend", u"BM_Additive", u"BM_Subtractive"};
  static constexpr std::array typeNames{u"BT_RotateZ", u"BT_FaceCam"};
  UVWMapQuantity = static_cast<int32_t>(UVWMaps.size());
  visitor.EnumMember(u"BlendMode", BlendMode, modeNames);
  visitor.EnumMember(u"Type", Type, typeNames);
  visitor.Member(u"UVWMapQuantity", &UVWMapQuantity);
}

}  // namespace QV
