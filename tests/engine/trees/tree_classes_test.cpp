/*
 * Builds stored files in memory, loads them through CStream and checks the trees, winds and
 * instances that come out. The helpers stack up: a shared level starts a record, records become
 * the roots of a file, and LoadTree covers the case of a single tree. Shapes are compared by the
 * vertices of branches and fronds, which tells a faithful copy from a tree that grew differently.
 * The fixture registers the classes first, as the loader has to know them by name. The last tests
 * check the bounds and ray hits of instances, partly against a brute-force search.
 */
#include "engine/trees/tree_classes.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <random>

#include "engine/core/core_classes.h"
#include "engine/core/math/ray.h"
#include "engine/core/spatial/node.h"
#include "engine/trees/tree_instance.h"
#include "engine/trees/wind.h"
#include "tests/engine/core/allocations.h"
#include "tests/engine/core/content.h"
#include "tests/engine/trees/runtime/sample_tree.h"

namespace QV::Testing {
namespace {

using Sylvrane::CSylvraneRT;
using Sylvrane::SampleTree;
using Vector = CVector3<float>;

// A test overrides by name just the fields it is about. With size and variance at -1 the tree
// keeps the size its model gives it.
struct StoredTree {
  Bytes model = SampleTree({.m_bFronds = true, .m_fDensity = 0.3f});
  int32_t seed = 1;
  float size = -1, variance = -1;
};

// The writer is handed back open, so that a record can append the levels of its own class.
ByteWriter TamorLevel() {
  return ByteWriter() << 2 << 1 << Bytes(24);
}

// The 80 bytes of links are ten empty identifiers of 64 bits. With a minor version of 0 the
// identifiers take 32 bits, so such a record needs 40 bytes instead.
Bytes TreeRecord(uint64_t identifier, const StoredTree& tree, int32_t minor = 1,
                 const Bytes& links = Bytes(80)) {
  ByteWriter levels = TamorLevel();
  levels << 2 << minor << static_cast<uint32_t>(tree.model.size()) << tree.model;
  return MakeRecord("CTree", identifier, (levels << tree.seed << tree.size << tree.variance << links).bytes);
}

Bytes WindRecord(uint64_t identifier, std::string_view text) {
  return MakeRecord("CWind", identifier, (TamorLevel() << 2 << 0).Name(text).bytes);
}

// The repeated gust key stands in for the settings that are left out, so a text this short still
// loads.
std::string WindText(int32_t leafAngles) {
  return "NumWindMatricesAndLeafAngles 4 " + std::to_string(leafAngles) + " GustStrengthFreqDuration 1 1 1" +
         " GustStrengthFreqDuration 1 1 1 GustStrengthFreqDuration 1 1 1 GustStrengthFreqDuration 1 1 1";
}

// Marks each record as a root, in the order given, so GetRoot(2) later finds the third record
// whatever its identifier is.
Bytes FileOf(const std::vector<Bytes>& roots) {
  ByteWriter objects;
  for (const Bytes& root : roots) objects.Name("_Root") << root;
  return MakeFile({}, {}, {}, objects.bytes);
}

CPointer<CTree> LoadTree(const StoredTree& tree = {}) {
  return LoadRoot<CTree>(FileOf({TreeRecord(1, tree)}));
}

// Branches come first and fronds second, which lets a bool pick the part. The pointers are
// borrowed, so the tree has to outlive them.
std::array<const Sylvrane::CIndexedGeometry*, 2> PartsOf(CTree& tree) {
  CSylvraneRT::SGeometry geometry;
  tree.GetRuntimeTree()->GetGeometry(geometry, CSylvraneRT::Branches | CSylvraneRT::Fronds);
  return {geometry.m_sBranches.m_pGeometry, geometry.m_sFronds.m_pGeometry};
}

// The projection reads m_vPositions through each pointer, so this compares vertices and not
// addresses, which differ between two trees of the same shape.
bool SameShape(CTree& a, CTree& b) {
  const auto vertices = &Sylvrane::CIndexedGeometry::m_vPositions;
  return std::ranges::equal(PartsOf(a), PartsOf(b), {}, vertices, vertices) && a.GetBox() == b.GetBox();
}

// The tree's own level, which has no identifier of the tree in it.
Bytes SavedLevel(CTree& tree) {
  // Saving has to come first, because the cut counts back from the end of the file by the SaveSize
  // that saving leaves in the tree.
  const Bytes file = SaveRoot(&tree);
  return Bytes(file.end() - tree.SaveSize - 104, file.end());
}

class Trees : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    RegisterCoreClasses();
    RegisterTreeClasses();
  }
};

