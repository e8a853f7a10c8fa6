#pragma once

#include <array>
#include <cstdint>

namespace Sylvrane {

// The numbers that shape a tree. Equal seeds give equal sequences, and every draw moves the sequence on, so
// the number and order of draws are part of a tree's look.
class SylRandomSource {
 public:
  explicit SylRandomSource(int32_t nSeed = 1) { SetSeed(nSeed); }

  // All seeds up to 1 give the same sequence.
  void SetSeed(int32_t nSeed);
  void SetSeedFromClock();

  // Above 0, up to 1.
  float Next();
  // Between the two bounds, whichever is the greater.
  float Range(float fLow, float fHigh);

 private:
  float NextRaw();

  int32_t m_nState = 1;
  std::array<float, 128> m_afShuffle;
};

// A second, plain sequence from 0 to 32767, which only the flares at the base of a trunk use.
class SylFlareRandom {
 public:
  static constexpr int32_t MAX = 32767;

  explicit SylFlareRandom(int32_t nSeed) : m_nState(static_cast<uint32_t>(nSeed)) {}

  int32_t Next() {
    m_nState = m_nState * 214013u + 2531011u;
    return static_cast<int32_t>(m_nState >> 16) & MAX;
  }

 private:
  uint32_t m_nState;
};

// What a wish for a seed means, in a model or from a caller: 0 asks for a new one, 1 for the present one.
int32_t ChooseSeed(int32_t nWish, int32_t nPresent);

}  // namespace Sylvrane
