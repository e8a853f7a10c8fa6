#pragma once

#include <cstdint>
#include <span>

#include "engine/controls/morph/mmf_buffer.h"
#include "engine/core/math/vector.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// A morph target of a mesh: how far it moves each vertex that it moves at all.
class CMorphData : public Stored<CMorphData, CCustomData, "CMorphData", 1, 4> {
 public:
  // Vertices that follow on each other, as their deltas do.
  struct CIndexData {
    uint32_t Start = 0;
    uint32_t Count = 0;

    friend bool operator==(const CIndexData&, const CIndexData&) = default;
  };

  CMmfBuffer<CVector3<float>> DeltaVertices;  // of all runs, one after the other
  CMmfBuffer<CIndexData> IndexRuns;
  uint32_t VertexQuantity = 0;  // of the mesh that it was made for

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result PrepareSave(CProgress*) override { return CheckRuns(); }

  // Hands the deltas and runs over, as list controls do their channels: this record is left without any.
  Result AssignTo(CBase* target, ReleaseList& released) override;

  // From a delta for every vertex to those that move, with their runs. QV_S_FALSE where there are runs
  // already.
  Result CompactDeltas();

  // Moves the positions by a share of the deltas. What a run has beyond either of them is passed over.
  void AddTo(std::span<CVector3<float>> positions, float weight) const;

 private:
  Result CheckRuns() const;  // none may reach beyond the deltas
};

}  // namespace QV
