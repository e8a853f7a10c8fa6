/*
 * Checks that physics data loads from older and current layouts, is written back in the newest
 * one, and keeps or drops its links and replay state as expected. The layout tests go through
 * Rewrite, which loads hand-written bytes of one class level, saves the object and has
 * ExpectEndsWith compare the last bytes of the file. A level opens with a two-part version, and
 * many values count upwards, so that a field's value tells its position. The later tests build
 * linked objects and follow them through clones, name lookups, assignments and controls. The
 * fixture registers the classes before each test.
 */
#include <gmock/gmock.h>

#include "engine/core/core_classes.h"
#include "engine/core/spatial/node.h"
#include "engine/data/physics/constraints.h"
#include "engine/data/physics/drop_shadow_data.h"
#include "engine/data/physics/physics_body.h"
#include "engine/data/physics/physics_classes.h"
#include "engine/data/physics/physics_data.h"
#include "engine/data/physics/physics_ragdoll_data.h"
#include "engine/data/physics/physics_soft_data.h"
#include "engine/data/physics/replay_controls.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

using enum ERigidBodyState;
using enum ERigidConstraintLimitType;
using testing::ElementsAre;
using Point = CVector3<float>;

// Nine of these numbers never repeat among the points, so two swapped points or coordinates show
// up in a comparison.
constexpr Point A{1, 2, 3}, B{4, 5, 6}, C{7, 8, 9}, D{10, 11, 12};
constexpr uint64_t NO_LINK = 0;
// Kept as an integer so that the bits of the largest finite float reach the writer unchanged.
constexpr uint32_t LARGEST_FLOAT = 0x7F7FFFFF;

// The type of an argument decides its width: 1 takes four bytes, 1.f four, true one and NO_LINK
// eight. Writing 0 where a level holds a flag would shift all that follows.
template <typename... Values>
ByteWriter Write(const Values&... values) {
  ByteWriter writer;
  (writer << ... << values);
  return writer;
}

// Consecutive floats make positions readable: Counting(20, 6) gives 20 to 25, so index 5 must load
// as 25.
Bytes Counting(float first, int count) {
  ByteWriter writer;
  for (int i = 0; i < count; ++i) writer << first + static_cast<float>(i);
  return writer.bytes;
}

// Only the tail is compared, because the level of the most derived class is stored last.
void ExpectEndsWith(CBase* object, const ByteWriter& level) {
  const Bytes file = SaveRoot(object);
  // Keeps the iterator below inside the file. A failure leaves only this helper, and the calling
  // test goes on.
  ASSERT_GT(file.size(), level.bytes.size());
  EXPECT_EQ(Bytes(file.end() - std::ssize(level.bytes), file.end()), level.bytes) << object->StoredName();
}

// Loads the last level of a class, whose size in a new object is given, and compares how it is written.
template <typename T>
CPointer<T> Rewrite(size_t size, const ByteWriter& stored, const ByteWriter& written) {
  const CPointer<T> object = LoadLevel<T>(size, stored);
  EXPECT_TRUE(object) << T::Info.name;
  // A refused load is already reported, so a fresh object is returned to let callers use the
  // result without a null check.
  if (!object) return MakeObject<T>();
  ExpectEndsWith(object, written);
  return object;
}
// For a level in the newest layout, which must come back byte for byte.
template <typename T>
CPointer<T> Rewrite(size_t size, const ByteWriter& level) {
  return Rewrite<T>(size, level, level);
}

template <typename T>
CPointer<T> Named(std::u16string name) {
  auto object = MakeObject<T>();
  object->Name = std::move(name);
  return object;
}

// Gives each shape a key one second after the last: three shapes get the times 0, 1000 and 2000.
// An empty shape is allowed and makes a key without nodes.
CPointer<CPhysicsRopeConstraintControl> MakeShapes(const std::vector<std::vector<Point>>& shapes) {
  auto control = MakeObject<CPhysicsRopeConstraintControl>();
  for (const std::vector<Point>& nodes : shapes) {
    auto& key = control->XYZBufferKeys.emplace_back();
    // The key is already in the list here, so its index is the size less one.
    key.Time = 1000 * static_cast<Time>(control->XYZBufferKeys.size() - 1);
    EXPECT_TRUE(key.XYZBuffer.Set(nodes.size(), nodes.data()).Ok());
  }
  return control;
}

