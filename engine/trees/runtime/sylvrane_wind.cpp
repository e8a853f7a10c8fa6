/*
 * Turns the settings of a wind into lines of text and back. One table ties each key to the
 * addresses of its floats, and both Load and Save walk it, so a key added there serves both. The
 * two quantities stay outside the table, because they are integers with limits that SetQuantities
 * keeps.
 */
#include "engine/trees/runtime/sylvrane_wind.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <locale>
#include <sstream>
#include <vector>

#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {
namespace {

constexpr std::string_view QUANTITIES_KEY = "NumWindMatricesAndLeafAngles";
constexpr std::string_view GUSTS_KEY = "GustStrengthFreqDuration";  // only read, in place of three others
// The quantities line and the eleven lines of the table. Load stops after this many, so it has to
// change together with the table.
constexpr int NUM_WIND_KEYS = 12;

struct SWindLine {
  std::string_view m_strKey;
  std::vector<float*> m_vValues;
};

// The lines that follow the quantities.
std::array<SWindLine, NUM_WIND_KEYS - 1> WindLines(CSylvraneWindDef& s) {
  const auto Of = [](CSylvraneWindDef::SOscillation& o) {
    // The order of the numbers in the text, low pair first, which differs from the order in which
    // the struct declares them.
    return std::vector{&o.LowAngle, &o.LowSpeed, &o.HighAngle, &o.HighSpeed};
  };
  return {{
      {"WindResponseAndLimit", {&s.m_fWindResponse, &s.m_fWindResponseLimit}},
      {"MaxBendAngle", {&s.m_fMaxBendAngle}},
      {"BranchExponent", {&s.m_fBranchExponent}},
      {"LeafExponent", {&s.m_fLeafExponent}},
      {"GustStrengthMinMax", {&s.m_fGustStrengthMin, &s.m_fGustStrengthMax}},
      {"GustDurationMinMax", {&s.m_fGustDurationMin, &s.m_fGustDurationMax}},
      {"GustFrequency", {&s.m_fGustFrequency}},
      {"BranchOscillationX_LaLsHaHs", Of(s.m_sBranchOscillationX)},
      {"BranchOscillationY_LaLsHaHs", Of(s.m_sBranchOscillationY)},
      {"LeafRocking_LaLsHaHs", Of(s.m_sLeafRocking)},
      {"LeafRustling_LaLsHaHs", Of(s.m_sLeafRustling)},
  }};
}

void SetGusts(CSylvraneWindDef& s, float fStrength, float fFrequency, float fDuration) {
  constexpr double LARGEST = std::numeric_limits<float>::max();
  const auto Finite = [&](double f) { return static_cast<float>(std::clamp(f, -LARGEST, +LARGEST)); };
  // A strength of 2 gives 0.5 to 2.5, and a duration of 4 gives 2 to 6. Clamping keeps huge inputs
  // within what a float holds, as 1.25 times the largest float doesn't fit.
  s.m_fGustStrengthMin = Finite(0.25 * fStrength);
  s.m_fGustStrengthMax = Finite(1.25 * fStrength);
  s.m_fGustFrequency = fFrequency;
  s.m_fGustDurationMin = Finite(0.5 * fDuration);
  s.m_fGustDurationMax = Finite(1.5 * fDuration);
}

}  // namespace

bool CSylvraneWindDef::SetQuantities(int32_t nNumWindMatrices, int32_t nNumLeafAngles) {
  // Both are checked before either is stored, so a refusal changes nothing. Zero and negative
  // counts pass and become 1.
  if (nNumWindMatrices > MOST_QUANTITY || nNumLeafAngles > MOST_QUANTITY) return false;
  m_nNumWindMatrices = std::max(nNumWindMatrices, 1);
  m_nNumLeafAngles = std::max(nNumLeafAngles, 1);
  return true;
}

bool CSylvraneWind::Load(std::string_view strText) {
  std::istringstream cText{std::string(strText)};
  cText.imbue(std::locale::classic());
  const auto asLines = WindLines(*this);
  std::string strKey;
  for (int nKeys = 0; nKeys < NUM_WIND_KEYS;) {
    if (!(cText >> strKey)) return false;
    float af[4];
    if (strKey == QUANTITIES_KEY) {
      // Read as floats and truncated, so 4.0 is taken as 4.
      if (!(cText >> af[0] >> af[1]) || !SetQuantities(TruncateToInt(af[0]), TruncateToInt(af[1])))
        return false;
      ++nKeys;
    } else if (strKey == GUSTS_KEY) {
      if (!(cText >> af[0] >> af[1] >> af[2])) return false;
      SetGusts(*this, af[0], af[1], af[2]);
      // Fills what three keys of the table would, so it counts as three towards the twelve.
      nKeys += 3;
    } else if (const auto p = std::ranges::find(asLines, strKey, &SWindLine::m_strKey); p != asLines.end()) {
      // The numbers go into a buffer first, so a line that breaks off leaves its settings
      // untouched. The buffer's four places fit the longest line.
      for (size_t i = 0; i < p->m_vValues.size(); ++i) cText >> af[i];
      if (!cText) return false;
      for (size_t i = 0; i < p->m_vValues.size(); ++i) *p->m_vValues[i] = af[i];
      ++nKeys;
    }
  }
  return true;
}

std::string CSylvraneWind::Save() const {
  std::ostringstream cText;
  cText.imbue(std::locale::classic());
  cText << QUANTITIES_KEY << ' ' << GetNumWindMatrices() << ' ' << GetNumLeafAngles() << '\n';
  // The table holds pointers to changeable floats, which a const object can't give, so a copy
  // stands in.
  CSylvraneWindDef sCopy = *this;
  for (const auto& [strKey, vValues] : WindLines(sCopy)) {
    cText << strKey;
    for (const float* pValue : vValues) {
      if (!std::isfinite(*pValue)) return {};
      cText << ' ' << *pValue;
    }
    cText << '\n';
  }
  return cText ? cText.str() : std::string();
}

}  // namespace Sylvrane
