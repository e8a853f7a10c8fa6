#pragma once

#include <string>
#include <vector>

#include "engine/core/spatial/tri_mesh.h"

namespace QV {

enum class ESoftRigidCollisionType : int32_t { SRCT_SDF_RS, SRCT_CL_RS };
enum class ESoftSoftCollisionType : int32_t { SSCT_VF_SS, SSCT_CL_SS };

// How the host is to simulate a mesh as a soft body. In this family an assignment to an object of another
// class answers QV_E_INVALIDARG.
class CPhysicsSoftDataBase : public Stored<CPhysicsSoftDataBase, CBase, "CPhysicsSoftDataBase", 1, 1> {
 public:
  CLink<CTriMesh> TriMesh;
  float Mass = 0.1f;
  int32_t BendingConstraints = 2;
  float CollisionMargin = 1;
  int32_t SolverIterationsP = 2;

  float LinearStiffness = 1;
  float AreaAngularStiffness = 1;
  float VolumeStiffness = 1;
  float Damping = 0;
  float Drag = 0;
  float Lift = 0;
  float Pressure = 0;
  float VolumeConservation = 0;
  float DynamicFriction = 0.2f;
  float PoseMatching = 0;
  float RigidContactsHardness = 1;
  float KineticContactsHardness = 0.1f;
  float SoftContactsHardness = 1;
  float AnchorsHardness = 0.7f;
  float SoftRigidHardness = 0.1f;
  float SoftKineticHardness = 1;
  float SoftSoftHardness = 0.5f;
  float SoftRigidImpulseSplit = 0.5f;
  float SoftKineticImpulseSplit = 0.5f;
  float SoftSoftImpulseSplit = 0.5f;

  bool EnableSoftVersusRigidCollision = true;
  bool EnableSoftVersusSoftCollision = false;
  bool EnableSoftSelfCollision = false;
  bool MassFromFaces = false;
  bool GenerateBendingConstraints = true;
  ESoftRigidCollisionType SoftRigidCollisionType = ESoftRigidCollisionType::SRCT_SDF_RS;
  ESoftSoftCollisionType SoftSoftCollisionType = ESoftSoftCollisionType::SSCT_CL_SS;
  bool GenerateClusters = true;
  int32_t ClusterCount = 8;
  bool EnableRandomizeConstraints = true;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return static_cast<bool>(TriMesh); }
  Result AssignTo(CBase* target, ReleaseList& released) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;
};

// A mesh of which one part is soft and another one stays in place, each given by its vertices.
class CPhysicsPartialSoftData
    : public Stored<CPhysicsPartialSoftData, CPhysicsSoftDataBase, "CPhysicsPartialSoftData", 1, 0> {
 public:
  std::u16string SoftName;
  std::vector<int32_t> SoftXyzId;
  std::vector<int32_t> SoftXyzTriId;
  std::u16string FixedName;
  std::vector<int32_t> FixedXyzId;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
  Result AssignTo(CBase* target, ReleaseList& released) override;
};

// A soft mesh with sets of vertices that are pinned to other objects.
class CPhysicsSoftData : public Stored<CPhysicsSoftData, CPhysicsSoftDataBase, "CPhysicsSoftData", 1, 0> {
 public:
  struct FixedDataItem {
    bool Enable = false;
    std::u16string Name;
    std::vector<int32_t> XyzId;
    CLink<CTamor> Anchor;
    CMatrix4 RelTransform;
  };

  std::vector<FixedDataItem> FixedData;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override;
  Result AssignTo(CBase* target, ReleaseList& released) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;
};

}  // namespace QV