TEST_F(Trees, InstancesShareOneTree) {
  const CPointer<CTree> tree = LoadTree({.seed = 77, .size = 20, .variance = 2});
  ASSERT_TRUE(tree && tree->IsGrown());
  tree->SubObjects[9] = MakeObject<CWind>();
  const auto scene = MakeObject<CNode>();
  for (int i = 0; i < 3; ++i) {
    const auto instance = MakeObject<CTreeInstance>();
    instance->Tree = tree;
    instance->Material[2].Shininess = static_cast<float>(i);
    ASSERT_EQ(scene->AddChild(instance), QV_S_OK);
  }
  const Bytes file = SaveRoot(scene);
  // The tree has to dwarf the nodes and instances around it, or the next bound would say nothing
  // about copies of the tree.
  EXPECT_GT(tree->SaveSize, 5000u);
  // Three instances with a tree each would take at least three times SaveSize, so a file below
  // twice that holds the tree once.
  EXPECT_LT(file.size(), 2 * tree->SaveSize);
  EXPECT_EQ(SaveRoot(scene), file);

  const CPointer<CNode> loaded = LoadRoot<CNode>(file);
  ASSERT_TRUE(loaded);
  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(loaded->CloneWithMap(clone, map), QV_S_OK);
  std::vector<CTree*> trees;
  // The loaded scene and its clone go through the same checks: within one scene, the first and
  // last instance must still point at one tree.
  for (CNode* node : {loaded.Get(), static_cast<CNode*>(clone.Get())}) {
    auto &first = dynamic_cast<CTreeInstance&>(*node->GetChild(0)),
         &last = dynamic_cast<CTreeInstance&>(*node->GetChild(2));
    EXPECT_EQ(first.Tree.Get(), last.Tree.Get());
    EXPECT_EQ(last.Material[2].Shininess, 2);
    EXPECT_TRUE(SameShape(*first.Tree, *tree));
    EXPECT_TRUE(dynamic_cast<CWind*>(first.Tree->SubObjects[9].Get()));
    trees.push_back(first.Tree);
  }
  // Sharing ends at the scene: the clone must have a runtime tree and a wind of its own.
  EXPECT_NE(trees[0]->GetRuntimeTree(), trees[1]->GetRuntimeTree());
  EXPECT_NE(trees[0]->SubObjects[9].Get(), trees[1]->SubObjects[9].Get());
}

TEST_F(Trees, SettingsShapeTheTreeAndItsCopies) {
  const auto height = [](CTree& tree) { return tree.GetBox().at(7).z; };
  const CPointer<CTree> tree = LoadTree();
  EXPECT_NEAR(height(*tree), 45, 8);
  // Size 5 without variance must give a tenth of the default height, so about 4.5 where the
  // default is about 45.
  EXPECT_NEAR(height(*LoadTree({.size = 5, .variance = 0})), height(*tree) / 10, 0.01);
  // If either number is unusable, both are ignored: size 3 with variance -1 grows the same tree as
  // no size at all.
  for (const auto& [size, variance] : {std::pair(3.f, -1.f), {0.f, 0.f}, {NAN, 1.f}, {3.f, NAN}})
    EXPECT_TRUE(SameShape(*LoadTree({.size = size, .variance = variance}), *tree));
  EXPECT_FALSE(PartsOf(*tree)[0]->m_sWind.m_avWeights[0].empty());

  const CPointer<CTree> other = LoadTree({.seed = 5, .size = 9, .variance = 1});
  EXPECT_FALSE(SameShape(*other, *tree));
  tree->SubObjects[3] = MakeObject<CWind>();
  CPointer<CBase> copy;
  ReleaseList released;
  ASSERT_EQ(tree->CreateCopy(copy), QV_S_OK);
  ASSERT_EQ(tree->AssignTo(other, released), QV_S_OK);
  // Both ways of copying keep the link to the same wind object, unlike the clone of a scene, which
  // gets a new one.
  for (CTree* same : {static_cast<CTree*>(copy.Get()), other.Get()}) {
    EXPECT_TRUE(SameShape(*same, *tree));
    EXPECT_EQ(same->SubObjects[3].Get(), tree->SubObjects[3].Get());
  }
  // CreateCopy grows the copy from the fields as they are now, so a changed seed shows in the copy
  // as if the tree had been loaded with it.
  tree->Seed = 5;
  ASSERT_EQ(tree->CreateCopy(copy), QV_S_OK);
  EXPECT_TRUE(SameShape(static_cast<CTree&>(*copy), *LoadTree({.seed = 5})));
}

