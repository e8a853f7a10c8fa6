#pragma once

#include "engine/core/spatial/spatial.h"

namespace QV {

// Plays one object at a place in the scene, with a timing of its own.
class CAudioInstance : public Stored<CAudioInstance, CSpatial, "CAudioInstance", 2, 4> {
 public:
  uint32_t VolumeChannel = 0;
  Time StartTime = 0;
  Time DelayTime = 0;
  Time BeginTime = 0;
  Time EndTime = 0;
  Time PaddingTime = 0;
  Time IntroTime = 0;
  Time FadeTime = 0;
  float Speed = 1;
  float Volume = 1;
  float Pitch = 1;
  uint32_t LoopCount = 0;
  CPointer<CBase> PlayedObject;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override { return QV_S_OK; }

  Result SetPlayedObject(CBase* object) { return SetPart(PlayedObject, object); }
};

}  // namespace QV
