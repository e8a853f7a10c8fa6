/*
 * Tests a path as an object in a scene: evaluation in world space, rolls between control points,
 * projection onto terrain, bounds and loading. Changes to points, closing or projection reach the
 * samples through Update, while a loaded path makes its samples at the first call that needs them.
 * The terrain comes from a static provider shared by all paths, so tests that need ground set it
 * themselves. Old layouts store their ups in another form, and converting them takes the samples
 * too, which ties that conversion to the same first use.
 */
#include "engine/geometry/path.h"

#include <numbers>

#include "engine/core/spatial/node.h"
#include "engine/geometry/billboard.h"
#include "engine/geometry/height_map.h"
#include "tests/engine/core/math/near.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

using Vector = CVector3<float>;

// FileWithLevel cuts this many bytes off the end of a saved new path, so the number has to follow
// any change to the stored layout.
constexpr size_t LEVEL_SIZE = 38;
// Sine and cosine of 45 degrees, for directions half way round a corner and for quaternions of a
// quarter turn.
constexpr float ROOT_HALF = std::numbers::sqrt2_v<float> / 2;

// Compares component by component, so a quaternion and its negative do not match although they
// mean the same rotation.
testing::Matcher<const CQuaternion&> NearRotation(const CQuaternion& q) {
  using testing::AllOf, testing::Field, testing::FloatNear;
  return AllOf(
      Field("x", &CQuaternion::x, FloatNear(q.x, 1e-5f)), Field("y", &CQuaternion::y, FloatNear(q.y, 1e-5f)),
      Field("z", &CQuaternion::z, FloatNear(q.z, 1e-5f)), Field("w", &CQuaternion::w, FloatNear(q.w, 1e-5f)));
}

// A path's ups are turns about X, the axis that is then laid along the direction of the path.
CQuaternion Roll(float angle) {
  return CQuaternion::MakeRotationAxis(Vector::UNIT_X, angle);
}

CPointer<CPath> MakePath(std::vector<Vector> points, EPathType type = EPathType::PT_Linear) {
  CPointer<CPath> path = MakeObject<CPath>();
  path->CtrlXYZ = std::move(points);
  path->PathType = type;
  // One up for each control point. Tests that change the points or close the path afterwards call
  // Update again.
  path->CtrlUp.assign(path->CtrlXYZ.size(), CQuaternion::IDENTITY);
  EXPECT_EQ(path->Update(), QV_S_OK);
  return path;
}

// Ground that rises along x.
class Slope final : public CTerrainHeightProvider {
 public:
  // Registers itself as the ground for all paths, so the object has to stay alive while they are
  // projected.
  Slope() { CPath::TerrainProvider = this; }
  bool QueryHeight(float x, float, float& z, Vector& normal) const override {
    z = x / 2;
    // The height grows by 1/2 for each unit of x, so {-1/2, 0, 1} stands upright on it, here
    // doubled and then brought to length 1.
    normal = {-1, 0, 2};
    normal.Normalize();
    return true;
  }
};

TEST(Path, EvaluatesInTheWorld) {
  const CPointer<CPath> path = MakePath({{0, 0, 0}, {100, 0, 0}, {100, 100, 0}});
  path->CtrlUp = {Roll(0), Roll(1), Roll(2)};
  path->WorldMatrix = {{0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1}};  // a quarter turn, moved
  // Both sides are 100 long, so part 0.25 is {50, 0, 0}; the turn takes that to {0, 50, 0} and the
  // move to {5, 56, 7}. Its roll is half way from 0 to 1. At the corner the direction is the mean
  // of both sides. The rolls are expected without the turn of the world matrix.
  const struct {
    float part;
    Vector point, direction;
    float roll;
  } cases[] = {{0, {5, 6, 7}, {0, 1, 0}, 0},
               {0.25f, {5, 56, 7}, {0, 1, 0}, 0.5f},
               {0.5f, {5, 106, 7}, {-ROOT_HALF, ROOT_HALF, 0}, 1},
               {1, {-95, 106, 7}, {-1, 0, 0}, 2}};
  for (const auto& expected : cases) {
    Vector point, direction;
    CQuaternion up;
    ASSERT_EQ(path->EvaluateWorld(expected.part, point, direction, up), QV_S_OK);
    EXPECT_THAT(point, Near(expected.point, 1e-4f)) << expected.part;
    EXPECT_THAT(direction, Near(expected.direction, 1e-4f)) << expected.part;
    EXPECT_THAT(up, NearRotation(Roll(expected.roll))) << expected.part;
  }
}