std::vector<Point> NodesOf(const CRopeConstraint* rope) {
  return {rope->LineNodes.begin(), rope->LineNodes.end()};
}

class Physics : public testing::Test {
  void SetUp() override {
    RegisterCoreClasses();
    RegisterPhysicsClasses();
  }
};

// Pins the newest version and the default of each field. Runs of zeros are shortened to Bytes(n):
// the 78 in the spring are six axis flags, six rest values and four limit points, 6 + 24 + 48.
TEST_F(Physics, NewObjectsAreStoredWithTheirDefaults) {
  ExpectEndsWith(MakeObject<CBaseConstraint>(), Write(1, 0, NO_LINK, 0, false, LARGEST_FLOAT));
  ExpectEndsWith(MakeObject<CRopeConstraint>(), Write(1, 1, 10, 0.1f, Point{}, 1.f, 0.f, 4, true, true));
  ExpectEndsWith(MakeObject<CSpringConstraint>(), Write(1, 0, 100.f, 1.f, Bytes(78)));
  ExpectEndsWith(MakeObject<CPhysicsBody>(),
                 Write(1, 2, false, 0, 0.1f, 0, 0, 0, 0.5f, 0.3f, 0.f, 0.f, 0.04f, 0, 0));
  ExpectEndsWith(MakeObject<CPhysicsRagdollData>(), Write(1, 0, true, 0));
  ExpectEndsWith(
      MakeObject<CPhysicsSoftDataBase>(),
      Write(1, 1, NO_LINK, 0.1f, 2, 1.f, 2, 1.f, 1.f, 1.f, Bytes(20), 0.2f, 0.f, 1.f, 0.1f, 1.f, 0.7f, 0.1f,
            1.f, 0.5f, 0.5f, 0.5f, 0.5f, true, false, false, false, true, 0, 1, true, 8, true));
}

// The size passed to Rewrite includes the version: the base constraint has 8 + 8 + 4 + 1 + 4 = 25
// bytes.
TEST_F(Physics, ConstraintsLoadEveryLayout) {
  const Bytes limits = Write(A, B, C, D).bytes;
  // No object in the file has the number 99, so the link loads empty and is written as NO_LINK.
  EXPECT_EQ(Rewrite<CBaseConstraint>(25, Write(1, 0, uint64_t{99}, 6, true, 2.f),
                                     Write(1, 0, NO_LINK, 6, true, 2.f))
                ->BreakingThreshold,
            2);
  // Version 1.0 has one limit type for all axes, and loading copies it to each: the single 2 is
  // written as 2, 2, 2.
  Rewrite<CPointPointConstraint>(44, Write(1, 0, 2, A, B), Write(1, 1, 2, 2, 2, A, B));
  const auto point = Rewrite<CPointPointConstraint>(44, Write(1, 1, 0, 2, 3, A, B));
  EXPECT_EQ(std::tuple(point->LimitTypeY, point->UpperAngleLimit), std::tuple(RCLT_LOCKED, B));
  Rewrite<CGenericConstraint>(80, Write(1, 0, 3, limits), Write(1, 1, 3, 3, 3, 3, 3, 3, limits));
  // Different types on neighbouring axes prove the order: the third is TZ with 2, locked, and the
  // fourth is RX with 3, free.
  const auto generic = Rewrite<CGenericConstraint>(80, Write(1, 1, 0, 0, 2, 3, 0, 0, limits));
  EXPECT_EQ(std::tuple(generic->LimitTypeTZ, generic->LimitTypeRX, generic->UpperLinearLimit,
                       generic->LowerAngleLimit),
            std::tuple(RCLT_LOCKED, RCLT_FREE, B, C));
  const auto hinge = Rewrite<CHingeConstraint>(24, Write(1, 0, 3, 2, -1.f, 5.f));
  EXPECT_EQ(std::tuple(hinge->LimitType, hinge->UpperAngleLimit), std::tuple(RCLT_FREE, 5));
  EXPECT_EQ(Rewrite<CSlideConstraint>(16, Write(1, 0, -1.f, 5.f))->UpperLimit, 5);
  EXPECT_EQ(Rewrite<CConeTwistConstraint>(20, Write(1, 0, A))->ConeRadiusY, 2);

  // The byte after the four zeros is the axis state with index 4. Stored as 2 it loads as true, so
  // it is written back as 1.
  const auto springLevel = [&](uint8_t on) {
    return Write(1, 0, 7.f, 8.f, Bytes(4), on, false, Counting(20, 6), limits);
  };
  const auto spring = Rewrite<CSpringConstraint>(94, springLevel(2), springLevel(1));
  EXPECT_EQ(std::tuple(spring->Damping, spring->AxisState[4], spring->RestPoint[5]), std::tuple(8, true, 25));

  const Bytes rope = Write(20, 2.f, A, 3.f, 4.f, 5).bytes;
  // Version 1.0 has one more flag in front. It ends up in Active and is absent from the newer
  // level, which keeps the last two.
  const auto old =
      Rewrite<CRopeConstraint>(42, Write(1, 0, rope, false, true, false), Write(1, 1, rope, true, false));
  EXPECT_EQ(std::tuple(old->Active, old->Damping, old->SoftSoftCollision), std::tuple(false, 4, false));
}

