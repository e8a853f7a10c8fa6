#include "engine/controls/transform/keyframe_control.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/controls/transform/keyframe_clip_control.h"
#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/rts_offset_control.h"
#include "engine/core/math/angle.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

TEST(KeyframeControl, MovesItsTargetFromKeyToKey) {
  const auto parent = MakeObject<CNode>(), node = MakeObject<CNode>();
  ASSERT_EQ(parent->AddChild(node), QV_S_OK);
  parent->WorldMatrix.SetTranslation({0, 100, 0});
  const auto control = MakeMove({{0, 0}, {1000, 10}, {2000, 20}});
  ASSERT_EQ(node->AddControl(control), QV_S_OK);
  control->RtsKeys[2].TransitionType = ETransitionType::TT_STEP;
  using enum ERepeatType;
  const struct {
    Time time;
    float x, frequency;
    ERepeatType repeat;
  } cases[] = {
      {250, 2.5f, 1, RT_CLAMP}, {1000, 10, 1, RT_CLAMP},  {1999, 10, 1, RT_CLAMP},
      {2000, 20, 1, RT_CLAMP},  {9999, 20, 1, RT_CLAMP},  {-5, 0, 1, RT_CLAMP},
      {100, 5, 5, RT_CLAMP},    {2250, 2.5f, 1, RT_WRAP}, {3250, 7.5f, 1, RT_CYCLE},
  };
  for (const auto& [time, x, frequency, repeat] : cases) {
    control->Frequency = frequency;
    control->Repeat = repeat;
    ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
    EXPECT_FLOAT_EQ(node->Local.Translate.x, x) << time;
    EXPECT_FLOAT_EQ(node->WorldMatrix.Translation().x, x) << time;
    EXPECT_FLOAT_EQ(node->WorldMatrix.Translation().y, 100);
  }

  control->Active = false;
  EXPECT_EQ(control->UpdateControls(0), QV_S_FALSE);
  control->Active = true;
  ASSERT_EQ(control->SetTarget(nullptr), QV_S_OK);
  EXPECT_EQ(control->UpdateControls(0), QV_E_INVALIDARG);
}

TEST(KeyframeControl, WithoutKeysFollowsItsSlaveMode) {
  const auto parent = MakeObject<CNode>(), node = MakeObject<CNode>();
  ASSERT_EQ(parent->AddChild(node), QV_S_OK);
  parent->WorldMatrix.SetTranslation({0, 100, 0});
  node->Basis.Translate = {1, 0, 0};
  const auto control = MakeMove({});
  ASSERT_EQ(node->AddControl(control), QV_S_OK);
  const std::pair<ESlaveMode, Vector> cases[] = {{ESlaveMode::SM_DEFAULT_BASIS, {1, 100, 0}},
                                                 {ESlaveMode::SM_IDENTITY_LOCAL, {0, 100, 0}},
                                                 {ESlaveMode::SM_CURRENT_WORLD, {1, 100, 0}}};
  for (const auto& [mode, place] : cases) {
    control->SlaveMode = mode;
    ASSERT_EQ(node->UpdateControls(0), QV_S_OK);
    EXPECT_EQ(node->WorldMatrix.Translation(), place);
  }
}

