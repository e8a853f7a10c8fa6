/*
 * Checks the bytes that transform controls are saved as, and that a loaded control moves its node
 * as the saved one did. A test fills in a control, writes the expected level by hand with a
 * ByteWriter and passes both to ExpectLevel, which adds the control to the node, puts the levels
 * of its bases in front and compares. ExpectLevel also attaches the control to the scene, so
 * checks that use PlaceAt or load the scene again come after it. Values that differ from the
 * defaults and from one another let a swapped or forgotten field show.
 */
#include <gtest/gtest.h>

#include "engine/controls/transform/blink_control.h"
#include "engine/controls/transform/euler_angles.h"
#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/geometry/geometry_classes.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/filler.h"
#include "tests/engine/core/older_content.h"

namespace QV::Testing {
namespace {

using enum ETransitionType;
using Vector = CVector3<float>;

// Sampling this much ahead of a key must already give what the key gives.
constexpr Time NEARLY = 0.004f;  // within the tolerance

// A scene of a node that the control moves, and of another one that it can follow.
class OlderTransforms : public testing::Test {
 protected:
  // Loading creates objects by class name, so the classes are registered before the first test.
  static void SetUpTestSuite() {
    RegisterCoreClasses();
    RegisterGeometryClasses();
    RegisterTransformClasses();
  }

  // The order matters: ExpectLevel finds the moved node as child 0 and the other one as child 1 of
  // the loaded scene.
  void SetUp() override {
    ASSERT_EQ(scene->AddChild(moved), QV_S_OK);
    ASSERT_EQ(scene->AddChild(other), QV_S_OK);
    other->WorldMatrix.SetTranslation(PLACE);
  }

  // The control has the given level behind those of its bases, and moves the node alike after a load.
  void ExpectLevel(CRTSControl* control, const ByteWriter& level) {
    // Priority and Weight are set here because they are part of the base level written below, as
    // 3.f and 0.5f.
    control->Priority = 3;
    control->Weight = 0.5f;
    ASSERT_EQ(moved->AddControl(control), QV_S_OK);
    ByteWriter levels = TamorLevelWith();
    levels << 2 << 2 << control->Repeat << 3.f << 0.5f << control->Frequency << true << IdOf(moved)
           << uint64_t{0};
    levels << 2 << 2 << control->SlaveMode << level.bytes;
    EXPECT_TRUE(HasRecord(SaveRoot(scene), *control, levels));

    const CPointer<CNode> loaded = ExpectSameAfterLoad(scene.Get());
    ASSERT_TRUE(loaded);
    // The place of the other node was set by hand in SetUp. The loaded one gets the same, so that
    // controls which follow it have the same goal in both scenes.
    loaded->GetChild(1)->WorldMatrix = other->WorldMatrix;
    CSpatial& twin = *loaded->GetChild(0);
    bool moves = false;
    // The times lie before, on, between and after the keys at 10.5 and 100.5 that the tests use.
    for (const Time time : {-5.f, 10.5f, 60.25f, 100.5f, 180.f, 400.f}) {
      // Both nodes start afresh each time, so that nothing left by the previous time can hide or
      // cause a difference.
      twin.Local = moved->Local = {};
      EXPECT_EQ(twin.UpdateControls(time), moved->UpdateControls(time));
      for (int i = 0; i < 16; ++i) EXPECT_NEAR(twin.WorldMatrix.m[i], moved->WorldMatrix.m[i], 1e-4f) << time;
      moves |= moved->WorldMatrix != CMatrix4::IDENTITY;
    }
    // Without this, two controls that do nothing would pass as alike.
    EXPECT_TRUE(moves);
  }

  // Returns the x that the control itself has worked out, not that of the node. The node is reset
  // first so that calls do not build on one another.
  float PlaceAt(CRTSControl& control, Time time) {
    moved->Local = {};
    moved->WorldMatrix = {};
    EXPECT_EQ(control.UpdateControls(time), QV_S_OK);
    return control.WorldMatrix.Translation().x;
  }

