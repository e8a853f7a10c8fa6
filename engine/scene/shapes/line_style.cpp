#include "engine/scene/shapes/line_style.h"

#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CLineStyle::TransferFields(Record& record) {
  record.Link(LinkedObject);
  record.Value(Width);
  record.Value(Color);
  record.Value(Opacity);
  record.Value(StartCap);
  record.Value(EndCap);
  record.Value(JoinStyle);
  record.Value(AttributeFlag);
  record.Value(MiterLimitFactor);
  if (record.Since(1, 1) && !record.Since(1, 2)) record.Skip<float>(4);
  if (record.Reading()) ResetRuntimeValues();
}

void CLineStyle::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(LinkedObject);
}

void CLineStyle::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array capNames{u"CS_ROUND", u"CS_NONE", u"CS_SQUARE"};
  static constexpr std::array joinNames{u"JS_ROUND", u"JS_BEVEL", u"JS_MITER"};
  static constexpr std::array attributeNames{u"ATTR_HAS_FILL", u"ATTR_NO_HSCALE", u"ATTR_NO_VSCALE",
                                             u"ATTR_PIXEL_HINTING", u"ATTR_NO_CLOSE"};
  visitor.Member(u"Width    ", &Width);
  visitor.Member(u"Color    ", &Color);
  visitor.Member(u"Opacity  ", &Opacity);
  visitor.EnumMember(u"StartCap ", StartCap, capNames);
  visitor.EnumMember(u"EndCap   ", EndCap, capNames);
  visitor.EnumMember(u"JoinStyle", JoinStyle, joinNames);
  visitor.Open(u"Attribute Flag");
  for (size_t bit = 0; bit < attributeNames.size(); ++bit)
    visitor.TextMember(attributeNames[bit], AttributeFlag >> bit & 1 ? u"1" : u"0");
  visitor.Close();
  visitor.Member(u"MiterLimitFactor", &MiterLimitFactor);
  visitor.Member(u"RtWidth", &RtWidth);
  visitor.Member(u"RtColor    ", &RtColor);
  visitor.Member(u"RtOpacity", &RtOpacity);
}

void CLineStyle::ResetRuntimeValues() {
  RtWidth = Width;
  RtColor = Color;
  RtOpacity = Opacity;
}

void CLineStyle::AdjustColor(const StyleColorShift& shift) {
  StyleColorHelper(Color, shift);
  ResetRuntimeValues();
  Modified = true;
}

}  // namespace QV
