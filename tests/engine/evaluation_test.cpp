/*
 * Tests the order in which a scene is evaluated when objects follow others elsewhere in the tree.
 * A follower has to come after what it follows, an object with many followers is evaluated once,
 * and a failure must not stop the rest. EvaluateScene does a whole pass; SceneOrder splits it into
 * Find, which comes first, and Evaluate, which can then be repeated.
 */
#include "engine/scene/evaluation.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/share_control.h"
#include "engine/scene/cameras/camera.h"
#include "engine/scene/nodes/sel_node.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;

constexpr Time LATE = 600;

// A cup that follows a hand, which a selector shows until another child takes its place. The hand moves on.
struct Picnic {
  const CPointer<CNode> root = MakeObject<CNode>(), cup = MakeObject<CNode>(), hand = MakeObject<CNode>(),
                        other = MakeObject<CNode>();
  const CPointer<CSelNode> poses = MakeObject<CSelNode>();
  const CPointer<CLinkControl> link = MakeObject<CLinkControl>();

  Picnic() {
    // The cup comes before the selector that holds the hand, so plain child order would place it
    // by an outdated hand. GoogleTest's ASSERT macros can't be used in a constructor, hence
    // EXPECT.
    for (const auto& [parent, child] :
         {std::pair<CNode*, CNode*>{root, cup}, {root, poses}, {poses, hand}, {poses, other}})
      EXPECT_EQ(parent->AddChild(child), QV_S_OK);
    // The hand's x is time / 10, and the cup adds its own offset of 1, which gives 61 at 600.
    EXPECT_EQ(hand->AddControl(MakeMove({{0, 0}, {1000, 100}})), QV_S_OK);
    EXPECT_EQ(other->AddControl(MakeMove({{0, 7}})), QV_S_OK);
    EXPECT_EQ(cup->AddControl(link), QV_S_OK);
    link->Keys.resize(1);
    link->Keys[0].LinkObject = hand.Get();
    cup->Basis.Translate = {1, 0, 0};
  }
  float CupAt(Time time) {
    EXPECT_EQ(EvaluateScene(*root, time), QV_S_OK);
    return cup->WorldMatrix.Translation().x;
  }
};

TEST(EvaluateScene, PlacesFollowersAfterWhatSelectorsShow) {
  Picnic picnic;
  // Time jumps back, stands still and goes on, so a hand left over from the last call shows: at
  // 100 the cup must be at 11, not still at 61.
  for (const Time time : {600, 100, 100, 250})
    EXPECT_FLOAT_EQ(picnic.CupAt(time), static_cast<float>(time) / 10 + 1);
  picnic.poses->SelNodeNo = 1;
  EXPECT_FLOAT_EQ(picnic.CupAt(LATE), 61);  // a hand that is hidden goes on
  EXPECT_FALSE(picnic.hand->Active);
  picnic.hand->Active = true;  // by a host
  EXPECT_FLOAT_EQ(picnic.CupAt(LATE / 2), 31);

  // The order is found once, while the selector shows child 1, and must still serve when child 0
  // is shown. The cup stays at 300 / 10 + 1 = 31 either way.
  SceneOrder order;
  ASSERT_EQ(order.Find(*picnic.root, 0), QV_S_OK);
  for (const int32_t shown : {1, 0, 1}) {
    picnic.poses->SelNodeNo = shown;
    ASSERT_EQ(order.Evaluate(LATE / 2), QV_S_OK);
    EXPECT_FLOAT_EQ(picnic.cup->WorldMatrix.Translation().x, 31);
    EXPECT_FLOAT_EQ(picnic.poses->GetChild(static_cast<size_t>(shown))->Local.Translate.x, shown ? 7 : 30);
  }
}

// The returned reference outlives the local pointers because the tree keeps the node and the node
// its control.
template <typename T>
T& AddFollower(CNode& root) {
  const auto follower = MakeObject<CNode>();
  const auto control = MakeObject<T>();
  EXPECT_EQ(root.AddChild(follower), QV_S_OK);
  EXPECT_EQ(follower->AddControl(control), QV_S_OK);
  return *control;
}

