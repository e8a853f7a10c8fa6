/*
 * Checks the controls that change a mesh vertex by vertex: morphs, blinking lids, soft bodies and
 * seams between two meshes. Each test sets up a mesh, fills in keys or vertex lists and compares
 * positions or normals after an evaluation. Some call ApplyControls on the control afterwards,
 * which then starts from world positions instead of the mesh data and has to agree. Stored
 * layouts, damaged files and repeated long lists are loaded at the end, where lists may be short,
 * out of range or of unequal length.
 */
#include "engine/controls/deform/blink_morph_control.h"
#include "engine/controls/deform/connect_control.h"
#include "engine/controls/deform/ffd_data_control.h"
#include "engine/controls/deform/mesh_sel_control.h"
#include "engine/controls/deform/physics_soft_control.h"
#include "tests/engine/controls/deform/fixture.h"

namespace QV::Testing {
namespace {

using testing::ElementsAre;

TEST_F(Deform, ControlsNeedATargetAndLeaveOneOfAnotherClassAlone) {
  const CPointer<CControl> controls[] = {MakeObject<CBlinkMorphControl>(), MakeObject<CPhysicsSoftControl>(),
                                         MakeObject<CConnectControl>(), MakeObject<CMorphControl>(),
                                         MakeObject<CBoneSkinControl>()};
  for (const CPointer<CControl>& control : controls) {
    SCOPED_TRACE(control->StoredName());
    EXPECT_EQ(control->ApplyControls(0), QV_E_INVALIDARG);
    control->Active = false;
    // The soft body looks for its target before it looks at Active; the others do it the other way
    // round.
    EXPECT_EQ(control->ApplyControls(0), control == controls[1] ? QV_E_INVALIDARG : QV_S_FALSE);
    control->Active = true;
    const auto node = MakeObject<CNode>();
    ASSERT_EQ(node->AddControl(control), QV_S_OK);
    EXPECT_EQ(control->UpdateControls(0), QV_S_FALSE);
    // A node has no vertices, so the controls step aside without an error.
    EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  }
}

TEST_F(Deform, MorphAddsItsOffsetsByTheKeyedWeight) {
  const auto mesh = MakeMesh(Points(6));
  const auto morph = AddNew<CMorphControl>(*mesh);
  morph->MorphOffset = {{4, 0, 0}, {0, 4, 0}, {0, 0, 4}, {4, 8, 12}, {8, 8, 8}};
  // Without keys the morph has no weight and the mesh stays at rest.
  EXPECT_EQ(Evaluate(*mesh), Points(6));
  morph->WeightTime = {0, 1000};
  morph->WeightData = {0, 1};
  morph->Frequency = 2;
  // 125 * 2 = 250 gives the weight 0.25, so (4, 8, 12) adds (1, 2, 3). The sixth vertex has no
  // offset and stays.
  EXPECT_EQ(Evaluate(*mesh, 125), (Points{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 2, 3}, {2, 2, 2}, {}}));
  EXPECT_EQ(morph->ApplyControls(-100), QV_S_FALSE);
  morph->MorphOffset.resize(20);
  // There are now more offsets than vertices, and past the last key its weight of 1 stays.
  EXPECT_EQ(Evaluate(*mesh, 2000)[0].x, 4);

  // In the world an offset is turned and scaled, but not shifted.
  mesh->WorldMatrix = {{0, 2, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 10, 0, 0, 1}};
  const Points expected = Evaluate(*mesh, 250);
  // The weight 0.5 makes the offset (2, 4, 6). The matrix takes X to 2 Y and Y to -X, which gives
  // (-4, 4, 6), and the vertex itself lies at x = 10.
  EXPECT_EQ(expected[3], (CVector3<float>{6, 4, 6}));
  // At weight 0 this leaves unmorphed world positions, to which the direct call then adds its
  // offsets.
  Evaluate(*mesh, 0);
  EXPECT_EQ(morph->ApplyControls(250), QV_S_OK);
  EXPECT_EQ(PositionsOf(*mesh), expected);
  EXPECT_TRUE(mesh->ReCaculateNormal);

