/*
 * Checks the old layouts that the style controls are saved in and that they still animate after a
 * load. Replay gives a control two keys, attaches it to a target, saves and loads that target and
 * evaluates it at 1.5; the tests then read the loaded target's runtime fields.
 */
#include <gtest/gtest.h>

#include "engine/controls/style/color_controls.h"
#include "engine/controls/style/fill_transform_controls.h"
#include "engine/controls/style/shape_morph_controls.h"
#include "engine/controls/style/style_classes.h"
#include "engine/scene/scene_classes.h"
#include "engine/scene/shapes/line_style.h"
#include "tests/engine/controls/data/stored_controls.h"

namespace QV::Testing {
namespace {

// A target with the control, saved, loaded and evaluated a quarter of the way from one value to the other.
template <typename Target, typename Control, typename Values>
CPointer<Target> Replay(const CPointer<Control>& control, const Values& from, const Values& to) {
  RegisterStyleControlClasses();
  RegisterSceneObjectClasses();
  // Time 1.5 lies halfway between the keys, and easing in by the later key makes that 0.5 * 0.5 =
  // 0.25 of the way.
  control->Keys = {{{{{0.5f}}}, from, 7}, {{{{2.5f}, ETransitionType::TT_EASE_IN}}, to, 8}};
  const auto target = MakeObject<Target>();
  EXPECT_EQ(target->AddControl(control), QV_S_OK);
  const auto loaded = SaveAndLoad(target.Get());
  EXPECT_EQ(loaded->ApplyControls(1.5f), QV_S_OK);
  return loaded;
}

TEST(OlderStyleControls, WriteTheirOldLayoutsAndEvaluateAfterALoad) {
  const auto morph = MakeObject<CEdgeMorphControl>();
  morph->Offsets = {{{1, 2}, {3, 4}}};
  morph->StartOffset = {5, 6};
  // The weight is 1 + 0.25 * 4 = 2, which doubles the offset {5, 6}. Replay also gives the control
  // the keys that the expected bytes below contain, so it has to run first.
  EXPECT_EQ(Replay<CEdge>(morph, CStyleWeight{1}, CStyleWeight{5})->RtStartPoint, (CVector2{10, 12}));
  EXPECT_TRUE(SavesAs(
      morph, Pack(1, 0, 1, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f, 2, 0.5f, 2.5f, 2, 1.f, 5.f, 2, 7.f, 8.f, 2, 0, 3)));

  const auto line = MakeObject<CLineStyleControl>();
  EXPECT_EQ(Replay<CLineStyle>(line, CLineValues{1, {}, 0}, CLineValues{5, {}, 0})->RtWidth, 2);
  const auto fill = MakeObject<CFillStyleControl>();
  EXPECT_EQ(Replay<CFillStyle>(fill, CFillValues{{}, 0}, CFillValues{{}, 1})->RtOpacity, 0.25f);
  const auto bitmap = Replay<CBitmapFillStyle>(MakeObject<CBitmapFillStyleControl>(),
                                               CFillTransform{{}, {}, {}}, CFillTransform{{}, {8, 0, 0}, {}});
  EXPECT_EQ(bitmap->RtTransformMatrix.Translation().x, 2);
}

}  // namespace
}  // namespace QV::Testing
