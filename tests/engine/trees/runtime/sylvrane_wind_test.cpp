/*
 * Checks that wind settings survive the trip from text to CSylvraneWind and back, by comparing
 * Save with exact strings. The constants are pieces of one text in the order Save writes them, so
 * a case can swap a piece and still know the outcome.
 */
#include "engine/trees/runtime/sylvrane_wind.h"

#include <gtest/gtest.h>

#include <cmath>
#include <locale>

namespace Sylvrane {
namespace {

const std::string QUANTITIES = "NumWindMatricesAndLeafAngles 1200 8\n";
const std::string GUSTS = "GustStrengthMinMax 0.5 2.5\nGustDurationMinMax 3 9\nGustFrequency 1e-05\n";
const std::string HEAD =
    "WindResponseAndLimit 0.25 -1.5\nMaxBendAngle 1234.5\nBranchExponent 2\nLeafExponent 3\n";
const std::string TAIL =
    "BranchOscillationX_LaLsHaHs 1 2 3 4\nBranchOscillationY_LaLsHaHs 5 6 7 8\n"
    "LeafRocking_LaLsHaHs 9 10 11 12\nLeafRustling_LaLsHaHs 13 14 15 1.23457e+08\n";
const std::string WHOLE = QUANTITIES + HEAD + GUSTS + TAIL;

TEST(WindTextTest, GoesRoundInAnyLocale) {
  // Under this locale 1234.5 would print as 1.234,5, so a number that went through the global
  // locale would break the comparison.
  struct SCommas : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    std::string do_grouping() const override { return "\3"; }
  };
  const std::locale cBefore = std::locale::global(std::locale(std::locale::classic(), new SCommas));
  CSylvraneWind cWind;
  EXPECT_TRUE(cWind.Load(WHOLE));
  EXPECT_EQ(cWind.Save(), WHOLE);
  std::locale::global(cBefore);

  EXPECT_EQ(cWind.GetNumLeafAngles(), 8);
  EXPECT_EQ(cWind.m_fWindResponseLimit, -1.5f);
  EXPECT_EQ(cWind.m_sLeafRocking.LowSpeed, 10.0f);
  EXPECT_EQ(cWind.m_sLeafRocking.HighAngle, 11.0f);
  EXPECT_TRUE(CSylvraneWind().Save().ends_with("LeafRustling_LaLsHaHs 10 0.01 4 0.3\n"));
  cWind.m_fLeafExponent = INFINITY;
  EXPECT_EQ(cWind.Save(), "");
}

TEST(WindTextTest, ReadsTwelveKeys) {
  const std::string strRest = HEAD + GUSTS + TAIL;
  // Reading stops after the twelfth key, so the bad MaxBendAngle behind a whole text does no harm.
  // The combined gust key spreads its values: strength 2 gives 0.25 * 2 = 0.5 and 1.25 * 2 = 2.5,
  // and 3e38 * 1.25 is held at the largest float.
  const std::pair<std::string, std::string> aCases[] = {
      {WHOLE.substr(0, WHOLE.size() - 1), WHOLE},
      {"wind 7 MaxBendAngle60 " + WHOLE + "MaxBendAngle x", WHOLE},
      {QUANTITIES + HEAD + "GustStrengthFreqDuration +2 .00001 6e0 " + TAIL, WHOLE},
      {"NumWindMatricesAndLeafAngles 1200.9 8.2 " + strRest, WHOLE},
      {"NumWindMatricesAndLeafAngles 0 -3e30 " + strRest, "NumWindMatricesAndLeafAngles 1 1\n" + strRest},
      {QUANTITIES + HEAD + "GustStrengthFreqDuration 3e38 0 0 " + TAIL,
       QUANTITIES + HEAD +
           "GustStrengthMinMax 7.5e+37 3.40282e+38\nGustDurationMinMax 0 0\nGustFrequency 0\n" + TAIL},
  };
  for (const auto& [strText, strSaved] : aCases) {
    CSylvraneWind cWind;
    EXPECT_TRUE(cWind.Load(strText)) << strText;
    EXPECT_EQ(cWind.Save(), strSaved);
    EXPECT_TRUE(cWind.Load(strSaved));
  }

  // These endings lack usable quantities or hold a bad value before them. Load fails but keeps
  // what it had read, while the 7 whose partner is unreadable isn't stored.
  for (const std::string& strEnd :
       {std::string(), std::string("NumWindMatricesAndLeafAngles 4"),
        std::string("NumWindMatricesAndLeafAngles 4 65536"), "WindResponseAndLimit 7 x " + QUANTITIES,
        "MaxBendAngle 1e39 " + QUANTITIES}) {
    CSylvraneWind cWind;
    EXPECT_FALSE(cWind.Load(strRest + strEnd)) << strEnd;
    EXPECT_EQ(cWind.Save(), "NumWindMatricesAndLeafAngles 1 1\n" + strRest);
  }
}

}  // namespace
}  // namespace Sylvrane
