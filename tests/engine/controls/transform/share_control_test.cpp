/*
 * Checks how a share control builds a node's transform out of weighted parts of other nodes'
 * transforms. The scene has one node with the control and two possible references, the first of
 * them already in use. Tests set the references' transforms, switch parts of a share on with a
 * weight, and compare the node's local transform after an update. Rotations are covered as twist
 * and swing and also as changes from a rest pose; the last test reads older byte layouts.
 */
#include "engine/controls/transform/share_control.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/euler_angles.h"
#include "engine/core/math/angle.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

struct Scene {
  CPointer<CNode> node = MakeObject<CNode>(), first = MakeObject<CNode>(), second = MakeObject<CNode>();
  CPointer<CShareControl> control = MakeObject<CShareControl>();

  Scene() {
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    control->Shares.resize(1);
    control->Shares[0].Reference = first;
  }
  // The result refers to the node's own transform, so it changes with the next update.
  const CRts& Update() {
    EXPECT_EQ(node->UpdateControls(0), QV_S_OK);
    return node->Local;
  }
  // Matrices are compared because a quaternion and its negative are the same rotation but differ
  // in every number.
  void ExpectRotation(const CQuaternion& rotation) {
    const CMatrix3 expected = rotation.ToMatrix3(), actual = Update().Rotate.ToMatrix3();
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(actual.m[i], expected.m[i], 1e-5f) << i;
  }
};

CQuaternion Turn(const Vector& axis, float angle) {
  return CQuaternion::MakeRotationAxis(axis, angle);
}

TEST(ShareControl, AddsUpScalesAndTranslations) {
  Scene scene;
  scene.node->Basis.Translate = {7, 8, 9};
  scene.first->Local.Translate = {4, 6, 8};
  scene.first->Local.Scale = {2, 2, 2};
  scene.second->Local.Scale = {4, 4, 4};
  // With no part active the node keeps its basis, whatever the reference does.
  EXPECT_EQ(scene.Update().Translate, (Vector{7, 8, 9}));

  CShareControl::CShare& share = scene.control->Shares[0];
  // Once one translation part is active, the sum takes the place of the whole basis translation: x
  // is 4 * 0.5 = 2, and y and z are 0 and no longer 8 and 9.
  share.TX = {true, 0.5f};
  EXPECT_EQ(scene.Update().Translate, (Vector{2, 0, 0}));
  // Negative weights are allowed and give 8 * -1 = -8. The scale stays at one, as its own part is
  // not active yet.
  share.TZ = {true, -1};
  EXPECT_EQ(scene.Update().Translate, (Vector{2, 0, -8}));
  EXPECT_EQ(scene.node->Local.Scale, Vector::ONE);

  scene.control->Shares.resize(2);
  scene.control->Shares[1].Reference = scene.second;
  // The weighted scales are added: 2 * 0.5 + 4 * 0.5 = 3.
  for (CShareControl::CShare& each : scene.control->Shares) each.S = {true, 0.5f};
  EXPECT_EQ(scene.Update().Scale, (Vector{3, 3, 3}));

  // The scale offset multiplies, 3 * (1, 2, 3), while the translation offset is added.
  scene.control->SOffset = {1, 2, 3};
  scene.control->TOffset = {0, 1, 0};
  EXPECT_EQ(scene.Update().Scale, (Vector{3, 6, 9}));
  EXPECT_EQ(scene.node->Local.Translate, (Vector{2, 1, -8}));
}

TEST(ShareControl, SharesTwistAndSwing) {
  Scene scene;
  CShareControl::CShare& share = scene.control->Shares[0];
  // This rotation must not show while a share is active, and must be back once none is.
  scene.node->Basis.Rotate = Turn(Vector::UNIT_X, 1);
  const struct {
    ETwistAxis type;
    Vector axis, across;
  } cases[] = {{ETwistAxis::AxisX, Vector::UNIT_X, Vector::UNIT_Y},
               {ETwistAxis::AxisY, Vector::UNIT_Y, Vector::UNIT_Z},
               {ETwistAxis::AxisZ, Vector::UNIT_Z, Vector::UNIT_X}};
  for (const auto& [type, axis, across] : cases) {
    // The reference twists by 1.2 about the chosen axis and swings by 0.8 about one at right
    // angles to it, so each part can be told from the other by its angle.
    scene.first->Local.Rotate = MultiplyQuaternion(Turn(across, 0.8f), Turn(axis, 1.2f));  // twists first
    share.AxisType = type;
    share.RY = {true, 1};
    share.RXZ = {false, 1};
    scene.ExpectRotation(scene.first->Local.Rotate);  // one flag stands for both weights
    // RXZ weighs the swing and RY the twist. With the swing at 0 the pure twist is left, and half
    // its weight gives 0.6; the swing alone at half weight gives 0.4.
    share.RXZ.Weight = 0;
    scene.ExpectRotation(Turn(axis, 1.2f));
    share.RY.Weight = 0.5f;
    scene.ExpectRotation(Turn(axis, 0.6f));
    share.RY.Weight = 0;
    share.RXZ.Weight = 0.5f;
    scene.ExpectRotation(Turn(across, 0.4f));
  }
  share.RY.Active = false;
  scene.ExpectRotation(scene.node->Basis.Rotate);
}

