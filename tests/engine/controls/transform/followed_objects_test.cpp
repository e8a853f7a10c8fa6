#include <gtest/gtest.h>

#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/share_control.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/geometry/geometry_classes.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"

namespace QV {
namespace {

using namespace Testing;

// What holds for every control that follows another object. The first object is the one in use at time 0.
template <typename T>
class FollowedObjects : public testing::Test {};

CLink<CSpatial>& LinkOf(CLookAtControl& control) {
  control.Keys.resize(1);
  return control.Keys[0].TargetObject;
}
CLink<CSpatial>& LinkOf(CLinkControl& control) {
  control.Keys.resize(1);
  return control.Keys[0].LinkObject;
}
CLink<CSpatial>& LinkOf(CShareControl& control) {
  control.Shares.resize(1);
  return control.Shares[0].Reference;
}
CLink<CPath>& LinkOf(CPathControl& control) {
  control.Keys.resize(1);
  return control.Keys[0].RefPath;
}

using Followers = testing::Types<CLookAtControl, CLinkControl, CShareControl, CPathControl>;
TYPED_TEST_SUITE(FollowedObjects, Followers);

template <typename T>
T& FollowerBelow(CNode& root) {
  return static_cast<T&>(*root.Children[0]->Controls);
}

TYPED_TEST(FollowedObjects, StayLinkedInCopiesAndFiles) {
  RegisterCoreClasses();
  RegisterGeometryClasses();
  RegisterTransformClasses();
  const auto root = MakeObject<CNode>(), follower = MakeObject<CNode>();
  const auto leader = MakeObject<CPath>();
  leader->Name = u"leader";
  ASSERT_EQ(root->AddChild(follower), QV_S_OK);
  ASSERT_EQ(root->AddChild(leader), QV_S_OK);
  const auto control = MakeObject<TypeParam>();
  ASSERT_EQ(follower->AddControl(control), QV_S_OK);
  LinkOf(*control) = leader.Get();
  EXPECT_TRUE(control->HasContent());

  // It is evaluated after its leader.
  DepthCounter depth = 0, leaderDepth = 0;
  follower->Dirty = leader->Dirty = true;
  ASSERT_EQ(leader->GetDataUpdateDepthWithParent(0, leaderDepth), QV_S_OK);
  ASSERT_EQ(follower->GetDataUpdateDepthWithParent(0, depth), QV_S_OK);
  EXPECT_GT(depth, leaderDepth);

  const auto clone = CloneOf(*root);
  const auto loaded = SaveAndLoad(root.Get());
  ASSERT_TRUE(loaded);
  for (CNode* copy : {clone.Get(), loaded.Get()}) {
    auto& copied = FollowerBelow<TypeParam>(*copy);
    EXPECT_EQ(LinkOf(copied), copy->Children[1]);
    if constexpr (std::is_same_v<TypeParam, CLinkControl>) {
      EXPECT_EQ(copied.ResolveNames(root), QV_E_NOTSUPPORTED);
    } else if constexpr (!std::is_same_v<TypeParam, CPathControl>) {
      EXPECT_EQ(copied.ResolveNames(root), QV_S_OK);
      EXPECT_EQ(LinkOf(copied), leader);
    }
  }
}

}  // namespace
}  // namespace QV
