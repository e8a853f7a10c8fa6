#include "engine/data/physics/physics_classes.h"

#include "engine/core/class_factory.h"
#include "engine/data/physics/constraints.h"
#include "engine/data/physics/drop_shadow_data.h"
#include "engine/data/physics/physics_body.h"
#include "engine/data/physics/physics_data.h"
#include "engine/data/physics/physics_ragdoll_data.h"
#include "engine/data/physics/physics_soft_data.h"
#include "engine/data/physics/replay_controls.h"

namespace QV {

void RegisterPhysicsClasses() {
  RegisterClasses<CDropShadowData, CPhysicsRopeConstraintControl, CPhysicsRigidStateControl, CBaseConstraint,
                  CPointPointConstraint, CHingeConstraint, CSlideConstraint, CGenericConstraint,
                  CConeTwistConstraint, CSpringConstraint, CRopeConstraint, CPhysicsBody, CPhysicsData,
                  CPhysicsSoftDataBase, CPhysicsPartialSoftData, CPhysicsSoftData, CPhysicsRagdollData>();
}

}  // namespace QV
