#include "engine/scene/materials/image_layer.h"

#include <array>
#include <span>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CImageLayer::Transfer(Record& record) {
  CSpatial::Transfer(record);
  const bool hasHeader = !record.Reading() || record.FileVersion() >= 201;
  if (hasHeader) record.Level(Info);
  record.Value(ZValue);
  record.Value(ProjPos);
  record.Value(ProjWidth);
  record.Value(ProjHeight);
  record.Value(ScreenPos);
  record.Value(ScreenWidth);
  record.Value(ScreenHeight);
  record.Value(Row);
  record.Value(Column);
  record.Value(PosType);
  record.Value(WidthType);
  record.Value(HeightType);
  record.Value(Tiled);
  record.Value(BlurByDOF);
  if (hasHeader) record.Value(IsFitScreen);
  record.Value(PivotType);
  const bool wide = hasHeader && record.Since(2, 3);
  record.Link(Image, wide);
  if (hasHeader && record.Since(2, 4)) return;
  const size_t identifierSize = wide ? 8 : 4;  // of further objects, which nothing keeps
  record.SkipBytes(record.Count(0, identifierSize) * identifierSize);
}

void CImageLayer::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(Image);
}

void CImageLayer::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array coordNames{u"CT_Project", u"CT_Screen"};
  static constexpr std::array pivotNames{u"PT_Center", u"PT_LeftButtom", u"PT_RightButtom", u"PT_LeftTop",
                                         u"PT_RightTop"};
  visitor.Member(u"ZValue", &ZValue);
  visitor.Member(u"ProjPos", &ProjPos);
  visitor.Member(u"ProjWidth", &ProjWidth);
  visitor.Member(u"ProjHeight", &ProjHeight);
  visitor.Member(u"ScreenPos", &ScreenPos);
  visitor.Member(u"ScreenWidth", &ScreenWidth);
  visitor.Member(u"ScreenHeight", &ScreenHeight);
  visitor.Member(u"Row", &Row);
  visitor.Member(u"Column", &Column);
  visitor.EnumMember(u"PosType", PosType, coordNames);
  visitor.EnumMember(u"WidthType", WidthType, coordNames);
  visitor.EnumMember(u"HeightType", HeightType, coordNames);
  visitor.Member(u"Tiled", &Tiled);
  visitor.Member(u"BlurByDOF", &BlurByDOF);
  visitor.Member(u"IsFitScreen", &IsFitScreen);
  visitor.EnumMember(u"PivotType", PivotType, pivotNames);
}

Result CImageLayer::ApplyControls(Time time) {
  if (const Result result = CSpatial::ApplyControls(time); result.Failed()) return result;
  const CVector3<float> centre = Vec3TransformCoord(CVector3<float>::ZERO, WorldMatrix);
  const CMatrix3 axes = Matrix4GetRotation3(WorldMatrix);
  ProjPos = {centre.x, centre.y};
  ProjWidth = 2 * axes.Row(0).Length();
  ProjHeight = 2 * axes.Row(1).Length();
  return QV_S_OK;
}

void CImageLayer::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.Add(*this);
  collector.Enter(Image);
}

}  // namespace QV
