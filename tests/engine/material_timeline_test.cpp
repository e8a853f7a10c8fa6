#include <gtest/gtest.h>

#include "engine/controls/data/data_classes.h"
#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_classes.h"
#include "engine/controls/material/material_layer_control.h"
#include "tests/engine/controls/keyed.h"

// Materials that are animated by layers and by other controls in turn.
namespace QV::Testing {
namespace {

CPointer<CMaterialAttributeControl> MakeColours(float red) {
  const auto control = MakeObject<CMaterialAttributeControl>();
  control->LightKeys.resize(1);
  control->LightKeys[0].Ambient = {red, 0, 0};
  return control;
}

CPointer<CMaterialAttributeControl> MakeFade(float from, float to) {
  const auto control = MakeObject<CMaterialAttributeControl>();
  control->SelfKeys = {{At(0), from}, {At(500), to}};
  return control;
}

// Each channel has the material's own values where the other has keys.
CPointer<CMaterialLayerControl> MakeLayer(float red, float opacity) {
  const auto layer = MakeObject<CMaterialLayerControl>();
  EXPECT_TRUE(layer->AddChannel(MakeColours(red)).Ok() && layer->AddChannel(MakeFade(opacity, opacity)).Ok());
  return layer;
}

// Each source plays for a second.
CPointer<CStandardMaterial> MakeTimeline(std::initializer_list<CPointer<CDataControl>> sources) {
  const auto timeline = MakeObject<CDataClipControl>();
  for (CDataControl* source : sources) {
    CClipKey clip;
    clip.ClipID = static_cast<int32_t>(timeline->Clips.size());
    clip.Time = 1000 * clip.ClipID;
    EXPECT_EQ(timeline->AddSource(source, false), QV_S_OK);
    timeline->Clips.push_back(clip);
  }
  const auto material = MakeObject<CStandardMaterial>();
  EXPECT_EQ(material->AddControl(timeline), QV_S_OK);
  return material;
}

CMaterialValues ValuesAt(CStandardMaterial& material, Time time) {
  EXPECT_TRUE(material.ApplyControls(time).Ok());
  return CMaterialValues::Of(material);
}

TEST(MaterialTimeline, ALayerConcernsNothingThatPlaysAfterIt) {
  const auto material = MakeTimeline({MakeLayer(1, 0), MakeFade(1, 0.2f), MakeColours(0.5f)});
  EXPECT_EQ(ValuesAt(*material, 0).Opacity, 0.5f);
  EXPECT_EQ(ValuesAt(*material, 1600).Opacity, 0.2f);
  for (int again = 0; again < 3; ++again) EXPECT_EQ(ValuesAt(*material, 2000).Opacity, 0.2f);
  EXPECT_EQ(material->Ambient.x, 0.5f);
  EXPECT_EQ(ValuesAt(*material, 0).Opacity, 0.5f);
}

TEST(MaterialTimeline, AnIdleChannelHasWhatTheControlsBeforeItsLayerGive) {
  const auto material = MakeObject<CStandardMaterial>();
  const auto layer = MakeLayer(1, 1);
  for (CMaterialDataControl* channel : layer->ChannelList) channel->Active = false;
  ASSERT_TRUE(material->AddControl(MakeFade(1, 0)).Ok() && material->AddControl(layer).Ok());
  for (const Time time : {500, 250, 0, 250}) EXPECT_EQ(ValuesAt(*material, time).Opacity, 1 - time / 500.f);
}

TEST(MaterialTimeline, KeepsWhatIsSetOnceItsLayerIsRemoved) {
  const auto material = MakeObject<CStandardMaterial>();
  const auto layer = MakeLayer(1, 0);
  layer->ShareTimes = {0, 1000};
  layer->ShareWeights = {{1, 0}, {0, 1}};
  ASSERT_EQ(material->AddControl(layer), QV_S_OK);
  EXPECT_EQ(ValuesAt(*material, 1000).Opacity, 0);
  EXPECT_EQ(ValuesAt(*material, 0).Opacity, 1);
  EXPECT_EQ(ValuesAt(*material, 1000).Opacity, 0);

  material->Controls = nullptr;
  material->Opacity = 0.5f;
  ASSERT_EQ(material->AddControl(MakeColours(1)), QV_S_OK);
  EXPECT_EQ(ValuesAt(*material, 0).Opacity, 0.5f);
}

TEST(MaterialTimeline, HoldsWhatALayerWroteThatIsSwitchedOff) {
  RegisterMaterialControlClasses();
  RegisterClass<CStandardMaterial>();
  const auto material = MakeObject<CStandardMaterial>();
  const auto layer = MakeLayer(1, 0);
  ASSERT_EQ(material->AddControl(layer), QV_S_OK);
  for (const bool active : {true, false, false, true, false}) {
    layer->Active = active;
    EXPECT_EQ(ValuesAt(*material, 0).Opacity, 0.5f);
  }
  EXPECT_EQ(ValuesAt(*SaveAndLoad(material.Get()), 0).Opacity, 1) << "the material's own";
}

TEST(MaterialTimeline, PlaysTheSameAfterASaveAndALoad) {
  RegisterMaterialControlClasses();
  RegisterDataControlClasses();
  RegisterClass<CStandardMaterial>();
  const auto material =
      MakeTimeline({MakeLayer(1, 0), MakeFade(1, 0.2f), MakeLayer(0.5f, 0.5f), MakeColours(0.25f)});
  const Bytes file = SaveRoot(material);
  for (int round = 0; round < 3; ++round) {
    for (const Time saved : {0, 1250, 2000, 3000}) {
      const CMaterialValues values = ValuesAt(*material, saved);
      for (const Time next : {0, 1600, 2000, 3000}) {
        const auto loaded = SaveAndLoad(material.Get());
        ASSERT_TRUE(loaded);
        EXPECT_EQ(CMaterialValues::Of(*material), values) << "a save changes nothing";
        EXPECT_EQ(ValuesAt(*loaded, next), ValuesAt(*LoadRoot<CStandardMaterial>(file), next))
            << saved << " to " << next;
      }
    }
  }
}

}  // namespace
}  // namespace QV::Testing
