#pragma once

#include <array>
#include <vector>

#include "engine/core/spatial/spatial.h"
#include "engine/trees/tree.h"

namespace QV {

// A tree in its place in a scene, with what a renderer needs to light it there. Many can share one tree.
class CTreeInstance : public Stored<CTreeInstance, CSpatial, "CTreeInstance", 2, 1> {
 public:
  struct LightScalars {
    float GlobalLightScalar = 0;
    float BranchLightScalar = 0;
    float FrondLightScalar = 0;
    float LeafLightScalar = 0;
    float AmbientScalar = 0;
    float BillboardDarkSideLightScalar = 0;
    float BillboardBrightSideLightScalar = 0;
    float BillboardAmbientScalar = 0;
  };
  struct PartMaterial {
    CVector3<float> Ambient;
    CVector3<float> Diffuse;
    CVector3<float> Specular;
    CVector3<float> Emission;
    float Shininess = 0;
  };

  CPointer<CTree> Tree;
  CPointer<CBase> SecondObject;  // whatever a host keeps with the instance
  float WindMatrixOffset = 0;
  LightScalars LightShaderParams;
  std::array<PartMaterial, 3> Material;

  // The world matrix in parts, after UpdateControls.
  CVector3<float> Position;
  CVector3<float> Scale{1, 1, 1};
  CMatrix3 Rotation;
  std::vector<CVector3<float>> Box;  // the tree's in the world, after ComputeBoundingBox

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Result ComputeBoundingBox() override;

  // The nearest hit of a ray in the world with a branch or a frond, at their lowest detail. Triangles count
  // from one side: those of branches from within. The index is the triangle's in the strip of its part;
  // without a hit it is 0, and the distance the largest float.
  virtual bool IntersectRay(const CVector3<float>& origin, const CVector3<float>& direction, int32_t& index,
                            float& distance, CVector3<float>& point);
};

}  // namespace QV