TEST_F(Physics, BodyLoadsEveryLayout) {
  const Bytes settings = Write(true, 1, 2.f, 3, 4, 5, Counting(6, 4)).bytes;
  const ByteWriter written = Write(1, 2, settings, 0.04f, 1, NO_LINK, 2, NO_LINK, NO_LINK);
  // The flag, 77, 78 and 79 stand only in version 1.0. They must be read past for the two lists to
  // be found, and are not written again.
  Rewrite<CPhysicsBody>(57, Write(1, 0, settings, true, 77, 1, NO_LINK, 78, 79, 2, NO_LINK, NO_LINK),
                        written);
  // Version 1.1 has no margin yet, so the default 0.04 is written in its place.
  Rewrite<CPhysicsBody>(57, Write(1, 1, settings, 1, NO_LINK, 2, NO_LINK, NO_LINK), written);
  const auto body = Rewrite<CPhysicsBody>(57, Write(1, 2, settings, 0.5f, 0, 0));
  EXPECT_EQ(std::tuple(body->RigidState, body->RigidElasticity, body->RigidAngularDamping, body->RigidMargin),
            std::tuple(RT_Frozen, 7, 9, 0.5f));
}

TEST_F(Physics, DataLoadsEveryLayout) {
  const Bytes body = Write(false, 1, 2.f, 3, 4, 5, Counting(6, 4), true, NO_LINK, 7).bytes;
  const Bytes ball = Counting(10, 6), hinge = Write(2, Counting(20, 4)).bytes;
  const Bytes generic = Write(Counting(30, 17), true).bytes;
  // What version 1.0 and 1.1 lack is filled with defaults, among them a limit type of 1 before
  // each of the ball, hinge and generic limits. Only the joint part differs between the two.
  const auto written = [&](const ByteWriter& joint) {
    return Write(1, 2, body, joint.bytes, 0.2f, 10, 1, ball, 1, hinge, 1, generic, 0, 0, 0, 0x421DEB85, 0.3f,
                 Bytes(78), 1, NO_LINK);
  };
  Rewrite<CPhysicsData>(298, Write(1, 0, body, ball, hinge, generic, 1, NO_LINK),
                        written(Write(true, LARGEST_FLOAT)));
  Rewrite<CPhysicsData>(298, Write(1, 1, body, false, 5.f, ball, hinge, generic, 1, NO_LINK),
                        written(Write(false, 5.f)));
  // The 78 bytes near the end have the spring's layout: Bytes(5) and true are the axis flags, then
  // 70 to 75 are the rest point and 76 to 81 the linear limits, so the lower angle limit starts at
  // 82.
  const auto data =
      Rewrite<CPhysicsData>(298, Write(1, 2, body, false, 5.f, 0.5f, 11, 0, ball, 2, hinge, 3, generic, 51,
                                       52, 53, 60.f, 61.f, Bytes(5), true, Counting(70, 18), 0));
  EXPECT_EQ(std::tuple(data->RigidType, data->HingeLimitType, data->SlideLowerLimit, data->ExtraFloat3),
            std::tuple(RT_Frozen, RCLT_LOCKED, 22, 43));
  EXPECT_EQ(std::tuple(data->ExtraValue2, data->SpringAxisState[5], data->SpringLowerAngleLimit.x),
            std::tuple(52, true, 82));
}

