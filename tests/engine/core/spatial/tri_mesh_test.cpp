/*
 * Checks what a triangle mesh makes of its geometry data: world positions and normals for the
 * chosen level of detail, a bound where neither was computed, and whether it can be saved. The
 * fixture owns one mesh and fills its levels with random vertices; a test then sets the world
 * matrix or the level, calls ApplyControls and compares the world buffers with the data.
 */
#include "engine/core/spatial/tri_mesh.h"

#include "engine/core/core_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/math/near.h"

namespace QV::Testing {
namespace {

using Vector = CVector3<float>;

class TriMesh : public RandomMath {
 protected:
  // Its triangles say nothing of its normals.
  CGeometryData& AddLevel(size_t vertices, size_t normals) {
    const auto data = MakeObject<CTriMeshData>();
    static_cast<void>(data->XYZ.Set(vertices));
    static_cast<void>(data->Normal.Set(normals));
    for (Vector& point : data->XYZ) point = AnyVector();
    for (Vector& normal : data->Normal) (normal = AnyVector()).Normalize();
    data->UpdateBound();
    EXPECT_EQ(data->SetTriangleQuantity(2), QV_S_OK);
    EXPECT_EQ(mesh->AddGeometryData(data), QV_S_OK);
    // The local pointer ends here, so the reference stays good only while the mesh keeps the data
    // in its list.
    return *data;
  }

  void ExpectPositions(const CGeometryData& data) {
    ASSERT_EQ(mesh->WorldXYZ.size(), data.XYZ.size());
    for (size_t i = 0; i < data.XYZ.size(); ++i)
      EXPECT_EQ(mesh->WorldXYZ[i], Vec3TransformCoord(data.XYZ[i], mesh->WorldMatrix));
  }

  CPointer<CTriMesh> mesh = MakeObject<CTriMesh>();
};

TEST_F(TriMesh, NormalsStayUprightWhileItTurns) {
  const CGeometryData& data = AddLevel(7, 7);
  // Uniform, uneven and mirroring scales: under uneven ones a normal multiplied by the matrix
  // itself would no longer stand upright on its surface.
  for (const Vector& scale :
       {Vector{1, 1, 1}, {0.01f, 0.01f, 0.01f}, {1, 30, 0.2f}, {-1, 1, 1}, {2, 0.5f, -1}}) {
    const CMatrix3 rotation = AnyRotation().ToMatrix3();
    mesh->WorldMatrix = MatrixMultiply(ComposeScaledMatrix({}, {}, scale),
                                       ComposeScaledMatrix(rotation, AnyVector(), {1, 1, 1}));
    const CMatrix3 linear = Matrix4GetRotation3(mesh->WorldMatrix);
    ASSERT_EQ(mesh->ApplyControls(0), QV_S_OK);
    for (size_t i = 0; i < data.Normal.size(); ++i) {
      const Vector stored = data.Normal[i], normal = mesh->WorldNormal[i];
      // The cross product lies in the surface, at right angles to the stored normal. Moved by the
      // matrix it still lies in the surface, so the world normal must be at right angles to it.
      Vector along = stored.Cross(AnyVector());
      (along = MultiplyVector3Matrix3(along, linear)).Normalize();
      EXPECT_NEAR(normal.Dot(along), 0, 1e-5f);
      EXPECT_NEAR(normal.Length(), 1, 1e-5f);
      // A normal pointing into the surface would pass the two checks above; this one refuses it,
      // for mirrored meshes too.
      EXPECT_GT(normal.Dot(MultiplyVector3Matrix3(stored, linear)), 0);
    }
  }
  // A zero matrix leaves no direction to compute, so the stored normals are expected unchanged.
  mesh->WorldMatrix = CMatrix4::ZERO;
  ASSERT_EQ(mesh->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(mesh->WorldNormal, data.Normal);
}

TEST_F(TriMesh, EveryFrameShowsALevelOfDetailAfresh) {
  const CGeometryData &fine = AddLevel(9, 9), &coarse = AddLevel(5, 0);
  mesh->WorldMatrix.SetTranslation({1, 2, 3});
  // Levels past the end show the last one, and -1 shows the first. Going from 0 to 1 must also
  // empty the normals, as the coarse level has none.
  for (const int32_t level : {0, 1, 2, 2, 0, 1, -1}) {
    SCOPED_TRACE(level);
    mesh->CurrLod = level;
    ASSERT_EQ(mesh->ApplyControls(0), QV_S_OK);
    const CGeometryData& shown = level > 0 ? coarse : fine;
    ExpectPositions(shown);
    EXPECT_EQ(mesh->WorldNormal.size(), shown.Normal.size());
  }

  mesh->GeometryDataList.clear();
  const CBuffer<Vector> left = mesh->WorldXYZ;
  ASSERT_EQ(mesh->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(mesh->WorldXYZ, left);
}

// An importer may have counted wrong.
TEST_F(TriMesh, IsSavedWithAllOfItsTrianglesOrNotAtAll) {
  RegisterCoreClasses();
  AddLevel(4, 4);
  CTriMeshData& data = *mesh->GetMeshData(0);
  const auto save = [this] {
    CStream stream;
    EXPECT_EQ(stream.AddRoot(mesh), QV_S_OK);
    uint32_t size = 0;
    return stream.GetSaveSize(size);
  };
  const auto saves = [&] {
    const auto loaded = SaveAndLoad<CTriMesh>(mesh);
    return save() == QV_S_OK && loaded && loaded->GetMeshData(0)->CompareContent(&data);
  };
  EXPECT_TRUE(saves());
  // There are indices for two triangles. A quantity of 1 or 3 contradicts them and is refused,
  // while 0 is accepted although the indices are still there.
  for (const auto& [quantity, result] : {std::pair(1, QV_E_INVALIDARG), {3, QV_E_INVALIDARG}, {0, QV_S_OK}}) {
    data.TriangleQuantity = quantity;
    EXPECT_EQ(save(), result) << quantity;
  }
  data.TriangleQuantity = 2;
  ASSERT_EQ(data.BuildTangentIndex(9), QV_S_OK);  // for vertices that no map names
  EXPECT_EQ(save(), QV_S_OK);
  ASSERT_EQ(data.SetTriangleQuantity(5), QV_S_OK);
  EXPECT_TRUE(saves());
  data.ClearTriangles();
  EXPECT_TRUE(saves());
}

TEST_F(TriMesh, IsBoundedWhereNothingEvaluatesIt) {
  const CGeometryData& data = AddLevel(9, 9);
  ASSERT_EQ(mesh->ResizeWorldXYZ(data.XYZ.size()), QV_S_OK);
  // ApplyControls runs for neither mesh. The first has room for world positions but none computed,
  // the second comes fresh from a file, so the bound has to come from that of the data.
  for (const CPointer<CTriMesh>& each : {mesh, SaveAndLoad<CTriMesh>(mesh)}) {
    each->WorldMatrix.SetTranslation({10, 0, 0});
    CBound bound;
    EXPECT_EQ(each->CollectChildBounds(bound, false), QV_S_OK);
    EXPECT_EQ(bound, data.Bound.Transformed(each->WorldMatrix));
  }
}

}  // namespace
}  // namespace QV::Testing
