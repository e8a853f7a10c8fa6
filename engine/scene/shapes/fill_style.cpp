#include "engine/scene/shapes/fill_style.h"

#include <array>
#include <new>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CFillStyle::TransferFields(Record& record) {
  record.Value(Color);
  record.Value(Opacity);
  if (record.Since(1, 1) && !record.Since(1, 2)) record.Skip<float>(4);
  if (record.Reading()) ResetRuntimeValues();
}

void CFillStyle::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Color", &Color);
  visitor.Member(u"Opacity", &Opacity);
  visitor.Member(u"Rt Color", &RtColor);
  visitor.Member(u"Rt Opacity", &RtOpacity);
}

void CFillStyle::ResetRuntimeValues() {
  RtColor = Color;
  RtOpacity = Opacity;
}

void CFillStyle::AdjustColor(const StyleColorShift& shift) {
  StyleColorHelper(Color, shift);
  ResetRuntimeValues();
  Modified = true;
}

void CGradientFillStyle::TransferFields(Record& record) {
  record.Value(GradientType);
  record.Value(TransformMatrix);
  record.Array(GradientRecs);
  if (record.Reading()) record.Check(ResetRuntimeGradient());
}

void CGradientFillStyle::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"Linear", u"Radial", u"FocalRadial"};
  visitor.Open(u"CBitmapFillStyle Member");
  visitor.Member(u"Update", &Update);
  visitor.Member(u"ReSync", &ReSync);
  visitor.Member(u"Transform Matrix", &TransformMatrix);
  visitor.Member(u"Rt Transform Matrix", &RtTransformMatrix);
  visitor.EnumMember(u"GradientType", GradientType, typeNames);
  visitor.Open(u"GradientRecs");
  for (uint32_t i = 0; i < GradientRecs.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"Ratio", &GradientRecs[i].Ratio);
    visitor.Member(u"Color", &GradientRecs[i].Color);
    if (i < RtGradientRecs.size()) {
      visitor.Member(u"Rt Ratio", &RtGradientRecs[i].Ratio);
      visitor.Member(u"Rt Color", &RtGradientRecs[i].Color);
    }
    visitor.Close();
  }
  visitor.Close();
  visitor.Close();
  CFillStyle::DescribeMembers(visitor);
}

void CGradientFillStyle::AdjustColor(const StyleColorShift& shift) {
  CFillStyle::AdjustColor(shift);
  for (GradientRec& record : GradientRecs) StyleColorHelper(record.Color, shift);
  Update = true;
  static_cast<void>(ResetRuntimeGradient());
}

Result CGradientFillStyle::ApplyControls(Time time) {
  if (ReSync) {
    if (const Result result = ResetRuntimeGradient(); result.Failed()) return result;
  }
  return CFillStyle::ApplyControls(time);
}

void CGradientFillStyle::ForgetControls() {
  Style::ForgetControls();
  static_cast<void>(ResetRuntimeGradient());
}

Result CGradientFillStyle::ResetRuntimeGradient() try {
  RtTransformMatrix = TransformMatrix;
  RtGradientRecs = GradientRecs;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CBitmapFillStyle::TransferFields(Record& record) {
  record.Value(RepeatMode);
  record.Value(TransformMatrix);
  record.Link(Bitmap);
  if (record.Reading()) RtTransformMatrix = TransformMatrix;
}

void CBitmapFillStyle::ForEachPart(Parts& parts) {
  CFillStyle::ForEachPart(parts);
  parts.Own(Bitmap);
}

void CBitmapFillStyle::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array modeNames{u"Clamp", u"Mirror", u"Wrap"};
  visitor.Member(u"Transform Matrix", &TransformMatrix);
  visitor.Member(u"Rt Transform Matrix", &RtTransformMatrix);
  visitor.EnumMember(u"RepeatMode", RepeatMode, modeNames);
}

void CBitmapFillStyle::ResetRuntimeValues() {
  CFillStyle::ResetRuntimeValues();
  RtTransformMatrix = TransformMatrix;
}

}  // namespace QV
