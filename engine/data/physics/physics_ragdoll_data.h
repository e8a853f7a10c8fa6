#pragma once

#include <string>
#include <vector>

#include "engine/core/math/vector.h"
#include "engine/core/records/custom_data.h"
#include "engine/data/physics/physics_types.h"

namespace QV {

// A character as a rag doll: a collision shape for each part of its body, which names its bones.
class CPhysicsRagdollData : public Stored<CPhysicsRagdollData, CCustomData, "CPhysicsRagdollData", 1, 0> {
 public:
  struct BoneRow {
    std::u16string BoneName;
    std::u16string EndBoneName;
    EPhysicsShapeType ShapeType = EPhysicsShapeType::ST_Capsule;
    EPhysicsAxisType Axis = EPhysicsAxisType::AT_Y;
    float Length = 1;
    float Size1 = 1;
    float Size2 = 1;
    CVector3<float> LocalOffset;

    // The joint, which files have no place for.
    std::u16string ConstraintBoneName;
    int32_t RigidConstraintType = 1;  // as ERigidConstraintType up to 4; 5 is a rope
    CVector3<float> LowerAngLimit;
    CVector3<float> UpperAngLimit;

    void DescribeMembers(CMemberVisitor& visitor);
  };

  bool ActiveRagdoll = true;
  std::vector<BoneRow> BoneTable;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