  morph->WeightData.pop_back();
  // Times and weights have to pair up; with one weight short nothing is done.
  EXPECT_EQ(morph->ApplyControls(250), QV_S_FALSE);
}

// Mirrored in the world or in its data, and a dome that is seen from inside.
TEST_F(Deform, NormalsKeepTheirSideWhenAControlBegins) {
  const Points positions{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {3, 1, -1}};
  // The cosine of the angle between the first normals, as long as both have length 1.
  const auto angle = [](const CGeometry& a, const CGeometry& b) {
    return std::span(a.WorldNormal)[0].Dot(std::span(b.WorldNormal)[0]);
  };
  // A control that moves vertices has normals worked out from the triangles, whose winding alone
  // doesn't tell the side. Both a mirroring scale and normals stored against the winding can turn
  // them, and here they come singly and together.
  for (const float side : {1.f, -1.f}) {
    for (const CVector3<float>& scale : {CVector3<float>{1, 1, 1}, {-1, 1, 1}, {2, -2, 2}, {-1, -1, -1}}) {
      SCOPED_TRACE(testing::Message() << side << ' ' << scale.x);
      const auto rests = MakeMesh(positions), morphs = MakeMesh(positions), skinned = MakeMesh(positions);
      for (const CPointer<CTriMesh>& mesh : {rests, morphs, skinned}) {
        for (CVector3<float>& normal : mesh->GeometryDataList[0]->Normal) normal *= side;
        mesh->WorldMatrix = ComposeScaledMatrix({}, {1, 2, 3}, scale);
      }
      const auto morph = AddNew<CMorphControl>(*morphs);
      // Small enough to leave the surface almost as it is, so the new normal must agree with that
      // of the mesh at rest.
      morph->MorphOffset = {{0, 0, 0.01f}};
      morph->WeightTime = {0};
      morph->WeightData = {1};
      const auto skin = AddNew<CBoneSkinControl>(*skinned);
      const auto bone = MakeObject<CNode>();
      bone->WorldMatrix = rests->WorldMatrix;
      skin->ReferenceBone = {bone};
      // With both poses at the origin the bone's matrix is its world matrix, the same as the mesh
      // had, so the skin doesn't move the mesh.
      skin->BonePose = skin->SkinPose = {{}};
      skin->SkinWeightSet.emplace_back();
      for (size_t i = 0; i < positions.size(); ++i) skin->SkinWeightSet[0].AddVertex({1}, {0});
      skin->PrepareSkin();
      for (const CPointer<CTriMesh>& mesh : {rests, morphs, skinned}) Evaluate(*mesh);
      EXPECT_GT(angle(*morphs, *rests), 0.9f);
      EXPECT_GT(angle(*skinned, *rests), 0.9f);

      // A skin follows its bones alone.
      skinned->WorldMatrix = {};
      Evaluate(*skinned);
      EXPECT_GT(angle(*skinned, *rests), 0.9f);
    }
  }
}

TEST_F(Deform, MorphLayouts) {
  const Bytes values = (ByteWriter() << 1 << 1.f << 2.f << 3.f << 2 << 0.f << 1.f << 2).bytes;
  const auto present = LoadUnchanged<CMorphControl>(DeformLevels(2, 2) << values << 5 << 6);
  EXPECT_EQ(present->MorphOffset, (Points{{1, 2, 3}}));
  EXPECT_THAT(present->WeightTime, ElementsAre(5, 6));
  // This layout has float times, which are rounded to whole ones, with halves away from zero.
  EXPECT_THAT(LoadControl<CMorphControl>((DeformLevels(2, 1) << values << -99.5f << 99.5f).bytes)->WeightTime,
              ElementsAre(-100, 100));

  ByteWriter oldest;
  oldest << 2 << 0 << 0 << 0 << 0 << 2 << 0 << 0 << 30.f << 0.f << 0.f << 1.f << true << 0
         << 0;  // starts at 30
  const auto shifted =
      LoadControl<CMorphControl>((oldest << 2 << 0 << 2 << 0 << values << 30.f << 99.5f).bytes);
  ASSERT_TRUE(shifted);
  // The start is taken off before rounding: 30 - 30 = 0, and 99.5 - 30 = 69.5 becomes 70.
  EXPECT_THAT(shifted->WeightTime, ElementsAre(0, 70));
  EXPECT_EQ(shifted->Weight, 1);
}

// Eight pairs: the upper lid at y = 1, the lower one at y = 0.
class Blink : public Deform {
 protected:
  Blink() {
    for (int32_t pair = 0; pair < 8; ++pair) {
      mesh->GeometryDataList[0]->XYZ[pair].y = 1;
      blink->UpGroupVertexIndexs.push_back(pair);
      blink->DownGroupVertexIndexs.push_back(8 + pair);
    }
    // Offsets of zero, so that a lid moves by the rules for shutting alone.
    blink->MorphOffset.resize(8);
    blink->WeightTime = {0, 1000};
    mesh->WorldMatrix = Shift(0, 10, 0);
  }
  std::vector<float> UpperLid(Time time = 500) {
    std::vector<float> heights;
    // Takes off the mesh's shift of 10, which gives heights as in the mesh data. The first eight
    // vertices are the upper lid.
    for (const CVector3<float>& position : Evaluate(*mesh, time)) heights.push_back(position.y - 10);
    heights.resize(8);
    return heights;
  }