TEST_F(Physics, SoftDataLoadEveryLayout) {
  const Bytes first = Write(NO_LINK, 2.f, 3, 4.f, 5, Counting(10, 20), false, true, true).bytes;
  // Version 1.0 ends after the three flags, and the seven values behind them are the defaults of a
  // new object.
  Rewrite<CPhysicsSoftDataBase>(131, Write(1, 0, first),
                                Write(1, 1, first, false, true, 0, 1, true, 8, true));
  const auto base =
      Rewrite<CPhysicsSoftDataBase>(131, Write(1, 1, first, true, false, 1, 0, false, 9, false));
  EXPECT_EQ(std::tuple(base->VolumeConservation, base->SoftSoftImpulseSplit, base->ClusterCount),
            std::tuple(17, 29, 9));

  // Each string and list is preceded by its count, so 2, 6, 7 is a list of two. A new object has
  // five zero counts after the version, 8 + 20 = 28 bytes.
  const auto partial =
      Rewrite<CPhysicsPartialSoftData>(28, Write(1, 0, 1, u's', 1, 5, 2, 6, 7, 1, u'f', 1, 8));
  EXPECT_THAT(partial->SoftXyzTriId, ElementsAre(6, 7));
  EXPECT_EQ(partial->FixedName, u"f");
  // The second of the two rows is all zeros: a flag, two empty counts, no link and a matrix, 1 + 4
  // + 4 + 8 + 64 = 81 bytes.
  const auto pinned =
      Rewrite<CPhysicsSoftData>(12, Write(1, 0, 2, true, 1, u'n', 1, 4, NO_LINK, Counting(1, 16), Bytes(81)));
  EXPECT_EQ(pinned->FixedData.at(0).RelTransform.Translation(), (Point{13, 14, 15}));
  EXPECT_FALSE(pinned->HasContent());
}

TEST_F(Physics, RagdollsShadowsAndKeysKeepTheirLayouts) {
  const auto doll = Rewrite<CPhysicsRagdollData>(13, Write(1, 0, false, 1, 1, u'a', 1, u'b', 2, 4, A, B));
  auto& row = doll->BoneTable.at(0);
  EXPECT_EQ(std::tuple(row.EndBoneName, row.Size1, row.LocalOffset), std::tuple(u"b", 2, B));
  // This field is not part of the stored row: a clone carries the 5 over, while a loaded copy has
  // the default 1.
  row.RigidConstraintType = 5;
  PointerMap map;
  EXPECT_EQ(CloneOf(*doll, map)->BoneTable.at(0).RigidConstraintType, 5);
  EXPECT_EQ(SaveAndLoad<CPhysicsRagdollData>(doll)->BoneTable.at(0).RigidConstraintType, 1);

  // Two matrices of 16 floats follow the flag, so the second starts at 10 + 16 = 26.
  const auto shadow = Rewrite<CDropShadowData>(157, Write(1, 0, Counting(1, 5), true, Counting(10, 32)));
  EXPECT_EQ(std::tuple(shadow->Color.a, shadow->RootRts.m[0], shadow->Transform.m[0]), std::tuple(5, 10, 26));
  shadow->WorldMatrix.SetTranslation(C);
  EXPECT_EQ(shadow->ComputeBoundingBox(), QV_S_OK);
  EXPECT_EQ(shadow->WorldBound.Centre, C);

  // The one key has its own version and the time 40, then the buffer has a version, a count and
  // its nodes.
  EXPECT_EQ(Rewrite<CPhysicsRopeConstraintControl>(12, Write(1, 0, 1, 1, 0, 40, 1, 0, 2, A, B))->GetEndTime(),
            40);
  EXPECT_EQ(Rewrite<CPhysicsRigidStateControl>(12, Write(1, 0, 1, 1, 0, 50, 1, 0, 3))->GetEndTime(), 50);
  // The count promises far more nodes than the single one that follows, and the load must fail.
  EXPECT_FALSE(LoadLevel<CPhysicsRopeConstraintControl>(12, Write(1, 0, 1, 1, 0, 40, 1, 0, INT32_MAX, A)));
}

