/*
 * Saves a morph, and a skin followed by a seam, without the mesh they work on, then attaches what
 * was loaded to a mesh and checks that it deforms it as before.
 */
#include "engine/controls/deform/connect_control.h"
#include "tests/engine/controls/deform/fixture.h"

namespace QV::Testing {
namespace {

TEST_F(Deform, MorphKeepsTimesBetweenMilliseconds) {
  const auto morph = MakeObject<CMorphControl>();
  morph->MorphOffset = {{4, 0, 0}};
  morph->WeightTime = {0.5f, 2.5f};
  morph->WeightData = {0, 1};
  const auto loaded = SaveAndLoad(morph.Get());
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->GetVersion(), 201);
  const auto mesh = MakeMesh(Points(1));
  ASSERT_EQ(mesh->AddControl(loaded), QV_S_OK);
  // Time 1 is a quarter of the way from 0.5 to 2.5, and a quarter of 4 is 1. With times rounded to
  // 0 and 2 it would be 2.
  EXPECT_EQ(Evaluate(*mesh, 1), (Points{{1, 0, 0}}));
}

// The controls alone are stored, and find their objects again afterwards.
TEST_F(Deform, SkinAndSeamAreSavedAndLoaded) {
  Character character(20, 3, 1, 4);
  character.MoveBones();
  const Points expected = Evaluate(*character.Mesh);
  const auto seam = AddNew<CConnectControl>(*character.Mesh);
  seam->ConnectData = MakeObject<CConnectData>();
  seam->ConnectData->NormalIDs1 = {{1, 2}};

  const auto skin = SaveAndLoad(character.Skin.Get());
  ASSERT_TRUE(skin);
  EXPECT_EQ(dynamic_cast<CConnectControl&>(*skin->NextControl).ConnectData->NormalIDs1,
            seam->ConnectData->NormalIDs1);
  // The skin was stored without its bones, so it gets them back by hand. The loaded seam and the
  // mesh's old controls have to go as well, or more than this skin would act on the mesh.
  skin->ReferenceBone = character.Skin->ReferenceBone;
  skin->NextControl = nullptr;
  character.Mesh->Controls = nullptr;
  ASSERT_EQ(character.Mesh->AddControl(skin), QV_S_OK);
  EXPECT_EQ(Evaluate(*character.Mesh), expected);
}

}  // namespace
}  // namespace QV::Testing