TEST(EvaluateScene, TakesAnObjectOnceHoweverManyFollowIt) {
  // Counts the calls and passes each on, so the control otherwise behaves as its base does.
  class CCounting : public CKeyframeControl {
   public:
    int evaluations = 0;

   private:
    Result UpdateControls(Time time) override {
      ++evaluations;
      return CKeyframeControl::UpdateControls(time);
    }
  };
  using Follow = void (*)(CNode&, CSpatial&);
  const std::pair<const char*, Follow> ways[] = {
      {"cameras",
       [](CNode& root, CSpatial& hero) {
         const auto camera = MakeObject<CCamera>();
         EXPECT_EQ(root.AddChild(camera), QV_S_OK);
         EXPECT_EQ(camera->SetCameraTarget(&hero), QV_S_OK);
       }},
      {"look-at controls",
       [](CNode& root, CSpatial& hero) {
         AddFollower<CLookAtControl>(root).Keys.emplace_back().TargetObject = &hero;
       }},
      {"links",
       [](CNode& root, CSpatial& hero) {
         AddFollower<CLinkControl>(root).Keys.emplace_back().LinkObject = &hero;
       }},
      {"shares",
       [](CNode& root, CSpatial& hero) {
         AddFollower<CShareControl>(root).Shares.emplace_back().Reference = &hero;
       }},
      {"nodes that share it", [](CNode& root, CSpatial& hero) {
         const auto node = MakeObject<CNode>();
         // Goes past AddChild, so the hero gets a further place in the tree while its place under
         // poses stays.
         node->Children.emplace_back(&hero);
         EXPECT_EQ(root.AddChild(node), QV_S_OK);
       }}};
  for (const auto& [name, follow] : ways) {
    const auto root = MakeObject<CNode>(), hero = MakeObject<CNode>(), other = MakeObject<CNode>();
    const auto poses = MakeObject<CSelNode>();
    const auto counter = MakeObject<CCounting>();
    for (const auto& [parent, child] :
         std::initializer_list<std::pair<CNode*, CNode*>>{{root, poses}, {poses, hero}, {poses, other}})
      ASSERT_EQ(parent->AddChild(child), QV_S_OK);
    ASSERT_EQ(hero->AddControl(counter), QV_S_OK);
    // Three followers would give three evaluations if each one evaluated the hero itself.
    for (int i = 0; i < 3; ++i) follow(*root, *hero);
    for (const int32_t shown : {0, 1}) {
      poses->SelNodeNo = shown;
      counter->evaluations = 0;
      ASSERT_EQ(EvaluateScene(*root, 0), QV_S_OK);
      EXPECT_EQ(counter->evaluations, 1) << name << (shown ? " of a hidden hero" : "");
    }
  }
}

TEST(EvaluateScene, GoesOnBehindWhatFails) {
  Picnic picnic;
  const auto lost = MakeObject<CNode>();
  // At index 0 the failing node comes before the nodes that the cup needs.
  ASSERT_EQ(picnic.root->InsertChild(0, lost), QV_S_OK);
  class CFailing : public CKeyframeControl {
    Result UpdateControls(Time) override { return QV_E_NOTSUPPORTED; }
    Result ApplyControls(Time) override { return QV_E_FAIL; }
    bool IsDataControl() const override { return true; }
  };
  lost->Controls = CPointer<CControl>(MakeObject<CFailing>());
  SceneOrder order;
  ASSERT_EQ(order.Find(*picnic.root, 0), QV_S_OK);
  // The caller gets the error of UpdateControls, not the QV_E_FAIL of ApplyControls, and the cup
  // is still placed.
  EXPECT_EQ(order.Evaluate(LATE), QV_E_NOTSUPPORTED);
  EXPECT_FLOAT_EQ(picnic.cup->WorldMatrix.Translation().x, 61);
  EXPECT_EQ(EvaluateScene(*picnic.root, 100), QV_E_NOTSUPPORTED);
  EXPECT_FLOAT_EQ(picnic.cup->WorldMatrix.Translation().x, 11);
}

}  // namespace
}  // namespace QV
