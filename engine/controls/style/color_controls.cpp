#include "engine/controls/style/color_controls.h"

#include "engine/core/member_visitor.h"
#include "engine/scene/shapes/fill_style.h"
#include "engine/scene/shapes/line_style.h"

namespace QV {

void CLineStyleControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Last Index", &LastIndex);
  visitor.Member(u"Color", &Current.Color);
  visitor.Member(u"Width", &Current.Width);
  visitor.Member(u"Opacity", &Current.Opacity);
  visitor.Open(u"Key Data");
  DescribeKeyList(visitor, u"Transition Time", u"Transition Types");
  visitor.Close();
}

Result CLineStyleControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (const auto values = InterpolateKeys(MapRepeatTime(time))) Current = *values;
  return QV_S_OK;
}

Result CLineStyleControl::ApplyData() {
  return WriteInto<CLineStyle>([this](CLineStyle& style) {
    style.RtColor = Current.Color;
    style.RtWidth = Current.Width;
    style.RtOpacity = Current.Opacity;
  });
}

void CLineStyleControl::AdjustKeyColors(const StyleColorShift& shift) {
  for (Key& key : Keys) StyleColorHelper(key.Color, shift);
  Modified = true;
}

void CFillStyleControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CFillStyleControl Members");
  visitor.Member(u"Last Index", &LastIndex);
  visitor.Member(u"Color", &Current.Color);
  visitor.Member(u"Opacity", &Current.Opacity);
  visitor.Open(u"Runtime Data");
  DescribeKeyList(visitor, u"Transition Time", u"Transition Type");
  visitor.Close();
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

Result CFillStyleControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (const auto values = InterpolateKeys(MapRepeatTime(time))) Current = *values;
  else if (const auto* style = GetTargetAs<CFillStyle>()) Current = CFillValues{style->Color, style->Opacity};
  else return QV_E_INVALIDARG;
  return QV_S_OK;
}

Result CFillStyleControl::ApplyData() {
  return WriteInto<CFillStyle>([this](CFillStyle& style) {
    style.RtColor = Current.Color;
    style.RtOpacity = Current.Opacity;
  });
}

void CFillStyleControl::AdjustKeyColors(const StyleColorShift& shift) {
  for (Key& key : Keys) StyleColorHelper(key.Color, shift);
  Modified = true;
}

}  // namespace QV
