#pragma once

#include <array>
#include <vector>

#include "engine/controls/transform/keyframe_control.h"

namespace QV {

// A keyframe control that carries lists of clips, which its files keep and its evaluation doesn't need.
class CKeyframeClipControl
    : public Stored<CKeyframeClipControl, CKeyframeControl, "CKeyframeClipControl", 2, 0> {
 public:
  struct CNamedClip {
    std::array<char16_t, 32> Name{};  // ends with a zero
    int32_t ClipID = -1;
    int32_t LoopCount = 1;
    float BeginTime = 0;
    float EndTime = 0;
  };
  struct CPlacement {
    int32_t Time = 0;
    int32_t ClipID = -1;
    int32_t LoopCount = 1;
  };

  std::vector<CPlacement> Placements;
  std::vector<CNamedClip> NamedClips;
  float BakedFrequency = 1;  // what BakeFrequency took out of Frequency

  void TransferFields(Record& record) override;
  Result AssignTo(CBase*, ReleaseList&) override { return QV_E_INVALIDARG; }
  void BakeFrequency() override;

 protected:
  CBase* Duplicate() const override;
};

}  // namespace QV
