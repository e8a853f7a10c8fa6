/*
 * Checks how a camera turns its local eye into a world eye, and how it loads, copies and clones.
 * The camera tests mostly set fields such as WorldMatrix and EyeLocation by hand and read the
 * results after UpdateControls. The loading test writes a level value by value with ByteWriter and
 * reads the fields back from the object that LoadLevel returns. The last two tests call
 * CameraEyeToRts without a camera, first with numbers that can be worked out by hand, then with
 * random rotations.
 */
#include "engine/scene/cameras/camera.h"

#include <gtest/gtest.h>

#include "engine/core/animation/control.h"
#include "engine/core/math/angle.h"
#include "tests/engine/core/math/near.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

TEST(Camera, TurnsItsEyeIntoTheWorld) {
  const auto camera = MakeObject<CCamera>();
  // All steps share one camera, so a field set for one step stays in force in the later ones.
  const auto expectWorldEye = [&](const Vector& location, const Vector& up, const Vector& direction) {
    EXPECT_EQ(camera->UpdateControls(0), QV_S_OK);
    EXPECT_THAT(camera->WorldEyeLocation, Near(location));
    EXPECT_THAT(camera->WorldEyeUp, Near(up));
    EXPECT_THAT(camera->WorldEyeDirection, Near(direction));
  };
  camera->Update = true;
  expectWorldEye({0, 0, 0}, {0, 1, 0}, {0, 0, -1});

  // A quarter turn about X takes Y to Z; the scale along Z tilts a normal away from it.
  const CMatrix3 turn = Matrix3FromAxisAngle(Vector::UNIT_X, HALF_PI);
  camera->EyeLocation = {0, 1, 0};
  // The eye (0, 1, 0) is scaled to (0, 2, 0), turned to (0, 0, 2) and moved by (1, 2, 3) to (1, 2,
  // 5). The two directions are turned too but stay at length one.
  camera->WorldMatrix = ComposeScaledMatrix(turn, {1, 2, 3}, {2, 2, 2});
  expectWorldEye({1, 2, 5}, {0, 0, 1}, {0, 1, 0});
  camera->WorldMatrix = ComposeScaledMatrix(CMatrix3::IDENTITY, {}, {1, 1, 2});
  // Directions go through the inverse scale: (0, -3, -8) becomes (0, -3, -4), which has length 5
  // and so gives (0, -0.6, -0.8).
  camera->EyeTarget = {0, -3, -8};
  expectWorldEye({0, 1, 0}, {0, 1, 0}, {0, -0.6f, -0.8f});

  const auto target = MakeObject<CCameraTarget>();
  target->WorldMatrix.SetTranslation({0, 1, -10});
  EXPECT_EQ(camera->SetCameraTarget(target), QV_S_OK);
  // In free mode a target has no effect. Without it the direction runs from the eye at (0, 1, 0)
  // to the target at (0, 1, -10).
  expectWorldEye({0, 1, 0}, {0, 1, 0}, {0, -0.6f, -0.8f});
  camera->FreeMode = false;
  expectWorldEye({0, 1, 0}, {0, 1, 0}, {0, 0, -1});
  // A scale of zero has no inverse. The up vector must then be zero, while the direction still
  // comes from the target's place.
  camera->WorldMatrix = ComposeScaledMatrix(CMatrix3::IDENTITY, {}, {1, 1, 0});
  expectWorldEye({0, 1, 0}, {0, 0, 0}, {0, 0, -1});
}

// Computes the world eye in the camera's place.
class CEyeControl : public Stored<CEyeControl, CControl, "CEyeControl", 1, 0> {
 public:
  Result UpdateControls(Time) override { return QV_S_OK; }
  Result ApplyControls(Time) override { return QV_S_FALSE; }
  Result ApplyTransform() override {
    auto& camera = dynamic_cast<CCamera&>(*Object);
    camera.WorldEyeLocation = {7, 7, 7};
    camera.Update = true;
    return QV_S_OK;
  }
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return 0; }
};

TEST(Camera, LeavesItsWorldEyeToAControl) {
  const auto camera = MakeObject<CCamera>();
  ASSERT_EQ(camera->AddControl(MakeObject<CEyeControl>()), QV_S_OK);
  EXPECT_EQ(camera->UpdateControls(0), QV_S_OK);
  // Without the control the eye would be at the origin, as in the first test, so these values also
  // show that the camera didn't overwrite them afterwards.
  EXPECT_EQ(camera->WorldEyeLocation, (Vector{7, 7, 7}));
}

TEST(Camera, ComesAfterItsTarget) {
  const auto camera = MakeObject<CCamera>();
  const auto target = MakeObject<CCameraTarget>();
  EXPECT_EQ(camera->SetCameraTarget(target), QV_S_OK);
  DepthCounter depth = 0;
  EXPECT_EQ(camera->GetDataUpdateDepthWithParent(0, depth), QV_S_OK);
  // The target adds one to a depth that starts at 0.
  EXPECT_EQ(depth, 1);
  std::vector<CSpatial*> objects;
  EXPECT_EQ(camera->CollectObjects(objects), QV_S_OK);
  EXPECT_EQ(objects, (std::vector<CSpatial*>{camera, target}));
  camera->WorldMatrix.SetTranslation({4, 5, 6});
  EXPECT_EQ(camera->ComputeBoundingBox(), QV_S_OK);
  EXPECT_EQ(camera->WorldBound.Centre, (Vector{4, 5, 6}));
}

