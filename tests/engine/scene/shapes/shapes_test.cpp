/*
 * Checks edges, shapes and group shapes, from their stored bytes to the bounds of what they show.
 * Levels written with ByteWriter go through LoadLevel and are compared field by field, while
 * objects made in memory are changed and then measured again. A point runs from the plane of an
 * edge through PlanePointTo3D into its shape, and through the matrix of an instance into the
 * group. Shapes registers the scene classes before the tests of its suite, and GroupShape inherits
 * this.
 */
#include <gtest/gtest.h>

#include "engine/scene/scene_classes.h"
#include "engine/scene/shapes/group_shape.h"
#include "tests/engine/core/math/near.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

// Fills Curves directly instead of through SetCurve. StartPoint keeps its default, so a test that
// needs another start sets it afterwards.
CPointer<CEdge> MakeEdge(const std::vector<CEdge::EdgeCurve>& curves) {
  auto edge = MakeObject<CEdge>();
  edge->Curves = curves;
  return edge;
}

class Shapes : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterSceneObjectClasses(); }
};

TEST_F(Shapes, LoadEdges) {
  ByteWriter level;
  // Version 1.0 comes first, then the number of curves. The style numbers that follow the points
  // are signed 16-bit values, so -8 has to come back negative.
  level << 1 << 0 << 1 << CVector2{1, 2} << CVector2{3, 4} << CVector2{5, 6};
  level << int16_t{7} << int16_t{-8} << int16_t{9} << uint8_t{1};
  const auto edge = LoadLevel<CEdge>(27, level);
  ASSERT_TRUE(edge);
  ASSERT_EQ(edge->RtCurves.size(), 1u);
  EXPECT_EQ(edge->RtCurves[0].ControlPoint, (CVector2{1, 2}));
  EXPECT_EQ(edge->RtCurves[0].AnchorPoint, (CVector2{3, 4}));
  EXPECT_EQ(edge->RtStartPoint, (CVector2{5, 6}));
  EXPECT_EQ(edge->FillStyleID0, 7);
  EXPECT_EQ(edge->FillStyleID1, -8);
  EXPECT_EQ(edge->LineStyleID, 9);
  EXPECT_TRUE(edge->NewShape);
}

TEST_F(Shapes, ChangeAnEdgeCurveByCurve) {
  const auto edge = MakeEdge({{}, {}});
  ASSERT_EQ(edge->UpdateBound(), QV_S_OK);
  EXPECT_EQ(edge->Bound.Radius, 1);  // a point has a bound too
  // Only curves 0 and 1 exist, so setting curve 4 makes the list grow to five and leaves 2 and 3
  // at the origin.
  ASSERT_EQ(edge->SetCurve(4, {{1, 2}, {3, 4}}), QV_S_OK);
  ASSERT_EQ(edge->SetCurve(0, {{-3, 0}, {0, 0}}), QV_S_OK);
  ASSERT_EQ(edge->Curves.size(), 5u);
  EXPECT_EQ(edge->Curves[3].AnchorPoint, CVector2{});
  ASSERT_EQ(edge->UpdateBound(), QV_S_OK);
  EXPECT_EQ(edge->Bound.Minimum, (CVector2{-3, 0}));
  EXPECT_EQ(edge->Bound.Maximum, (CVector2{3, 4}));

  // Curve 4 held the largest point, (3, 4), so the bound has to shrink again. SetCurve is enough
  // to make UpdateBound compute afresh; ReSync is not set here.
  ASSERT_EQ(edge->SetCurve(4, {}), QV_S_OK);
  ASSERT_EQ(edge->UpdateBound(), QV_S_OK);
  EXPECT_EQ(edge->Bound.Maximum, CVector2{});
}

TEST_F(Shapes, HaveTheStartOfALineInTheirBound) {
  const auto edge = MakeEdge({{{4, 0}, {6, 2}}});
  // The curve alone would span (4, 0) to (6, 2). The start point takes the minimum to (0, -2).
  edge->StartPoint = {0, -2};
  ASSERT_EQ(edge->UpdateBound(), QV_S_OK);
  EXPECT_EQ(edge->Bound.Minimum, (CVector2{0, -2}));
  EXPECT_EQ(edge->Bound.Maximum, (CVector2{6, 2}));
  edge->Curves = {{{0, -1}, {0, -1}}};  // a short line has no smaller bound than a point
  // The curves were replaced without SetCurve, so UpdateBound has to be told that the bound it
  // computed before is out of date.
  edge->ReSync = true;
  ASSERT_EQ(edge->UpdateBound(), QV_S_OK);
  EXPECT_EQ(edge->Bound.Minimum, (CVector2{0, -2}));
  // From (0, -2) to (0, -1) the line is one unit long. Half of that would be 0.5, but the radius
  // does not go below 1.
  EXPECT_EQ(edge->Bound.Radius, 1);
}

