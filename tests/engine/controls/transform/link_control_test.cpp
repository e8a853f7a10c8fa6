/*
 * Checks a control that ties a node to another object from a key's time on, as though that object
 * were its parent. The scene puts a keyframe move ahead of the link control on one node, so the
 * link starts from the pose that the move gives, and its result has to show in both the world and
 * the local parts. Further tests cover which key acts at a given time and how old file versions
 * are read.
 */
#include "engine/controls/transform/link_control.h"

#include <gtest/gtest.h>

#include "engine/core/math/angle.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

// A node at (1, 0, 0) follows another one that stands at (0, 10, 0), turned by a quarter about Z and twice as
// large, from time 1000 on.
struct Scene {
  CPointer<CNode> parent = MakeObject<CNode>(), node = MakeObject<CNode>(), leader = MakeObject<CNode>();
  CPointer<CLinkControl> control = MakeObject<CLinkControl>();

  Scene() {
    EXPECT_EQ(parent->AddChild(node), QV_S_OK);
    EXPECT_EQ(node->AddControl(MakeMove({{0, 1}})), QV_S_OK);
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    CRts place;
    place.Scale = {2, 2, 2};
    place.Rotate = CQuaternion::MakeRotationAxis(Vector::UNIT_Z, HALF_PI);
    place.Translate = {0, 10, 0};
    // Only the world parts are written, as nothing updates the leader here.
    static_cast<CWorldParts&>(*leader) = RtsToWorldParts(place);
    control->Keys.resize(1);
    control->Keys[0].Time = 1000;
    control->Keys[0].LinkObject = leader;
  }
};

void ExpectNear(const Vector& a, const Vector& b) {
  EXPECT_NEAR((a - b).Length(), 0, 1e-5f) << a.x << ' ' << a.y << ' ' << a.z;
}

TEST(LinkControl, FollowsTheObjectAsAParent) {
  Scene scene;
  auto& key = scene.control->Keys[0];
  // The leader's place is divided by the ratio; the node's own offset, turned to Y, is added and
  // is doubled unless OWN_SCALE is set. So the fifth case gives 10 / 2 + 1 * 2 = 7 in y and 5 * 2
  // = 10 in z. Without an object the node stands relative to the world's origin, at (1, 0, 5).
  const struct {
    int32_t inherited;
    bool isLinked;
    float adjust, ratio;
    Vector place;
  } cases[] = {{OWN_SCALE, true, 0, 1, {0, 11, 0}}, {0, true, 0, 1, {0, 12, 0}},
               {OWN_SCALE, true, 0, 2, {0, 6, 0}},  {OWN_SCALE, true, 5, 1, {0, 11, 5}},
               {0, true, 5, 2, {0, 7, 10}},         {0, false, 5, 1, {1, 0, 5}}};
  // The parent lies 100 off in z. That must not show in the world place while the link acts, so
  // the local one has to make up for it with -100.
  scene.parent->WorldMatrix.SetTranslation({0, 0, 100});
  for (const auto& [inherited, isLinked, adjust, ratio, place] : cases) {
    key.Inherited = inherited;
    key.LinkObject = isLinked ? scene.leader.Get() : nullptr;
    key.Adjust.Translate = {0, 0, adjust};
    scene.control->ShareRatio = {ratio, ratio, ratio};
    ASSERT_EQ(scene.node->UpdateControls(1500), QV_S_OK);
    ExpectNear(scene.node->WorldMatrix.Translation(), place);
    ExpectNear(scene.node->Local.Translate, place - Vector{0, 0, 100});
    ExpectNear(scene.node->WorldRotate.Row(0), isLinked ? Vector::UNIT_Y : Vector::UNIT_X);
    ExpectNear(scene.node->Local.Rotate.ToMatrix3().Row(0), scene.node->WorldRotate.Row(0));
  }

  // Before the first key it stays where it is.
  ASSERT_EQ(scene.node->UpdateControls(999), QV_S_OK);
  EXPECT_EQ(scene.control->UpdateControls(999), QV_S_FALSE);
  ExpectNear(scene.node->WorldMatrix.Translation(), {1, 0, 100});
  // With no key acting, the parent stands in for the linked object and -1 for the index.
  EXPECT_EQ(scene.control->Last.LastLinkObject, scene.parent);
  EXPECT_EQ(scene.control->Last.LastIndex, -1);
}