// All three kinds of link count as content, but only the constraint's target is saved along with
// its holder. The others load empty.
TEST_F(Physics, OnlyAConstraintTakesItsTargetIntoTheFile) {
  auto mesh = Named<CTriMesh>(u"far");
  const auto hinge = MakeObject<CHingeConstraint>();
  const auto data = MakeObject<CPhysicsData>();
  const auto soft = MakeObject<CPhysicsSoftData>();
  hinge->ConstraintTarget = data->ConstraintTarget = soft->FixedData.emplace_back().Anchor = mesh;
  soft->TriMesh = mesh;
  EXPECT_TRUE(hinge->HasContent() && data->HasContent() && soft->HasContent());
  EXPECT_FALSE(hinge->FindByName({.Name = u"far"}));

  const std::pair<CBase*, bool> cases[] = {{hinge, true}, {data, false}, {soft, false}};
  for (const auto& [object, keepsTarget] : cases) {
    CStream stream;
    ASSERT_EQ(Load(stream, SaveRoot(object)), QV_S_OK);
    EXPECT_EQ(stream.GetRoot(0)->HasContent(), keepsTarget);
  }
  // The links do not own the mesh: once its last owner lets go, they all read as empty.
  mesh = nullptr;
  EXPECT_FALSE(hinge->HasContent() || data->HasContent() || soft->HasContent());
}

// The node and the mesh share a name on purpose, so a lookup shows which type each link asks for.
TEST_F(Physics, LinksFollowACloneAndAreFoundAgainByName) {
  const auto root = Named<CNode>(u"arm");
  const auto mesh = Named<CTriMesh>(u"arm");
  const auto joint = MakeObject<CSlideConstraint>();
  const auto data = MakeObject<CPhysicsData>();
  const auto soft = MakeObject<CPhysicsSoftData>();
  joint->ConstraintTarget = data->ConstraintTarget = soft->FixedData.emplace_back().Anchor = mesh;
  soft->TriMesh = mesh;
  // The soft data hangs only in the list of a record, where cloning reaches it but the name lookup
  // from the root does not. The null entry must be tolerated.
  data->AttachedObjects = {nullptr, soft};
  root->CustomData = data;
  ASSERT_EQ(root->AddChild(mesh), QV_S_OK);
  ASSERT_EQ(root->AddChild(joint), QV_S_OK);

  PointerMap map;
  const auto other = CloneOf(*root, map);
  const auto& softCopy = static_cast<CPhysicsSoftData&>(*map.at(soft));
  const CBase* links[] = {static_cast<CSlideConstraint*>(map.at(joint))->ConstraintTarget,
                          static_cast<CPhysicsData*>(map.at(data))->ConstraintTarget, softCopy.TriMesh,
                          softCopy.FixedData.at(0).Anchor};
  EXPECT_THAT(links, testing::Each(map.at(mesh)));

  ASSERT_EQ(root->ResolveNames(other), QV_S_OK);
  EXPECT_EQ(joint->ConstraintTarget.Get(), other.Get()) << "a node, not the mesh of that name";
  EXPECT_EQ(soft->TriMesh.Get(), mesh.Get()) << "what a record only keeps is not entered";
  // Called directly, the soft data does look up its links: the anchor takes the node, and TriMesh
  // takes the mesh copy.
  ASSERT_EQ(soft->ResolveNames(other), QV_S_OK);
  EXPECT_EQ(soft->FixedData[0].Anchor.Get(), other.Get());
  EXPECT_EQ(soft->TriMesh.Get(), map.at(mesh));
  EXPECT_EQ(data->ConstraintTarget.Get(), mesh.Get());
  // No node of that name stands at or below the mesh, so the failed lookup clears the link and
  // still succeeds.
  ASSERT_EQ(joint->ResolveNames(mesh), QV_S_OK);
  EXPECT_FALSE(joint->ConstraintTarget);
}