  static constexpr Vector PLACE{7, 8, 9};
  const CPointer<CNode> scene = MakeObject<CNode>(), moved = MakeObject<CNode>(), other = MakeObject<CNode>();
  // Pairs of a time and an x: one goes from 1 to 2, the other from 10 to 20, so a result tells
  // which channel it came from.
  const CPointer<CKeyframeControl> first = MakeMove({{0, 1}, {50.5f, 2}}),
                                   second = MakeMove({{0, 10}, {80, 20}});
};

TEST_F(OlderTransforms, Keyframes) {
  const auto control = MakeMove({{10.5f, 1}, {100.5f, 4}});
  const CQuaternion none, turn{0.6f, 0, 0, 0.8f}, stretch{0, 0.6f, 0, 0.8f};
  static_cast<CRts&>(control->RtsKeys[1]) = {-1, {2, 3, 4}, stretch, turn, {4, 0, 0}};
  control->RtsKeys[1].TransitionType = TT_EASE_IN;
  control->Repeat = ERepeatType::RT_CYCLE;
  control->Frequency = 0.5f;
  ByteWriter level;
  // Values are stored field by field, not key by key: a count, then that field of both keys. The
  // two parts of the scale, its sign and its stretch, and the stretch rotation have lists of their
  // own.
  level << 2 << 7 << 2 << none << turn << 2 << Vector{1, 0, 0} << Vector{4, 0, 0};
  level << 2 << Vector::ONE << Vector{2, 3, 4} << 2 << 10.5f << 100.5f << 0 << 0 << 0;
  level << 2 << 0.f << 0.f << 2 << TT_LINEAR << TT_EASE_IN << 2 << none << stretch << 2 << 1.f << -1.f;
  ExpectLevel(control, level);
  // At half frequency 111 becomes 55.5, midway between 10.5 and 100.5. Easing in bends 0.5 to
  // 0.25, and 1 + 3 * 0.25 is 1.75.
  EXPECT_FLOAT_EQ(PlaceAt(*control, 111), 1.75f);

  auto& sticky = control->StickyKeys.emplace_back();
  sticky.Time = 20;
  sticky.Enable = true;
  // Key times are compared after scaling: 40 at half frequency is the 20 of the sticky key, less a
  // difference within the tolerance.
  PlaceAt(*control, 40 - NEARLY);
  EXPECT_TRUE(control->Sticky.Enable);
}

TEST_F(OlderTransforms, Clips) {
  const auto control = MakeObject<CRTSClipControl>();
  ASSERT_EQ(control->AddSource(first, true), QV_S_OK);
  ASSERT_EQ(control->AddSource(second, false), QV_S_OK);
  control->Clips.resize(2);
  CClipKey &a = control->Clips[0], &b = control->Clips[1];
  std::tie(a.Time, a.ClipID, a.LoopCount, a.Padding, a.Persist) = std::tuple(10.5f, 0, 2, 1.5f, true);
  std::tie(b.Time, b.ClipID, b.Frequency, b.EndTime, b.Priority) = std::tuple(100.5f, 1, 2, 0.25f, 4);
  std::tie(b.TransitionRange, b.TransitionType, b.Reverse) = std::tuple(0, TT_EASE_OUT, true);
  ByteWriter level;
  // The times of the clips stand in a list of their own ahead of the keys. The rest is stored key
  // by key, starting with frequency, clip and loop count: 1, 0, 2 for a and 2, 1, 1 for b.
  level << 2 << 4 << 2 << IdOf(first) << IdOf(second) << 2 << 10.5f << 100.5f << 2;
  level << 2 << 0 << 1.f << 0 << 2 << 0.f << 0.f << 200.f << 0.f << 1.5f << true << TT_LINEAR << false;
  level << 2 << 0 << 2.f << 1 << 1 << 0.f << 0.25f << 0.f << 4.f << 0.f << false << TT_EASE_OUT << true;
  ExpectLevel(control, level << 2 << true << false);
  EXPECT_EQ(PlaceAt(*control, a.Time - NEARLY), 1);
  // The second clip plays in reverse and so begins with the last value of its source, 20; with a
  // transition range of 0 nothing of the first clip is mixed in.
  EXPECT_EQ(PlaceAt(*control, b.Time - NEARLY), 20);

  struct : Filler {
    void ObjectMember(std::u16string_view name, CBase*) override { EXPECT_FALSE(name == u"ParentObject"); }
  } inspector;
  // The source does have a parent, so a missing ParentObject member is not just an empty one.
  ASSERT_TRUE(first->HasParentObjects());
  first->DescribeMembers(inspector);
}

TEST_F(OlderTransforms, Switcher) {
  const auto control = MakeObject<CRTSSwitcherControl>();
  for (CRTSControl* channel : {first, second}) ASSERT_EQ(control->AddChannel(channel), QV_S_OK);
  control->Keys.resize(2);
  auto& key = control->Keys[1];
  std::tie(key.Time, key.Channel, key.TransitionType) = std::tuple(100.5f, 1, TT_EASE_IN);
  ByteWriter level;
  // The first key keeps its defaults, which appear as time 0 and channel 0 at the head of the
  // lists.
  level << 1 << 0 << 2 << IdOf(first) << IdOf(second) << 2 << 0.f << 100.5f << 2 << 0 << 1;
  ExpectLevel(control, level << 2 << 1.f << 1.f << 2 << TT_LINEAR << TT_EASE_IN);
}

TEST_F(OlderTransforms, Layers) {
  const auto control = MakeObject<CRTSLayerControl>();
  for (CRTSControl* channel : {first, second}) ASSERT_EQ(control->AddChannel(channel), QV_S_OK);
  control->ChannelWeights.assign(2, {});
  control->ChannelWeights[0].resize(1);
  auto& key = control->ChannelWeights[0][0];
  std::tie(key.Time, key.Weight, key.TransitionType, key.Constraint) =
      std::tuple(10.5f, 0.5f, TT_STEP, 0.25f);
  ByteWriter level;
  // A channel has five lists: the first one holds a single value in each, and the second, which
  // has no keys, ends the level as five counts of 0.
  level << 2 << 6 << 2 << IdOf(first) << IdOf(second) << 1 << 0;
  level << 1 << 10.5f << 1 << 0.5f << 1 << 0.f << 1 << TT_STEP << 1 << 0.25f;
  ExpectLevel(control, level << 0 << 0 << 0 << 0 << 0);
}

TEST_F(OlderTransforms, Blink) {
  const auto control = MakeObject<CBlinkControl>();
  control->Dst = other.Get();
  control->Offset = {0.6f, 0, 0, 0.8f};
  control->Keys = {{10.5f, 0.25f, TT_LINEAR}, {100.5f, 1, TT_EASE_OUT}};
  ByteWriter level;
  // The offset is written with its last component first: 0.8, then 0.6, 0, 0.
  level << 1 << 1 << IdOf(other) << 0.8f << 0.6f << 0.f << 0.f << false << CMatrix4::IDENTITY;
  ExpectLevel(control, level << 2 << 10.5f << 100.5f << 2 << 0.25f << 1.f << 2 << TT_LINEAR << TT_EASE_OUT);
}

TEST_F(OlderTransforms, LookAt) {
  const auto control = MakeObject<CLookAtControl>();
  auto& key = control->Keys.emplace_back();
  std::tie(key.Time, key.Weight, key.TransitionType) = std::tuple(100.5f, 0.75f, TT_EASE_IN);
  key.LeftConstriant = key.RightConstriant = key.UpConstriant = key.DownConstriant = PI / 2;
  key.LookDir = Vector::UNIT_X;
  key.UpDir = Vector::UNIT_Z;
  key.TargetObject = other.Get();
  // The level holds the offset as Euler angles. A negative zero equals zero but has other bytes,
  // so the expected angles come from the conversion itself.
  const Vector angles = Matrix3ToEulerAngles(CMatrix3::IDENTITY, EEulerOrder::ZYX);  // zeros have signs
  ByteWriter level;
  level << 2 << 3 << 1 << 100.5f << 1 << key.LookDir << key.UpDir << angles << 0 << 0.75f << 0.5f;
  ExpectLevel(control, level << TT_EASE_IN << IdOf(other) << uint64_t{0});

  // A quarter turn about Y is where ZYX angles become ambiguous. Matrices are compared, since
  // different angles, or a quaternion and its negative, can stand for the same turn.
  for (const Vector& axis : {Vector{1, 2, 3}, Vector::UNIT_X, Vector::UNIT_Y, Vector::UNIT_Z}) {
    key.Offset = CQuaternion::MakeRotationAxis(axis, PI / 2);
    const CPointer<CNode> loaded = ExpectSameAfterLoad(scene.Get());
    const CMatrix3 turn =
        dynamic_cast<CLookAtControl&>(*loaded->GetChild(0)->Controls).Keys[0].Offset.ToMatrix3();
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(turn.m[i], key.Offset.ToMatrix3().m[i], 1e-3f);
  }
}

TEST_F(OlderTransforms, Link) {
  const auto control = MakeObject<CLinkControl>();
  auto& key = control->Keys.emplace_back();
  key.Time = 10.5f;
  key.LinkObject = other.Get();
  key.Adjust = {1, {2, 2, 5}, CQuaternion::MakeRotationAxis({1, 2, 3}, 2), {0.6f, 0, 0, 0.8f}, {1, 2, 3}};
  ByteWriter level;
  // Adjust is written as one matrix, so loading has to split it into scale, rotations and place
  // again.
  level << 2 << 5 << 1 << RtsToMatrix(key.Adjust) << 1 << IdOf(other) << 1 << 10.5f << 1 << true;
  ExpectLevel(control, level << 1 << 0 << 1 << CMatrix4::IDENTITY);
  // The other node stands at x = 7 and is not turned, so the 1 of Adjust is simply added.
  EXPECT_EQ(PlaceAt(*control, key.Time - NEARLY), 8);
}

TEST_F(OlderTransforms, Path) {
  const auto path = MakeObject<CPath>();
  path->CtrlXYZ = {{2, 0, 0}, {12, 0, 0}};
  path->CtrlUp.resize(2);
  const CPointer<CPath> built = SaveAndLoad(path.Get());
  // The path is added as a third child, which leaves the two that ExpectLevel looks up where they
  // are.
  ASSERT_EQ(scene->AddChild(built), QV_S_OK);
  const auto control = MakeObject<CPathControl>();
  auto& key = control->Keys.emplace_back();
  std::tie(key.Time, key.PathTime, key.TransitionType) = std::tuple(10.5f, 0.5f, TT_EASE_IN);
  std::tie(key.AlignAxis, key.FollowTerrain) = std::tuple(EAlignAxis::ZAxis, true);
  key.RefPath = built.Get();
  ByteWriter level;
  ExpectLevel(control,
              level << 1 << 0 << 1 << 10.5f << 1 << IdOf(built) << 0.5f << TT_EASE_IN << 2 << false << true);
  // Halfway along a path from x = 2 to 12.
  EXPECT_NEAR(PlaceAt(*control, key.Time - NEARLY), 7, 0.01f);
}

}  // namespace
}  // namespace QV::Testing