TEST_F(Trees, AnAssignmentGivesTheShapeAsItIsAndNothingThatWasPrepared) {
  const CPointer<CTree> tree = LoadTree({.seed = 0}),
                        target = LoadTree({.seed = 5, .size = 9, .variance = 1});
  // The tree has already grown, so these numbers no longer fit its shape. The target must take
  // over both, the shape and the fields, without growing anew from size 3.
  tree->Size = tree->SizeVariance = 3;
  // Gives the target a prepared size, so that the zero expected below shows that the assignment
  // dropped it.
  ASSERT_EQ(target->PrepareSave(nullptr), QV_S_OK);
  ReleaseList released;
  ASSERT_EQ(tree->AssignTo(target, released), QV_S_OK);
  EXPECT_TRUE(SameShape(*target, *tree));
  EXPECT_EQ(target->Size, 3);
  EXPECT_EQ(target->SaveSize, 0u);

  const auto wind = MakeObject<CWind>(), saved = MakeObject<CWind>();
  ASSERT_EQ(saved->PrepareSave(nullptr), QV_S_OK);
  ASSERT_EQ(wind->AssignTo(saved, released), QV_S_OK);
  // Only one of the two had been prepared, so equal sizes show that nothing of it was left after
  // the assignment.
  EXPECT_EQ(saved->GetSaveSize(), wind->GetSaveSize());
}

TEST_F(Trees, OldLinksAreNarrowAndThoseOfTheWrongClassAreDropped) {
  // The values 1.5, 2.5 and 3.5 are markers between zero bytes. Each is looked up in its own field
  // below, so a field read with the wrong width would shift them and show.
  const auto oldInstance = [](uint64_t identifier, uint32_t tree, uint32_t second) {
    ByteWriter levels = TamorLevel();
    levels << 2 << 4 << ScaledMatrixParts{{}, {}, Vector::ONE} << 0 << Bytes(16) << true << false << 2;
    levels << 2 << 0 << tree << second << 1.5f << Bytes(28) << 2.5f << Bytes(152) << 3.5f;
    return MakeRecord("CTreeInstance", identifier, levels.bytes);
  };
  // Ten narrow links in 4 + 32 + 4 bytes. The first names record 99, which isn't in the file, and
  // the last names the wind, so slot 0 must end up empty and slot 9 filled.
  const Bytes links = (ByteWriter() << 99 << Bytes(32) << 4).bytes;
  CStream stream;
  ASSERT_EQ(Load(stream, FileOf({oldInstance(1, 3, 4), oldInstance(2, 4, 3), TreeRecord(3, {}, 0, links),
                                 WindRecord(4, WindText(8))})),
            QV_S_OK);
  // The second instance has its two links swapped, so its tree link names the wind. The link is
  // dropped, but the load as a whole succeeds.
  auto &sound = dynamic_cast<CTreeInstance&>(*stream.GetRoot(0)),
       &crossed = dynamic_cast<CTreeInstance&>(*stream.GetRoot(1));
  ASSERT_EQ(sound.Tree.Get(), stream.GetRoot(2));
  EXPECT_EQ(sound.SecondObject.Get(), stream.GetRoot(3));
  EXPECT_EQ(sound.WindMatrixOffset, 1.5f);
  EXPECT_EQ(sound.LightShaderParams.BillboardAmbientScalar, 2.5f);
  EXPECT_EQ(sound.Material[2].Shininess, 3.5f);
  EXPECT_FALSE(sound.Tree->SubObjects[0]);
  EXPECT_EQ(sound.Tree->SubObjects[9].Get(), stream.GetRoot(3));
  EXPECT_FALSE(crossed.Tree);
  EXPECT_EQ(dynamic_cast<CWind&>(*stream.GetRoot(3)).RustleAngles, std::vector<float>(8));
}

