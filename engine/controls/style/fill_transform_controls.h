#pragma once

#include <string_view>

#include "engine/controls/style/style_control.h"
#include "engine/core/math/matrix.h"
#include "engine/scene/shapes/fill_style.h"

namespace QV {

struct CFillTransform {
  CQuaternion Rotation{0, 0, 0, 0};
  CVector3<float> Translation;
  CVector3<float> Scale;

  static void ForEachField(auto visit) {
    visit(u"Rotation", &CFillTransform::Rotation);
    visit(u"Translation", &CFillTransform::Translation);
    visit(u"Scale", &CFillTransform::Scale);
  }
};

// Scales, turns and moves the pattern of a fill within its shape. While it is not Active, the fill goes on
// getting the last matrix.
template <typename Class, FixedString Name, FixedString KeyName, typename Target>
class CFillTransformControl : public CStyleControl<Class, Name, KeyName, CFillTransform> {
 public:
  Unassigned<CMatrix4> LocalMatrix;  // as evaluated

  Result ApplyControls(Time time) override {
    if (!this->Active) return QV_S_FALSE;
    if (const auto values = this->InterpolateKeys(this->MapRepeatTime(time)))
      LocalMatrix = ComposeScaledMatrix(values->Rotation.ToMatrix3(), values->Translation, values->Scale);
    return QV_S_OK;
  }

  Result ApplyData() override {
    return this->template WriteInto<Target>([this](Target& fill) { fill.RtTransformMatrix = LocalMatrix; });
  }

 protected:
  void DescribeAs(CMemberVisitor& visitor, std::u16string_view heading, std::u16string_view timeName,
                  std::u16string_view typeName) {
    visitor.Open(heading);
    visitor.Member(u"Last Index", &this->LastIndex);
    visitor.Member(u"Local Matrix", &LocalMatrix);
    visitor.Open(u"Runtime Data");
    this->DescribeKeyList(visitor, timeName, typeName);
    visitor.Close();
    visitor.Close();
    CDataControl::DescribeMembers(visitor);
  }
};

// Moves the gradient of a fill.
class CGradientFillStyleControl
    : public CFillTransformControl<CGradientFillStyleControl, "CGradientFillStyleControl",
                                   "CGradientFillStyleKey", CGradientFillStyle> {
 public:
  using CGradientFillStyleKey = Key;

  void DescribeMembers(CMemberVisitor& visitor) override {
    DescribeAs(visitor, u"CGradientFillStyleControl Members", u"TransitionTime", u"TransitionType");
  }
};

// Moves the bitmap of a fill.
class CBitmapFillStyleControl
    : public CFillTransformControl<CBitmapFillStyleControl, "CBitmapFillStyleControl", "CBitmapFillStyleKey",
                                   CBitmapFillStyle> {
 public:
  using CBitmapFillStyleKey = Key;

  void DescribeMembers(CMemberVisitor& visitor) override {
    DescribeAs(visitor, u"CBitmapFillStyleControl Member", u"Transition Time", u"Transition Type");
  }
};

}  // namespace QV
