#pragma once

#include <array>
#include <vector>

#include "engine/controls/material/material_data_control.h"

namespace QV {

// A material's animation in the form of old content, with a list for each value. It is kept as it is stored
// but can't be played: QV_E_NOTSUPPORTED, which ends the evaluation of its material.
class CMaterialControl : public Stored<CMaterialControl, CMaterialDataControl, "CMaterialControl", 2, 4> {
 public:
  struct UvTrack {
    std::vector<float> Times;
    std::vector<CUvData> Data;
    uint32_t LastIndex = 0;
  };
  enum UvChannel { UV_DIFFUSE, UV_SPECULAR, UV_OPACITY, UV_BUMP, UV_GLOW, UV_REFLECT, UV_COUNT };

  std::vector<float> LightTimes;
  std::vector<CVector3<float>> Ambient;
  std::vector<CVector3<float>> Diffuse;
  std::vector<CVector3<float>> Specular;
  std::vector<float> Shininess;
  std::vector<float> ShineStrength;
  std::vector<float> SelfIllum;

  std::vector<float> SelfTimes;
  std::vector<float> Opacity;
  std::vector<float> Opfall;
  std::vector<float> SoftThresh;

  std::vector<float> TextureTimes;
  std::vector<TextureWeights> Weights;

  std::array<UvTrack, UV_COUNT> UvTracks;

  uint32_t LightLastIndex = 0;
  uint32_t SelfLastIndex = 0;
  uint32_t TextLastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time) override { return QV_E_NOTSUPPORTED; }
  Time GetEndTime() const override { return TIME_ZERO; }

 private:
  void ConvertOldValues(const Record& record);
  void DescribeValueLists(CMemberVisitor& visitor);
  void DescribeUvTracks(CMemberVisitor& visitor);
};

}  // namespace QV
