#pragma once

#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/math/vector.h"

namespace QV {

class CGeometry;

// Blends one shape into its mesh by a weight that is keyed. The shapes of several such controls add up.
class CMorphControl : public Stored<CMorphControl, CDataControl, "CMorphControl", 2, 2> {
 public:
  std::vector<CVector3<float>> MorphOffset;  // for each vertex, in the mesh's own space
  std::vector<float> WeightData;             // for each time
  std::vector<Time> WeightTime;
  Personal<int32_t> LastIndex;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_OK; }
  Time GetEndTime() const override { return GetLastKeyTime(WeightTime); }

 private:
  float WeightAt(Time time);
  Result Morph(CGeometry& mesh, float weight) const;

  int32_t describedQuantity = 0;
};

}  // namespace QV
