#include "engine/scene/evaluation.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/link_control.h"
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
    for (const auto& [parent, child] :
         {std::pair<CNode*, CNode*>{root, cup}, {root, poses}, {poses, hand}, {poses, other}})
      EXPECT_EQ(parent->AddChild(child), QV_S_OK);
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
  for (const Time time : {600, 100, 100, 250})
    EXPECT_FLOAT_EQ(picnic.CupAt(time), static_cast<float>(time) / 10 + 1);
  picnic.poses->SelNodeNo = 1;
  EXPECT_FLOAT_EQ(picnic.CupAt(LATE), 61);  // a hand that is hidden goes on
  EXPECT_FALSE(picnic.hand->Active);

  SceneOrder order;
  ASSERT_EQ(order.Find(*picnic.root, 0), QV_S_OK);
  for (const int32_t shown : {1, 0, 1}) {
    picnic.poses->SelNodeNo = shown;
    ASSERT_EQ(order.Evaluate(LATE / 2), QV_S_OK);
    EXPECT_FLOAT_EQ(picnic.cup->WorldMatrix.Translation().x, 31);
    EXPECT_FLOAT_EQ(picnic.poses->GetChild(static_cast<size_t>(shown))->Local.Translate.x, shown ? 7 : 30);
  }
}

TEST(EvaluateScene, GoesOnBehindWhatFails) {
  Picnic picnic;
  const auto lost = MakeObject<CNode>();
  ASSERT_EQ(picnic.root->InsertChild(0, lost), QV_S_OK);
  class CFailing : public CKeyframeControl {
    Result UpdateControls(Time) override { return QV_E_NOTSUPPORTED; }
    Result ApplyControls(Time) override { return QV_E_FAIL; }
    bool IsDataControl() const override { return true; }
  };
  lost->Controls = CPointer<CControl>(MakeObject<CFailing>());
  SceneOrder order;
  ASSERT_EQ(order.Find(*picnic.root, 0), QV_S_OK);
  EXPECT_EQ(order.Evaluate(LATE), QV_E_NOTSUPPORTED);
  EXPECT_FLOAT_EQ(picnic.cup->WorldMatrix.Translation().x, 61);
  EXPECT_EQ(EvaluateScene(*picnic.root, 100), QV_E_NOTSUPPORTED);
  EXPECT_FLOAT_EQ(picnic.cup->WorldMatrix.Translation().x, 11);
}

}  // namespace
}  // namespace QV