TEST_F(Trees, DamageFailsTheLoad) {
  // Each count stays just below the 65536 that is refused by itself. Together the winds ask for
  // 200 * 65535 = 13,107,000 angles, which has to end in an error and not in a huge allocation.
  std::vector<Bytes> greedyWinds;
  for (uint64_t i = 1; i <= 200; ++i) greedyWinds.push_back(WindRecord(i, WindText(65535)));
  const Bytes noFrondType = Sylvrane::Stream(13000, 13003, 5, 13001);
  const Bytes endlessFronds = Sylvrane::Stream(25000, 25006, 1 << 30, 25007, true, 25001);
  // The bad pieces are joined to a model that loads without them, so the failure comes from the
  // piece. In the case of the bad format, the first link of tree 1 names tree 1 itself.
  const std::pair<std::vector<Bytes>, Result> cases[] = {
      {{TreeRecord(1, {.model = Bytes(40)})}, QV_E_FILEIO},
      {{TreeRecord(1, {.model = Sylvrane::Join({StoredTree().model, noFrondType})})}, QV_E_FILEIO},
      {{TreeRecord(1, {.model = Sylvrane::Join({StoredTree().model, endlessFronds})})}, QV_E_FILEIO},
      {{TreeRecord(1, {}, 2)}, QV_E_VERSION},
      {{TreeRecord(1, {}, 1, (ByteWriter() << uint64_t{1} << Bytes(72)).bytes)}, QV_E_BADFORMAT},
      {{WindRecord(1, "MaxBendAngle 3")}, QV_E_FILEIO},
      {{WindRecord(1, WindText(65536))}, QV_E_FILEIO},
      {greedyWinds, QV_E_OUTOFMEMORY},
      {{WindRecord(1, "")}, QV_S_OK},
  };
  for (const auto& [records, result] : cases) {
    CStream stream;
    EXPECT_EQ(Load(stream, FileOf(records)), result) << &records - &cases[0].first;
  }
}

TEST_F(Trees, WhatTheAllowanceDoesNotCoverGrowsOnFirstUse) {
  const StoredTree honest{.model = SampleTree({.m_fDensity = 0.7f}), .seed = 9, .size = 30, .variance = 3};
  std::vector<Bytes> records;
  // More equal trees than a load will grow at once: the first is grown by the load, the last is
  // left for its first use. They fill roots 0 to 29, so the records added next are roots 30, 31
  // and 32.
  for (uint64_t i = 0; i < 30; ++i) records.push_back(TreeRecord(100 + i, honest));
  records.push_back(TreeRecord(1, {.seed = 0}));
  records.push_back(
      TreeRecord(2, {.model = Sylvrane::Join({honest.model, Sylvrane::Stream(13000, 13003, 5, 13001)})}));
  records.push_back(WindRecord(3, WindText(1000)));
  CStream stream;
  ASSERT_EQ(Load(stream, FileOf(records)), QV_S_OK);
  const auto tree = [&](uint32_t index) -> CTree& { return dynamic_cast<CTree&>(*stream.GetRoot(index)); };

  EXPECT_TRUE(tree(0).IsGrown());
  // This comes before the check that tree 29 hasn't grown, which thereby also shows that saving
  // doesn't grow it.
  EXPECT_EQ(SavedLevel(tree(29)), SavedLevel(tree(0)));
  EXPECT_FALSE(tree(29).IsGrown());
  tree(29).Seed = 10;  // too late, as for one that has grown
  // Asking for the geometry grows the tree here, from the seed it was loaded with.
  EXPECT_TRUE(SameShape(tree(29), tree(0)));

  // Growing must not write the seed it used, or anything else, back into the fields that are
  // saved.
  const Bytes byTheClock = SavedLevel(tree(30));
  EXPECT_EQ(tree(30).Grow(), QV_S_OK);
  EXPECT_EQ(SavedLevel(tree(30)), byTheClock);

  CTreeInstance instance;
  instance.Tree = &tree(31);
  // The same piece fails a load when the tree is grown there. Here the tree was left ungrown, so
  // the error comes out at the first use, and there is still no runtime tree afterwards.
  EXPECT_EQ(instance.ComputeBoundingBox(), QV_E_FILEIO);
  EXPECT_EQ(tree(31).GetRuntimeTree(), nullptr);

  // A model that can't be read at all fails the load even after this many trees, so that check
  // doesn't wait for growth.
  records.push_back(TreeRecord(4, {.model = Bytes(40)}));
  EXPECT_EQ(Load(stream, FileOf(records)), QV_E_FILEIO);
}

