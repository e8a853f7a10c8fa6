/*
 * Takes surfaces through what a scene does with them: give them geometry data, apply controls,
 * copy, clone, save and load. ApplyControls derives the world vertices from the local ones unless
 * a control has already written them, and the tests follow that through WorldXYZ and
 * WorldXYZUpdated. Level bytes written by hand check how older layouts are read. The last two
 * tests concern world vertices whose count is known before there is room for them.
 */
#include <gtest/gtest.h>

#include "engine/core/animation/data_control.h"
#include "engine/core/class_factory.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/uvw_map.h"
#include "engine/geometry/billboard.h"
#include "engine/geometry/group_tri_mesh.h"
#include "engine/geometry/mirror_surface.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

using Vector = CVector3<float>;

// Leaves every vertex at one place in the world.
class CGatheringControl : public Stored<CGatheringControl, CDataControl, "CGatheringControl", 1, 0> {
 public:
  // The vertices are written in ApplyData instead, so the test also shows that a surface runs that
  // step within its own ApplyControls.
  Result ApplyControls(Time) override { return QV_S_OK; }
  Result ApplyData() override {
    auto& geometry = dynamic_cast<CGeometry&>(*Object);
    for (Vector& point : geometry.WorldXYZ) point = {9, 9, 9};
    // Marks the world vertices as done, so that the surface keeps them instead of placing them
    // from its own data.
    geometry.WorldXYZUpdated = true;
    return QV_S_OK;
  }
  Time GetEndTime() const override { return 0; }
};

template <typename Surface>
class MappedSurface : public testing::Test {
 protected:
  CPointer<Surface> surface = MakeObject<Surface>();
};
using Surfaces = testing::Types<CBillboard, CMirrorSurface>;
TYPED_TEST_SUITE(MappedSurface, Surfaces);

TYPED_TEST(MappedSurface, PlacesItsVerticesUnlessAControlDid) {
  TypeParam& surface = *this->surface;
  EXPECT_EQ(surface.ApplyControls(0), QV_S_OK);  // without any vertices

  const CPointer<CGeometryData> data = MakeObject<CGeometryData>();
  const Vector vertices[] = {{0, 0, 0}, {1, 2, 3}};
  ASSERT_EQ(data->XYZ.Set(2, vertices), QV_S_OK);
  ASSERT_EQ(surface.SetSingleGeometryData(data), QV_S_OK);
  surface.WorldMatrix.SetTranslation({1, 0, 0});
  // The second frame must give the same result: a surface that moved its world vertices again,
  // instead of starting from the local ones, would end at {2, 0, 0}.
  for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(surface.ApplyControls(0), QV_S_OK);
  ASSERT_EQ(surface.WorldXYZ.size(), 2);
  EXPECT_EQ(surface.WorldXYZ[0], (Vector{1, 0, 0}));
  EXPECT_EQ(surface.WorldXYZ[1], (Vector{2, 2, 3}));
  EXPECT_TRUE(surface.WorldXYZUpdated);

  ASSERT_EQ(surface.AddControl(MakeObject<CGatheringControl>()), QV_S_OK);
  EXPECT_EQ(surface.ApplyControls(0), QV_S_OK);
  for (const Vector& point : surface.WorldXYZ) EXPECT_EQ(point, (Vector{9, 9, 9}));
}

TYPED_TEST(MappedSurface, SharesItsMapsWithCopiesButNotWithClones) {
  TypeParam& surface = *this->surface;
  // The empty second slot must get through the copy, the clone and the save without an error.
  surface.UVWMaps = {MakeObject<CUvwMap>(), nullptr};
  CPointer<CBase> copy, clone;
  PointerMap map;
  ASSERT_EQ(surface.CreateCopy(copy), QV_S_OK);
  ASSERT_EQ(surface.CloneWithMap(clone, map), QV_S_OK);
  const auto maps = [](CBase* object) { return dynamic_cast<TypeParam*>(object)->UVWMaps; };
  EXPECT_EQ(maps(copy)[0], surface.UVWMaps[0]);
  // The clone has a map of its own, which the pointer map records under the original one.
  EXPECT_EQ(maps(clone)[0], map[surface.UVWMaps[0]]);

  const CPointer<TypeParam> loaded = SaveAndLoad(&surface);
  ASSERT_TRUE(loaded);
  ASSERT_EQ(loaded->UVWMaps.size(), 2);
  EXPECT_TRUE(loaded->UVWMaps[0] && !loaded->UVWMaps[1]);
  std::set<CTamor*> controlled;
  EXPECT_EQ(loaded->CollectDataControlledObjects(controlled), QV_S_OK);
  EXPECT_TRUE(controlled.contains(loaded));
}

TEST(Billboard, LoadsNarrowIdentifiers) {
  ByteWriter level;
  // After the version come two enumerators, then a count of 2 and two identifiers, 77 and 0,
  // written as plain ints. A reader that took eight bytes for an identifier would run out of data
  // here.
  level << 2 << 0 << 2 << 1 << 2 << 77 << 0;
  const CPointer<CBillboard> billboard = LoadLevel<CBillboard>(20, level);
  ASSERT_TRUE(billboard);
  EXPECT_EQ(billboard->BlendMode, EBillboardBlendMode::BM_Subtractive);
  EXPECT_EQ(billboard->Type, EBillboardType::BT_FaceCam);
  EXPECT_EQ(billboard->UVWMaps.size(), 2);
}

