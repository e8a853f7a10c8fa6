/*
 * Checks how a control that keeps a list of channels stays consistent with them: a channel takes
 * its target from the lists that own it and names those lists in ParentObject. The fixture puts
 * one list on a node and one channel in that list. The tests then add, remove, replace, assign,
 * clone, save and load, and look at both ends of the link, ChannelList on one side, ParentObject
 * and Object on the other. A channel has a single target, so lists on different targets can't
 * share it. The last test checks that the weight tracks of a layer stay in step with its channels.
 */
#include "engine/controls/layer.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Parents = std::vector<CLink<CControl>>;

// other and otherNode start out unbound, so a test decides itself when a second owner or target
// comes in. The constructor uses EXPECT, since gtest's ASSERT macros return from the function and
// can't be used in a constructor.
class Layer : public testing::Test {
 protected:
  Layer() {
    EXPECT_EQ(node->AddControl(list), QV_S_OK);
    EXPECT_EQ(list->AddChannel(channel), QV_S_OK);
  }

  const CPointer<CNode> node = MakeObject<CNode>(), otherNode = MakeObject<CNode>();
  const CPointer<CRTSSwitcherControl> list = MakeObject<CRTSSwitcherControl>();
  const CPointer<CRTSSwitcherControl> other = MakeObject<CRTSSwitcherControl>();
  // x is 1 at time 0 and 2 at 500; later tests read these values to tell that this channel drives
  // a node.
  const CPointer<CKeyframeControl> channel = MakeMove({{0, 1}, {500, 2}});
};

TEST_F(Layer, ChannelsTakeTheTargetOfTheirOwners) {
  EXPECT_EQ(channel->Object, node);
  EXPECT_EQ(list->AddChannel(channel), QV_E_BADFORMAT);
  EXPECT_EQ(list->AddChannel(nullptr), QV_E_INVALIDARG);
  EXPECT_EQ(other->AddChannel(channel), QV_E_INVALIDARG);  // it is bound to another target
  // Once both lists stand on the same node their targets agree, and the channel may have two
  // owners, kept in the order in which they took it.
  ASSERT_EQ(node->AddControl(other), QV_S_OK);
  EXPECT_EQ(other->AddChannel(channel), QV_S_OK);
  EXPECT_EQ(channel->ParentObject, (Parents{list.Get(), other.Get()}));

  EXPECT_EQ(list->RemoveChannel(channel), QV_S_OK);
  // The target stays as long as one owner is left and goes with the last one.
  EXPECT_EQ(channel->Object, node);
  EXPECT_EQ(list->RemoveChannel(channel), QV_E_INVALIDARG);
  EXPECT_EQ(other->RemoveChannel(channel), QV_S_OK);
  EXPECT_EQ(channel->Object, nullptr);

  // A control that has a successor in a chain of its own can't become a channel.
  const auto chained = MakeMove({});
  EXPECT_EQ(chained->SetNextControl(MakeMove({})), QV_S_OK);
  EXPECT_EQ(list->AddChannel(chained), QV_E_INVALIDARG);
}

TEST_F(Layer, PassesItsTargetOn) {
  // The fixture has set this target already, so nothing changes and the answer is QV_S_FALSE, not
  // an error.
  EXPECT_EQ(list->SetTarget(node), QV_S_FALSE);
  EXPECT_EQ(list->SetTarget(nullptr), QV_S_OK);
  EXPECT_EQ(channel->Object, nullptr);
  EXPECT_EQ(list->SetTarget(otherNode), QV_S_OK);
  EXPECT_EQ(channel->Object, otherNode);

  // A channel that is bound elsewhere keeps the whole list from another target, as long as it is.
  const auto shared = MakeMove({});
  // other has no target, so shared is still free when list takes it and binds it to otherNode.
  // That is what later keeps other away from node.
  ASSERT_EQ(other->AddChannel(shared), QV_S_OK);
  ASSERT_EQ(list->AddChannel(shared), QV_S_OK);
  EXPECT_EQ(node->AddControl(other), QV_E_INVALIDARG);
  // The refusal must not leave the list half bound.
  EXPECT_EQ(other->Object, nullptr);
  ASSERT_EQ(list->RemoveChannel(shared), QV_S_OK);
  EXPECT_EQ(shared->Object, nullptr);
  EXPECT_EQ(otherNode->AddControl(other), QV_S_OK);
}

