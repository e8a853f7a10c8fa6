/*
 * Tests the controls that animate line styles, fill styles, edges and gradients: how they load and
 * save, ease between keys, write to their target and let go of it again. Animate builds a control
 * with keys at 0 and 1000 and adds it to a target; evaluating the target runs the control, whose
 * result lands in the target's Rt fields. On a control itself, ApplyControls evaluates the keys
 * and ApplyData writes the outcome to the target. The Expect templates put several control classes
 * through the same checks.
 */
#include <gtest/gtest.h>

#include "engine/controls/style/color_controls.h"
#include "engine/controls/style/fill_transform_controls.h"
#include "engine/controls/style/shape_morph_controls.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/shapes/group_shape.h"
#include "engine/scene/shapes/line_style.h"
#include "tests/engine/controls/data/stored_controls.h"
#include "tests/engine/data/golden_records.h"

namespace QV::Testing {
namespace {

using enum ETransitionType;

// Goes from one value at time 0 to another at 1000.
template <typename Control, typename Values>
CPointer<Control> Animate(CTamor& target, const Values& from, const Values& to) {
  const auto control = MakeObject<Control>();
  control->Keys = {{{{0}}, from}, {{{1000}}, to}};
  EXPECT_EQ(target.AddControl(control), QV_S_OK);
  return control;
}

// One key at 100 with a transition time of 9, in every layout. Its fields count up from 1.
template <typename Control>
void ExpectLayouts(const Bytes& own, std::initializer_list<int> widths, const std::string& outline) {
  SCOPED_TRACE(Control::Info.name);
  ByteWriter columns;
  int floats = 0;
  // Each width is a column with its own count, so {1, 4, 1} writes 1 and the float 1, then 1 and 2
  // to 5, then 1 and 6; the transition times follow as one more column.
  for (const int width : widths) {
    columns << 1 << Floats(floats + 1, floats + width);
    floats += width;
  }
  columns << 1 << 9.f;
  // The newest layout stores a key whole, with its values side by side, and keyMinor is a version
  // of its own just ahead of those values.
  const auto present = [&](int keyMinor) {
    return Pack(1, 2, own, 1, 1, 0, 100, 1, 0, -1, 50.f, 1, keyMinor, Floats(1, floats), 9.f);
  };
  const auto load = [](const Bytes& level) { return LoadControl<Control>(Pack(DataLevels(), level)); };
  // Layouts 1 and 0 hold a list per field instead. The oldest has its time as a float, and 99.5
  // must come out as 100; whichever was loaded, saving gives the newest layout.
  for (const Bytes& level : {present(0), Pack(1, 1, own, 1, 100, columns.bytes, 1, -1),
                             Pack(1, 0, own, 1, 99.5f, columns.bytes, 1, -1)}) {
    const auto control = load(level);
    ASSERT_TRUE(control);
    EXPECT_TRUE(SavesAs(control, Pack(present(0))));
    const std::string described = Outline::Of(*control);
    EXPECT_EQ(described.substr(0, described.find(" CControl Member")), outline);
  }
  EXPECT_FALSE(load(present(1)));
  EXPECT_FALSE(load(Pack(1, 3, own, 0)));
  EXPECT_FALSE(load(Pack(1, 1, own, 2, 100, 200, columns.bytes, 1, -1)));  // more times than values
  EXPECT_FALSE(load(Pack(1, 2, INT32_MAX, own, 0)));
}

TEST(StyleControls, LoadEveryLayoutAndDescribeThemselves) {
  ExpectLayouts<CLineStyleControl>(
      {}, {1, 4, 1},
      "CLineStyleControl Member{Last Index=0 Color=0,0,0,0 Width=0 Opacity=0 Key Data{#0{Time=100ms Width=1 "
      "Color=2..5 Opacity=6 Transition Time=9 Transition Types=(TT_NONE)}}}");
  ExpectLayouts<CFillStyleControl>(
      {}, {4, 1},
      "CFillStyleControl Members{Last Index=0 Color=0,0,0,0 Opacity=0 Runtime Data{#0{Time=100ms Color=1..4 "
      "Opacity=5 Transition Time=9 Transition Type=(TT_NONE)}}}");
  ExpectLayouts<CEdgeMorphControl>(
      Pack(1, Floats(11, 16)), {1},
      "CEdgeMorphControl Member{Last Index=0 Offset Quantity=1 Weight=0 StartOffset=15,16 Offsets{#0{"
      "EdgeCurve Control=11,12 EdgeCurve Anchor=13,14}} #0{Time=100ms Weight=1 TransitionTime=9 =-1}}");
  ExpectLayouts<CGradientMorphControl>(
      Pack(1, Floats(11, 15)), {1},
      "CGradientMorphControl Member{Weight=0 LastIndex=0 Offset Quantity=1 #0{Time=100ms Weight=1 "
      "TransitionTime=9 =-1} Gradient Buffer{#0{Ratio=11 Color=12..15}}}");
  const std::string placement =
      "{Last Index=0 Local Matrix=1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1 Runtime Data{#0{Time=100ms Rotation=1..4 "
      "Translation=5..7 Scale=8..10 ";
  ExpectLayouts<CGradientFillStyleControl>(
      {}, {4, 3, 3},
      "CGradientFillStyleControl Members" + placement + "TransitionTime=9 TransitionType=(TT_NONE)}}}");
  ExpectLayouts<CBitmapFillStyleControl>(
      {}, {4, 3, 3},
      "CBitmapFillStyleControl Member" + placement + "Transition Time=9 Transition Type=(TT_NONE)}}}");
}

TEST(LineStyleControl, EasesByTheLaterKeyAtAFixedStrength) {
  const auto style = MakeObject<CLineStyle>();
  const auto control =
      Animate<CLineStyleControl>(*style, CLineValues{1, {0, 1, 0, 1}, 1}, CLineValues{3, {1, 0, 0.5f, 0}, 0});
  // Only the later key's type counts: this one on the first key shows nowhere in the results. The
  // strength is ignored as well, since easing in gives 0.5 * 0.5 = 0.25 at half time and easing
  // out 1 - 0.25 = 0.75.
  control->Keys[0].TransitionType = TT_EASE_OUT_IN;
  control->Keys[1].TransitionStrength = 1;
  // Times outside the keys hold the nearest key, a step jumps only at 1000 itself, and a type
  // without a meaning runs linearly.
  const struct {
    ETransitionType type;
    Time time;
    float way;
  } cases[] = {
      {TT_LINEAR, 250, 0.25f},   {TT_LINEAR, -10, 0}, {TT_LINEAR, 5000, 1}, {TT_EASE_IN, 500, 0.25f},
      {TT_EASE_OUT, 500, 0.75f}, {TT_STEP, 999, 0},   {TT_STEP, 1000, 1},   {ETransitionType{-1}, 500, 0.5f}};
  for (const auto& [type, time, way] : cases) {
    control->Keys[1].TransitionType = type;
    ASSERT_EQ(style->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(style->RtWidth, 1 + 2 * way) << time;
    EXPECT_EQ(style->RtColor, (CColor{way, 1 - way, way / 2, 1 - way}));
    EXPECT_EQ(style->RtOpacity, 1 - way);
  }
  EXPECT_EQ(style->Width, 0);

  // Time 625 at frequency 2 is 1250, which the cycle folds back to 750, so the width is 1 + 2 *
  // 0.75 = 2.5.
  control->Frequency = 2;
  control->Repeat = ERepeatType::RT_CYCLE;
  ASSERT_EQ(style->ApplyControls(625), QV_S_OK);
  EXPECT_EQ(style->RtWidth, 2.5f);
  // An inactive control isn't evaluated, so time 0 doesn't count, but its last result is still
  // written to the style.
  control->Active = false;
  style->RtWidth = 0;
  ASSERT_EQ(style->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(style->RtWidth, 2.5f);

  control->AdjustKeyColors({.Invert = true});
  EXPECT_EQ(control->Keys[1].Color, (CColor{0, 1, 0.5f, 0}));
}

TEST(FillStyleControl, ShowsItsKeysOrWhatTheStyleHas) {
  const auto style = MakeObject<CFillStyle>();
  style->Opacity = 0.75f;
  const auto control =
      Animate<CFillStyleControl>(*style, CFillValues{{}, 0}, CFillValues{{1, 0, 1, 1}, 0.5f});
  // The keys are inverted to {1, 1, 1, 0} and {0, 1, 0, 1} first, so halfway lies {0.5, 1, 0.5,
  // 0.5}.
  control->AdjustKeyColors({.Invert = true});
  ASSERT_EQ(style->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(style->RtColor, (CColor{0.5f, 1, 0.5f, 0.5f}));
  EXPECT_EQ(style->RtOpacity, 0.25f);

  // Without keys the control takes over the style's own opacity, 0.75, but ApplyData answers
  // QV_S_FALSE and leaves the runtime value at 0.25.
  control->Keys.clear();
  EXPECT_EQ(control->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(control->Current.Opacity, 0.75f);
  EXPECT_EQ(control->ApplyData(), QV_S_FALSE);
  EXPECT_EQ(style->RtOpacity, 0.25f);
}

TEST(EdgeMorphControl, AddsItsShareInEachEvaluation) {
  const auto edge = MakeObject<CEdge>();
  edge->Curves = {{{5, 5}, {5, 5}}};
  const auto first = Animate<CEdgeMorphControl>(*edge, CStyleWeight{0}, CStyleWeight{1});
  const auto second = Animate<CEdgeMorphControl>(*edge, CStyleWeight{0}, CStyleWeight{1});
  first->Offsets = {{{1, 0}, {0, 2}}, {{9, 9}, {9, 9}}};  // one more than the edge has
  first->StartOffset = second->StartOffset = {4, 8};
  // At 500 the first control has weight 0.5 and the second, twice as fast, has 1: the start point
  // is 1.5 * {4, 8} = {6, 12}. Only the first has curve offsets, which add half of {1, 0} and {0,
  // 2}. The second pass must give the same sums, so each evaluation has to begin from the edge's
  // own points.
  second->Frequency = 2;
  for (int pass = 0; pass < 2; ++pass) {
    ASSERT_EQ(edge->ApplyControls(500), QV_S_OK);
    EXPECT_EQ(edge->RtCurves[0].ControlPoint, (CVector2{5.5f, 5}));
    EXPECT_EQ(edge->RtCurves[0].AnchorPoint, (CVector2{5, 6}));
    EXPECT_EQ(edge->RtStartPoint, (CVector2{6, 12}));
  }
  edge->RecalculateBound = false;
  EXPECT_EQ(first->ApplyData(), QV_S_OK);
  EXPECT_TRUE(edge->RecalculateBound);

  // Neither control adds anything now, so the start point falls back to the edge's own instead of
  // keeping the last sum.
  first->Active = false;
  second->Keys.clear();
  ASSERT_EQ(edge->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(edge->RtStartPoint, CVector2());
  EXPECT_EQ(second->MorphWeight.value, 0);
}

TEST(EdgeMorphControl, LeavesAnEdgeThatStartsAgain) {
  const auto group = MakeObject<CGroupShape>();
  const auto shape = MakeObject<CShape>();
  const auto edge = MakeObject<CEdge>();
  group->Shapes = {shape};
  shape->Edges = {edge};
  edge->Curves = {{{1, 0}, {1, 1}}};
  Animate<CEdgeMorphControl>(*edge, CStyleWeight{0}, CStyleWeight{1})->Offsets = {{{8, 0}, {8, 0}}};
  const auto expectX = [](const CEdge& evaluated, float x) {
    EXPECT_EQ(evaluated.RtCurves.at(0).AnchorPoint.x, x);
    EXPECT_EQ(evaluated.Bound.Maximum.x, x);
  };
  // The anchor starts at x = 1 and the offset is 8, which gives 1 + 4 = 5 halfway and 9 at the
  // end; the bound has to follow.
  for (const Time time : {500, 1000}) {
    ASSERT_EQ(EvaluateScene(*group, time), QV_S_OK);
    expectX(*edge, time == 500 ? 5 : 9);
  }

  CPointer<CBase> copy;
  ASSERT_EQ(edge->CreateCopy(copy), QV_S_OK);
  auto& still = dynamic_cast<CEdge&>(*copy);
  shape->Edges.emplace_back(&still);
  // With its control gone, the edge may not keep the 9 of the last frame, and neither may the
  // copy, which was made after that frame.
  edge->Controls = nullptr;
  SceneOrder order;
  ASSERT_EQ(order.Find(*group, 0), QV_S_OK);
  ASSERT_EQ(order.Evaluate(0), QV_S_OK);
  expectX(*edge, 1);
  expectX(still, 1);

  still.StartPoint = {0, 7};  // while a host keeps the order
  // The second Evaluate must notice the edited curve without another Find, and leave ReSync false.
  ASSERT_EQ(still.SetCurve(0, {{2, 0}, {3, 0}}), QV_S_OK);
  ASSERT_EQ(order.Evaluate(0), QV_S_OK);
  expectX(still, 3);
  EXPECT_EQ(still.RtStartPoint, still.StartPoint);
  EXPECT_FALSE(still.ReSync);
}

TEST(GradientMorphControl, TakesTheTimeAsItIsAndShiftsTheColoursThatItLeadsTo) {
  const auto style = MakeObject<CGradientFillStyle>();
  style->GradientRecs = {{0.25f, {0.25f, 0.5f, 1, 1}}};
  const auto control = Animate<CGradientMorphControl>(*style, CStyleWeight{0}, CStyleWeight{1});
  control->Offsets = {{0.5f, {0.5f, 0, -1, -0.5f}}, {}};
  // The doubled frequency has no effect here: the weight at 500 is 0.5, so the ratio becomes 0.25
  // + 0.5 * 0.5 = 0.5. The second offset has no record to go with and is passed over.
  control->Frequency = 2;
  ASSERT_EQ(style->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(style->RtGradientRecs[0].Ratio, 0.5f);
  EXPECT_EQ(style->RtGradientRecs[0].Color, (CColor{0.5f, 0.5f, 0.5f, 0.75f}));

  ASSERT_EQ(style->ApplyControls(0), QV_S_OK);
  // It is the colour at full weight that gets inverted: 0.25 + 0.5 = 0.75 becomes 0.25, which is
  // the record's own red, so the offset is 0. Alpha keeps its -0.5.
  EXPECT_EQ(control->AdjustKeyColors({.Invert = true}), QV_S_OK);
  EXPECT_EQ(control->Offsets[0].Color, (CColor{0, 0, 0, -0.5f}));
  style->ReSync = false;
  EXPECT_EQ(control->ApplyData(), QV_S_OK);
  EXPECT_TRUE(style->ReSync);
}

template <typename Control, typename Fill>
void ExpectPlacement() {
  const auto fill = MakeObject<Fill>();
  const auto control = Animate<Control>(*fill, CFillTransform{{0, 0, 0, 1}, {0, 0, 0}, {1, 1, 1}},
                                        CFillTransform{{0, 0, 1, 0}, {8, 12, 0}, {5, 9, 1}});
  // Time 125 counts as 250, a quarter of the way: scale {2, 3, 1}, move {2, 3, 0} and a quarter of
  // the half turn about Z. The scale comes before the turn, so it multiplies the first two rows,
  // and the move stands in the last row.
  control->Frequency = 2;
  ASSERT_EQ(fill->ApplyControls(125), QV_S_OK);
  const float c = std::sqrt(0.5f);  // an eighth of a turn
  const CMatrix4 expected{{2 * c, 2 * c, 0, 0, -3 * c, 3 * c, 0, 0, 0, 0, 1, 0, 2, 3, 0, 1}};
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(fill->RtTransformMatrix.m[i], expected.m[i], 1e-5f) << i;

  const auto copy = CloneOf(*control);
  EXPECT_EQ(copy->Frequency, 2);
  EXPECT_EQ(copy->LocalMatrix, fill->RtTransformMatrix);
}

TEST(FillTransformControls, ScaleTurnAndMoveThePattern) {
  ExpectPlacement<CGradientFillStyleControl, CGradientFillStyle>();
  ExpectPlacement<CBitmapFillStyleControl, CBitmapFillStyle>();
}

TEST(StyleControls, WriteNothingBeforeTheyWereActive) {
  const auto line = MakeObject<CLineStyle>();
  const auto fill = MakeObject<CGradientFillStyle>();
  // Unlike a control switched off after a frame, these have no result to repeat, so the targets
  // keep their 0.5 and identity.
  Animate<CLineStyleControl>(*line, CLineValues(), CLineValues())->Active = false;
  Animate<CFillStyleControl>(*fill, CFillValues(), CFillValues())->Active = false;
  Animate<CGradientFillStyleControl>(*fill, CFillTransform(), CFillTransform())->Active = false;
  line->Opacity = line->RtOpacity = fill->Opacity = fill->RtOpacity = 0.5f;
  fill->TransformMatrix = fill->RtTransformMatrix = CMatrix4::IDENTITY;
  ASSERT_TRUE(line->ApplyControls(0).Ok() && fill->ApplyControls(0).Ok());
  EXPECT_EQ(std::pair(line->RtOpacity, fill->RtOpacity), std::pair(0.5f, 0.5f));
  EXPECT_EQ(fill->RtTransformMatrix, CMatrix4::IDENTITY);
}

// Whether the controls go or only their keys, and also from a copy that hasn't had a frame yet.
TEST(StyleControls, LeaveNothingOfWhatTheyShowed) {
  const auto makeDrawing = [] {
    const auto group = MakeObject<CGroupShape>();
    const auto shape = MakeObject<CShape>();
    const auto line = MakeObject<CLineStyle>();
    const auto fill = MakeObject<CGradientFillStyle>();
    group->Shapes = {shape};
    shape->LineStyles = {line};
    shape->FillStyles = {fill};
    line->Width = 1;
    Animate<CLineStyleControl>(*line, CLineValues{5, {}, 0}, CLineValues{5, {}, 0});
    Animate<CFillStyleControl>(*fill, CFillValues{{}, 0}, CFillValues{{}, 0});
    EXPECT_EQ(EvaluateScene(*group, 0), QV_S_OK);
    EXPECT_EQ(std::pair(line->RtWidth, fill->RtOpacity), std::pair(5.f, 0.f));
    return group;
  };
  const auto removeKeys = [](CTamor& style) {
    if (auto* line = dynamic_cast<CLineStyleControl*>(style.Controls.Get())) line->Keys.clear();
    if (auto* fill = dynamic_cast<CFillStyleControl*>(style.Controls.Get())) fill->Keys.clear();
  };
  const auto removeControls = [](CTamor& style) { style.Controls = nullptr; };
  const std::pair<const char*, std::function<void(CTamor&)>> edits[] = {{"keys", removeKeys},
                                                                        {"controls", removeControls}};
  for (const auto& [what, remove] : edits) {
    for (const bool copies : {false, true}) {
      SCOPED_TRACE(std::string(what) + (copies ? " of a copy" : ""));
      const auto drawing = makeDrawing();
      // The drawing was evaluated before it is cloned, so the clone may start out with the
      // animated values.
      const auto edited = copies ? CloneOf(*drawing) : drawing;
      const CPointer<CLineStyle> line = edited->Shapes[0]->LineStyles[0];
      const CPointer<CFillStyle> fill = edited->Shapes[0]->FillStyles[0];
      remove(*line);
      remove(*fill);
      ASSERT_EQ(EvaluateScene(*edited, 0), QV_S_OK);
      EXPECT_EQ(std::tuple(line->RtWidth, line->RtOpacity, line->RtColor), std::tuple(1, 1, CColor::WHITE));
      EXPECT_EQ(std::pair(fill->RtOpacity, fill->RtColor), std::pair(1.f, CColor::WHITE));
    }
  }
}

TEST(StyleControls, PassOnTheirKeysButNotAllThatTheyEvaluated) {
  const auto style = MakeObject<CLineStyle>();
  const auto edge = MakeObject<CEdge>();
  const auto line = Animate<CLineStyleControl>(*style, CLineValues{1, {}, 0}, CLineValues{3, {}, 0});
  const auto morph = Animate<CEdgeMorphControl>(*edge, CStyleWeight{0}, CStyleWeight{1});
  ASSERT_EQ(line->ApplyControls(1000), QV_S_OK);
  ASSERT_EQ(morph->ApplyControls(1000), QV_S_OK);
  // A clone takes the line's evaluated values along, but of the morph it has the key index and not
  // the weight.
  EXPECT_EQ(CloneOf(*line)->Current.Width, 3);
  EXPECT_EQ(CloneOf(*morph)->MorphWeight.value, 0);
  EXPECT_EQ(CloneOf(*morph)->LastIndex.value, 1);

  ReleaseList released;
  const auto other = MakeObject<CLineStyleControl>();
  EXPECT_EQ(line->AssignTo(morph, released), QV_E_BADFORMAT);
  EXPECT_EQ(line->AssignTo(other, released), QV_S_OK);
  EXPECT_EQ(std::tuple(other->Keys.size(), other->LastIndex.value, other->Current.Width),
            std::tuple(2u, 0, 0));

  line->Keys[1].Time = morph->Keys[1].Time = -100;
  EXPECT_EQ(line->GetEndTime(), 0);
  EXPECT_EQ(morph->GetEndTime(), -100);
}

template <typename Control>
void ExpectRefusal(Result evaluatedWithoutKeys) {
  // A missing target and one of the wrong kind are treated alike. What differs by class is the
  // evaluation without keys; with a key, ApplyData must refuse both.
  const auto node = MakeObject<CNode>();
  for (CTamor* target : {static_cast<CTamor*>(nullptr), static_cast<CTamor*>(node)}) {
    const auto control = MakeObject<Control>();
    control->Object = target;
    EXPECT_EQ(control->ApplyControls(0), evaluatedWithoutKeys) << Control::Info.name;
    EXPECT_EQ(control->ApplyData(), QV_S_FALSE);
    control->Keys.resize(1);
    EXPECT_EQ(control->ApplyData(), QV_E_INVALIDARG);
  }
}

TEST(StyleControls, NeedATargetOfTheirKind) {
  ExpectRefusal<CLineStyleControl>(QV_S_OK);
  // Without keys a fill control reads the style's own values, so it needs the right target even to
  // evaluate.
  ExpectRefusal<CFillStyleControl>(QV_E_INVALIDARG);
  ExpectRefusal<CEdgeMorphControl>(QV_E_INVALIDARG);
  ExpectRefusal<CGradientMorphControl>(QV_E_INVALIDARG);
  ExpectRefusal<CGradientFillStyleControl>(QV_S_OK);
  ExpectRefusal<CBitmapFillStyleControl>(QV_S_OK);
  EXPECT_EQ(MakeObject<CGradientMorphControl>()->AdjustKeyColors({}), QV_E_INVALIDARG);
}

}  // namespace
}  // namespace QV::Testing
