#pragma once

#include "engine/core/spatial/spatial.h"

namespace QV {

enum class EImageLayerCoordType : int32_t { CT_Project, CT_Screen };
enum class EImageLayerPivotType : int32_t {
  PT_Center,
  PT_LeftButtom,
  PT_RightButtom,
  PT_LeftTop,
  PT_RightTop
};

// An image as a flat layer in the scene, two units wide and high before its transform. It can be placed on
// the screen instead, value by value.
class CImageLayer : public Stored<CImageLayer, CSpatial, "CImageLayer", 2, 4> {
 public:
  float ZValue = 1;
  CVector2 ProjPos;  // where the last evaluation found it, like its width and height
  float ProjWidth = 0;
  float ProjHeight = 0;
  CVector2 ScreenPos;
  int32_t ScreenWidth = 0;
  int32_t ScreenHeight = 0;
  int32_t Row = 0;
  int32_t Column = 0;
  EImageLayerCoordType PosType = EImageLayerCoordType::CT_Project;
  EImageLayerCoordType WidthType = EImageLayerCoordType::CT_Project;
  EImageLayerCoordType HeightType = EImageLayerCoordType::CT_Project;
  bool Tiled = false;
  bool BlurByDOF = false;
  bool IsFitScreen = false;
  EImageLayerPivotType PivotType = EImageLayerPivotType::PT_Center;
  CPointer<CBase> Image;

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override { return QV_S_FALSE; }
};

}  // namespace QV