TEST_F(Shapes, LieInAPlane) {
  ByteWriter level;
  level << 1 << 0 << 0 << 0 << 0 << 2.0f << 3.0f << 2 << CVector2{1, -1};
  const auto shape = LoadLevel<CShape>(40, level);
  ASSERT_TRUE(shape);
  EXPECT_EQ(shape->TextureScale, 2);
  EXPECT_EQ(shape->GradientUnit, 3);
  // The stored plane 2 puts the first coordinate on z and the second on y. The last vector of the
  // level, (1, -1), turns the sign of the second coordinate, here and in the two planes below.
  EXPECT_EQ(shape->PlanePointTo3D({2, 3}), (Vector{0, -3, 2}));
  shape->Plane = EShapePlane::SP_XY;
  EXPECT_EQ(shape->PlanePointTo3D({2, 3}), (Vector{2, -3, 0}));
  shape->Plane = EShapePlane::SP_XZ;
  EXPECT_EQ(shape->PlanePointTo3D({2, 3}), (Vector{2, 0, -3}));

  // In the plane these points span (0, 0) to (2, 4). The factor -1 turns 0 to 4 into -4 to 0 on z,
  // so minimum and maximum change places there. The null entry and the edge without curves must
  // not disturb this.
  shape->Edges = {MakeEdge({{{0, 1}, {2, 3}}}), nullptr, MakeEdge({}), MakeEdge({{{1, 0}, {1, 4}}})};
  ASSERT_EQ(shape->UpdateBound(), QV_S_OK);
  EXPECT_EQ(shape->Bound.Minimum, (Vector{0, 0, -4}));
  EXPECT_EQ(shape->Bound.Maximum, (Vector{2, 0, 0}));
  shape->Edges.clear();
  ASSERT_EQ(shape->UpdateBound(), QV_S_OK);
  EXPECT_TRUE(shape->Bound.IsEmpty());
}

// The group has a null entry at 0 and the square at 1, so the instances find their shape only if
// ShapeID is used as an index into Shapes and null entries keep their places.
class GroupShape : public Shapes {
 protected:
  // A square from the origin to (1, 1), placed at x = 10 and x = 20.
  GroupShape() {
    square->Plane = EShapePlane::SP_XY;
    square->Edges = {MakeEdge({{{0, 0}, {1, 1}}}), nullptr};
    square->FillStyles = {MakeObject<CGradientFillStyle>()};
    group->Shapes = {nullptr, square};
    for (const float x : {10, 20}) {
      const auto instance = MakeObject<CShapeInstance>();
      instance->ShapeID = 1;
      instance->WorldMatrix.SetTranslation({x, 0, 0});
      EXPECT_EQ(group->AddShapeInstance(instance), QV_S_OK);
    }
    first = group->ShapeInstances[0];
  }

  // Not const, because a test lets go of the group to see what its instances keep.
  CPointer<CGroupShape> group = MakeObject<CGroupShape>();
  const CPointer<CShape> square = MakeObject<CShape>();
  CPointer<CShapeInstance> first;
};

TEST_F(GroupShape, LoadsOldVersions) {
  ByteWriter level;
  level << 1 << 1 << 5 << 6 << 0 << 0 << uint8_t{1} << uint8_t{1};
  auto loaded = LoadLevel<CGroupShape>(29, level);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->GroupID, 5);
  EXPECT_EQ(loaded->RtLayer, 6u);
  EXPECT_EQ(loaded->LayerMaskOwner, -1);
  EXPECT_TRUE(loaded->ShowContour);
  // Six numbers of four bytes make 24, so this cuts off the two flag bytes. Clearing byte 4, the
  // lowest of the second number, then turns version 1.1 into 1.0, which has no such flags.
  level.bytes.resize(24);
  level.bytes[4] = {};
  loaded = LoadLevel<CGroupShape>(29, level);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->LayerMaskOwner, 0);
  EXPECT_FALSE(loaded->ShowContour);
}

TEST_F(GroupShape, LoadsInstances) {
  ByteWriter level;
  level << 1 << 0 << 5 << 6 << 7;
  const auto loaded = LoadLevel<CShapeInstance>(20, level);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->ShapeID, 5u);
  EXPECT_EQ(loaded->Depth, 6u);
  EXPECT_EQ(loaded->ClipDepth, 7u);
}

TEST_F(GroupShape, IsSavedAndClonedWithAllParts) {
  const auto loaded = SaveAndLoad(group.Get());
  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(group->CloneWithMap(clone, map), QV_S_OK);
  // Both copies have to pass the same checks: the null shape keeps its place, edges are new
  // objects, the fill style keeps its class, and the instances name the copy as their parent, not
  // the group they came from.
  for (CGroupShape* copy : {loaded.Get(), dynamic_cast<CGroupShape*>(clone.Get())}) {
    ASSERT_TRUE(copy);
    ASSERT_EQ(copy->Shapes.size(), 2u);
    EXPECT_FALSE(copy->Shapes[0]);
    ASSERT_EQ(copy->Shapes[1]->Edges.size(), 2u);
    EXPECT_NE(copy->Shapes[1]->Edges[0], square->Edges[0]);
    EXPECT_TRUE(copy->Shapes[1]->FillStyles[0]->IsGradientFill());
    ASSERT_EQ(copy->ShapeInstances.size(), 2u);
    EXPECT_EQ(copy->ShapeInstances[1]->Parent, copy);
  }
}

