#pragma once

#include <vector>

#include "engine/core/spatial/spatial.h"
#include "engine/geometry/path_curve.h"
#include "engine/geometry/terrain_height_provider.h"

namespace QV {

// A curve in the scene along which objects move and turn. It can be draped over the terrain. Call Update when
// control points or settings have changed. One that was loaded updates itself when it is first used, but lies
// on the terrain only after a call.
class CPath : public Stored<CPath, CSpatial, "CPath", 1, 3>, public CPathCurve {
 public:
  // The ground for the paths that are projected to it; none at first, nor once it is gone.
  static inline CTerrainHeightProvider* TerrainProvider = nullptr;

  std::vector<CQuaternion> CtrlUp;  // the roll at each entry of CtrlLocal
  bool ProjectToTerrain = false;
  float SampleDensity = 200;  // the distance of samples on terrain
  CVector3<float> Color;      // at random for a new path

  // Computed by Update, beside the samples.
  std::vector<CVector3<float>> CtrlLocal;  // the control points that a host shows
  std::vector<CVector3<float>> CtrlDir;    // the direction at each control point that the curve runs through
  std::vector<CQuaternion> LineNormal;     // on terrain, how the ground tilts at each sample
  CBound LocalBound;
  Renewed<bool, true> DataUpdated = false;  // for those who draw the path: its samples are new

  std::vector<CMatrix4> CtrlWorldMatrix;  // computed by ApplyControls, for each entry of CtrlLocal

  CPath();

  void Transfer(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // Control points before `first` are as they were at the last call; with -1 any may have changed.
  Result Update(int32_t first = -1);

  // For those who read the computed lists of a loaded path before anything else has used it.
  void MakeSamples() const {
    if (awaitsSamples) const_cast<CPath*>(this)->SampleAsLoaded();
  }

  void ClearPath();

  // Where a part of the path's length ends, from 0 to 1. Without samples all three fail with QV_E_BADFORMAT.
  Result EvaluateWorld(float length, CVector3<float>& point, CVector3<float>& direction,
                       CQuaternion& up) const;
  Result GetPointAtLength(float length, CVector3<float>& point) const;
  Result GetUpAtLength(float length, CQuaternion& up) const;

  // The rotation in the world that points an object's axis, an index of PATH_AXIS_ROTATIONS, along a
  // direction.
  CQuaternion GetOrientation(const CVector3<float>& direction, const CQuaternion& up, size_t axisIndex,
                             bool useUp) const;

  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override;
  Result CollectChildBounds(CBound& bound, bool skipHidden) override;

 private:
  bool IsDraped() const { return ProjectToTerrain && TerrainProvider; }
  CVector3<float> PointAt(const Place& place) const;
  CVector3<float> WayAround(float length) const;
  Result UpAt(const Place& place, float length, CQuaternion& up) const;
  void ClearComputed();
  void Drape();
  void PrepareControlFrames();
  void UpdateControlFrames();
  void FinishLoading(Record& record);
  void SampleAsLoaded();

  bool awaitsSamples = false;
  bool hasOldUps = false;  // as before version 1.03: it takes the samples to convert them
};

// Before version 1.03 the ups were whole rotations; this leaves their roll about the path's direction.
void ConvertLegacyUpRotations(std::vector<CQuaternion>& ups, const std::vector<CVector3<float>>& directions);

}  // namespace QV