TEST(LinkControl, ActsFromEachKeyOn) {
  const auto control = MakeObject<CLinkControl>();
  for (const Time time : {100, 200, 300}) control->Keys.emplace_back().Time = time;
  EXPECT_FALSE(control->IsDefinedAt(99));
  EXPECT_TRUE(control->IsDefinedAt(100));
  // Lists the starts inside a window, without its first moment and its end: 150 to 300 reports 200
  // only, while 100 to 301 has 300 as well. A window that begins before the first key reports
  // none.
  const auto startsOf = [&](Time time, Time duration) {
    std::vector<CControl::ActiveStart> starts;
    control->CollectActiveStarts(time, duration, starts);
    std::vector<Time> times;
    for (const auto& start : starts) times.push_back(start.Start);
    return times;
  };
  EXPECT_EQ(startsOf(100, 201), (std::vector<Time>{200, 300}));  // the first one acts already
  EXPECT_EQ(startsOf(150, 150), (std::vector<Time>{200}));
  EXPECT_EQ(startsOf(50, 500), std::vector<Time>());

  control->Priority = 2;
  // The three queries share best: at 99 no key has begun, at 250 the one of 200 has, and it
  // replaces the start at 50.
  CControl::Activity best{50, 500, 1};
  EXPECT_EQ(control->QueryLatestEvent(99, best), 0);
  EXPECT_EQ(control->QueryLatestEvent(250, best), 2);
  EXPECT_EQ(best.Start, 200);
  EXPECT_EQ(best.Priority, 2);
  EXPECT_EQ(control->QueryLatestEvent(250, best), 0);  // not before itself
}

// Up to version 2.07 a list for each field; 1.09 and 2.00 tell what was inherited by their version.
TEST(LinkControl, LoadsOldLayouts) {
  CRts adjust;
  adjust.Translate = {1, 2, 3};
  // A version is its major number times 100 plus the minor one, so 109 is written as 1 and 9.
  for (const int version : {109, 200, 201, 202, 203, 204, 205, 206, 207}) {
    ByteWriter levels;
    levels << TransformLevels() << version / 100 << version % 100;
    if (version < 206) levels << 1 << RtsToMatrix(adjust);
    else levels << 1 << adjust;
    if (version < 204) levels << 1 << 0;
    else levels << 1 << uint64_t{0};
    // The old float times are rounded, not cut: 999.6 has to load as 1000.
    if (version < 206) levels << 1 << 999.6f;
    else levels << 1 << 1000;
    if (version >= 206) levels << 1 << 7;
    else if (version >= 203) levels << 1 << true;
    if (version > 200 && version < 206) levels << 0 << 0;
    // The ratio is stored from 2.07 on; with older data it has to be 1.
    if (version == 207) levels << Vector{1, 2, 3};
    const auto control = LoadControl<CLinkControl>(levels.bytes);
    ASSERT_TRUE(control) << version;
    ASSERT_EQ(control->Keys.size(), 1u);
    EXPECT_EQ(control->Keys[0].Time, 1000);
    EXPECT_EQ(control->Keys[0].Adjust, adjust);
    EXPECT_EQ(control->Keys[0].Inherited, version < 200 ? 0 : version < 206 ? OWN_SCALE : 7) << version;
    EXPECT_EQ(control->ShareRatio.z, version < 207 ? 1 : 3);
  }
  ByteWriter tooShort;
  // The lists run in parallel, one entry for each key. Here the list of objects is empty while the
  // others have one entry, so loading has to fail.
  tooShort << TransformLevels() << 2 << 6 << 1 << adjust << 0 << 1 << 1000 << 1 << 7;
  EXPECT_FALSE(LoadControl<CLinkControl>(tooShort.bytes));
}

}  // namespace
}  // namespace QV