TEST(Path, RollsBackToItsStartWhenClosed) {
  // A square that starts at the origin, with the points before and behind its closing.
  const std::vector<Vector> square{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  std::vector<Vector> points;
  // A closed path runs from index 2 to the second last point: corners 0, 1, 2, 3 and 0 again.
  for (const size_t corner : {2, 3, 0, 1, 2, 3, 0, 1}) points.push_back(square[corner]);
  const CPointer<CPath> path = MakePath(points);
  path->IsClose = true;
  // One up for each corner of the square, not for each of the eight points.
  path->CtrlUp = {Roll(1), Roll(0), Roll(0), Roll(0)};
  ASSERT_EQ(path->Update(), QV_S_OK);
  EXPECT_EQ(path->CtrlLocal, square);
  CQuaternion up;
  // Of 40 units, 35 lie half way along the last side, between roll 0 at the last corner and roll 1
  // at the start.
  EXPECT_EQ(path->GetUpAtLength(0.875f, up), QV_S_OK);
  EXPECT_THAT(up, NearRotation(Roll(0.5f)));
  Vector point;
  EXPECT_EQ(path->GetPointAtLength(1, point), QV_S_OK);
  EXPECT_THAT(point, Near(square[0]));
}

TEST(Path, SurvivesMissingParts) {
  Vector point, direction;
  CQuaternion up;
  const CPointer<CPath> path = MakeObject<CPath>();
  EXPECT_EQ(path->EvaluateWorld(0, point, direction, up), QV_E_BADFORMAT);
  EXPECT_EQ(path->Update(), QV_S_OK);

  // A single point has no length or direction, yet any part must give that point. Projection is
  // on, but this test sets no ground, so the height stays 3.
  path->CtrlXYZ = {{1, 2, 3}};
  path->CtrlUp = {Roll(1)};
  path->ProjectToTerrain = true;
  EXPECT_EQ(path->Update(), QV_S_OK);
  EXPECT_EQ(path->EvaluateWorld(0.5f, point, direction, up), QV_S_OK);
  EXPECT_EQ(point, (Vector{1, 2, 3}));

  path->ProjectToTerrain = false;
  path->CtrlXYZ = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
  path->CtrlUp.clear();
  EXPECT_EQ(path->Update(), QV_S_OK);
  // The samples date from before this change and there are no ups, so evaluation has to manage
  // with both and falls back to the identity for the roll.
  path->PathType = EPathType::PT_Linear;  // without an update
  EXPECT_EQ(path->EvaluateWorld(0.5f, point, direction, up), QV_S_OK);
  EXPECT_EQ(up, CQuaternion::IDENTITY);
  EXPECT_EQ(path->ApplyControls(0), QV_S_OK);

  path->IsClose = true;
  // Three points cannot close. Queries for a point then fail, while ApplyControls still succeeds,
  // so such a path does not stop the update of a scene.
  EXPECT_EQ(path->Update(), QV_S_FALSE);
  EXPECT_EQ(path->GetPointAtLength(0, point), QV_E_BADFORMAT);
  EXPECT_EQ(path->ApplyControls(0), QV_S_OK);
}

TEST(Path, LiesOnTheTerrain) {
  const Slope slope;
  for (const EPathType type : {EPathType::PT_Linear, EPathType::PT_Spline}) {
    const CPointer<CPath> path = MakePath({{0, 0, 0}, {1000, 0, 500}, {1000, 1000, 0}}, type);
    path->ProjectToTerrain = true;
    // The ground is asked at world positions. Control point 1 lies at x = 1100, where the height
    // is 550; less the 30 of the path's own position this gives the local 520 checked below.
    path->WorldMatrix.SetTranslation({100, 0, 30});
    ASSERT_EQ(path->Update(), QV_S_OK);
    // Far more than three control points, for the linear type as well: a straight side needs
    // samples in between to follow the ground.
    EXPECT_GE(path->LineXYZ.size(), 15);
    for (const float part : {0.0f, 0.3f, 0.8f, 1.0f}) {
      Vector point, direction;
      CQuaternion up;
      ASSERT_EQ(path->EvaluateWorld(part, point, direction, up), QV_S_OK);
      EXPECT_NEAR(point.z, point.x / 2, 1e-3);
      EXPECT_NEAR(direction.z, direction.x / 2, 1e-4);
      // The third row is where the rotation takes Z, which must be the normal of the ground.
      EXPECT_THAT(up.ToMatrix3().Row(2), Near(Vector{-1, 0, 2} * (1 / std::sqrt(5.0f))));
    }
    EXPECT_THAT(path->CtrlLocal[1], Near({1000, 0, 520}, 1e-3f));
  }
}

TEST(Path, LosesTheGroundOnlyWhenThatGoes) {
  const CPointer<CPath> path = MakePath({{0, 0, 0}, {1000, 0, 0}});
  path->ProjectToTerrain = true;
  CPointer<CHeightMap> map = MakeObject<CHeightMap>();
  // The provider does not keep the map alive, so releasing it below destroys it, and the map must
  // then withdraw itself.
  CPath::TerrainProvider = map.Get();
  map = nullptr;
  ASSERT_EQ(CPath::TerrainProvider, nullptr);
  EXPECT_EQ(path->Update(), QV_S_OK);
  EXPECT_TRUE(path->LineNormal.empty());

  const Slope slope;
  // This map was not the provider, so its end must leave the slope in place.
  map = MakeObject<CHeightMap>();
  map = nullptr;
  EXPECT_EQ(CPath::TerrainProvider, &slope);
}

TEST(Path, OrientsAnAxisAlongADirection) {
  const CPointer<CPath> path = MakeObject<CPath>();
  const CQuaternion none;
  EXPECT_THAT(path->GetOrientation({1, 0, 0}, none, 0, true), NearRotation({}));
  EXPECT_THAT(path->GetOrientation({0, 1, 0}, none, 0, true), NearRotation({0, 0, ROOT_HALF, ROOT_HALF}));
  // A turned path must not change the result: the chosen axis still has to meet the direction as
  // given.
  path->WorldRotate = CQuaternion::MakeRotationAxis({1, 2, 3}, 1).ToMatrix3();
  // The order matches the axis argument: 0 to 2 are X, Y and Z, and 3 to 5 are their opposites.
  const Vector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}};
  for (size_t axis = 0; axis < 6; ++axis) {
    Vector direction{2, -1, 0.5f};
    direction.Normalize();
    const CMatrix3 rotation = path->GetOrientation(direction, Roll(0), axis, true).ToMatrix3();
    EXPECT_THAT(MultiplyVector3Matrix3(axes[axis], rotation), Near(direction)) << axis;
  }
}