// A refused assignment must leave the target untouched, base fields included. A successful one
// marks only the target as Reassigned, and a clone does not inherit the mark.
TEST_F(Physics, AnAssignmentToAnotherClassChangesNothing) {
  ReleaseList released;
  const auto hinge = Named<CHingeConstraint>(u"knee");
  const auto slide = MakeObject<CSlideConstraint>();
  // Differs from the default, so a partial copy would be noticed.
  hinge->BreakingThreshold = 3;
  EXPECT_EQ(hinge->AssignTo(slide, released), QV_E_BADFORMAT);
  EXPECT_TRUE(slide->Name.empty() && slide->BreakingThreshold != 3 && !slide->Reassigned);

  const auto target = MakeObject<CHingeConstraint>();
  EXPECT_EQ(hinge->AssignTo(target, released), QV_S_OK);
  EXPECT_TRUE(target->BreakingThreshold == 3 && target->Reassigned && !hinge->Reassigned);
  PointerMap map;
  EXPECT_FALSE(CloneOf(*target, map)->Reassigned);

  const auto pinned = MakeObject<CPhysicsSoftData>();
  const auto partial = MakeObject<CPhysicsPartialSoftData>();
  pinned->Mass = 3;
  EXPECT_EQ(pinned->AssignTo(partial, released), QV_E_INVALIDARG);
  EXPECT_EQ(partial->AssignTo(pinned, released), QV_E_INVALIDARG);
  EXPECT_EQ(MakeObject<CPhysicsSoftDataBase>()->AssignTo(hinge, released), QV_E_INVALIDARG);
  EXPECT_TRUE(partial->Mass != 3 && pinned->Mass == 3);
}

// The keys stand at 0, 1000, 2000 and 3000. The latest one not after the given time applies, and
// the first applies before the start.
TEST_F(Physics, RopeReplaysTheLatestKey) {
  const auto rope = MakeObject<CRopeConstraint>();
  const auto control = MakeShapes({{A}, {B, C}, {}, {D}});
  EXPECT_EQ(control->ApplyData(), QV_E_INVALIDARG);
  ASSERT_EQ(rope->AddControl(control), QV_S_OK);
  // The control is replayed even while inactive, and replaying must not set Modified again.
  rope->Modified = control->Active = false;
  const auto nodesAt = [&](Time time) {
    EXPECT_EQ(rope->ApplyControls(time), QV_S_OK);
    return NodesOf(rope);
  };
  EXPECT_THAT(nodesAt(-5), ElementsAre(A));
  EXPECT_THAT(nodesAt(1000), ElementsAre(B, C));
  // Going back in time must work too. It also puts A on the rope, which the empty key at 2000 then
  // leaves there.
  EXPECT_THAT(nodesAt(999), ElementsAre(A));
  EXPECT_THAT(nodesAt(2000), ElementsAre(A)) << "a key without nodes leaves the rope";
  EXPECT_THAT(nodesAt(4500), ElementsAre(D));
  control->Repeat = ERepeatType::RT_WRAP;
  // Wrapped over the 3000 between first and last key, 4500 becomes 1500, which falls to the key at
  // 1000.
  EXPECT_THAT(nodesAt(4500), ElementsAre(B, C));
  EXPECT_FALSE(rope->Modified);
  // The replayed nodes are not stored: the loaded rope is smaller by two nodes of 12 bytes.
  EXPECT_EQ(rope->GetObjectSize() - SaveAndLoad<CRopeConstraint>(rope)->GetObjectSize(), 24u);

  const auto target = MakeShapes({});
  ReleaseList released;
  ASSERT_EQ(control->AssignTo(target, released), QV_S_OK);
  // The place reached in replay belongs to one control and is not assigned with the keys.
  EXPECT_EQ(std::tuple(control->LastIndex, target->LastIndex, target->CurrentNodes.size()),
            std::tuple(1, 0, 0u));
}

