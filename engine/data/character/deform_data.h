#pragma once

#include <array>

#include "engine/core/buffer.h"
#include "engine/core/math/matrix.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// How eyes, teeth and tongue are fitted to a character's head mesh, and the vertices of its face.
class CDeformData : public Stored<CDeformData, CCustomData, "CDeformData", 1, 0> {
 public:
  struct ContourInfo {
    CVector3<float> ContourCenter;
    float ContourLength = 1;
    CMatrix4 AdjLocalMatrix;
    CMatrix4 MphLocalMatrix;
    CMatrix4 OrgLocalMatrix;
    CLink<CBase> Key;
    CLink<CBase> Node;
  };

  struct FeaturePointIndices {
    int32_t Left = 0, Right = 0, Top = 0, Bottom = 0;
  };

  struct HeadMeshInfo {
    std::array<ContourInfo, 5> FeatureInfo;  // left and right eye, upper and lower teeth, tongue
    std::array<FeaturePointIndices, 3> FeaturePointIndex;  // left and right eye, mouth
  };

  HeadMeshInfo HeadMesh;
  CBuffer<CVector3<float>> FaceXyz;
  CBuffer<CVector3<float>> EyelashXyz;
  std::array<CPointer<CBase>, 3> OwnedObjects;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
  bool HasContent() override;
};

}  // namespace QV
