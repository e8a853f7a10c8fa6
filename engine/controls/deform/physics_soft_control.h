#pragma once

#include <span>
#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/math/vector.h"

namespace QV {

class CGeometry;

enum class EUpdateType : int32_t { UT_All, UT_ListOnly };

// Gives a mesh the positions of a soft body, in the mesh's own space: from a recording, or as the host's
// simulation hands them in.
class CPhysicsSoftControl : public Stored<CPhysicsSoftControl, CDataControl, "CPhysicsSoftControl", 1, 0> {
 public:
  using Frame = std::vector<CVector3<float>>;  // a position for each vertex

  bool RecordMode = false;
  std::vector<Time> Times;
  std::vector<Frame> LocalXYZ;  // for each time
  Personal<Frame> RealtimeLocalXYZ;
  std::vector<int32_t> XYZUpdate;  // the vertices that UT_ListOnly moves
  EUpdateType UpdateType = EUpdateType::UT_All;
  Personal<int32_t> LastIndex;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // What the evaluations from now on show, unless RecordMode is set. It is neither stored nor copied.
  void SetRealtimeLocalXYZ(std::span<const CVector3<float>> positions) {
    RealtimeLocalXYZ.assign(positions.begin(), positions.end());
  }

  Result UpdateControls(Time time) override;
  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return UnscaleTime(GetLastKeyTime(Times)); }

 private:
  Result ShowRecording(CGeometry& mesh, Time time);
  Result ShowRealtime(CGeometry& mesh, Time time) const;

  template <typename Position>
  void MoveVertices(CGeometry& mesh, size_t known, Position position) const;
};

}  // namespace QV