TEST_F(Physics, BodyRunsItsControlsAndObjectsPastFailures) {
  const auto body = MakeObject<CPhysicsBody>();
  const auto states = MakeObject<CPhysicsRigidStateControl>();
  states->StateKeys = {{{200}, RT_Static}, {{1000}, RT_Frozen}};
  // Doubles the time before the keys are searched: 99 becomes 198, before the first key at 200,
  // and 100 just reaches it. Likewise 499 gives 998, still static, and 500 gives 1000, frozen.
  states->Frequency = 2;
  EXPECT_FALSE(states->IsDefinedAt(99));
  EXPECT_TRUE(states->IsDefinedAt(100));
  ASSERT_EQ(body->AddControl(states), QV_S_OK);

  const auto wrong = MakeObject<CNode>();
  const auto rope = MakeObject<CRopeConstraint>(), attached = MakeObject<CRopeConstraint>();
  for (CTamor* object : std::initializer_list<CTamor*>{wrong, rope, attached})
    ASSERT_EQ(object->AddControl(MakeShapes({{A}})), QV_S_OK);
  // A rope control cannot drive a node. The body meets this error and a null entry before the
  // rope, yet succeeds and still runs the rope.
  EXPECT_EQ(wrong->ApplyControls(0), QV_E_BADFORMAT);
  body->EvaluatedObjects = {wrong, nullptr, rope};
  body->AttachedObjects = {attached};
  EXPECT_EQ(body->ApplyControls(499), QV_S_OK);
  EXPECT_EQ(body->RigidState, RT_Static);
  EXPECT_THAT(NodesOf(rope), ElementsAre(A));
  // Attached objects are kept by the body but not run by it.
  EXPECT_TRUE(attached->LineNodes.empty());

  const auto loaded = SaveAndLoad<CPhysicsBody>(body);
  EXPECT_EQ(loaded->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(loaded->RigidState, RT_Frozen);

  CPointer<CBase> copy;
  // A copy shares the listed objects with the original, whereas the clone below gets its own.
  ASSERT_EQ(body->CreateCopy(copy), QV_S_OK);
  EXPECT_TRUE(copy->HasBelow(rope) && copy->HasBelow(attached));
  PointerMap map;
  const auto clone = CloneOf(*body, map);
  EXPECT_EQ(clone->EvaluatedObjects.at(2).Get(), map.at(rope));
  EXPECT_EQ(clone->AttachedObjects.at(0).Get(), map.at(attached));
}

TEST_F(Physics, BodyDropsWhatIsNoSceneObjectAndRefusesRingsAndEndlessWork) {
  // The 41 zero bytes are the 37 of the settings and the 4 of the margin. A list with one entry
  // and an empty list follow.
  const auto withList = [](uint64_t entry) {
    return Write(ControlLevels(), 1, 2, Bytes(41), 1, entry, 0).bytes;
  };
  const Bytes doll = MakeRecord("CPhysicsRagdollData", 2, Write(2, 3, NO_LINK, 1, 0, true, 0).bytes);
  const auto body = LoadControl<CPhysicsBody>(withList(2), doll);
  ASSERT_TRUE(body);
  // The ragdoll record is no scene object, so its link is emptied, but its place in the list
  // stays.
  EXPECT_THAT(body->EvaluatedObjects, ElementsAre(testing::IsFalse()));
  // Entry 1 is the body itself, a ring that would never finish running.
  EXPECT_FALSE(LoadControl<CPhysicsBody>(withList(1)));

  const auto mesh = MakeObject<CTriMesh>();
  const auto vertices = MakeObject<CTriMeshData>();
  ASSERT_EQ(vertices->XYZ.Set(50000), QV_S_OK);
  ASSERT_EQ(mesh->SetSingleGeometryData(vertices), QV_S_OK);
  // Repeated entries count each time: 100 times 50000 vertices is 5 million and still loads. The
  // outer body repeats that 1000 times, 5 billion in all, and is refused although the file stays
  // small.
  body->EvaluatedObjects.assign(100, mesh);
  EXPECT_TRUE(SaveAndLoad<CPhysicsBody>(body));
  const auto outer = MakeObject<CPhysicsBody>();
  outer->EvaluatedObjects.assign(1000, body);
  EXPECT_FALSE(SaveAndLoad<CPhysicsBody>(outer));
}

}  // namespace
}  // namespace QV::Testing