// A control with nothing to show leaves its target where a host has put it, but not where it has put it
// itself.
TEST(TransformControls, KeepThePlaceThatAHostHasGiven) {
  const auto still = MakeMove({});
  still->SlaveMode = ESlaveMode::SM_CURRENT_WORLD;
  const auto link = MakeObject<CLinkControl>();
  const auto leader = MakeObject<CNode>();
  leader->WorldMatrix.SetTranslation({100, 0, 0});
  link->Keys.emplace_back().Time = 1000;
  link->Keys[0].LinkObject = leader;
  const CPointer<CRTSControl> controls[] = {still, link, MakeObject<CLookAtControl>(),
                                            MakeObject<CPathControl>()};
  for (CRTSControl* control : controls) {
    SCOPED_TRACE(control->GetClassInfo().name);
    const auto node = MakeObject<CNode>();
    node->Basis.Translate = {1, 0, 0};
    ASSERT_EQ(node->AddControl(control), QV_S_OK);
    for (const Time time : {0, 2000, 0}) ASSERT_TRUE(node->UpdateControls(time).Ok());
    EXPECT_EQ(node->Local.Translate.x, 1);

    node->Local.Translate.x = 7;  // dragged
    node->WorldMatrix.SetTranslation({7, 0, 0});
    for (int frame = 0; frame < 2; ++frame) {
      ASSERT_TRUE(node->UpdateControls(0).Ok());
      EXPECT_EQ(node->Local.Translate.x, 7);
      EXPECT_EQ(node->WorldMatrix.Translation().x, 7);
    }
    for (float* x : {&node->Local.Translate.x, &node->WorldMatrix.m[12]}) {
      *x = NAN;
      ASSERT_TRUE(node->UpdateControls(0).Ok());
      EXPECT_EQ(node->WorldMatrix.Translation().x, 7);
    }
    for (const float x : {8, 9}) {
      node->WorldMatrix.SetTranslation({x, 0, 0});  // by physics, which knows the world alone
      for (int frame = 0; frame < 2; ++frame) {
        ASSERT_TRUE(node->UpdateControls(0).Ok());
        EXPECT_EQ(node->WorldMatrix.Translation().x, x);
      }
      node->Local = node->Basis;  // put back
      for (int frame = 0; frame < 2; ++frame) {
        ASSERT_TRUE(node->UpdateControls(0).Ok());
        EXPECT_EQ(node->WorldMatrix.Translation().x, 1);
      }
    }
  }
}

// Physics places both in the world, while what carries them turns.
TEST(TransformControls, KeepTheirPlacesBelowEachOther) {
  const auto platform = MakeObject<CNode>(), body = MakeObject<CNode>(), arm = MakeObject<CNode>();
  const auto turn = MakeMove({{0, 0}, {1000, 50}});
  turn->RtsKeys[1].Rotate.SetRotationAxis({1, 2, 3}, 2);
  ASSERT_TRUE(platform->AddChild(body).Ok() && body->AddChild(arm).Ok() && platform->AddControl(turn).Ok());
  for (CNode* node : {body.Get(), arm.Get()}) {
    const auto still = MakeMove({});
    still->SlaveMode = ESlaveMode::SM_CURRENT_WORLD;
    ASSERT_TRUE(node->AddControl(still).Ok() && node->UpdateControls(0).Ok());
  }
  for (Time time = 50; time < 1000; time += 50) {
    const float step = static_cast<float>(time) / 100;
    CRts place;
    place.Translate = {step, 5, 0};
    for (CNode* node : {body.Get(), arm.Get()}) {
      place.Rotate.SetRotationAxis({0, 1, node == arm ? -1.f : 1.f}, step);
      node->WorldMatrix = RtsToMatrix(place);
    }
    const CMatrix4 places[] = {body->WorldMatrix, arm->WorldMatrix};
    ASSERT_TRUE(platform->UpdateControls(time).Ok() && body->UpdateControls(time).Ok() &&
                arm->UpdateControls(time).Ok());
    EXPECT_THAT(body->WorldMatrix, NearMatrix(places[0], 1e-4f));
    EXPECT_THAT(arm->WorldMatrix, NearMatrix(places[1], 1e-4f));
  }
}