TEST(Path, FramesItsControlPoints) {
  const CPointer<CPath> path = MakePath({{0, 0, 0}, {0, 10, 0}});
  path->WorldMatrix.SetTranslation({1, 2, 3});
  ASSERT_EQ(path->ApplyControls(0), QV_S_OK);
  ASSERT_EQ(path->CtrlWorldMatrix.size(), 2);
  // X points along the path, which is world Y, and Y therefore along -X. The last row is the
  // control point {0, 10, 0} moved by {1, 2, 3}.
  EXPECT_THAT(path->CtrlWorldMatrix[1],
              NearMatrix(CMatrix4{{0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 1, 12, 3, 1}}));
  CBound bound;
  EXPECT_EQ(path->CollectChildBounds(bound, true), QV_S_OK);
  EXPECT_EQ(bound.Maximum, (Vector{1, 12, 3}));
  path->IsHide = true;
  EXPECT_EQ(path->CollectChildBounds(bound, true), QV_S_FALSE);
}

TEST(Path, LoadsOldLayouts) {
  ByteWriter old;
  // This layout ends with the sample density; minor 2 appends a vector and a flag, as the other
  // old levels in these tests show.
  old << 1 << 0 << 2 << Vector{0, 0, 0} << Vector{0, 9, 0} << 1 << CQuaternion{0.7f, 0, 0, 0.7f} << 0 << true
      << 50.0f;
  CPointer<CPath> path = LoadLevel<CPath>(LEVEL_SIZE, old);
  ASSERT_TRUE(path);
  EXPECT_FALSE(path->IsClose || path->Modified);
  EXPECT_TRUE(path->ProjectToTerrain && path->LineNormal.empty());
  EXPECT_EQ(path->SampleDensity, 50);
  EXPECT_EQ(path->LineXYZ.size(), 2);
  // The stored rotation turned X to the path's direction, without any roll.
  EXPECT_THAT(path->CtrlUp[0], NearRotation({}));

  ByteWriter newer;
  // A minor number above those known is refused, since its fields could not be read.
  newer << 1 << 4;
  EXPECT_FALSE(LoadLevel<CPath>(LEVEL_SIZE, newer));
}