TEST(GroupTriMesh, LoadsOldLayouts) {
  // Versions up to 3 append fields to the layout before them, while version 4 puts a number in
  // place of the first flag that version 3 added. Fields that a layout lacks must come out with
  // their defaults.
  for (int minor = 0; minor <= 4; ++minor) {
    ByteWriter level;
    level << 1 << minor << 7 << 8;
    if (minor >= 1) level << 9;
    if (minor >= 2) level << true;
    if (minor == 3) level << true << true;
    if (minor == 4) level << 5 << true;
    const CPointer<CGroupTriMesh> mesh = LoadLevel<CGroupTriMesh>(26, level);
    ASSERT_TRUE(mesh) << minor;
    EXPECT_EQ(mesh->GroupID, 7);
    EXPECT_EQ(mesh->RtLayer, 8u);
    EXPECT_EQ(mesh->ClipDepth, minor >= 1 ? 9u : 0u);
    EXPECT_EQ(mesh->FacingCamera, minor >= 2);
    // Version 3 has a mere flag here, and a set one is read as -1. Version 4 stores the number
    // itself, 5.
    EXPECT_EQ(mesh->LayerMaskOwner, minor == 3 ? -1 : minor == 4 ? 5 : 0);
    EXPECT_EQ(mesh->ShowContour, minor >= 3);
  }
}

TEST(GroupTriMesh, StartsEveryEvaluationFromItsLayer) {
  const CPointer<CGroupTriMesh> mesh = MakeObject<CGroupTriMesh>(), target = MakeObject<CGroupTriMesh>();
  mesh->Layer = 3;
  ReleaseList released;
  EXPECT_EQ(mesh->AssignTo(target, released), QV_S_OK);
  // AssignTo hands over Layer but leaves RtLayer at 0. ApplyControls then sets RtLayer from Layer,
  // which makes it 3.
  EXPECT_EQ(target->RtLayer, 0u);
  EXPECT_EQ(target->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(target->RtLayer, 3u);
  EXPECT_EQ(mesh->AssignTo(MakeObject<CBillboard>(), released), QV_E_BADFORMAT);
}

TEST(WorldVertices, OfManyMeshesThatShareTheirDataLoad) {
  const auto data = MakeObject<CTriMeshData>();
  ASSERT_EQ(data->XYZ.Set(10'000), QV_S_OK);
  ASSERT_EQ(data->Normal.Set(10'000), QV_S_OK);
  data->XYZ[9'999] = {1, 2, 3};
  const auto root = MakeObject<CNode>();
  // Making room for world vertices and normals during the load would take 300 x 10,000 x 2
  // vectors, six million, although the meshes share one set of data.
  for (int i = 0; i < 300; ++i) {
    const auto mesh = MakeObject<CTriMesh>();
    ASSERT_EQ(mesh->SetSingleGeometryData(data), QV_S_OK);
    ASSERT_EQ(mesh->ApplyControls(0), QV_S_OK);
    ASSERT_EQ(root->AddChild(mesh), QV_S_OK);
  }
  const CPointer<CNode> loaded = SaveAndLoad<CNode>(root);
  ASSERT_TRUE(loaded);
  auto& last = dynamic_cast<CTriMesh&>(*loaded->Children.back());
  EXPECT_TRUE(last.WorldXYZ.IsDeferred() && last.WorldNormal.size() == 10'000);
  // Until controls are applied, the deferred vertices read as zeros, not as the {1, 2, 3} of the
  // shared data.
  EXPECT_EQ(std::span<const Vector>(last.WorldXYZ).back(), Vector());
  ASSERT_EQ(last.ApplyControls(0), QV_S_OK);
  EXPECT_EQ(last.WorldXYZ, data->XYZ);
}

TEST(WorldVertices, ThatAFileOnlyClaimsCostNothing) {
  const auto root = MakeObject<CNode>();
  for (int i = 0; i < 2000; ++i) {
    const auto mesh = MakeObject<CTriMesh>();
    // These meshes have no geometry data behind their counts. Room for 2,147,483,647 vertices of
    // three floats would take more than 25 GB for one mesh, so loading, cloning, saving and
    // collecting bounds must pass the count on without making it.
    mesh->WorldXYZ.Defer(INT32_MAX);
    mesh->WorldNormal.Defer(1 << 16);
    ASSERT_EQ(mesh->AddControl(MakeObject<CGatheringControl>()), QV_S_OK);
    ASSERT_EQ(root->AddChild(mesh), QV_S_OK);
  }
  // Objects are made from the class names in the file, so the test's own control has to be
  // registered before the first load.
  RegisterClass<CGatheringControl>();
  PointerMap map;
  CPointer<CBase> clone;
  ASSERT_EQ(SaveAndLoad<CNode>(root)->CloneWithMap(clone, map), QV_S_OK);
  const CPointer<CNode> loaded = LoadRoot<CNode>(SaveRoot(clone));
  CBound bound;
  EXPECT_EQ(loaded->CollectChildBounds(bound, false), QV_S_OK);
  auto& last = dynamic_cast<CTriMesh&>(*loaded->Children.back());
  EXPECT_EQ(last.WorldXYZ.size(), INT32_MAX);
  EXPECT_EQ(last.CTamor::ApplyControls(0), QV_E_OUTOFMEMORY);  // a control that comes to them another way
  // The usual call goes through the mesh's own override. With no data behind the claim it ends
  // with no vertices at all, and the control has nothing to write to.
  for (CSpatial* mesh : loaded->Children) ASSERT_EQ(mesh->ApplyControls(0), QV_S_OK);
  EXPECT_TRUE(last.WorldXYZ.empty() && last.WorldNormal.empty());
}

}  // namespace
}  // namespace QV::Testing