TEST_F(Layer, ReplacesChannels) {
  const auto fresh = MakeMove({});
  EXPECT_EQ(list->ReplaceChannel(1, fresh), QV_E_INVALIDARG);
  // A channel that already stands in the list counts as a duplicate, even for its own slot.
  EXPECT_EQ(list->ReplaceChannel(0, channel), QV_E_BADFORMAT);
  EXPECT_EQ(list->ReplaceChannel(0, fresh), QV_S_OK);
  EXPECT_EQ(list->GetChannel(0), fresh);
  EXPECT_EQ(fresh->Object, node);
  EXPECT_EQ(channel->Object, nullptr);
  EXPECT_FALSE(channel->HasParentObjects());
}

TEST_F(Layer, LetsGoOfItsChannelsWhenItDies) {
  {
    // shortLived needs the channel's own target to be allowed to take it. SetTarget gives it that
    // without adding it to the node's controls, so the list can die at the end of the block.
    const auto shortLived = MakeObject<CRTSSwitcherControl>();
    ASSERT_EQ(shortLived->SetTarget(node), QV_S_OK);
    ASSERT_EQ(shortLived->AddChannel(channel), QV_S_OK);
  }
  EXPECT_EQ(channel->ParentObject, Parents{list.Get()});
  EXPECT_EQ(channel->Object, node);
}

TEST_F(Layer, HandsItsChannelsOverWhenAssigned) {
  const auto former = MakeMove({});
  ASSERT_EQ(other->AddChannel(former), QV_S_OK);
  ReleaseList released;
  // Assigning moves the channels instead of copying them: channel leaves list for other, while
  // former, which other held until now, goes to released.
  ASSERT_EQ(list->AssignTo(other, released), QV_S_OK);
  EXPECT_TRUE(list->ChannelList.empty());
  EXPECT_EQ(other->GetChannel(0), channel);
  EXPECT_EQ(channel->ParentObject, Parents{other.Get()});
  // other was never put on a node, so the channel loses its target here along with its old owner.
  EXPECT_EQ(channel->Object, other->Object);
  EXPECT_FALSE(former->HasParentObjects());
  EXPECT_TRUE(
      std::ranges::any_of(released, [&](const CStrongLink& link) { return link.Object() == former; }));

  EXPECT_EQ(list->AssignTo(channel, released), QV_E_BADFORMAT);
}

// A walk that one figure has and another one gets moves the other one, as its copy does.
TEST_F(Layer, KeepsItsTargetWhenAssigned) {
  ASSERT_EQ(otherNode->AddControl(other), QV_S_OK);
  ReleaseList released;
  ASSERT_EQ(list->AssignTo(other, released), QV_S_OK);
  EXPECT_EQ(other->Object, otherNode);
  ASSERT_EQ(other->GetChannel(0), channel);
  EXPECT_EQ(channel->Object, otherNode);
  EXPECT_EQ(otherNode->UpdateControls(0), QV_S_OK);
  EXPECT_EQ(otherNode->Local.Translate.x, 1);

  // A second hop, this time of a whole node, and then a clone of it: the channel must still act on
  // the node that holds it now. At 500 its second key gives 2.
  const auto third = MakeObject<CNode>();
  ASSERT_EQ(otherNode->AssignTo(third, released), QV_S_OK);
  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(third->CloneWithMap(clone, map), QV_S_OK);
  auto& copy = dynamic_cast<CNode&>(*clone);
  EXPECT_EQ(copy.UpdateControls(500), QV_S_OK);
  EXPECT_EQ(copy.Local.Translate.x, 2);
}

TEST_F(Layer, IsClonedWithItsChannels) {
  list->Keys.resize(2);
  CPointer<CBase> copy;
  // A copy of the list alone takes the keys but leaves the channels out; cloning the node with a
  // map brings clones of the channels along.
  ASSERT_EQ(list->CreateCopy(copy), QV_S_OK);
  EXPECT_TRUE(dynamic_cast<CRTSSwitcherControl&>(*copy).ChannelList.empty());
  EXPECT_EQ(dynamic_cast<CRTSSwitcherControl&>(*copy).Keys.size(), 2u);

  PointerMap map;
  ASSERT_EQ(node->CloneWithMap(copy, map), QV_S_OK);
  auto& clone = dynamic_cast<CRTSSwitcherControl&>(*dynamic_cast<CNode&>(*copy).GetFirstControl());
  const CRTSControl* clonedChannel = clone.GetChannel(0);
  ASSERT_NE(clonedChannel, nullptr);
  EXPECT_NE(clonedChannel, channel);
  EXPECT_EQ(clonedChannel->ParentObject, Parents{&clone});
  EXPECT_EQ(clonedChannel->Object, copy);
  // The clone must not sign up as an owner of the original channel.
  EXPECT_EQ(channel->ParentObject, Parents{list.Get()});
}

