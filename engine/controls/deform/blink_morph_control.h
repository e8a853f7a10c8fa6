#pragma once

#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/animation/time_key.h"
#include "engine/core/math/vector.h"

namespace QV {

class CGeometry;

// Keeps an upper lid from passing through the lower one. Their vertices form pairs: an upper vertex that has
// crossed its partner is put onto it, and all are when the eye is shut.
class CBlinkMorphControl : public Stored<CBlinkMorphControl, CDataControl, "CBlinkMorphControl", 1, 0> {
 public:
  static constexpr size_t REFERENCE_PAIR = 6;  // says how far the eye is open, and which way

  std::vector<CVector3<float>> MorphOffset;  // one for each pair; only their number counts
  std::vector<Time> WeightTime;
  std::vector<float> WeightData;                // for each time; only kept
  std::vector<ETransitionType> TransitionType;  // towards each time; negative for none
  std::vector<int32_t> UpGroupVertexIndexs;
  std::vector<int32_t> DownGroupVertexIndexs;
  int32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_OK; }
  Time GetEndTime() const override { return GetLastKeyTime(WeightTime); }

 private:
  void DescribeTime(CMemberVisitor& visitor, size_t index);
  bool IsShutAt(Time time);
  Result CloseLids(CGeometry& mesh, bool shut) const;

  int32_t describedQuantity = 0;
};

}  // namespace QV