TEST(TransformControls, TakeOnlyWhatAHostHasChanged) {
  const auto still = MakeMove({});
  still->SlaveMode = ESlaveMode::SM_CURRENT_WORLD;
  const auto turn = MakeObject<CRTSOffsetControl>();
  turn->RotateOffset = {0, 0, 0.2f};
  const auto node = MakeObject<CNode>();
  ASSERT_TRUE(node->AddControl(still).Ok() && node->AddControl(turn).Ok());
  ASSERT_TRUE(node->UpdateControls(0).Ok());
  const CQuaternion turned = node->Local.Rotate;
  node->Local.Scale = {2, 2, 2};
  for (int step = 1; step < 5; ++step) {
    if (step % 2) node->Local.Translate.x = step;  // dragged
    else node->WorldMatrix.SetTranslation({static_cast<float>(step), 0, 0});
    ASSERT_TRUE(node->UpdateControls(0).Ok());
    EXPECT_EQ(node->Local.Translate.x, step);
    EXPECT_EQ(node->Local.Rotate, turned);
    EXPECT_EQ(node->Local.Scale, (Vector{2, 2, 2}));
  }
}

TEST(KeyframeControl, SwitchesTheStickyRange) {
  const auto node = MakeObject<CNode>();
  const auto control = MakeMove({});
  ASSERT_EQ(node->AddControl(control), QV_S_OK);
  control->StickyKeys.resize(3);
  const std::pair<Time, bool> keys[] = {{0, true}, {500, true}, {800, false}};
  for (size_t i = 0; i < 3; ++i)
    std::tie(control->StickyKeys[i].Time, control->StickyKeys[i].Enable) = keys[i];
  const struct {
    Time time;
    bool enable;
    Time start, end;
  } cases[] = {{600, true, 500, 800}, {900, false, 800, TIME_ENDLESS}, {0, true, 0, 800}};
  for (const auto& [time, enable, start, end] : cases) {
    ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
    EXPECT_EQ(node->Sticky.Enable, enable) << time;
    EXPECT_EQ(node->Sticky.Start, start) << time;
    EXPECT_EQ(node->Sticky.End, end) << time;
  }
  ASSERT_EQ(node->UpdateControls(-10), QV_S_OK);
  EXPECT_FALSE(node->Sticky.Enable);
}

TEST(KeyframeControl, TransformsItsKeys) {
  const auto control = MakeMove({{0, 1}, {100, 2}});
  EXPECT_EQ(control->OffsetKeyTranslations({0, 5, 0}), 2u);
  EXPECT_EQ(control->RtsKeys[1].Translate, (Vector{2, 5, 0}));
  CRts turn;
  turn.Rotate = CQuaternion::MakeRotationAxis(Vector::UNIT_Z, PI / 2);
  EXPECT_EQ(control->TransformKeys(turn), 2u);
  EXPECT_NEAR(control->RtsKeys[1].Translate.x, -5, 1e-5f);
  EXPECT_NEAR(control->RtsKeys[1].Translate.y, 2, 1e-5f);
  control->Frequency = 2;
  control->BakeFrequency();
  EXPECT_EQ(control->RtsKeys[1].Time, 50);
  EXPECT_EQ(control->Frequency, 1);
}

// The lists of the old layouts, in their order. Quaternions have w first before version 2.06.
struct OldKeyframes {
  int minor;
  std::initializer_list<float> times, rotationTimes, positionTimes, scaleTimes;
  std::initializer_list<CQuaternion> rotations;
  std::initializer_list<Vector> positions, scales;

  CPointer<CKeyframeControl> Load(float frequency = 1) const {
    ByteWriter levels;
    levels << TransformLevels(frequency) << 2 << minor;
    if (minor == 0) levels << CMatrix4() << true;
    WriteList(levels, rotations);
    WriteList(levels, positions);
    WriteList(levels, scales);
    for (const auto& list : {times, rotationTimes, positionTimes, scaleTimes}) WriteList(levels, list);
    if (minor == 0) levels << 0;
    if (minor >= 2) levels << 0 << 0;
    if (minor >= 6) WriteList(levels, {CQuaternion(), CQuaternion()});
    if (minor >= 7) WriteList(levels, {-1.f, 1.f});
    return LoadControl<CKeyframeControl>(levels.bytes);
  }
};