TEST_F(Trees, LevelsShareTheTablesOfTheirDefaultCurves) {
  if (!CanCountAllocations()) GTEST_SKIP();
  Sylvrane::SSylBranchInfo first, second;
  // Filled outside the count, so that the shared tables exist and the second fill pays just for
  // what is its own.
  first.FillDefaultCurves();
  EXPECT_LE(CountAllocations([&] { second.FillDefaultCurves(); }), 6u);  // for the points of six curves
  // Parsing a new curve into one level must leave the shared table alone: the first level now
  // gives 0 and the second still 1.
  first.m_cChildDensity.Parse("BezierSpline 0 1 0 { 2 0 0 1 0 0.1 1 0 1 0 0.1 }");
  EXPECT_EQ(first.m_cChildDensity.Evaluate(0.5f), 0);
  EXPECT_EQ(second.m_cChildDensity.Evaluate(0.5f), 1);
}

TEST_F(Trees, AnInstanceFollowsItsWorldMatrix) {
  CTreeInstance instance;
  // The negative scale must come back as scale, with the rotation left at identity, though a
  // mirrored matrix could be split in other ways.
  instance.WorldMatrix = ComposeScaledMatrix({}, {100, 0, 7}, {-2, -2, -2});
  ASSERT_EQ(instance.UpdateControls(0), QV_S_OK);
  EXPECT_EQ(instance.Position, (Vector{100, 0, 7}));
  EXPECT_EQ(instance.Scale, (Vector{-2, -2, -2}));
  EXPECT_EQ(instance.Rotation, CMatrix3::IDENTITY);

  // No tree, a tree without a model, and trees without levels of detail or with nothing in the last.
  const auto withLevels = [](const Bytes& fields) {
    return LoadTree({.model = Sylvrane::Join({SampleTree({.m_fDensity = 0.2f}), Sylvrane::Stream(9000, 9005),
                                              fields, Sylvrane::Stream(9006, 9001)})});
  };
  for (const CPointer<CTree>& tree : {CPointer<CTree>(), withLevels(Sylvrane::Stream(9007, 0)),
                                      withLevels(Sylvrane::Stream(9008, 0.0f)), LoadTree({.model = {}})}) {
    instance.Tree = tree;
    EXPECT_EQ(instance.ComputeBoundingBox(), QV_S_OK);
    EXPECT_EQ(instance.Box.size(), tree ? 8u : 0u);
    // Index and distance start at 5, so the checks below prove that a miss resets them to 0 and
    // FLT_MAX.
    int32_t index = 5;
    float distance = 5;
    Vector point;
    EXPECT_FALSE(instance.IntersectRay({0, 0, 6}, Vector::UNIT_X, index, distance, point));
    EXPECT_EQ(index, 0);
    EXPECT_EQ(distance, FLT_MAX);
  }
  // The last tree has no model and a box from 0 to 1. A scale of -2 takes the far corner to 100 -
  // 2 = 98 in x, so minimum and maximum have to be sorted after the transform.
  EXPECT_EQ(instance.WorldBound.Minimum, (Vector{98, -2, 5}));
  EXPECT_EQ(instance.WorldBound.Maximum, (Vector{100, 0, 7}));
}

// By barycentric coordinates, where the engine goes by the plane and the edges.
std::optional<float> BruteForceHit(const Vector& a, const Vector& b, const Vector& c, const Vector& origin,
                                   const Vector& direction) {
  // Here u and v are the weights of b and c, and t counts lengths of the direction, hence the
  // factor on return.
  const Vector p = direction.Cross(c - a), q = (origin - a).Cross(b - a);
  const float determinant = (b - a).Dot(p);
  const float u = (origin - a).Dot(p) / determinant, v = direction.Dot(q) / determinant;
  const float t = (c - a).Dot(q) / determinant;
  // Only a positive determinant counts, so a triangle is hit from one side. The test is negated as
  // a whole so that a NaN from a flat triangle is turned away too.
  if (b == c || !(determinant > 0 && u >= 0 && v >= 0 && u + v <= 1 && t >= 0)) return std::nullopt;
  return t * direction.Length();
}

