#pragma once

#include "engine/core/records/custom_data.h"

namespace QV {

// How a texture is laid onto an object.
class CUVMapData : public Stored<CUVMapData, CCustomData, "CUVMapData", 2, 0> {
 public:
  bool cap = false;
  int32_t angle = 0;
  int32_t Type = 0;
  int32_t R_XYZ = 0;
  int32_t Align = 0;
  float Uoffset = 0;
  float Voffset = 0;
  float UTiling = 1;
  float VTiling = 1;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
