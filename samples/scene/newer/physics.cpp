/*
 * Gives the scene a crate tied to the cart, a cape on the character's spine and a ragdoll record
 * for the character. Cart, spine and character are looked up by name and must exist already. Both
 * crate and cape carry a physics body: the crate's holds a list of joints and is driven by state
 * keys, the cape's is soft and refers to the mesh whose motion a recording supplies.
 */
#include "engine/controls/deform/physics_soft_control.h"
#include "engine/core/math/angle.h"
#include "engine/data/physics/base_constraint.h"
#include "engine/data/physics/constraints.h"
#include "engine/data/physics/drop_shadow_data.h"
#include "engine/data/physics/physics_body.h"
#include "engine/data/physics/physics_data.h"
#include "engine/data/physics/physics_ragdoll_data.h"
#include "engine/data/physics/physics_soft_data.h"
#include "engine/data/physics/replay_controls.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

// The body's list owns the joint; the caller gets a reference to set the limits that belong to its
// kind.
template <typename T>
T& AddJoint(CPhysicsBody& body, CTamor& other, ERigidConstraintType type) {
  T& joint = Append<T>(body.EvaluatedObjects);
  joint.ConstraintTarget = &other;
  joint.ConstraintType = type;
  return joint;
}

// A crate that comes loose, with a joint of every kind to the cart.
void AddCrate(CNode& scene, CTamor& cart) {
  using enum ERigidConstraintType;
  auto& crate = AddChild(scene, u"Crate", {0, -10, 0});
  auto& body = AddControl<CPhysicsBody>(crate);
  body.BodyActive = true;
  auto& states = AddControl<CPhysicsRigidStateControl>(body).StateKeys;
  // The crate is held still until MIDDLE and moves freely from then on.
  AddKey(states, 0).RigidType = ERigidBodyState::RT_Frozen;
  AddKey(states, MIDDLE).RigidType = ERigidBodyState::RT_Dynamic;

  AddJoint<CBaseConstraint>(body, cart, RCT_None);
  AddJoint<CPointPointConstraint>(body, cart, RCT_PointPoint).UpperAngleLimit = {1, 1, 1};
  AddJoint<CHingeConstraint>(body, cart, RCT_Hinge).UpperAngleLimit = HALF_PI;
  AddJoint<CSlideConstraint>(body, cart, RCT_Slider).UpperLimit = 5;
  AddJoint<CGenericConstraint>(body, cart, RCT_Generic).UpperLinearLimit = {1, 2, 3};
  AddJoint<CConeTwistConstraint>(body, cart, RCT_ConeTwist).TwistAngle = 0.5f;
  AddJoint<CSpringConstraint>(body, cart, RCT_Spring).AxisState[2] = true;
  auto& shapes = AddControl<CPhysicsRopeConstraintControl>(AddJoint<CRopeConstraint>(body, cart, RCT_Rope));
  // Each key stores a whole rope of three points, from the crate's place at {0, -10, 0} to the
  // other end. Keep the number of points equal in both keys.
  Fill(AddKey(shapes.XYZBufferKeys, 0).XYZBuffer, {{0, -10, 0}, {0, -5, -2}, {0, 0, 0}});
  Fill(AddKey(shapes.XYZBufferKeys, MIDDLE).XYZBuffer, {{0, -10, 0}, {10, 0, 0}, {20, 10, 0}});

  auto& settings = AddRecord<CPhysicsData>(crate);
  settings.RigidMass = 20;
  settings.ConstraintTarget = &cart;
  AddChild<CDropShadowData>(crate, u"Shadow").Opacity = 0.5f;
}

// Pinned to the spine; its hem flies as it was recorded.
void AddCape(CNode& spine) {
  auto& cape = AddChild<CTriMesh>(spine, u"Cape", {0, -0.5f, 0});
  const CBuffer<Vector>& rest = MakeSheet(cape, 2, 2).XYZ;
  auto& recording = AddControl<CPhysicsSoftControl>(cape);
  recording.RecordMode = true;
  recording.Times = {0, END};
  // One full set of four vertices for each entry in Times, both starting as copies of the rest
  // shape.
  recording.LocalXYZ.assign(2, {rest.begin(), rest.end()});
  // Vertices 0 and 1 are the lower row, the hem; 2 and 3 keep their rest place in both sets, in
  // line with the pinned numbers below.
  recording.LocalXYZ[1][0].y = recording.LocalXYZ[1][1].y = -1;

  auto& body = AddControl<CPhysicsBody>(cape);
  body.ObjectType = EPhysicsObjectType::OT_Soft;
  Append<CPhysicsSoftDataBase>(body.AttachedObjects).TriMesh = &cape;
  auto& pinned = Append<CPhysicsSoftData>(body.AttachedObjects);
  pinned.TriMesh = &cape;
  pinned.FixedData.push_back({true, u"Collar", {2, 3}, &spine, {}});
  auto& hem = Append<CPhysicsPartialSoftData>(body.AttachedObjects);
  hem.TriMesh = &cape;
  hem.SoftXyzId = {0, 1};
  hem.FixedXyzId = {2, 3};
}

}  // namespace

void AddPhysics(CNode& scene) {
  AddCrate(scene, Find<CNode>(scene, u"Cart"));
  AddCape(Find<CNode>(scene, u"Spine"));
  auto& torso = AddRecord<CPhysicsRagdollData>(Find<CNode>(scene, u"Character")).BoneTable.emplace_back();
  // The bones are given by name, not by pointer, so these must match the names used in AddBones.
  torso.BoneName = u"Hip";
  torso.EndBoneName = u"Head";
}

}  // namespace QV::Sample