TEST_F(Trees, PickingAgreesWithATestOfAllTriangles) {
  CTreeInstance instance;
  const Bytes frondsToTheLast = Sylvrane::Stream(13000, 13011, 0.5f, 13001);
  instance.Tree = LoadTree({.model = Sylvrane::Join({StoredTree().model, frondsToTheLast})});
  instance.WorldMatrix =
      ComposeScaledMatrix(Matrix3FromAxisAngle(Vector::UNIT_X, 0.4f), {5, -3, 1}, {1, 2, 1.5f});
  struct Triangle {
    Vector a, b, c;
    int32_t index;
    bool frond;
  };
  std::vector<Triangle> triangles;
  for (const bool frond : {false, true}) {
    const auto& part = *PartsOf(*instance.Tree)[frond];
    const auto& strip = part.m_vLevels.back().m_vIndices;
    const auto at = [&](size_t i) {
      return Vec3TransformCoord(std::bit_cast<Vector>(part.m_vPositions[strip[i]]), instance.WorldMatrix);
    };
    // Every second triangle of a strip has the opposite winding, so the first two corners trade
    // places: triangle 0 takes 1, 0, 2 and triangle 1 takes 1, 2, 3. Adding 2 to i, rather than
    // subtracting it from the size, keeps strips shorter than two from wrapping around.
    for (size_t i = 0; i + 2 < strip.size(); ++i)
      triangles.push_back({at(i + 1 - i % 2), at(i + i % 2), at(i + 2), static_cast<int32_t>(i), frond});
  }

  // The fixed seed makes a failing ray, whose number is printed, come up again in the next run.
  std::mt19937 random(3);
  const auto any = [&] { return std::uniform_real_distribution<float>(-40, 40)(random); };
  int hits[2] = {}, misses = 0;
  for (int ray = 0; ray < 300; ++ray) {
    const Triangle& aim = triangles[random() % triangles.size()];
    // A triangle with two equal corners has no area to aim at.
    if (aim.a == aim.b || aim.b == aim.c || aim.c == aim.a) continue;
    const Vector origin{any(), any(), any()};
    // Aims at the centre of the triangle, which lies at t = 10 because of the factor 0.1. As the
    // direction isn't of unit length, a distance given in steps instead of world units would fail.
    const Vector direction = ((aim.a + aim.b + aim.c) * (1.f / 3) - origin) * 0.1f;
    const Triangle* nearest = nullptr;
    float least = FLT_MAX;
    for (const Triangle& triangle : triangles) {
      const auto hit = BruteForceHit(triangle.a, triangle.b, triangle.c, origin, direction);
      // Strictly less, so the first of several equally near triangles is kept.
      if (hit && *hit < least) std::tie(least, nearest) = std::pair(*hit, &triangle);
    }
    int32_t index;
    float distance;
    Vector point;
    ASSERT_EQ(instance.IntersectRay(origin, direction, index, distance, point), nearest != nullptr) << ray;
    ++(nearest ? hits[nearest->frond] : misses);
    if (!nearest) continue;
    EXPECT_EQ(index, nearest->index) << ray;
    EXPECT_NEAR(distance, least, 0.01) << ray;
    EXPECT_NEAR((origin + direction * (least / direction.Length()) - point).Length(), 0, 0.01) << ray;
  }
  // Branches, fronds and misses must each come up more than five times, or the agreement above
  // would prove little.
  EXPECT_GT(std::min({hits[0], hits[1], misses}), 5);
}

TEST_F(Trees, ARayHitsATrunkWhereItLeavesItAndEdgesCount) {
  CTreeInstance instance;
  instance.Tree = LoadTree({.model = SampleTree({.m_fDensity = 0})});
  int32_t index;
  float distance;
  Vector point;
  ASSERT_TRUE(instance.IntersectRay({-50, 0, 2}, Vector::UNIT_X, index, distance, point));
  // The ray comes from negative x, so a hit at positive x is on the far side of the trunk: its
  // near side faces the ray and doesn't count.
  EXPECT_GT(point.x, 0.5f);

  // The first ray meets (1, 1, 0), the middle of the edge from b to c, which counts as inside. The
  // second meets (1, 0, 0) on a triangle that has shrunk to a line, and misses.
  const Vector a{0, 0, 0}, b{2, 0, 0}, c{0, 2, 0};
  EXPECT_TRUE(IntersectRayTriangle(a, b, c, {1, 1, 1}, {0, 0, -1}, false, /*withEdges=*/true));
  EXPECT_FALSE(IntersectRayTriangle(a, b, b, {1, 0, 1}, {0, 0, -1}, false, /*withEdges=*/true));
}

}  // namespace
}  // namespace QV::Testing