// Splines whose points lie 1,000 units apart, and a billboard behind them.
TEST(Path, IsTheSameAfterALoadHoweverManyThereAre) {
  for (const auto& [paths, points] : {std::pair{3, 100}, {12, 50}}) {
    std::vector<Vector> zigzag;
    for (int i = 0; i < points; ++i) zigzag.push_back({800.f * static_cast<float>(i), i % 2 ? 600.f : 0, 0});
    const CPointer<CNode> root = MakeObject<CNode>();
    for (int i = 0; i < paths; ++i)
      ASSERT_EQ(root->AddChild(MakePath(zigzag, EPathType::PT_Spline)), QV_S_OK);
    const auto billboard = MakeObject<CBillboard>();
    ASSERT_EQ(billboard->ResizeWorldXYZ(4), QV_S_OK);
    ASSERT_EQ(root->AddChild(billboard), QV_S_OK);

    const CPointer<CNode> loaded = SaveAndLoad<CNode>(root);
    ASSERT_TRUE(loaded);
    // The billboard comes last in the file and must still get its vertices, whatever the paths
    // before it would need for samples.
    EXPECT_EQ(dynamic_cast<CBillboard&>(*loaded->Children.back()).WorldXYZ.size(), 4);
    const auto& path = dynamic_cast<CPath&>(*root->GetChild(0));
    for (int i = 0; i < paths; ++i) {
      const auto& same = dynamic_cast<CPath&>(*loaded->GetChild(i));
      // The load leaves the samples out, and the query below makes them. They must equal the
      // originals exactly, and making them must not mark the path as modified.
      EXPECT_TRUE(same.Length.empty());
      Vector point, expected;
      ASSERT_EQ(same.GetPointAtLength(0.37f, point), QV_S_OK);
      ASSERT_EQ(path.GetPointAtLength(0.37f, expected), QV_S_OK);
      EXPECT_EQ(point, expected);
      EXPECT_TRUE(same.Length == path.Length && !same.Modified);
    }
  }
}

TEST(Path, MakesItsSamplesWhateverUsesItFirst) {
  const Bytes file = SaveRoot(MakePath({{0, 0, 0}, {0, 10, 0}}));
  Vector point, direction;
  CQuaternion up;
  CBound bound;
  // Each query gets a path loaded for it alone, because the first one makes the samples and would
  // hide a later one that fails to.
  EXPECT_EQ(LoadRoot<CPath>(file)->EvaluateWorld(1, point, direction, up), QV_S_OK);
  EXPECT_EQ(LoadRoot<CPath>(file)->GetUpAtLength(1, up), QV_S_OK);
  EXPECT_EQ(LoadRoot<CPath>(file)->CollectChildBounds(bound, false), QV_S_OK);
  const CPointer<CPath> bounded = LoadRoot<CPath>(file), framed = LoadRoot<CPath>(file);
  ASSERT_EQ(bounded->ComputeBoundingBox(), QV_S_OK);
  EXPECT_EQ(bounded->WorldBound.Maximum.y, 10);
  ASSERT_EQ(framed->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(framed->CtrlWorldMatrix.size(), 2);
}

// It takes the samples to convert old ups, and these points ask for all that a path may have.
TEST(Path, KeepsOldUpsThatTheLoadCannotAfford) {
  ByteWriter old;
  old << 1 << 2 << 2 << Vector{0, 0, 0} << Vector{1e7f, 1e7f, 0} << 1 << CQuaternion{0.6f, 0.8f, 0, 0} << 1
      << false << 50.0f << Vector{} << false;
  const Bytes one = FileWithLevel<CPath>(LEVEL_SIZE, old);
  // Drops what stands before the first object, leaving a record that can be repeated in a file of
  // its own.
  Bytes record(one.begin() + 15 + 4 * 4, one.end());
  ByteWriter objects;
  for (uint64_t identifier = 1; identifier <= 500; ++identifier) {
    // Skips two names of 5 letters with their 4-byte lengths, the 4-byte record size and 8 more
    // bytes. Without a number of its own, each copy would count as the same object.
    std::memcpy(&record[9 + 9 + 4 + 8], &identifier, sizeof identifier);
    objects << record;
  }
  CStream first, second;
  ASSERT_EQ(Load(first, MakeFile({}, {}, {}, objects.bytes)), QV_S_OK);
  // The second load shows that saving keeps unconverted ups in their old form; stored as new ones,
  // they could no longer be told apart and would stay wrong.
  ASSERT_EQ(Load(second, Save(first)), QV_S_OK);
  const auto& converted = dynamic_cast<CPath&>(*first.GetRoot(0));
  const auto& kept = dynamic_cast<CPath&>(*second.GetRoot(499));
  EXPECT_TRUE(kept.Length.empty());
  EXPECT_NE(kept.CtrlUp, converted.CtrlUp);
  // Making the samples by hand catches up on the conversion, with the same result as for the path
  // converted during the first load.
  kept.MakeSamples();
  EXPECT_EQ(kept.CtrlUp, converted.CtrlUp);
}

}  // namespace
}  // namespace QV::Testing
