#pragma once

#include <cstdint>
#include <vector>

#include "engine/controls/style/style_control.h"
#include "engine/scene/shapes/edge.h"
#include "engine/scene/shapes/fill_style.h"

namespace QV {

struct CStyleWeight {
  float Weight = 0;

  static void ForEachField(auto visit) { visit(u"Weight", &CStyleWeight::Weight); }
};

// Adds a keyed share of an offset to each runtime element of its target, so far as both have one. The target
// starts from its stored elements in each evaluation, and the shares of several controls add up.
template <typename Class, FixedString Name, FixedString KeyName, typename Target, typename Element>
class CShapeMorphControl : public CStyleControl<Class, Name, KeyName, CStyleWeight> {
 public:
  std::vector<Element> Offsets;
  Personal<float> MorphWeight;  // as evaluated

  Time GetEndTime() const override { return GetLastKeyTime(this->Keys); }

  Result ApplyData() override {
    if (!this->Active) return QV_S_FALSE;
    return this->template WriteInto<Target>([this](Target& target) { AddOffsets(target, MorphWeight); });
  }

 protected:
  void TransferOwnFields(Record& record) override { record.Array(Offsets); }

  void DescribeQuantity(CMemberVisitor& visitor) {
    describedQuantity = static_cast<int32_t>(Offsets.size());
    visitor.Member(u"Offset Quantity", &describedQuantity);
  }

  Result EvaluateWeight(Time local) {
    if (!this->Active) return QV_S_FALSE;
    if (!this->template GetTargetAs<Target>()) return QV_E_INVALIDARG;
    MorphWeight = this->InterpolateKeys(local).value_or(CStyleWeight()).Weight;
    return QV_S_OK;
  }

  virtual void AddOffsets(Target& target, float weight) const = 0;

 private:
  int32_t describedQuantity = 0;
};

// Morphs the path of an edge.
class CEdgeMorphControl : public CShapeMorphControl<CEdgeMorphControl, "CEdgeMorphControl", "CEdgeMorphKey",
                                                    CEdge, CEdge::EdgeCurve> {
 public:
  using CEdgeMorphKey = Key;

  CVector2 StartOffset;

  void DescribeFields(CMemberVisitor& visitor) override;
  Result ApplyControls(Time time) override { return EvaluateWeight(MapRepeatTime(time)); }

 protected:
  void TransferOwnFields(Record& record) override;
  void AddOffsets(CEdge& edge, float weight) const override;
};

// Morphs the colours of a gradient and where they stand. It knows neither Frequency nor Repeat.
class CGradientMorphControl
    : public CShapeMorphControl<CGradientMorphControl, "CGradientMorphControl", "CGradientMorphKey",
                                CGradientFillStyle, CGradientFillStyle::GradientRec> {
 public:
  using CGradientMorphKey = Key;

  void DescribeFields(CMemberVisitor& visitor) override;
  Result ApplyControls(Time time) override { return EvaluateWeight(time); }

  // Shifts the colours to which the offsets lead from the present ones of the target, which it needs.
  virtual Result AdjustKeyColors(const StyleColorShift& shift);

 protected:
  void AddOffsets(CGradientFillStyle& style, float weight) const override;
};

}  // namespace QV
