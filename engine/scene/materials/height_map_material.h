#pragma once

#include "engine/core/math/vector.h"
#include "engine/scene/materials/material_base.h"

namespace QV {

// The material of a terrain: a picture of the ground, fine detail and relief over it.
class CHeightMapMaterial : public Stored<CHeightMapMaterial, CSurfaceMaterial, "CHeightMapMaterial", 1, 1> {
 public:
  struct CUvTransform {
    CVector2 Translate;
    CVector2 Scale = VECTOR2_ONE;
    float Rotate = 0;
  };

  CVector3<float> Diffuse = RGB_WHITE;
  CVector3<float> Specular = RGB_WHITE;
  CVector3<float> Ambient{0.2f, 0.2f, 0.2f};
  float Shininess = 0.5f;
  float ShineStrength = 1;
  bool NormalMap = false;
  float DetailMapWeight = 1;
  float BumpMapWeight = 1;
  CUvTransform DecalUvTransform;
  CUvTransform DetailUvTransform;
  CUvTransform BumpUvTransform;
  float DecalUvScaleZ = 1;
  float BumpUvScaleZ = 1;
  CPointer<CBase> MapObject1;
  CPointer<CBase> MapObject2;
  CPointer<CBase> MapObject3;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
};

}  // namespace QV
