/*
 * Holds objects in memory against the bytes that older layouts give them. One test loads a mesh
 * and saves it again, one spells out the bytes of a node, and one sends transformations through a
 * file and back. The classes are registered once for the suite, before a test loads or saves.
 */
#include <gtest/gtest.h>

#include "engine/core/core_classes.h"
#include "engine/core/spatial/node.h"
#include "tests/engine/core/older_content.h"

namespace QV::Testing {
namespace {

class OlderLayouts : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterCoreClasses(); }
};

TEST_F(OlderLayouts, AMeshHasItsVerticesAndTrianglesInside) {
  const auto mesh = LoadRoot<CTriMesh>(OlderMeshFile(1, 2, 3));
  ASSERT_TRUE(mesh);
  ASSERT_NO_FATAL_FAILURE(ExpectOlderMesh(*mesh));
  const CUvwMap* map = mesh->GetMeshData(0)->UvwMaps[0];
  // Loading gives objects new identifiers, so the expected file is built from those of the loaded
  // mesh, its data and its map instead of 1, 2 and 3.
  EXPECT_EQ(SaveRoot(mesh), OlderMeshFile(IdOf(mesh), IdOf(mesh->GeometryData), IdOf(map)));
  ++mesh->GetMeshData(0)->TriangleQuantity;  // than it has indices for
  EXPECT_TRUE(SaveRoot(mesh).empty());
}

TEST_F(OlderLayouts, ABasisIsARotationATranslationAndAScale) {
  const auto node = MakeObject<CNode>();
  node->Basis = {-1, {2, 3, 4}, {}, {1, 0, 0, 0}, {5, 6, 7}};
  node->Inherited = 64;
  node->SubObject = MakeObject<CBoundingBox>();
  node->IsHide = true;
  ByteWriter levels = TamorLevelWith();
  // The sign goes into the scale, so -1 and {2, 3, 4} are stored as -2, -3, -4. The quaternion {1,
  // 0, 0, 0} is a half turn about x, hence the diagonal 1, -1, -1.
  levels << 2 << 5 << std::array<float, 15>{1, 0, 0, 0, -1, 0, 0, 0, -1, 5, 6, 7, -2, -3, -4};
  levels << 64 << IdOf(node->SubObject) << uint64_t{0} << true << true << false << 2;
  levels << 2 << 5 << 0 << 0 << true << true << false << false << false << 0.f;
  EXPECT_TRUE(HasRecord(SaveRoot(node), *node, levels));
}

TEST_F(OlderLayouts, AMirroredShearedOrFlatBasisKeepsItsMatrix) {
  const CQuaternion turn = CQuaternion::MakeRotationAxis({1, 2, 3}, 1), none;
  const CRts cases[] = {{-1, {2, 3, 4}, none, turn, {5, 6, 7}},
                        {1, {2, 3, 4}, turn, turn, {}},
                        {1, {2, 2, 5}, turn, none, {}},
                        {1, {2, 3, 0}, none, turn, {}},
                        {1, {2, 3, 0}, {0, 0, 1, 0}, none, {}}};
  for (const CRts& basis : cases) {
    const auto node = MakeObject<CNode>();
    node->Basis = basis;
    const CPointer<CNode> loaded = ExpectSameAfterLoad(node.Get());
    ASSERT_TRUE(loaded);
    // Matrices are compared, not parts, because different signs, scales and rotations can multiply
    // to the same matrix.
    for (int i = 0; i < 16; ++i)
      EXPECT_NEAR(RtsToMatrix(loaded->Basis).m[i], RtsToMatrix(basis).m[i], 1e-4f) << &basis - cases;
  }
}

}  // namespace
}  // namespace QV::Testing
