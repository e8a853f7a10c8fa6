#pragma once

#include "engine/controls/style/style_control.h"
#include "engine/scene/shapes/style_color.h"

namespace QV {

struct CLineValues {
  float Width = 0;
  CColor Color;
  float Opacity = 0;

  static void ForEachField(auto visit) {
    visit(u"Width", &CLineValues::Width);
    visit(u"Color", &CLineValues::Color);
    visit(u"Opacity", &CLineValues::Opacity);
  }
};

// Animates the stroke of a line style. While it is not Active, the style goes on getting the last values.
class CLineStyleControl
    : public CStyleControl<CLineStyleControl, "CLineStyleControl", "CLineStyleKey", CLineValues> {
 public:
  using CLineStyleKey = Key;

  Unassigned<CLineValues> Current;  // as evaluated

  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
  virtual void AdjustKeyColors(const StyleColorShift& shift);
};

struct CFillValues {
  CColor Color;
  float Opacity = 0;

  static void ForEachField(auto visit) {
    visit(u"Color", &CFillValues::Color);
    visit(u"Opacity", &CFillValues::Opacity);
  }
};

// The same for the colour of a fill style. Without keys it evaluates to what the style has stored.
class CFillStyleControl
    : public CStyleControl<CFillStyleControl, "CFillStyleControl", "CFillStyleKey", CFillValues> {
 public:
  using CFillStyleKey = Key;

  Unassigned<CFillValues> Current;

  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
  virtual void AdjustKeyColors(const StyleColorShift& shift);
};

}  // namespace QV
