#pragma once

#include <vector>

#include "engine/core/spatial/spatial.h"

namespace QV {

struct GrassBlade {
  CVector3<float> Pos;
  CVector3<float> Normal;
  float Width = 1;
  float Height = 1;
  float Throw = 0;  // how far it bends
  CVector3<float> BottomColor = RGB_WHITE;
  CVector3<float> TopColor = RGB_WHITE;
};
static_assert(sizeof(GrassBlade) == 60);

// A part of a field that is drawn or left out as a whole.
struct GrassRegion {
  CVector3<float> Center{0.5f, 0.5f, 0.5f};
  CVector3<float> Min;
  CVector3<float> Max{1, 1, 1};
  float CullingRadius = 1;
  std::vector<GrassBlade> Blades;
};

// A field of grass, blade by blade. It grows where it stands: a file keeps no transform for it.
class CGrass : public Stored<CGrass, CSpatial, "CGrass", 2, 1> {
 public:
  float LodFarDistance = 0;
  float LodTransitionLength = 0;
  CVector3<float> WindDir;
  float WindPeriod = 0;
  float WindAmplitude = 1;
  float WindFrequency = 1;
  uint32_t NumRegionCols = 0;
  uint32_t NumRegionRows = 0;
  std::vector<GrassRegion> Regions;
  CBound GrassBound{{0, {}, {}, {1, 1, 1}}};
  CPointer<CBase> AttachedObject1;
  CPointer<CBase> AttachedObject2;

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ComputeBoundingBox() override;
};

}  // namespace QV
