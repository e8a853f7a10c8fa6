#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace Sylvrane {

// The settings of a wind, for whoever bends trees by it. Angles are degrees.
struct CSylvraneWindDef {
  static constexpr int32_t MOST_QUANTITY = 65535;

  // How far and how fast something swings, in the lowest wind and in the highest.
  struct SOscillation {
    float LowAngle = 10.0f;
    float HighAngle = 4.0f;
    float LowSpeed = 0.01f;
    float HighSpeed = 0.3f;
  };

  // Each is 1 at least. False, and no change, if one is above the most.
  bool SetQuantities(int32_t nNumWindMatrices, int32_t nNumLeafAngles);
  int32_t GetNumWindMatrices() const { return m_nNumWindMatrices; }
  int32_t GetNumLeafAngles() const { return m_nNumLeafAngles; }

  SOscillation m_sBranchOscillationX;
  SOscillation m_sBranchOscillationY;
  SOscillation m_sLeafRocking;
  SOscillation m_sLeafRustling;
  float m_fMaxBendAngle = 0.0f;
  float m_fWindResponse = 1.0f;
  float m_fWindResponseLimit = 0.0f;
  float m_fGustStrengthMin = 0.0f;
  float m_fGustStrengthMax = 0.0f;
  float m_fGustFrequency = 0.0f;
  float m_fGustDurationMin = 0.0f;
  float m_fGustDurationMax = 0.0f;
  float m_fBranchExponent = 1.0f;
  float m_fLeafExponent = 1.0f;

 private:
  int32_t m_nNumWindMatrices = 1;
  int32_t m_nNumLeafAngles = 1;
};

// A wind's settings and their text: twelve keys, each followed by its numbers, the same in every locale.
class CSylvraneWind : public CSylvraneWindDef {
 public:
  // Passes over words that are no key. What it has read stays, also when it fails.
  bool Load(std::string_view strText);
  // Nothing if a value isn't finite, since that couldn't be read again.
  std::string Save() const;
};

}  // namespace Sylvrane
