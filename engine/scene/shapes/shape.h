#pragma once

#include <vector>

#include "engine/scene/shapes/edge.h"
#include "engine/scene/shapes/fill_style.h"
#include "engine/scene/shapes/line_style.h"

namespace QV {

enum class EShapePlane : int32_t { SP_XZ, SP_XY, SP_YZ };

// A drawing of vector graphics: edges with the styles that they name by number. In the scene it lies in one
// of the coordinate planes.
class CShape : public Stored<CShape, CTamor, "CShape", 1, 0> {
 public:
  EShapePlane Plane = EShapePlane::SP_XZ;
  CVector2 Direction{1, 1};  // factors for the coordinates before they are placed
  float TextureScale = 32768;
  float GradientUnit = 1;
  std::vector<CPointer<CFillStyle>> FillStyles;
  std::vector<CPointer<CLineStyle>> LineStyles;
  std::vector<CPointer<CEdge>> Edges;
  Personal<CBound> Bound;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  void ListDataControlled(DataCollector& collector) override;
  Result UpdateBound();

  [[nodiscard]] CVector3<float> PlanePointTo3D(const CVector2& point) const;
  [[nodiscard]] CBound Bound2DTo3D(const CBound2D& bound) const;
};

}  // namespace QV
