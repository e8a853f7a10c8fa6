#include "engine/controls/style/shape_morph_controls.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

CColor AddColorShare(const CColor& color, const CColor& offset, float share) {
  return {color.r + offset.r * share, color.g + offset.g * share, color.b + offset.b * share,
          color.a + offset.a * share};
}

}  // namespace

void CEdgeMorphControl::TransferOwnFields(Record& record) {
  CShapeMorphControl::TransferOwnFields(record);
  record.Value(StartOffset);
}

void CEdgeMorphControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Last Index", &LastIndex);
  DescribeQuantity(visitor);
  visitor.Member(u"Weight", &MorphWeight);
  visitor.Member(u"StartOffset", &StartOffset);
  visitor.Open(u"Offsets");
  for (uint32_t i = 0; i < Offsets.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"EdgeCurve Control", &Offsets[i].ControlPoint);
    visitor.Member(u"EdgeCurve Anchor", &Offsets[i].AnchorPoint);
    visitor.Close();
  }
  visitor.Close();
  DescribeKeyList(visitor, u"TransitionTime", u"");
}

void CEdgeMorphControl::AddOffsets(CEdge& edge, float weight) const {
  for (size_t i = 0; i < std::min(Offsets.size(), edge.RtCurves.size()); ++i) {
    auto& [control, anchor] = edge.RtCurves[i];
    control = control + Offsets[i].ControlPoint * weight;
    anchor = anchor + Offsets[i].AnchorPoint * weight;
  }
  edge.RtStartPoint = edge.RtStartPoint + StartOffset * weight;
  edge.RecalculateBound = true;
  edge.ReSync = true;
}

void CGradientMorphControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Weight", &MorphWeight);
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeQuantity(visitor);
  DescribeKeyList(visitor, u"TransitionTime", u"");
  visitor.Open(u"Gradient Buffer");
  for (uint32_t i = 0; i < Offsets.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"Ratio", &Offsets[i].Ratio);
    visitor.Member(u"Color", &Offsets[i].Color);
    visitor.Close();
  }
  visitor.Close();
}

void CGradientMorphControl::AddOffsets(CGradientFillStyle& style, float weight) const {
  for (size_t i = 0; i < std::min(Offsets.size(), style.RtGradientRecs.size()); ++i) {
    auto& [ratio, color] = style.RtGradientRecs[i];
    ratio += Offsets[i].Ratio * weight;
    color = AddColorShare(color, Offsets[i].Color, weight);
  }
  style.ReSync = true;
}

Result CGradientMorphControl::AdjustKeyColors(const StyleColorShift& shift) {
  const auto* style = GetTargetAs<CGradientFillStyle>();
  if (!style) return QV_E_INVALIDARG;
  for (size_t i = 0; i < std::min(Offsets.size(), style->RtGradientRecs.size()); ++i) {
    const CColor& present = style->RtGradientRecs[i].Color;
    CColor reached = AddColorShare(Offsets[i].Color, present, 1);
    StyleColorHelper(reached, shift);
    Offsets[i].Color = AddColorShare(reached, present, -1);
  }
  Modified = true;
  return QV_S_OK;
}

}  // namespace QV
