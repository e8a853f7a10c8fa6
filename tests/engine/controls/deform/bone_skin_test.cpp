/*
 * Checks how a skin places the vertices of its mesh: each gets a blend of bone matrices by weight,
 * and what its weights lack of 1 goes to the mesh's own world matrix. The tests evaluate a mesh
 * and compare its world positions with sums done by hand, with a second computation or with a
 * copy, on small meshes, on a random Character or on records put together by hand. Changed bind
 * poses count once PrepareSkin has run, and BoneMatrix is read after an evaluation. A skin doesn't
 * keep its bones alive, so a test has to hold them elsewhere.
 */
#include "tests/engine/controls/deform/fixture.h"
#include "tests/engine/core/allocations.h"

namespace QV::Testing {
namespace {

using testing::ElementsAre;

// A mesh at z = 100, whose bones have gone 10 along X and 20 along Y since it was bound to them.
class BoneSkin : public Deform {
 protected:
  BoneSkin() {
    mesh->WorldMatrix = Shift(0, 0, 100);
    bones[0]->WorldMatrix = Shift(11, 0, 0);
    bones[1]->WorldMatrix = Shift(0, 22, 0);
    skin->ReferenceBone = {bones[0], bones[1]};
    skin->BonePose = {Shift(1, 0, 0), Shift(0, 2, 0)};
    skin->SkinPose = {{}, {}};
    SkinWeights& set = skin->SkinWeightSet.emplace_back();
    set.AddVertex({1}, {1});
    // Bone 1 has 0.1 and bone 0 has 0.5, which leaves 0.4 for the mesh: x = 1 + 0.5 * 10 = 6, y =
    // 2 + 0.1 * 20 = 4, z = 3 + 0.4 * 100 = 43.
    set.AddVertex({0.1f, 0.5f}, {1, 0});
    // These add up to 1.25 and nothing goes to the mesh. The blend then scales by 1.25, w
    // included, and dividing by w takes that out again: x = (1.25 * 1 + 0.75 * 10) / 1.25 = 7.
    set.AddVertex({0.75f, 0.5f}, {0, 1});
    set.AddVertex();
    // There is no bone 200, so its half counts as missing and falls to the mesh: z = 3 + 0.5 * 100
    // = 53.
    set.AddVertex({0.5f, 0.5f}, {0, 200});
    // Needs the poses above. A bone moves a vertex by its world matrix less its bind pose: 11 - 1
    // = 10 along X for bone 0, 22 - 2 = 20 along Y for bone 1.
    skin->PrepareSkin();
  }

  CPointer<CTriMesh> mesh = MakeMesh(Points(6, {1, 2, 3}));
  CPointer<CNode> bones[2] = {MakeObject<CNode>(), MakeObject<CNode>()};
  CPointer<CBoneSkinControl> skin = AddNew<CBoneSkinControl>(*mesh);

