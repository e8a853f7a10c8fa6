#include <array>
#include <cmath>

#include "engine/core/math/angle.h"
#include "engine/scene/shapes/group_shape.h"
#include "tools/draw/svg.h"

namespace QV {

static std::ostream& operator<<(std::ostream& path, const CEdge& edge) {
  path << edge.RtStartPoint << 'Q';
  for (const auto& [control, anchor] : edge.RtCurves) path << control << anchor;
  return path;
}

namespace {

using Vector = CVector3<float>;

CPointer<CFillStyle> MakeGradient(EGradientType type, const CRts& place, const CColor& from,
                                  const CColor& to) {
  const auto style = MakeObject<CGradientFillStyle>();
  style->GradientType = type;
  style->TransformMatrix = RtsToMatrix(place);
  style->GradientRecs = {{0, from}, {1, to}};
  static_cast<void>(style->ResetRuntimeGradient());
  return style;
}

CPointer<CLineStyle> MakeLine(float width, const CColor& color, ECapStyle cap = {}) {
  const auto style = MakeObject<CLineStyle>();
  style->Width = width;
  style->Color = color;
  style->StartCap = cap;
  style->ResetRuntimeValues();
  return style;
}

// A part of a circle, between two angles. Styles count from 1.
CPointer<CEdge> MakeArc(std::array<int16_t, 2> fills, int16_t line, const CVector2& centre, float radius,
                        float from, float to) {
  constexpr int parts = 8;
  const float half = (to - from) / (2 * parts);
  const auto at = [&](int i, float distance) {
    const float angle = from + half * static_cast<float>(i);
    return centre + CVector2{CosF(angle), SinF(angle)} * distance;
  };
  const auto edge = MakeObject<CEdge>();
  edge->StartPoint = at(0, radius);
  for (int i = 1; i < 2 * parts; i += 2)
    edge->Curves.push_back({at(i, radius / CosF(half)), at(i + 1, radius)});
  edge->FillStyleID0 = fills[0];
  edge->FillStyleID1 = fills[1];
  edge->LineStyleID = line;
  return edge;
}

// A round window on a hill, with a rainbow. An edge borders the areas on both of its sides.
CPointer<CShape> MakeWindow() {
  enum : int16_t { Outside, Sky, Hill, Sun };
  const auto shape = MakeObject<CShape>();
  const CRts fall{
      1, Vector::ONE * 0.5f, {}, CQuaternion::MakeRotationAxis(Vector::UNIT_Z, -HALF_PI), {0, 0.5f, 0}};
  const CRts sun{1, Vector::ONE * 0.2f, {}, {}, {0.45f, 0.55f, 0}};
  shape->FillStyles = {MakeGradient(EGradientType::Linear, fall, {0.2f, 0.4f, 0.8f, 1}, {1, 0.85f, 0.6f, 1}),
                       MakeObject<CFillStyle>(),
                       MakeGradient(EGradientType::Radial, sun, {1, 1, 0.8f, 1}, {1, 0.5f, 0.1f, 1})};
  shape->FillStyles[1]->RtColor = {0.2f, 0.5f, 0.3f, 1};
  shape->LineStyles = {MakeLine(0.08f, {0.2f, 0.2f, 0.3f, 1}), MakeLine(0.02f, {0.1f, 0.3f, 0.2f, 1}),
                       MakeLine(0.05f, {0.9f, 0.2f, 0.2f, 1}, ECapStyle::CS_ROUND),
                       MakeLine(0.05f, {1, 0.9f, 0.2f, 1}, ECapStyle::CS_NONE),
                       MakeLine(0.05f, {0.3f, 0.3f, 0.9f, 1}, ECapStyle::CS_SQUARE)};
  const float slope = std::atan2(2.0f, 1.0f);
  shape->Edges = {MakeArc({Sky, Outside}, 1, {0, 0}, 1, 0, PI),
                  MakeArc({Hill, Outside}, 1, {0, 0}, 1, PI, TWO_PI),
                  MakeArc({Sky, Hill}, 2, {0, -2}, std::sqrt(5.0f), slope, PI - slope),
                  MakeArc({Sun, Sky}, 0, {0.45f, 0.55f}, 0.2f, 0, TWO_PI)};
  for (int16_t i = 0; i < 3; ++i)
    shape->Edges.push_back(
        MakeArc({}, static_cast<int16_t>(3 + i), {-0.2f, 0}, 0.6f - 0.05f * i, 0.5f, 2.6f));
  return shape;
}

void AddGradient(SvgPicture& picture, const CGradientFillStyle& fill, size_t number) {
  const char* kind = fill.GradientType == EGradientType::Linear ? "linearGradient" : "radialGradient";
  const auto& m = fill.RtTransformMatrix.m;
  picture.Add('<', kind, " id='fill", number, "' x1='-1' x2='1' cx='0' cy='0' r='1' ",
              "gradientUnits='userSpaceOnUse' gradientTransform='matrix(", CVector2{m[0], m[1]},
              CVector2{m[4], m[5]}, CVector2{m[12], m[13]}, ")'>");
  for (const auto& [ratio, color] : fill.RtGradientRecs)
    picture.Add("<stop offset='", ratio, "' stop-color='", color, "'/>");
  picture.Add("</", kind, '>');
}

void AddInstance(SvgPicture& picture, const CShape& shape, const CShapeInstance& instance) {
  const auto project = [&](const CVector2& point) -> CVector2 {
    const Vector place = Vec3TransformCoord(shape.PlanePointTo3D(point), instance.WorldMatrix);
    return {place.x, -place.z};
  };
  const CVector2 origin = project({0, 0});
  picture.Add("<g fill-rule='evenodd' transform='matrix(", project({1, 0}) - origin, project({0, 1}) - origin,
              origin, ")'>");
  for (size_t fill = 1; fill <= shape.FillStyles.size(); ++fill) {
    const CFillStyle& style = *shape.FillStyles[fill - 1];
    if (style.IsGradientFill()) picture.Add("<path fill='url(#fill", fill, ")' d='");
    else picture.Add("<path fill='", style.RtColor, "' d='");
    // A fan from the origin to each edge: what they have in common cancels out, and the area is left.
    for (const CEdge* edge : instance.InstanceEdges) {
      const auto number = static_cast<int16_t>(fill);
      if ((edge->FillStyleID0 == number) != (edge->FillStyleID1 == number)) picture.Add("M0,0L", *edge, 'Z');
    }
    picture.Add("'/>");
  }
  for (const CEdge* edge : instance.InstanceEdges) {
    if (edge->LineStyleID == 0) continue;
    constexpr std::array caps{"round", "butt", "square"};
    const CLineStyle& line = *shape.LineStyles[edge->LineStyleID - 1];
    picture.Add("<path fill='none' stroke='", line.RtColor, "' stroke-width='", line.RtWidth,
                "' stroke-linecap='", caps[static_cast<size_t>(line.StartCap)], "' d='M", *edge, "'/>");
  }
  picture.Add("</g>");
}

}  // namespace

SvgPicture DrawShapes() {
  const auto group = MakeObject<CGroupShape>();
  group->Shapes = {MakeWindow()};
  const auto turn = CQuaternion::MakeRotationAxis(Vector::UNIT_Y, 0.5f);
  for (const CRts& place : {CRts{1, Vector::ONE * 180, {}, {}, {220, 0, -220}},
                            {1, {140, 1, 70}, {}, turn, {570, 0, -130}},
                            {1, {-80, 1, 80}, {}, {}, {560, 0, -320}}}) {
    const auto instance = MakeObject<CShapeInstance>();
    static_cast<CWorldParts&>(*instance) = RtsToWorldParts(place);
    static_cast<void>(group->AddShapeInstance(instance));
  }
  static_cast<void>(group->ApplyControls(TIME_ZERO));
  SvgPicture picture(760, 440);
  const CShape& shape = *group->GetRefPtrAt(0);
  for (size_t i = 0; i < shape.FillStyles.size(); ++i)
    if (const auto* gradient = dynamic_cast<const CGradientFillStyle*>(shape.FillStyles[i].Get()))
      AddGradient(picture, *gradient, i + 1);
  for (const CShapeInstance* instance : group->ShapeInstances) AddInstance(picture, shape, *instance);
  return picture;
}

}  // namespace QV
