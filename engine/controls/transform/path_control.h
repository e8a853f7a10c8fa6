#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/transform/rts_control.h"
#include "engine/geometry/path.h"

namespace QV {

// The axis of an object that points along the path: an index of PATH_AXIS_ROTATIONS.
enum class EAlignAxis : int32_t { XAxis, YAxis, ZAxis, NXAxis, NYAxis, NZAxis };

// Moves its target along paths, from a place on one to a place on the same or another one.
class CPathControl : public Stored<CPathControl, CRTSControl, "CPathControl", 1, 2> {
 public:
  struct CPathKey : StoredKey<CPathKey, CTransitionKey, "CPathControl", "CPathKey"> {
    CLink<CPath> RefPath;
    float PathTime = 0;  // the part of the path's length, for each time round
    EAlignAxis AlignAxis = EAlignAxis::XAxis;
    bool Follow = false;         // turns the target along the path
    bool FollowTerrain = false;  // on a path on terrain, with the ground too

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CPathKey> Keys;           // in the order of their times
  CVector3<float> ShareRatio{1, 1, 1};  // divides the place on the path
  Renewed<int32_t> LastIndex;

  CPathControl() { SlaveMode = ESlaveMode::SM_CURRENT_WORLD; }

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Keys.empty() || CRTSControl::HasContent(); }

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
  bool FollowsObjects() const override { return true; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 private:
  void FollowPath(const CPathKey& from, const CPathKey& to, float weight);
};

}  // namespace QV
