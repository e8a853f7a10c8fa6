/*
 * Reads a curve from text, turns it into a table of heights and answers all evaluations from that
 * table. Parse collects the points; CreateEvenlySpacedPoints then has Trace follow the curve by
 * its parameter and resamples the result by x. Height mixes neighbouring entries, and Scale maps
 * them onto the range. A new curve gets a new table instead of changing the old one, so copies can
 * share theirs.
 */
#include "engine/trees/runtime/model/bezier_spline.h"

#include <charconv>

namespace Sylvrane {
namespace {

constexpr std::string_view NAME = "BezierSpline";
constexpr int32_t NUM_VALUES = 500;

std::string_view NextWord(std::string_view& strText) {
  constexpr std::string_view BLANKS = " \t\r\n";
  // At the end of the text both searches give npos, which leaves an empty word; as a number, that
  // reads as 0.
  strText.remove_prefix(std::min(strText.find_first_not_of(BLANKS), strText.size()));
  const auto strWord = strText.substr(0, strText.find_first_of(BLANKS));
  strText.remove_prefix(strWord.size());
  return strWord;
}

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

int32_t ParseInteger(std::string_view str) {
  if (str.starts_with('+')) str.remove_prefix(1);
  int32_t n = 0;
  const auto eError = std::from_chars(str.data(), str.data() + str.size(), n).ec;
  // Text that is no number leaves n at 0; a number out of range becomes the nearer limit.
  if (eError != std::errc::result_out_of_range) return n;
  return str.starts_with('-') ? std::numeric_limits<int32_t>::min() : std::numeric_limits<int32_t>::max();
}

// Rounds after each digit: the shape of a tree hangs on the last bits.
float ParseNumber(std::string_view str) {
  const bool bNegative = str.starts_with('-');
  if (bNegative || str.starts_with('+')) str.remove_prefix(1);
  float f = 0.0f;
  for (; !str.empty() && IsDigit(str[0]); str.remove_prefix(1))
    f = f * 10.0f + static_cast<float>(str[0] - '0');
  if (str.starts_with('.')) {
    str.remove_prefix(1);
    for (float fPlace = 0.1f; !str.empty() && IsDigit(str[0]); str.remove_prefix(1), fPlace *= 0.1f) {
      f += static_cast<float>(str[0] - '0') * fPlace;
    }
  }
  if (str.starts_with('e') || str.starts_with('E')) {
    // An exponent of 999 makes the power infinite, and 0 times that is NaN: so the "0e+999" of
    // AppendNumber reads back as what it was.
    f = static_cast<float>(f * std::pow(10.0, ParseInteger(str.substr(1))));
  }
  return bNegative ? -f : f;
}

float NextNumber(std::string_view& strText) {
  return ParseNumber(NextWord(strText));
}

// As "%g" prints in the C locale; in place of its words, which would be read as 0, numbers that overflow.
void AppendNumber(std::string& strText, float f) {
  if (!std::isfinite(f)) {
    strText += std::isnan(f) ? "0e+999" : f > 0.0f ? "1e+39" : "-1e+39";
    return;
  }
  char acText[32];
  const auto pEnd = std::to_chars(acText, std::end(acText), f, std::chars_format::general, 6).ptr;
  strText.append(acText, pEnd);
}

float Length(SylVec2 v) {
  return std::sqrt(v.x * v.x + v.y * v.y);
}

SylVec2 Direction(SylVec2 v) {
  const float fLength = Length(v);
  return fLength == 0.0f ? v : SylVec2{v.x / fLength, v.y / fLength};
}

// A direction whose length is 1 but for the six digits of the text stays as it was read: else its last digit
// could change each time that a model is saved. So does one that can't be measured.
SylVec2 WrittenDirection(SylVec2 v) {
  const float fLength = Length(v);
  return std::abs(fLength - 1.0f) < 2e-6f || !std::isfinite(fLength) ? v : Direction(v);
}

SylVec2 Mix(SylVec2 a, SylVec2 b, float t) {
  return a + (b - a) * t;
}

}  // namespace

void stBezierSpline::Parse(std::string_view strText) {
  if (NextWord(strText) != NAME) return;
  // These three change even if the brace is then missing; the points and the table don't.
  m_fMin = NextNumber(strText);
  m_fMax = NextNumber(strText);
  m_fVariance = NextNumber(strText);
  if (!NextWord(strText).starts_with('{')) return;

  m_vPoints.clear();
  for (int32_t n = ParseInteger(NextWord(strText)); n > 0; --n) {
    SPoint sPoint;
    // Braces evaluate from left to right, so x is read before y.
    sPoint.m_cPosition = {NextNumber(strText), NextNumber(strText)};
    sPoint.m_cTangent = {NextNumber(strText), NextNumber(strText)};
    // The weight is a point's last word: without it the point is dropped, and a count far too high
    // ends with the text.
    const auto strWeight = NextWord(strText);
    if (strWeight.empty()) break;  // fewer points than announced
    sPoint.m_fWeight = ParseNumber(strWeight);
    m_vPoints.push_back(sPoint);
  }
  CreateEvenlySpacedPoints();
}

std::string stBezierSpline::Save() const {
  std::string strText(NAME);
  const auto Line = [&strText](std::string_view strBefore, std::initializer_list<float> vNumbers) {
    for (const float f : vNumbers) {
      strText += strBefore;
      AppendNumber(strText, f);
      strBefore = " ";
    }
    strText += '\n';
  };
  Line(" ", {m_fMin, m_fMax, m_fVariance});
  strText += "{\n\t" + std::to_string(m_vPoints.size()) + '\n';
  for (const auto& [cPosition, cTangent, fWeight] : m_vPoints) {
    const auto [x, y] = WrittenDirection(cTangent);
    Line("\t", {cPosition.x, cPosition.y, x, y, fWeight});
  }
  return strText + "\n}\n";
}

// Points along the curve, at even steps of its parameter.
std::vector<SylVec2> stBezierSpline::Trace() const {
  std::vector<SylVec2> vTrace;
  vTrace.reserve(NUM_VALUES);
  // Two points make one piece of 499 steps; with three, the step doubles. The loop's t -= 1
  // carries the rest of a step into the next piece, which keeps the steps even. Without any point,
  // size() - 1 would wrap round; the caller makes sure of two.
  const float fStep = static_cast<float>(m_vPoints.size() - 1) / static_cast<float>(NUM_VALUES - 1);
  float t = 0.0f;
  for (size_t i = 0; i + 1 < m_vPoints.size(); ++i, t -= 1.0f) {
    const auto& [cFrom, cFromTangent, fFromWeight] = m_vPoints[i];
    const auto& [cTo, cToTangent, fToWeight] = m_vPoints[i + 1];
    const SylVec2 cFromHandle = cFrom + Direction(cFromTangent) * fFromWeight;
    const SylVec2 cToHandle = cTo - Direction(cToTangent) * fToWeight;
    for (; t < 1.0f && vTrace.size() < NUM_VALUES; t += fStep) {
      // Three rounds of mixing give the point at t on the cubic Bezier curve through both ends and
      // their handles.
      const SylVec2 a = Mix(cFrom, cFromHandle, t);
      const SylVec2 b = Mix(cFromHandle, cToHandle, t);
      const SylVec2 c = Mix(cToHandle, cTo, t);
      vTrace.push_back(Mix(Mix(a, b, t), Mix(b, c, t), t));
    }
  }
  // The steps add up to about 1 per piece: rounding decides whether the loop fills the trace
  // itself or stops one short, and then the last point completes it.
  if (vTrace.size() < NUM_VALUES) vTrace.push_back(m_vPoints.back().m_cPosition);
  return vTrace;
}

void stBezierSpline::CreateEvenlySpacedPoints() {
  // The table stays as it was; if there is none yet, Height gives 0.
  if (m_vPoints.size() < 2) return;
  const auto vTrace = Trace();
  const auto pValues = std::make_shared<float[]>(NUM_VALUES);
  pValues[0] = m_vPoints.front().m_cPosition.y;
  pValues[NUM_VALUES - 1] = m_vPoints.back().m_cPosition.y;
  size_t k = 0;
  // Both ends are set already. Positions only rise, so k never goes back, and it stops while k + 1
  // is still a valid index.
  for (int32_t j = 1; j + 1 < NUM_VALUES; ++j) {
    // Sampled at steps of 1/500 but read at steps of 1/499: stored trees are made for the small shift.
    const float fPosition = static_cast<float>(j) / static_cast<float>(NUM_VALUES);
    while (k + 2 < vTrace.size() && vTrace[k + 1].x <= fPosition) ++k;
    const auto [cFrom, cTo] = std::pair(vTrace[k], vTrace[k + 1]);
    const float fWidth = cTo.x - cFrom.x;
    // Between (0.24, 0.4) and (0.26, 0.6), entry 125 at position 0.25 gets a share of 0.5 and so a
    // height of 0.5. Where x doesn't advance, the second sample's height counts.
    const float fShare = fWidth > 0.0f ? Clamp01((fPosition - cFrom.x) / fWidth) : 1.0f;
    pValues[j] = cFrom.y + (cTo.y - cFrom.y) * fShare;
  }
  m_pValues = pValues;
}

float stBezierSpline::Height(float fPosition) const {
  if (!m_pValues) return 0.0f;
  constexpr int32_t LAST = NUM_VALUES - 1;
  constexpr double STEP = 1.0f / LAST;
  const float x = Clamp01(fPosition);
  const auto k = static_cast<int32_t>(static_cast<double>(x) * LAST);
  // The last entry has no right neighbour to mix with. Elsewhere, position 0.5 gives 249.5: entry
  // 249 and about half of the way to entry 250.
  if (k == LAST) return m_pValues[LAST];
  const auto fShare = static_cast<float>((x - k * STEP) / STEP);
  return m_pValues[k] + (m_pValues[k + 1] - m_pValues[k]) * fShare;
}

float stBezierSpline::EvaluateWithVariance(float fPosition, bool bScaleByHeight,
                                           SylRandomSource& cRandom) const {
  const float fHeight = Height(fPosition);
  const float fRandom = cRandom.Range(-m_fVariance, m_fVariance);
  // The random part isn't scaled to the range and may leave it: from 10 to 20 with variance 2 and
  // height 0.5, it moves 15 by up to 2, or by up to 1 if scaled by height.
  return Scale(fHeight) + (bScaleByHeight ? fHeight * fRandom : fRandom);
}

float stBezierSpline::VarianceAt(float fPosition, SylRandomSource& cRandom) const {
  // Adding 0.5 picks the nearest entry, without mixing: position 0.3 gives 149.7 and so entry 150.
  const auto nNearest = static_cast<size_t>(static_cast<double>(Clamp01(fPosition)) * (NUM_VALUES - 1) + 0.5);
  const float fVariance = m_pValues ? m_fVariance * m_pValues[nNearest] : 0.0f;
  return cRandom.Range(-fVariance, fVariance);
}

}  // namespace Sylvrane