TEST(Camera, SharesItsTargetWithACopyButNotWithAClone) {
  const auto camera = MakeObject<CCamera>();
  EXPECT_EQ(camera->SetCameraTarget(MakeObject<CCameraTarget>()), QV_S_OK);
  camera->Update = true;
  CPointer<CBase> copy, clone;
  ASSERT_EQ(camera->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CCamera&>(*copy).Target, camera->Target);
  // The copy points to the same target but doesn't take over the Update flag.
  EXPECT_FALSE(dynamic_cast<CCamera&>(*copy).Update);
  PointerMap map;
  ASSERT_EQ(camera->CloneWithMap(clone, map), QV_S_OK);
  // The map leads from each original to its clone, and at() throws if the target wasn't cloned
  // along with the camera.
  EXPECT_EQ(dynamic_cast<CCamera&>(*clone).Target, map.at(camera->Target));
}

TEST(Camera, LoadsOldLayouts) {
  for (const int version : {109, 200, 201}) {
    ByteWriter level;
    level << version / 100 << version % 100;
    // Each float equals its index, so a field tells where it was read: VolumeB is number 6 and
    // EyeTarget takes the last three.
    for (int i = 0; i < 16; ++i) level << static_cast<float>(i);
    level << false << true;
    // The link to the target grew from four to eight bytes with 2.01; zero links to nothing.
    if (version >= 201) level << uint64_t{0};
    else level << 0;
    if (version >= 200) level << 20.f << 21.f << 22.f << 3;
    const auto camera = LoadLevel<CCamera>(99, level);
    ASSERT_TRUE(camera) << version;
    EXPECT_EQ(camera->VolumeB, 6);
    EXPECT_EQ(camera->EyeTarget, (Vector{13, 14, 15}));
    EXPECT_FALSE(camera->Perspective || camera->Lock);
    EXPECT_TRUE(camera->FreeMode);
    EXPECT_EQ(camera->DofEffect, version >= 200 ? EDofEffect::DOF_Hybrid : EDofEffect::DOF_None);
    EXPECT_EQ(camera->FocalDistance, version >= 200 ? 20 : 0);
  }
}

TEST(CameraEye, BecomesATransform) {
  CCameraEye eye;
  eye.EyeLocation = {1, 2, 3};
  const CRts same = CameraEyeToRts(eye, {10, 10, 10}, eye.EyeTarget, eye.EyeUp);
  EXPECT_EQ(same.Rotate, CQuaternion::IDENTITY);
  // Without a turn the translation is the offset less the eye's location: 10 - 1, 10 - 2, 10 - 3.
  EXPECT_THAT(same.Translate, Near({9, 8, 7}));

  const CRts back = CameraEyeToRts(eye, {}, {0, 0, 1}, eye.EyeUp);
  // Compared as matrices, because a quaternion and its negative are the same rotation. The half
  // turn about Y takes (1, 2, 3) to (-1, 2, -3), and the zero offset less that is (1, -2, 3).
  EXPECT_THAT(back.Rotate.ToMatrix3(), NearMatrix(Matrix3FromAxisAngle(eye.EyeUp, PI)));
  EXPECT_THAT(back.Translate, Near({1, -2, 3}));
}

using CameraEyeMath = RandomMath;

TEST_F(CameraEyeMath, LooksAlongTheAxisWithItsUpVectorUpright) {
  for (int i = 0; i < 100; ++i) {
    const CMatrix3 from = AnyRotation().ToMatrix3(), to = AnyRotation().ToMatrix3();
    CCameraEye eye;
    eye.EyeLocation = AnyVector();
    // The lengths 3, 0.5 and 2 are there to show that the vectors passed in needn't be normalized.
    eye.EyeTarget = from.Row(0) * 3;
    eye.EyeUp = from.Row(1) * 0.5f;
    const Vector offset = AnyVector();
    const CRts rts = CameraEyeToRts(eye, offset, to.Row(0) * 2, to.Row(1));
    const CMatrix3 rotation = rts.Rotate.ToMatrix3();
    // Two perpendicular axes that land in the right place fix the whole rotation, so the third row
    // needs no check.
    EXPECT_THAT(MultiplyVector3Matrix3(from.Row(0), rotation), Near(to.Row(0), 1e-4f));
    EXPECT_THAT(MultiplyVector3Matrix3(from.Row(1), rotation), Near(to.Row(1), 1e-4f));
    EXPECT_THAT(rts.Translate, Near(offset - MultiplyVector3Matrix3(eye.EyeLocation, rotation), 1e-4f));
  }
}

}  // namespace
}  // namespace QV
