#pragma once

#include "engine/core/spatial/spatial.h"
#include "engine/scene/video/video_track.h"

namespace QV {

// Lights the scene with an image, or with a video.
class CImageLight : public Stored<CImageLight, CSpatial, "CImageLight", 2, 2> {
 public:
  CPointer<CBase> AttachedObject;
  CPointer<CVideoTrack> VideoTrack;
  float Strength = 1;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override { return QV_S_FALSE; }
};

}  // namespace QV
