#pragma once

#include "engine/core/records/custom_data.h"

namespace QV {

// How the host is to disguise an object's voice. The engine only keeps the settings.
class CQVVoiceFilterData : public Stored<CQVVoiceFilterData, CCustomData, "CQVVoiceFilterData", 1, 0> {
 public:
  float PitchScale = 0;
  float HeadSize = 0;
  int32_t Robot = 0;
  int32_t Echo = 0;
  bool UsingPitch = false;
  bool UsingHeadSize = false;
  bool UsingRobot = false;
  bool UsingEcho = false;
  CPointer<CBase> OwnedObject;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
};

}  // namespace QV
