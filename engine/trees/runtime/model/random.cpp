/*
 * Draws repeatable pseudo-random numbers from one integer state. Seeding fills a table from the
 * raw sequence; each later draw picks an entry and refills it, so state and table together decide
 * what follows.
 */
#include "engine/trees/runtime/model/random.h"

#include <algorithm>
#include <chrono>
#include <limits>

namespace Sylvrane {

void SylRandomSource::SetSeed(int32_t nSeed) {
  // A state of 0 would become 2^31 - 1 and stay there for good.
  m_nState = std::max(nSeed, 1);
  for (float& f : m_afShuffle) f = NextRaw();
}

void SylRandomSource::SetSeedFromClock() {
  const auto nTicks = static_cast<uint64_t>(std::chrono::system_clock::now().time_since_epoch().count());
  SetSeed(static_cast<int32_t>(1 + nTicks % (std::numeric_limits<int32_t>::max() - 1)));
}

// 16807 times the state modulo 2^31 - 1, in steps that fit into 32 bits.
float SylRandomSource::NextRaw() {
  const int32_t nHigh = m_nState / 127773;
  const int32_t nLow = m_nState % 127773;
  m_nState = 16807 * nLow - 2836 * nHigh;
  // State 127773 gives nHigh 1 and nLow 0, so -2836, which becomes 2147480811.
  if (m_nState <= 0) m_nState += std::numeric_limits<int32_t>::max();
  return static_cast<float>(m_nState) * 0x1p-31f;
}

float SylRandomSource::Next() {
  // The greatest raw numbers round up to 1: they belong to the last entry.
  const auto nEntry = std::min(static_cast<size_t>(NextRaw() * 128.0f), m_afShuffle.size() - 1);
  const float f = m_afShuffle[nEntry];
  // One draw thus takes two raw numbers: the first picks, the second replaces.
  m_afShuffle[nEntry] = NextRaw();
  return f;
}

float SylRandomSource::Range(float fLow, float fHigh) {
  return static_cast<float>(fLow + (static_cast<double>(fHigh) - fLow) * Next());
}

int32_t ChooseSeed(int32_t nWish, int32_t nPresent) {
  if (nWish == 1) return nPresent;
  if (nWish != 0) return nWish;
  SylRandomSource cRandom;
  cRandom.SetSeedFromClock();
  // Starting at 2 keeps the result off 0 and 1, which mean something else as wishes.
  return static_cast<int32_t>(cRandom.Range(2.0f, 1000000.0f));
}

}  // namespace Sylvrane