// In offset mode what counts is how far the reference has turned from its basis. As its local
// rotation is rest times moved, just moved is applied to the node's own basis.
TEST(ShareControl, CountsRotationsFromRest) {
  Scene scene;
  const CQuaternion rest = QuaternionFromEulerAngles({1, 2, 3}),
                    own = QuaternionFromEulerAngles({-1, 0.5f, 0});
  const CQuaternion moved = QuaternionFromEulerAngles({0.2f, 0.3f, 0.4f});
  scene.control->Shares[0].RY.Active = true;
  scene.control->OffsetMode = true;
  scene.node->Basis.Rotate = own;
  scene.first->Basis.Rotate = rest;
  scene.first->Local.Rotate = MultiplyQuaternion(rest, moved);
  scene.ExpectRotation(MultiplyQuaternion(own, moved));
  // A share without a reference adds nothing, so the node is at its own basis again; the rotation
  // offset is then applied on top of that.
  scene.control->Shares[0].Reference = nullptr;
  scene.ExpectRotation(own);
  scene.control->ROffset = {0.1f, 0.2f, 0.3f};
  scene.ExpectRotation(MultiplyQuaternion(own, QuaternionFromEulerAngles({0.1f, 0.2f, 0.3f})));
}

// The references had a list of their own, and one weight was for all translations.
TEST(ShareControl, LoadsOldLayouts) {
  for (const int minor : {0, 1, 2, 3, 4, 5}) {
    ByteWriter levels;
    levels << TransformLevels() << 2 << minor;
    if (minor < 2) levels << 1 << 0;
    else if (minor < 5) levels << 1 << uint64_t{0};
    levels << 1;
    if (minor < 3) levels << 9 << 1 << 1.f << 0 << 2.f << 1 << 3.f << 0 << 4.f << 2;
    else if (minor < 5) levels << 9 << false << 2.f << true << 1.f << false << 4.f << true << 3.f << 2;
    else
      levels << false << 2.f << true << 1.f << false << 4.f << true << 3.f << true << 3.f << true << 3.f << 2;
    if (minor == 5) levels << uint64_t{0};
    if (minor > 0) levels << Vector{1, 2, 3} << Vector{4, 5, 6} << Vector{7, 8, 9};
    const auto control = LoadControl<CShareControl>(levels.bytes);
    ASSERT_TRUE(control) << minor;
    ASSERT_EQ(control->Shares.size(), 1u);
    const CShareControl::CShare& share = control->Shares[0];
    const auto expect = [minor](const CShareControl::CPart& part, bool active, float weight) {
      EXPECT_EQ(part.Active, active) << minor;
      EXPECT_EQ(part.Weight, weight) << minor;
    };
    expect(share.RY, true, 1);
    expect(share.RXZ, false, 2);
    // Where one flag and weight stood for all translations, they must be spread over the three
    // axes.
    for (const auto& part : {share.TX, share.TY, share.TZ}) expect(part, true, 3);
    expect(share.S, false, 4);
    EXPECT_EQ(share.AxisType, ETwistAxis::AxisZ);
    // Offsets are written from minor 1 on, with the translation last; without them it stays zero.
    EXPECT_EQ(control->TOffset.z, minor > 0 ? 9 : 0);
    EXPECT_FALSE(control->OffsetMode);
  }
  ByteWriter tooShort;
  // One share is counted but the list of references is empty, and that has to make the load fail.
  // The 40 bytes are as much as the ten values of a share take in this layout.
  tooShort << TransformLevels() << 2 << 0 << 0 << 1 << Bytes(40);
  EXPECT_FALSE(LoadControl<CShareControl>(tooShort.bytes));
}

}  // namespace
}  // namespace QV