TEST(KeyframeControl, LoadsOldLayouts) {
  const CQuaternion wFirst{1, 0, 0, 0}, wLast{0, 0, 0, 1};
  const Vector one{1, 1, 1};
  for (const int minor : {0, 1, 2, 3, 4, 5, 6, 7}) {
    const CQuaternion none = minor < 6 ? wFirst : wLast;
    const auto control =
        OldKeyframes{minor, {0, 1000.4f}, {}, {}, {}, {none, none}, {{1, 2, 3}, {4, 5, 6}}, {one, one}}.Load(
            2);
    ASSERT_TRUE(control) << minor;
    ASSERT_EQ(control->RtsKeys.size(), 2u) << minor;
    const auto& key = control->RtsKeys[1];
    EXPECT_EQ(key.Time, minor < 4 ? 500 : 1000) << minor;
    EXPECT_EQ(control->Frequency, minor < 4 ? 1 : 2) << minor;
    EXPECT_EQ(key.Rotate, CQuaternion()) << minor;
    EXPECT_EQ(key.Translate, (Vector{4, 5, 6})) << minor;
    EXPECT_EQ(control->RtsKeys[0].Sign, minor < 7 ? 1 : -1) << minor;
  }

  // Three tracks with times of their own.
  const auto merged = OldKeyframes{5, {}, {0, 100}, {50}, {}, {wFirst, wFirst}, {{1, 2, 3}}, {}}.Load();
  ASSERT_TRUE(merged);
  ASSERT_EQ(merged->RtsKeys.size(), 3u);
  EXPECT_EQ(merged->RtsKeys[1].Time, 50);
  EXPECT_EQ(merged->RtsKeys[2].Translate, (Vector{1, 2, 3}));
  EXPECT_EQ(merged->RtsKeys[2].Scale, one);

  // A list that is too short for its times.
  EXPECT_FALSE((OldKeyframes{5, {0, 100}, {}, {}, {}, {wFirst}, {one, one}, {one, one}}.Load()));
  EXPECT_FALSE((OldKeyframes{5, {}, {0, 100}, {}, {}, {wFirst}, {}, {}}.Load()));
}

// Files of the oldest control level kept the time at which a control starts in place of its weight.
TEST(KeyframeClipControl, LoadsClipsFromTheirOldStart) {
  const auto load = [](int controlMinor) {
    ByteWriter levels;
    levels << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0};
    levels << 2 << controlMinor << 1;
    if (controlMinor == 0) levels << 10.f << 0.f << 0.f;
    else levels << 0.f << 10.f;
    levels << 1.f << true;
    if (controlMinor < 2) levels << 0 << 0;
    else levels << uint64_t{0} << uint64_t{0} << 0;
    levels << 2 << 2 << 0 << 3 << 0 << 0 << 0;
    std::array<char, 32> name{'c', 'l', 'i', 'p'};
    levels << 1 << 9 << 1 << name << 3 << 2 << 100.f << 200.f << 1 << 7 << 8 << 9;
    return LoadControl<CKeyframeClipControl>(levels.bytes);
  };
  for (const int minor : {0, 4}) {
    const auto control = load(minor);
    ASSERT_TRUE(control) << minor;
    ASSERT_EQ(control->NamedClips.size(), 1u);
    EXPECT_EQ(std::u16string(control->NamedClips[0].Name.data()), u"clip");
    EXPECT_EQ(control->NamedClips[0].BeginTime, minor == 0 ? 90 : 100);
    EXPECT_EQ(control->NamedClips[0].EndTime, minor == 0 ? 190 : 200);
    EXPECT_EQ(control->Placements[0].LoopCount, 9);
    const auto again = SaveAndLoad(control.Get());
    ASSERT_TRUE(again);
    EXPECT_EQ(again->NamedClips[0].BeginTime, control->NamedClips[0].BeginTime);
  }

  const auto control = load(4);
  CPointer<CBase> copy;
  ASSERT_EQ(control->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CControl&>(*copy).Repeat, ERepeatType::RT_CLAMP);
  ReleaseList released;
  EXPECT_EQ(control->AssignTo(copy, released), QV_E_INVALIDARG);
}

}  // namespace
}  // namespace QV