  CPointer<CTriMesh> mesh = MakeMesh(Points(16));
  CPointer<CBlinkMorphControl> blink = AddNew<CBlinkMorphControl>(*mesh);
};

TEST_F(Blink, StopsVerticesThatCrossAndShutsWithTheReferencePair) {
  mesh->GeometryDataList[0]->XYZ[2].y = -0.5f;
  // Vertex 2 starts below its partner at 0 and is stopped there; the other pairs are still apart
  // and stay open.
  EXPECT_THAT(UpperLid(), ElementsAre(1, 1, 0, 1, 1, 1, 1, 1));
  // Pair 6 is the reference. A gap this small counts as shut and takes the other pairs along,
  // however far apart they are.
  mesh->GeometryDataList[0]->XYZ[6].y = 0.03125f;
  // There are 16 vertices, so 16 is one too far. This pair and the next, with its -1, are left out
  // and stay at 1.
  blink->DownGroupVertexIndexs[0] = 16;
  blink->UpGroupVertexIndexs[1] = -1;
  EXPECT_THAT(UpperLid(), ElementsAre(1, 1, 0, 0, 0, 0, 0, 0));
  // Six offsets don't reach the reference pair, so nothing is done, not even for the pair that has
  // crossed.
  blink->MorphOffset.resize(6);
  EXPECT_THAT(UpperLid(), ElementsAre(1, 1, -0.5f, 1, 1, 1, 0.03125f, 1));
}

TEST_F(Blink, ShutsWhereTheEasedTimeReachesOne) {
  blink->WeightTime = {0, 100'000};
  // The second key's transition counts for the span that leads to it. An unknown one runs evenly,
  // and 0.99999 is not yet 1.
  blink->TransitionType = {ETransitionType::TT_EASE_OUT, ETransitionType{-1}};
  EXPECT_EQ(UpperLid(99'999), std::vector(8, 1.f));
  blink->TransitionType[1] = ETransitionType::TT_EASE_OUT;
  // Easing out gives 1 - 0.00001 * 0.00001, which a float rounds to exactly 1, so the lids shut a
  // little before the last key.
  EXPECT_EQ(UpperLid(99'999), std::vector(8, 0.f));
}

TEST_F(Deform, SoftBodyPlaysItsRecording) {
  const auto mesh = MakeMesh(Points(3, {0, 1, 0}));
  mesh->WorldMatrix = Shift(0, 0, 5);
  const auto soft = AddNew<CPhysicsSoftControl>(*mesh);
  soft->RecordMode = true;
  soft->Frequency = 2;
  soft->Times = {0, 200};
  // The second frame has two positions for three vertices; the third vertex has nothing to blend
  // and keeps the place it has in the mesh.
  soft->LocalXYZ = {Points(3), {{10, 0, 0}, {20, 0, 0}}};
  // Time runs twice as fast, so a recording of 200 ends at 100.
  EXPECT_EQ(soft->GetEndTime(), 100);
  EXPECT_EQ(Evaluate(*mesh, -1), Points(3, {0, 1, 5}));
  EXPECT_EQ(soft->ApplyControls(25), QV_S_OK);  // on positions in the world
  // 25 * 2 = 50 is a quarter of 200: 10 / 4 = 2.5 and 20 / 4 = 5, then the mesh's shift to z = 5.
  const Points expected{{2.5f, 0, 5}, {5, 0, 5}, {0, 1, 5}};
  EXPECT_EQ(PositionsOf(*mesh), expected);
  EXPECT_EQ(Evaluate(*mesh, 25), expected);
  EXPECT_EQ(Evaluate(*CloneOf(*mesh), 25), expected);

  EXPECT_EQ(mesh->ComputeBoundingBox(), QV_S_OK);  // as in a clip, which updates none of its sources
  EXPECT_EQ(mesh->WorldBound.Maximum, (CVector3<float>{5, 1, 5}));

  soft->UpdateType = EUpdateType::UT_ListOnly;
  soft->XYZUpdate = {1, 2, -1};
  // Of the listed vertices, 1 takes its place in the last frame, 2 has none there and -1 is
  // ignored. Vertex 0 isn't listed and so stays at rest.
  EXPECT_EQ(Evaluate(*mesh, 500), (Points{{0, 1, 5}, {20, 0, 5}, {0, 1, 5}}));
  soft->LocalXYZ.pop_back();
  // Two times and one frame don't pair up.
  EXPECT_EQ(soft->ApplyControls(25), QV_S_FALSE);
}

TEST_F(Deform, SoftBodyShowsWhatTheHostHandsIn) {
  const auto mesh = MakeMesh(Points(3));
  const auto soft = AddNew<CPhysicsSoftControl>(*mesh);
  Evaluate(*mesh);
  EXPECT_EQ(soft->ApplyControls(1), QV_S_FALSE);
  EXPECT_TRUE(mesh->ReCaculateNormal);
  // One position more than the mesh has vertices; the extra one is ignored.
  soft->SetRealtimeLocalXYZ(Points(4, {1, 2, 3}));
  // At time 0 the mesh keeps its own positions, and those handed in show after that.
  EXPECT_EQ(Evaluate(*mesh, 0), Points(3));
  EXPECT_EQ(Evaluate(*mesh, 1), Points(3, {1, 2, 3}));
  // Positions from the host aren't cloned, so the copy rests.
  EXPECT_EQ(Evaluate(*CloneOf(*mesh), 1), Points(3));
}

// Two triangles, one facing Z and one facing Y, whose first vertices are welded.
class Seam : public Deform {
 protected:
  Seam() {
    // Takes Y to -Z and Z to Y and shifts by 3 along X, so the second triangle lies at (3, 0, 0),
    // (6, 0, 0) and (3, 0, -3).
    second->WorldMatrix = {{1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 3, 0, 0, 1}};
    data->Mesh0 = first;
    data->Mesh1 = second;
    data->XYZIDs0 = data->XYZIDs1 = {0};
    data->NormalIDs0 = data->NormalIDs1 = {{0}};
    for (CTriMesh* mesh : {first, second}) {
      // One data object serves the controls of both meshes; that is how the two sides meet.
      AddNew<CConnectControl>(*mesh)->ConnectData = data;
      EXPECT_EQ(root->AddChild(mesh), QV_S_OK);
    }
  }
  Points Weld() {
    // The seam needs both meshes evaluated at the same time. The second evaluation completes it
    // and also changes the first mesh, so the positions are read after that.
    Evaluate(*first);
    Evaluate(*second);
    return PositionsOf(*first);
  }

  const Points triangle{{0, 0, 0}, {3, 0, 0}, {0, 3, 0}};
  CPointer<CTriMesh> first = MakeMesh(triangle), second = MakeMesh(triangle);
  CPointer<CNode> root = MakeObject<CNode>();
  CPointer<CConnectData> data = MakeObject<CConnectData>();
};

TEST_F(Seam, AveragesPositionsAndNormalsInTheWorld) {
  data->XYZIDs1 = {0, 1};
  Weld();  // no frame differs from the first
  // Three vertices meet, at x = 0, 3 and 6, and all of them go to the average, 3.
  EXPECT_EQ(Weld(), (Points{{3, 0, 0}, {3, 0, 0}, {0, 3, 0}}));
  EXPECT_EQ(PositionsOf(*second), (Points{{3, 0, 0}, {3, 0, 0}, {3, 0, -3}}));
  // The average of Z and Y, brought back to length 1. Normals have lists of their own, so vertex 1
  // of the second mesh keeps Y although its position is welded.
  EXPECT_THAT(first->WorldNormal[0], Near({0, 0.70711f, 0.70711f}));
  EXPECT_EQ(second->WorldNormal[0], first->WorldNormal[0]);
  EXPECT_THAT(second->WorldNormal[1], Near({0, 1, 0}));
  EXPECT_EQ(data->ApplyControls(0), QV_S_FALSE);
}

TEST_F(Seam, CopiesPositionsInReverse) {
  data->ConnectDirectly = true;
  data->XYZIDs0 = {0, 2};
  data->XYZIDs1 = {1, 2};
  data->NormalIDs0 = data->NormalIDs1 = {{}, {}};
  // The first list is matched with the second from its end: vertex 0 takes (3, 0, -3) from vertex
  // 2, and vertex 2 takes (6, 0, 0) from vertex 1. The second mesh stays as it is.
  EXPECT_EQ(Weld(), (Points{{3, 0, -3}, {3, 0, 0}, {6, 0, 0}}));
  EXPECT_EQ(second->WorldXYZ[1].x, 6);
}

TEST_F(Seam, StaysOpenUnlessAllFits) {
  Evaluate(*first, 1);
  Evaluate(*second, 2);
  // The times differ, so the two sides don't belong to one frame.
  EXPECT_EQ(PositionsOf(*first), triangle);

  const CConnectData sound = *data;
  // Each breaks one condition: lists that aren't empty, numbers within the three vertices, normal
  // lists that pair up, both meshes present and a level of detail that exists. One breach leaves
  // the whole seam open.
  const std::function<void()> faults[] = {[&] { data->XYZIDs0 = {}; },
                                          [&] { data->XYZIDs0 = {3}; },
                                          [&] {
                                            data->XYZIDs1 = {0, 3};
                                          },
                                          [&] { data->NormalIDs0 = {}; },
                                          [&] { data->NormalIDs1 = {{3}}; },
                                          [&] { data->Mesh1 = nullptr; },
                                          [&] { data->XYZIDs1 = {}, data->ConnectDirectly = true; },
                                          [&] { second->CurrLod = 1; }};
  for (const auto& fault : faults) {
    *data = sound;
    fault();
    EXPECT_EQ(Weld(), triangle) << &fault - faults;
  }
  second->CurrLod = 0;
  Weld();
  EXPECT_EQ(second->WorldXYZ[0], first->WorldXYZ[0]);
}

TEST_F(Seam, OrdersItsMeshesAndStaysSharedAfterLoadingAndCloning) {
  first->Dirty = second->Dirty = true;
  Evaluate(*first);
  DepthCounter depth;
  EXPECT_EQ(second->GetDataUpdateDepth(0, depth), QV_S_OK);
  // The second mesh waits for the first, so it is one step deeper.
  EXPECT_EQ(depth, 1);
  EXPECT_EQ(data->TimeState0.value, 0);
  EXPECT_EQ(first->UpdateControls(0), QV_S_OK);
  // An update clears the time that the evaluation noted, so that a frame at the same time isn't
  // taken for one that is done.
  EXPECT_EQ(data->TimeState0.value, TIME_ENDLESS);

  for (const CPointer<CNode>& copy : {SaveAndLoad(root.Get()), CloneOf(*root)}) {
    auto &a = dynamic_cast<CTriMesh&>(*copy->GetChild(0)), &b = dynamic_cast<CTriMesh&>(*copy->GetChild(1));
    b.WorldMatrix = Shift(0, 0, 8);
    Evaluate(a);
    Evaluate(b);
    // The average of 0 and 8. It needs both copied controls to share one data object that points
    // at the copied meshes.
    EXPECT_EQ(a.WorldXYZ[0].z, 4);
  }
}

// Random files seldom give these controls a mesh to work on.
TEST_F(Seam, DamagedControlsStayInsideTheirMeshes) {
  const Character character(8, 2, 1, 4, 1);
  BindToLattice(*character.Mesh, *MakeObject<CFFDData>());
  const auto blink = AddNew<CBlinkMorphControl>(*character.Mesh);
  // Seven pairs are the fewest that reach the reference pair.
  blink->MorphOffset.resize(7);
  blink->UpGroupVertexIndexs = blink->DownGroupVertexIndexs = {0, 1, 2, 3, 4, 5, 6};
  const auto soft = AddNew<CPhysicsSoftControl>(*character.Mesh);
  soft->RecordMode = true;
  soft->Times = blink->WeightTime = {0, 100};
  soft->LocalXYZ = {Points(8), Points(8)};
  soft->XYZUpdate = {7};
  ASSERT_EQ(root->AddChild(character.Root), QV_S_OK);

  Bytes file = SaveRoot(root);
  for (std::byte& byte : file) {
    // Flips the lowest and the highest bit, so a 7 becomes 134, and the top byte of a small count
    // or index makes it negative. One byte is damaged at a time and put back afterwards.
    const std::byte sound = std::exchange(byte, byte ^ std::byte{0x81});
    std::vector<CSpatial*> objects;
    const auto loaded = LoadRoot<CNode>(file);
    if (loaded) static_cast<void>(loaded->CollectObjects(objects));
    // Results don't matter, since a damaged control may well refuse; the run has to get through.
    for (CSpatial* object : objects) static_cast<void>(object->ApplyControls(50));
    byte = sound;
  }
}

TEST_F(Deform, SeamLayouts) {
  const Bytes sceneObject = (ByteWriter() << 2 << 1 << Bytes(24)).bytes;
  const Bytes lists = (ByteWriter() << 1 << 3 << 2 << 4 << 5 << 1 << 2 << 6 << 7 << 1 << 0).bytes;
  const ByteWriter present = ByteWriter() << sceneObject << 2 << 2 << Bytes(16) << lists << true;
  EXPECT_TRUE(LoadUnchanged<CConnectData>(present)->ConnectDirectly);
  for (const int32_t minor : {0, 1}) {
    const size_t linkBytes = minor == 0 ? 4 : 8;
    const Bytes seam = (ByteWriter() << sceneObject << 2 << minor << Bytes(2 * linkBytes) << lists).bytes;
    // The older layout has links of 4 bytes, the newer one of 8, so the ID is filled up with
    // zeros.
    const auto control =
        LoadControl<CConnectControl>((DeformLevels(2, minor) << 0x80000002 << Bytes(linkBytes - 4)).bytes,
                                     MakeRecord("CConnectData", 0x80000002, seam));
    ASSERT_TRUE(control && control->ConnectData);
    EXPECT_THAT(control->ConnectData->XYZIDs1, ElementsAre(4, 5));
    // The lists hold one group of two normals for the first mesh and an empty group for the
    // second.
    EXPECT_THAT(control->ConnectData->NormalIDs0, ElementsAre(ElementsAre(6, 7)));
  }
}

TEST_F(Deform, BlinkSoftBodyAndSelectionLayouts) {
  const auto blink = LoadUnchanged<CBlinkMorphControl>(
      DeformLevels(1, 0) << 1 << Bytes(12) << 1 << 40 << 1 << 0.5f << 1 << 7 << 1 << 8 << 1 << -1);
  EXPECT_EQ(std::tuple(blink->GetEndTime(), blink->WeightData.at(0), blink->UpGroupVertexIndexs.at(0),
                       blink->DownGroupVertexIndexs.at(0)),
            std::tuple(40, 0.5f, 7, 8));

  const auto soft = LoadUnchanged<CPhysicsSoftControl>(DeformLevels(1, 0) << true << 1 << 40 << 1 << 1 << 1.f
                                                                          << 2.f << 3.f << 1 << 7 << 1);
  EXPECT_EQ(
      std::tuple(soft->GetEndTime(), soft->LocalXYZ.at(0).at(0).z, soft->XYZUpdate.at(0), soft->UpdateType),
      std::tuple(40, 3, 7, EUpdateType::UT_ListOnly));

  EXPECT_EQ(LoadUnchanged<CMeshSelControl>(DeformLevels(2, 0) << 40 << 2 << 1 << 5 << 6)->XYZSelBit.Words[1],
            6u);
}

TEST_F(Deform, AFileCannotHaveLongListsWorkedThroughOverAndOver) {
  const Points points(5000);
  const auto blink = MakeObject<CBlinkMorphControl>();
  const auto morph = MakeObject<CMorphControl>();
  blink->MorphOffset = morph->MorphOffset = points;
  const auto soft = MakeObject<CPhysicsSoftControl>();
  // The long list is in the second frame, so looking at the first alone wouldn't find it.
  soft->LocalXYZ = {{}, points};
  const auto keyed = MakeObject<CFFDDataControl>();
  keyed->ControlKeys.emplace_back().Points = points;
  const auto connect = MakeObject<CConnectControl>();
  connect->ConnectData = MakeObject<CConnectData>();
  // Here the length lies in the linked data, not in the control itself.
  connect->ConnectData->XYZIDs1.resize(points.size());
  const auto bend = MakeObject<CFFDControl>();
  bend->VertexWeight.AddVertex(std::vector<float>(2 * points.size()));
  const auto mesh = MakeMesh(points);

  // An empty control passes with 16, so it is the length of the lists that makes the others fail
  // with 16 below.
  EXPECT_TRUE(LoadsRepeated<CMeshSelControl>(MakeObject<CMorphControl>(), 16));
  const CPointer<CControl> controls[] = {
      blink, morph, soft, keyed, connect, bend, AddNew<CBoneSkinControl>(*mesh)};
  for (const CPointer<CControl>& control : controls) {
    EXPECT_TRUE(LoadsRepeated<CMeshSelControl>(control, 6)) << control->GetClassInfo().name;
    EXPECT_FALSE(LoadsRepeated<CMeshSelControl>(control, 16)) << control->GetClassInfo().name;
  }
}

}  // namespace
}  // namespace QV::Testing