  // One bone; a rest of 0.4; a sum above 1; no weights; an unknown bone; a vertex beyond the set.
  const Points skinned{{1, 22, 3}, {6, 4, 43}, {7, 10, 3}, {1, 2, 103}, {6, 2, 53}, {1, 2, 103}};
};

TEST_F(BoneSkin, BlendsBonesAndLeavesTheRestToTheMesh) {
  EXPECT_THAT(Evaluate(*mesh), AreNear(skinned));
  EXPECT_EQ(mesh->UpdateControls(0), QV_S_OK);
  EXPECT_TRUE(mesh->IsDynamic);

  // This was the last owner of the bone, so the skin's reference turns null. The whole weight of
  // vertex 0 then goes to the mesh, as for a bone that is unknown.
  bones[1] = nullptr;
  EXPECT_THAT(Evaluate(*mesh)[0], Near({1, 2, 103}));
}

TEST_F(BoneSkin, GivesTheSameForPositionsThatAreInTheWorldAlready) {
  skin->Active = false;
  EXPECT_EQ(Evaluate(*mesh), Points(6, {1, 2, 103}));
  skin->Active = true;
  // Called directly, the skin finds world positions left by the evaluation before it, not those of
  // the mesh data. It has to arrive at the same result from there, which costs some precision,
  // hence the wider tolerance.
  EXPECT_EQ(skin->ApplyControls(0), QV_S_OK);
  EXPECT_THAT(PositionsOf(*mesh), AreNear(skinned, 1e-4f));
  EXPECT_TRUE(mesh->ReCaculateNormal);
}

TEST_F(BoneSkin, TakesTheWeightsOfTheLevelOfDetail) {
  ASSERT_EQ(mesh->AddGeometryData(MakeMesh({{0, 0, 0}})->GeometryDataList[0]), QV_S_OK);
  mesh->CurrLod = 1;
  // The skin has one weight set, for level 0. Level 1 has none yet, so its single vertex follows
  // the mesh to z = 100.
  EXPECT_EQ(Evaluate(*mesh), (Points{{0, 0, 100}}));
  SkinWeights& coarse = skin->SkinWeightSet.emplace_back();
  coarse.AddVertex({1}, {0});
  // An entry for a second vertex, which this level doesn't have; it must not add a position.
  coarse.AddVertex({1}, {1});
  EXPECT_EQ(Evaluate(*mesh), (Points{{10, 0, 0}}));
}

TEST_F(BoneSkin, FollowsBonesThatAreAddedOrBoundAnew) {
  // A frame before the changes, so that anything kept from it would show up below as a stale
  // result.
  Evaluate(*mesh);
  const auto expectAsLoaded = [this](const Points& expected) {
    skin->PrepareSkin();
    EXPECT_THAT(Evaluate(*mesh), AreNear(expected));
    // A loaded skin has to arrive at the very transforms that PrepareSkin gives here.
    EXPECT_EQ(SaveAndLoad(skin.Get())->BoneXForm, skin->BoneXForm);
  };
  skin->BonePose[1] = Shift(0, 12, 0);  // from where it has gone 10
  expectAsLoaded({{1, 12, 3}, {6, 3, 43}, {7, 6, 3}, {1, 2, 103}, {6, 2, 53}, {1, 2, 103}});

  // The same node may serve as two bones with different bind poses. As bone 2 it has gone 11 - 6 =
  // 5 along X, so vertex 0 comes to 1 + 5 = 6; the other vertices have lost their entries and
  // follow the mesh.
  skin->ReferenceBone.emplace_back(bones[0]);
  skin->BonePose.push_back(Shift(6, 0, 0));
  skin->SkinPose.emplace_back();
  skin->SkinWeightSet[0] = {};
  skin->SkinWeightSet[0].AddVertex({1}, {2});
  expectAsLoaded({{6, 2, 3}, {1, 2, 103}, {1, 2, 103}, {1, 2, 103}, {1, 2, 103}, {1, 2, 103}});
}

TEST_F(BoneSkin, ComesAfterItsBonesAndFindsThemByName) {
  ASSERT_EQ(bones[0]->AddChild(bones[1]), QV_S_OK);
  bones[0]->Dirty = bones[1]->Dirty = true;
  DepthCounter depth;
  EXPECT_EQ(skin->RaiseLinkedDataUpdateDepth(0, depth), QV_S_OK);
  // The child bone lies one step below its parent and the skin one step after that child, so the
  // deepest bone decides.
  EXPECT_EQ(depth, 2);

  const auto other = MakeObject<CNode>();
  other->Name = bones[1]->Name = u"arm";
  EXPECT_EQ(mesh->ResolveNames(other), QV_S_OK);
  // Names are looked up anew below the given root. Nothing there has the name of the first bone,
  // so its old link is dropped rather than kept.
  EXPECT_FALSE(skin->ReferenceBone[0]);
  EXPECT_EQ(skin->ReferenceBone[1].Get(), other.Get());
}

TEST_F(Deform, SkinRestsInItsBindPoseAndTurnsRigidly) {
  Character character(200, 20, 1, 6);
  Points expected(character.Mesh->GeometryDataList[0]->XYZ.begin(),
                  character.Mesh->GeometryDataList[0]->XYZ.end());
  // In the bind pose each bone's matrix comes out as the mesh's world matrix, so the blend is that
  // matrix, whatever the weights are.
  for (CVector3<float>& point : expected) point = Vec3TransformCoord(point, character.Mesh->WorldMatrix);
  EXPECT_THAT(Evaluate(*character.Mesh), AreNear(expected));

  const CMatrix4 turn = character.AnyPose();
  // All bones get the same turn while the mesh stays put. The result must turn as a whole, which
  // it does because the weights leave next to nothing for the mesh.
  for (CSpatial* bone : character.Skin->ReferenceBone)
    bone->WorldMatrix = MatrixMultiply(bone->WorldMatrix, turn);
  for (CVector3<float>& point : expected) point = Vec3TransformCoord(point, turn);
  EXPECT_THAT(Evaluate(*character.Mesh), AreNear(expected));
}

TEST_F(Deform, SkinIsRoundedAsIfComputedNumberByNumber) {
  Character character(2000, 30, 0, 9);
  character.MoveBones();
  // Comes before the loop, which reads the BoneMatrix that this evaluation fills in.
  const Points positions = Evaluate(*character.Mesh);
  const SkinWeights& set = character.Skin->SkinWeightSet[0];
  for (size_t vertex = 0; vertex < positions.size(); ++vertex) {
    CMatrix4 blend = CMatrix4::ZERO;
    float sum = 0;
    const auto add = [&](float weight, const CMatrix4& matrix) {
      // Float sums depend on their order, and the comparison below is exact: weights are taken as
      // stored, with the rest for the mesh last. A vertex without weights gets the mesh's matrix
      // times 1.
      for (int i = 0; i < 16; ++i) blend.m[i] += weight * matrix.m[i];
      sum += weight;
    };
    for (size_t i = 0; i < set.Of<float>(vertex).size(); ++i)
      add(set.Of<float>(vertex)[i], character.Skin->BoneMatrix[set.Of<uint8_t>(vertex)[i]]);
    if (sum < 1) add(1 - sum, character.Mesh->WorldMatrix);
    ASSERT_EQ(positions[vertex], Vec3TransformCoord(character.Mesh->GeometryDataList[0]->XYZ[vertex], blend));
  }
}

TEST_F(Deform, SkinOfACloneFollowsTheClonedBones) {
  Character character(50, 5, 1, 4, 1);
  character.MoveBones();
  const Points expected = Evaluate(*character.Mesh);
  const CPointer<CNode> clone = CloneOf(*character.Root);
  // Moves the original bones alone. A clone whose skin still pointed at them would no longer give
  // the expected positions.
  character.MoveBones();
  EXPECT_EQ(Evaluate(dynamic_cast<CTriMesh&>(*clone->GetChild(0))), expected);
}

TEST_F(Deform, AllocatesNothingInAFrameNorForEachLoadedVertex) {
  if (!CanCountAllocations()) GTEST_SKIP();
  const Character character(20'000, 10, 1, 4, 2);
  character.Mesh->WorldMatrix = {};
  BindToLattice(*character.Mesh, *MakeObject<CFFDData>());
  // The first frame may set up its buffers; the count below is for a frame after that.
  Evaluate(*character.Mesh);
  Result result = QV_E_FAIL;
  EXPECT_EQ(CountAllocations([&] { result = character.Mesh->ApplyControls(500); }), 0u);
  EXPECT_EQ(result, QV_S_OK);

  const Bytes file = SaveRoot(character.Root);
  CPointer<CNode> loaded;
  // With 20,000 vertices, a limit of 500 leaves no room for an allocation per vertex.
  EXPECT_LT(CountAllocations([&] { loaded = LoadRoot<CNode>(file); }), 500u);
  ASSERT_TRUE(loaded);
  const auto* skin = static_cast<CBoneSkinControl*>(loaded->FindByName({.Class = &CBoneSkinControl::Info}));
  // The random weights are in no particular order, so this also shows that loading what was just
  // saved doesn't rearrange them.
  EXPECT_TRUE(
      std::ranges::equal(skin->SkinWeightSet[0].All<float>(), character.Skin->SkinWeightSet[0].All<float>()));
}

TEST_F(Deform, SkinSortsLoadedWeightsByExchanges) {
  ByteWriter levels = DeformLevels(2, 3) << 0 << 0 << 1 << 2;
  levels << 3 << 0.2f << 0.5f << 0.3f << uint8_t{4} << uint8_t{7} << uint8_t{9};
  // Equal weights tell the method: 0.2, 0.2, 0.6 with bones 1, 2, 3 exchanges the first and the
  // last and gives bones 3, 2, 1. A stable sort would give 3, 1, 2.
  levels << 3 << 0.2f << 0.2f << 0.6f << uint8_t{1} << uint8_t{2} << uint8_t{3} << 0;
  const auto skin = LoadControl<CBoneSkinControl>(levels.bytes);
  ASSERT_TRUE(skin);
  const auto weights = skin->SkinWeightSet[0].All<float>();
  const auto bones = skin->SkinWeightSet[0].All<uint8_t>();
  EXPECT_THAT(std::vector(weights.begin(), weights.end()), ElementsAre(0.5f, 0.3f, 0.2f, 0.6f, 0.2f, 0.2f));
  EXPECT_THAT(std::vector(bones.begin(), bones.end()), ElementsAre(7, 9, 4, 3, 2, 1));
}

// A skin's record, written by hand, before those of a mesh and its bones.
class StoredSkin : public Deform {
 protected:
  static constexpr uint32_t FIRST = 0x80000001, SECOND = 0x7000001;

  // Puts the skin's record first, so that its links point forward to the mesh and the bones. The
  // extra skins are copies under further IDs, and the extra bones are numbered on from SECOND.
  // Gives null if the load fails. The stream holds what was loaded, so the mesh and bones of a
  // skin last until the next call.
  CPointer<CBoneSkinControl> LoadSkin(const ByteWriter& levels, uint32_t moreBones = 0,
                                      uint32_t moreSkins = 0) {
    ByteWriter records;
    for (uint32_t i = 0; i <= moreSkins; ++i)
      records.Name("_Root") << MakeRecord("CBoneSkinControl", FIRST + 1 + i, levels.bytes);
    const Bytes saved = SaveRoot(mesh);
    records << Bytes(saved.begin() + 15 + 4 * 4, saved.end());
    const Bytes node = SaveRoot(MakeObject<CNode>());
    const Bytes nodeLevels(node.begin() + FIRST_RECORD + 13 + 20, node.end());
    records.Name("_Root") << MakeRecord("CNode", FIRST, nodeLevels);
    for (uint32_t i = 0; i <= moreBones; ++i)
      records.Name("_Root") << MakeRecord("CNode", SECOND + i, nodeLevels);
    stream.Reset();
    if (Load(stream, MakeFile({}, {}, {}, records.bytes)).Failed()) return nullptr;
    return dynamic_cast<CBoneSkinControl*>(stream.GetRoot(0));
  }

  CPointer<CTriMesh> mesh = MakeMesh(Points(3, {1, 2, 3}));
  CStream stream;
};

TEST_F(StoredSkin, EveryLayoutGivesTheSameVertices) {
  ByteWriter weights, xforms;
  // Three vertices: weights 0.25 and 0.75 for bones 0 and 1, none at all, and 0.5 for bone 0. The
  // IDs of the two bones follow.
  weights << 3 << 2 << 0.25f << 0.75f << uint8_t{0} << uint8_t{1} << 0 << 1 << 0.5f << uint8_t{0};
  weights << 2 << uint64_t{FIRST} << uint64_t{SECOND};
  xforms << 2 << Shift(-1, 0, 0) << Shift(0, -2, 0);

  // With a weight of 0, a vertex that isn't there, a bone that comes again and one that is missing.
  ByteWriter table = DeformLevels(2, 0, mesh->KestID) << 4;
  // This layout lists vertex and weight pairs by bone. Vertices 2 and 0 count here; the pairs with
  // weight 0 and with vertex -1 are dropped, which leaves three weights in all.
  table << FIRST << Shift(-1, 0, 0) << 4 << 2 << 0.5f << 1 << 0.f << -1 << 1.f << 0 << 0.25f;
  table << FIRST << Shift(9, 9, 9) << 1 << 1 << 1.f;
  table << 0x6000000 << Shift(9, 9, 9) << 1 << 1 << 1.f;
  table << SECOND << Shift(0, -2, 0) << 1 << 0 << 0.75f;

  // Bone poses, then skin poses, which come to the same transforms as xforms: 5 - 6 = -1 along X
  // for the first bone, 0 - 2 = -2 along Y for the second.
  const ByteWriter poses = ByteWriter()
                           << 2 << Shift(6, 0, 0) << Shift(5, 2, 0) << 2 << Shift(5, 0, 0) << Shift(5, 0, 0);
  for (const ByteWriter& levels : {table, DeformLevels(2, 1, mesh->KestID) << xforms.bytes << weights.bytes,
                                   DeformLevels(2, 2, mesh->KestID) << xforms.bytes << 1 << weights.bytes,
                                   DeformLevels(2, 3, mesh->KestID) << poses.bytes << 1 << weights.bytes}) {
    const auto skin = LoadSkin(levels);
    ASSERT_TRUE(skin);
    ASSERT_EQ(skin->ReferenceBone.size(), 2u);
    EXPECT_EQ(skin->SkinWeightSet[0].All<float>().size(), 3u);
    EXPECT_EQ(SaveAndLoad(skin.Get())->BoneXForm, skin->BoneXForm);
    skin->ReferenceBone[0]->WorldMatrix = Shift(9, 0, 0);
    skin->ReferenceBone[1]->WorldMatrix = Shift(0, 6, 0);
    CTriMesh& loaded = *skin->GetTargetAs<CTriMesh>();
    loaded.Controls = skin;
    // The bones have gone 9 - 1 = 8 along X and 6 - 2 = 4 along Y, so vertex 0 lies at x = 1 +
    // 0.25 * 8 = 3 and y = 2 + 0.75 * 4 = 5.
    EXPECT_EQ(Evaluate(loaded), (Points{{3, 5, 3}, {1, 2, 3}, {5, 2, 3}}));
  }
}

TEST_F(StoredSkin, TablesThatNameFewVerticesAreLimitedForTheWholeLoad) {
  constexpr uint32_t vertices = 20'000, named[] = {1, 2, 7, vertices - 2};
  mesh = MakeMesh(Points(vertices, {1, 2, 3}));
  ByteWriter table = DeformLevels(2, 0, mesh->KestID) << 1 << FIRST << Shift(1, 0, 0) << 4;
  for (const uint32_t vertex : named) table << vertex << 1.f;
  // A table of four entries stands for 20,000 vertices, so small records could ask for a lot of
  // work. The cost adds up over the skins of a load: 2001 of them are refused, 501 are not.
  EXPECT_FALSE(LoadSkin(table, 0, 2000));
  const auto skin = LoadSkin(table, 0, 500);
  ASSERT_TRUE(skin);

  Points expected(vertices, {1, 2, 3});
  for (const uint32_t vertex : named) expected[vertex].x = 2;
  CTriMesh& loaded = *skin->GetTargetAs<CTriMesh>();
  loaded.Controls = skin;
  EXPECT_EQ(Evaluate(loaded), expected);

  // It is saved with an entry for each vertex.
  for (const auto& each : {skin, SaveAndLoad(skin.Get())}) {
    const SkinWeights& set = each->SkinWeightSet.at(0);
    ASSERT_EQ(set.size(), vertices);
    // A named vertex has x = 2 and so one weight; the others have x = 1 and none.
    for (uint32_t vertex = 0; vertex < vertices; ++vertex)
      ASSERT_EQ(set.Of<float>(vertex).size(), expected[vertex].x - 1) << vertex;
  }

  Points fewer(5, {1, 2, 3});  // end within vertices that the table doesn't name
  // The set has far more entries than there are positions, so the positions have to set the end.
  SkinPositions(fewer, skin->SkinWeightSet[0], skin->BoneMatrix, {});
  EXPECT_EQ(fewer, Points(expected.begin(), expected.begin() + 5));
}

TEST_F(StoredSkin, RefusesWeightsOfBonesThatAByteCannotNumber) {
  // Bone numbers are bytes, so 256 bones take 0 to 255 and one more no longer fits.
  for (const uint32_t bones : {256, 257}) {
    ByteWriter table = DeformLevels(2, 0, mesh->KestID) << bones;
    for (uint32_t i = 0; i < bones; ++i) table << SECOND + i << CMatrix4() << 1 << 0 << 0.001f;
    EXPECT_EQ(static_cast<bool>(LoadSkin(table, bones)), bones == 256);
  }
}

}  // namespace
}  // namespace QV::Testing
