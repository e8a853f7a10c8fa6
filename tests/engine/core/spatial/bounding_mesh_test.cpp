/*
 * Covers meshes that follow a referenced node and are linked into a chain through NextMesh. The
 * tests move vertices with the node, load older layouts, extend and clone chains, and find the
 * reference again by name or through a map. Operations on the first mesh reach the rest of the
 * chain, which is why one test makes it very long.
 */
#include "engine/core/spatial/bounding_mesh.h"

#include <gtest/gtest.h>

#include "engine/core/spatial/node.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

using Vector = CVector3<float>;

constexpr size_t LEVEL_SIZE = 34;

CPointer<CNode> MakeNode(std::u16string_view name) {
  CPointer<CNode> node = MakeObject<CNode>();
  node->Name = name;
  return node;
}

TEST(BoundingMesh, FollowsItsReference) {
  const CPointer<CBoundingMesh> mesh = MakeObject<CBoundingMesh>();
  EXPECT_EQ(mesh->SetVertexQuantity(0), QV_E_INVALIDARG);
  ASSERT_EQ(mesh->SetVertexQuantity(2), QV_S_OK);
  mesh->XYZ[1] = {1, 2, 3};
  EXPECT_EQ(mesh->ApplyControls(0), QV_S_OK);
  // Without a reference the vertices are taken over unchanged.
  EXPECT_EQ(mesh->WorldXYZ, mesh->XYZ);

  const CPointer<CNode> node = MakeNode(u"moved");
  node->WorldMatrix.SetTranslation({10, 0, 0});
  mesh->Reference = node;
  // The world array still has two entries, so ApplyControls has to bring it to the new size
  // itself. The new vertices are zero, which puts all three at the node's position.
  ASSERT_EQ(mesh->XYZ.Set(3), QV_S_OK);  // a host may change the vertices alone
  EXPECT_EQ(mesh->ApplyControls(0), QV_S_OK);
  ASSERT_EQ(mesh->WorldXYZ.size(), 3);
  for (const Vector& point : mesh->WorldXYZ) EXPECT_EQ(point, (Vector{10, 0, 0}));
}

TEST(BoundingMesh, LoadsOldLayouts) {
  for (int minor = 0; minor <= 3; ++minor) {
    ByteWriter level;
    level << 2 << minor;
    // Both links are four bytes wide up to version 1 and eight from version 2.
    if (minor <= 1) level << uint32_t{5} << uint32_t{0};
    else level << uint64_t{5} << uint64_t{0};
    // One triangle whose three indices are zero, written as a zero vector of the same 12 bytes,
    // then one vertex.
    level << 1 << Vector{} << 1 << Vector{1, 2, 3};
    if (minor >= 1) level << false;
    if (minor >= 3) level << true;
    const CPointer<CBoundingMesh> mesh = LoadLevel<CBoundingMesh>(LEVEL_SIZE, level);
    ASSERT_TRUE(mesh) << minor;
    EXPECT_EQ(mesh->XYZTriIndex.size(), 3);
    EXPECT_EQ(mesh->WorldXYZ.size(), 1);
    // Version 0 has no such field, and the mesh then counts as active.
    EXPECT_EQ(mesh->Active, minor == 0);
    EXPECT_EQ(mesh->Freeze, minor == 3);
  }
  ByteWriter level;  // three times as many indices overflow 32 bits
  // 0x55555556 * 3 is 0x100000002, which would be cut to 2 in 32 bits and pass for a tiny array.
  level << 2 << 3 << uint64_t{0} << uint64_t{0} << 0x55555556 << Vector{} << 0 << true << false;
  EXPECT_FALSE(LoadLevel<CBoundingMesh>(LEVEL_SIZE, level));
}

TEST(BoundingMesh, FormsAChain) {
  const CPointer<CBoundingMesh> first = MakeObject<CBoundingMesh>();
  const CPointer<CBoundingMesh> second = MakeObject<CBoundingMesh>(), third = MakeObject<CBoundingMesh>();
  EXPECT_EQ(first->AppendMesh(second), QV_S_OK);
  EXPECT_EQ(first->AppendMesh(third), QV_S_OK);
  EXPECT_EQ(second->NextMesh, third);
  // The mesh itself, members already in the chain and null are all refused, as a repeated member
  // would close the chain into a ring.
  for (CBoundingMesh* mesh : {first.Get(), second.Get(), third.Get(), static_cast<CBoundingMesh*>(nullptr)})
    EXPECT_EQ(first->AppendMesh(mesh), QV_E_INVALIDARG);
  // The first mesh already leads to the third, so this would make a ring as well.
  EXPECT_EQ(third->AppendMesh(first), QV_E_INVALIDARG);

  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(first->CloneWithMap(clone, map), QV_S_OK);
  const auto& copy = static_cast<CBoundingMesh&>(*clone);
  // Cloning follows the chain, and the map leads from each original to its copy.
  EXPECT_EQ(copy.NextMesh->NextMesh, map[third]);
  std::set<CTamor*> controlled;
  EXPECT_EQ(first->CollectDataControlledObjects(controlled), QV_S_OK);
  EXPECT_EQ(controlled.size(), 3);
}

TEST(BoundingMesh, FindsItsReferenceAgain) {
  const CPointer<CNode> root = MakeNode(u"root"), node = MakeNode(u"body"), other = MakeNode(u"body");
  const CPointer<CBoundingMesh> mesh = MakeObject<CBoundingMesh>();
  mesh->Reference = node;
  EXPECT_EQ(mesh->ResolveNames(nullptr), QV_E_INVALIDARG);
  // The search is by the name of the current reference. When the tree has no such node, the old
  // reference stays.
  EXPECT_EQ(mesh->ResolveNames(root), QV_E_NOTFOUND);
  EXPECT_EQ(mesh->Reference, node);
  ASSERT_EQ(root->AddChild(other), QV_S_OK);
  EXPECT_EQ(mesh->ResolveNames(root), QV_S_OK);
  // The node found is a different object with the same name.
  EXPECT_EQ(mesh->Reference, other);

  PointerMap map;
  // A reference that isn't in the map is an error here, and it is left as it was.
  EXPECT_EQ(CBase::RemapReferencesInTree(mesh, map), QV_E_NOTFOUND);
  EXPECT_EQ(mesh->Reference, other);
  map[other] = node;
  EXPECT_EQ(CBase::RemapReferencesInTree(mesh, map), QV_S_OK);
  EXPECT_EQ(mesh->Reference, node);
}

TEST(BoundingMesh, ChainsMayBeLong) {
  const CPointer<CNode> node = MakeNode(u"node");
  // Each mesh goes in at the front, so building takes the same time per mesh. With 50,000 links,
  // one nested call per mesh could exhaust the stack in loading, collecting, cloning or resolving.
  for (int i = 0; i < 50'000; ++i) {
    const auto mesh = MakeObject<CBoundingMesh>();
    mesh->Reference = node;
    mesh->NextMesh = std::exchange(node->BoundingMeshes, mesh);
  }
  const CPointer<CNode> loaded = SaveAndLoad<CNode>(node);
  ASSERT_TRUE(loaded);
  std::set<CTamor*> objects;
  ASSERT_EQ(loaded->CollectDataControlledObjects(objects), QV_S_OK);
  EXPECT_EQ(objects.size(), 50'000);
  // The references are to a node of the same name as the root passed in, so the root itself must
  // be part of the search.
  EXPECT_EQ(CloneOf(*loaded)->ResolveNames(node), QV_S_OK);
}

}  // namespace
}  // namespace QV::Testing