// Whatever a file says of the owners, they are those that list the channel. One channel may stand in several
// lists, and a list may name one that isn't there.
TEST_F(Layer, LoadsItsChannelsWithTheirOwners) {
  ASSERT_EQ(node->AddControl(other), QV_S_OK);
  ASSERT_EQ(other->AddChannel(channel), QV_S_OK);
  const auto stranger = MakeObject<CRTSSwitcherControl>();
  ASSERT_EQ(node->AddControl(stranger), QV_S_OK);
  // stranger becomes an owner without listing the channel, so there is one owner too many when the
  // node is saved.
  ASSERT_EQ(channel->AddParentObject(stranger), QV_S_OK);
  RegisterClasses<CNode, CKeyframeControl, CRTSSwitcherControl>();
  const auto loaded = SaveAndLoad(node.Get());
  ASSERT_TRUE(loaded);
  auto& first = dynamic_cast<CRTSSwitcherControl&>(*loaded->GetFirstControl());
  auto& second = dynamic_cast<CRTSSwitcherControl&>(*first.NextControl);
  ASSERT_NE(first.GetChannel(0), nullptr);
  EXPECT_EQ(first.GetChannel(0), second.GetChannel(0));
  EXPECT_EQ(first.GetChannel(0)->ParentObject, (Parents{&first, &second}));

  ByteWriter levels;
  // Version 1.1 with two channels, whose ids 77 and 78 belong to no loaded object, and no keys.
  // Both slots stay in the list, and end time, target and update have to get by without a channel
  // there.
  levels << TransformLevels() << 1 << 1 << 2 << uint64_t{77} << uint64_t{78} << 0;
  const auto lonely = LoadControl<CRTSSwitcherControl>(levels.bytes);
  ASSERT_TRUE(lonely);
  EXPECT_EQ(lonely->ChannelList.size(), 2u);
  EXPECT_EQ(lonely->GetEndTime(), 0);
  EXPECT_EQ(lonely->SetTarget(node), QV_S_OK);
  EXPECT_EQ(lonely->UpdateControls(0), QV_S_OK);
}

TEST_F(Layer, EndsWithItsLongestChannel) {
  channel->Frequency = 2;
  // A frequency of 2 plays the 500 of the channel in 250.
  EXPECT_EQ(list->GetEndTime(), 250);
  // Its only key lies at -100, which neither shortens the list nor, once it is left alone, gives
  // an end below 0.
  ASSERT_EQ(list->AddChannel(MakeMove({{-100, 0}})), QV_S_OK);
  EXPECT_EQ(list->GetEndTime(), 250);
  ASSERT_EQ(list->RemoveChannel(channel), QV_S_OK);
  EXPECT_EQ(list->GetEndTime(), 0);
}

TEST(WeightLayer, KeepsATrackForEachChannel) {
  const auto layer = MakeObject<CRTSLayerControl>();
  const CPointer<CKeyframeControl> channels[] = {MakeMove({}), MakeMove({}), MakeMove({})};
  for (size_t i = 0; i < 3; ++i) {
    ASSERT_EQ(layer->AddChannel(channels[i]), QV_S_OK);
    // Track i gets i keys, so its size tells whose it is: when the middle channel goes, the sizes
    // 0 and 2 are left, and slot 1 must hold 2.
    layer->ChannelWeights[i].resize(i);
  }
  ASSERT_EQ(layer->RemoveChannel(channels[1]), QV_S_OK);
  ASSERT_EQ(layer->ChannelWeights.size(), 2u);
  EXPECT_EQ(layer->ChannelWeights[1].size(), 2u);
  ASSERT_EQ(layer->RemoveAllChannels(), QV_S_OK);
  EXPECT_TRUE(layer->ChannelWeights.empty());
  ASSERT_EQ(layer->AddChannel(channels[1]), QV_S_OK);
  EXPECT_EQ(layer->ChannelWeights.size(), 1u);
}

}  // namespace
}  // namespace QV
