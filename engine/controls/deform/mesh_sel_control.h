#pragma once

#include "engine/core/animation/data_control.h"
#include "engine/scene/nodes/bit_array.h"

namespace QV {

// Keeps a selection of its mesh's vertices for the host, and changes nothing.
class CMeshSelControl : public Stored<CMeshSelControl, CDataControl, "CMeshSelControl", 2, 0> {
 public:
  CBitArray XYZSelBit;  // a bit for each position

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time) override { return QV_S_FALSE; }
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }
};

}  // namespace QV