TEST_F(GroupShape, GivesItsInstancesEdgesOfTheirOwn) {
  ASSERT_EQ(group->ApplyControls(0), QV_S_OK);
  // A reference, so it shows the new edges after each rebuild. One edge is expected for the two
  // entries of the square, because the null entry is left out.
  const auto& edges = first->InstanceEdges;
  ASSERT_EQ(edges.size(), 1u);
  EXPECT_NE(edges[0], square->Edges[0]);
  EXPECT_EQ(edges[0]->RtCurves[0].AnchorPoint, (CVector2{1, 1}));
  // Holds on to the first edge across the rebuild. Its change stays with it, while the instance
  // gets a fresh edge with the values of the shape.
  const CPointer<CEdge> kept = edges[0];
  ASSERT_EQ(kept->SetCurve(0, {}), QV_S_OK);
  ASSERT_EQ(group->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(kept->Curves[0].AnchorPoint, CVector2{});
  EXPECT_EQ(edges[0]->Curves[0].AnchorPoint, (CVector2{1, 1}));
  EXPECT_EQ(group->BuildInstanceEdges(2), QV_E_INVALIDARG);
  // There is no shape 2. That is not an error, and the instance keeps the edges it has.
  first->ShapeID = 2;
  EXPECT_EQ(group->BuildInstanceEdges(0), QV_S_OK);
  EXPECT_EQ(edges.size(), 1u);
}

TEST_F(GroupShape, HasTheBoundOfWhatItShows) {
  const auto expect = [](const CBound& bound, float minimum, float maximum) {
    EXPECT_THAT(bound.Minimum, Near({minimum, 0, 0}));
    EXPECT_THAT(bound.Maximum, Near({maximum, 1, 0}));
  };
  ASSERT_EQ(group->ComputeBoundingBox(), QV_S_OK);
  expect(group->WorldBound, 10, 21);
  expect(first->WorldBound, 10, 11);

  CBound bound;
  first->IsHide = true;
  // The flag decides whether hidden instances are left out. The second call uses the same bound
  // and gets 20 to 21, so the old content is replaced and not extended.
  ASSERT_EQ(group->CollectChildBounds(bound, false), QV_S_OK);
  expect(bound, 10, 21);
  ASSERT_EQ(group->CollectChildBounds(bound, true), QV_S_OK);
  expect(bound, 20, 21);

  CMatrix4 frame;
  frame.SetTranslation({15, 0, 0});
  // Seen from a frame at x = 15, the range 10 to 21 becomes -5 to 6. The hidden instance still
  // counts.
  ASSERT_EQ(group->ComputeBoundInFrame(frame, bound), QV_S_OK);
  expect(bound, -5, 6);

  // Inactive instances still count for ComputeBoundInFrame, but no longer for WorldBound.
  for (CShapeInstance* instance : group->ShapeInstances) instance->Active = false;
  ASSERT_EQ(group->ComputeBoundInFrame(frame, bound), QV_S_OK);
  expect(bound, -5, 6);
  ASSERT_EQ(group->ComputeBoundingBox(), QV_S_OK);
  EXPECT_TRUE(group->WorldBound.IsEmpty());
}

TEST_F(GroupShape, IsTheParentOfItsInstances) {
  const auto target = MakeObject<CGroupShape>();
  const auto former = MakeObject<CShapeInstance>();
  ASSERT_EQ(target->AddShapeInstance(former), QV_S_OK);
  // An instance that already has a parent is refused. AssignTo below hands the instances over
  // instead and takes the parent from those it replaces.
  EXPECT_EQ(target->AddShapeInstance(first), QV_E_INVALIDARG);
  ReleaseList released;
  ASSERT_EQ(group->AssignTo(target, released), QV_S_OK);
  EXPECT_FALSE(former->Parent);
  EXPECT_EQ(first->Parent, target);
  EXPECT_EQ(target->ShapeInstances, group->ShapeInstances);
  // Releasing the group must not clear the parent of instances that now belong to the target.
  group = nullptr;
  EXPECT_EQ(first->Parent, target);
}

TEST_F(GroupShape, IsUpdatedAfterItsParentAndBeforeItsInstances) {
  const auto parent = MakeObject<CNode>();
  ASSERT_EQ(parent->AddChild(group), QV_S_OK);
  for (CSpatial* object : std::initializer_list<CSpatial*>{parent, group, first}) object->Dirty = true;
  DepthCounter depth = 0;
  // The instance has two dirty ancestors, the node and the group, which gives depth 2. The call
  // also clears Dirty on the instance.
  ASSERT_EQ(first->GetDataUpdateDepthWithParent(0, depth), QV_S_OK);
  EXPECT_EQ(depth, 2);
  EXPECT_FALSE(first->Dirty);
}

}  // namespace
}  // namespace QV
