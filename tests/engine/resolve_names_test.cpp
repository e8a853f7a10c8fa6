#include <gtest/gtest.h>

#include "engine/audio/audio_cue.h"
#include "engine/audio/audio_instance.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/voice_filter_data.h"
#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "engine/controls/deform/connect_control.h"
#include "engine/controls/deform/ffd_data_clip_control.h"
#include "engine/controls/deform/ffd_data_layer_control.h"
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/uvw_map_controls.h"
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/morph/morpher_control.h"
#include "engine/controls/node/node_channel_clip_controls.h"
#include "engine/controls/node/node_map_controls.h"
#include "engine/controls/node/node_mask_controls.h"
#include "engine/core/records/lua_raw_data.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/uvw_map.h"
#include "engine/data/character/character_data.h"
#include "engine/data/character/deform_data.h"
#include "engine/data/physics/physics_body.h"
#include "engine/data/physics/physics_data.h"
#include "engine/data/physics/physics_soft_data.h"
#include "engine/data/project/environment_data.h"
#include "engine/data/talk/talk_data.h"
#include "engine/data/talk/talk_template.h"
#include "engine/trees/tree_instance.h"

namespace QV {
namespace {

template <typename Part>
class CAsked : public Part {
 public:
  bool Asked = false;

 protected:
  Result ResolveOwnNames(NameFinder&) override {
    Asked = true;
    return QV_S_OK;
  }
};

// Whether ResolveNames of an owner comes to a part in one of its links or lists. Marking always does.
template <typename Owner, typename Part = CTreeInstance, typename Slot, typename Level>
bool Enters(Slot Level::*member) {
  const auto owner = MakeObject<Owner>();
  const auto part = MakeObject<CAsked<Part>>();
  Slot& slot = owner.Get()->*member;
  if constexpr (requires { slot.emplace_back(); }) slot.emplace_back(part.Get());
  else if constexpr (requires { slot.back(); }) slot.back() = part.Get();
  else slot.Set(part.Get());

  owner->MarkIfInIdSet({part->KestID});
  EXPECT_TRUE(part->Marked) << Owner::Info.name;
  EXPECT_EQ(owner->ResolveNames(owner), QV_S_OK) << Owner::Info.name;
  return part->Asked;
}

template <typename Owner, typename Channel>
bool EntersChannels() {
  return Enters<Owner, Channel>(&Owner::ChannelList);
}

TEST(ResolveNames, FindsTheFirstOfTheClassInOneSearchForAllLinks) {
  class CSearched : public CNode {
   public:
    void ForEachPart(Parts& parts) override {
      CNode::ForEachPart(parts);
      ++Searches;
    }
    int Searches = 0;
  };
  const auto root = MakeObject<CSearched>();
  const CPointer<CSpatial> arms[] = {MakeObject<CTriMesh>(), MakeObject<CNode>(), MakeObject<CNode>()};
  for (CSpatial* arm : arms) {
    arm->Name = u"arm";
    ASSERT_EQ(root->AddChild(arm), QV_S_OK);
  }
  const auto mesh = MakeObject<CTriMesh>();
  const auto soft = MakeObject<CPhysicsSoftData>();
  const auto elsewhere = MakeObject<CTriMesh>();
  elsewhere->Name = u"arm";
  mesh->TransformBy.assign(100, {nullptr, elsewhere.Get()});
  soft->TriMesh = elsewhere.Get();
  soft->FixedData.emplace_back().Anchor = elsewhere.Get();

  root->Searches = 0;
  ASSERT_EQ(mesh->ResolveNames(root), QV_S_OK);
  EXPECT_EQ(root->Searches, 1);
  EXPECT_EQ(mesh->TransformBy.back().TransformBy.Get(), arms[0].Get());
  ASSERT_EQ(soft->ResolveNames(root), QV_S_OK);
  EXPECT_EQ(soft->TriMesh.Get(), arms[0].Get());
  EXPECT_EQ(soft->FixedData[0].Anchor.Get(), arms[1].Get());

  soft->FixedData[0].Anchor = arms[2].Get();  // it is right already
  ASSERT_EQ(soft->ResolveNames(root), QV_S_OK);
  EXPECT_EQ(soft->FixedData[0].Anchor.Get(), arms[2].Get());
}

TEST(ResolveNames, EntersTheChannelsOfSomeListControls) {
  EXPECT_TRUE((EntersChannels<CDataSwitcherControl, CNodeMaskControl>()));
  EXPECT_TRUE((EntersChannels<CDataSelectorControl, CNodeMaskControl>()));
  EXPECT_TRUE((EntersChannels<CNodeMaskLayerControl, CNodeMaskControl>()));
  EXPECT_TRUE((EntersChannels<CFFDDataLayerControl, CFFDDataControl>()));

  EXPECT_FALSE((EntersChannels<CDataClipControl, CNodeMaskControl>()));
  EXPECT_FALSE((EntersChannels<CNodeLayerChannelClipControl, CNodeLayerChannelKeyControl>()));
  EXPECT_FALSE((EntersChannels<CNodeLayerMapControl, CNodeMapKeyControl>()));
  EXPECT_FALSE((EntersChannels<CNodeMaskClipControl, CNodeMaskControl>()));
  EXPECT_FALSE((EntersChannels<CFFDDataClipControl, CFFDDataControl>()));
  EXPECT_FALSE((EntersChannels<CMaterialLayerControl, CMaterialAttributeControl>()));
  EXPECT_FALSE((EntersChannels<CUvwMapClipControl, CUvwMapControl>()));
  EXPECT_FALSE((EntersChannels<CMorphWeightLayerControl, CMorphWeightKeyControl>()));
  EXPECT_FALSE((EntersChannels<CMorphWeightClipControl, CMorphWeightKeyControl>()));
}

TEST(ResolveNames, EntersSeamsBodiesAndSounds) {
  EXPECT_TRUE((Enters<CConnectControl, CConnectData>(&CConnectControl::ConnectData)));
  EXPECT_TRUE(Enters<CPhysicsBody>(&CPhysicsBody::EvaluatedObjects));
  EXPECT_TRUE(Enters<CPhysicsBody>(&CPhysicsBody::AttachedObjects));
  EXPECT_TRUE((Enters<CAudioCue, CAudioData>(&CAudioCue::AudioData)));
  EXPECT_TRUE((Enters<CAudioSource, CAudioCue>(&CAudioSource::Cues)));
  EXPECT_TRUE(Enters<CAudioSource>(&CAudioSource::Banks));
  EXPECT_TRUE(Enters<CAudioInstance>(&CAudioInstance::PlayedObject));
}

TEST(ResolveNames, LeavesAloneWhatIsOnlyKept) {
  EXPECT_FALSE(Enters<CMorpherControl>(&CMorpherControl::OwnedObjects));
  EXPECT_FALSE((Enters<CMorpherControl, CMorphData>(&CMorpherControl::ChannelMorphData)));
  EXPECT_FALSE(Enters<CPhysicsData>(&CPhysicsData::AttachedObjects));
  EXPECT_FALSE(Enters<CCharacterData>(&CCharacterData::SubObject1));
  EXPECT_FALSE(Enters<CCharacterData>(&CCharacterData::SubObject2));
  EXPECT_FALSE(Enters<CDeformData>(&CDeformData::OwnedObjects));
  EXPECT_FALSE(Enters<CLightData>(&CLightData::HeldObject));
  EXPECT_FALSE(Enters<CTalkLayer>(&CTalkLayer::FirstObjects));
  EXPECT_FALSE(Enters<CTalkLayer>(&CTalkLayer::SecondObjects));
  EXPECT_FALSE(Enters<CTalkClip>(&CTalkClip::ClipObjects));
  EXPECT_FALSE(Enters<CTalkTemplateCollection>(&CTalkTemplateCollection::Templates));
  EXPECT_FALSE(Enters<CQVVoiceFilterData>(&CQVVoiceFilterData::OwnedObject));
  EXPECT_FALSE(Enters<CLuaRawData>(&CLuaRawData::LinkedObjects));
  EXPECT_FALSE((Enters<CUvwMap, CUvwMapData>(&CUvwMap::UvwMapData)));
  EXPECT_FALSE(Enters<CTree>(&CTree::SubObjects));
  EXPECT_FALSE((Enters<CTreeInstance, CTree>(&CTreeInstance::Tree)));
  EXPECT_FALSE(Enters<CTreeInstance>(&CTreeInstance::SecondObject));
}

}  // namespace
}  // namespace QV
