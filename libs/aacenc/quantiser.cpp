#include "libs/aacenc/quantiser.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace Sonvex {
namespace {

constexpr int FINEST_AMPLIFICATION = 60;  // a stream can't tell larger differences between bands
constexpr int COARSEST_COMMON = 200;
constexpr int SIDE_BITS = 102;  // about what a channel takes beside sections, scale factors and values
constexpr float ROUNDING = 0.4054f;

// |line|^(3/4), rounded down twice as integer roots are.
float CompandedMagnitude(int32_t line) {
  const double magnitude = std::abs(line);
  const double root = static_cast<int32_t>(std::sqrt(magnitude));
  return static_cast<float>(static_cast<int32_t>(std::sqrt(root * magnitude)));
}

int StartCommon(int largestLine) {
  if (largestLine == 0) return 20;
  const int common = 40 - static_cast<int>(std::log2(std::pow(largestLine, 0.75) / 8192) * -5);
  return common < 0 || common > COARSEST_COMMON ? 20 : common;
}

// The finest step at which the largest line can still be coded.
int FinestStep(float largestCompanded) {
  if (largestCompanded == 0) return FINEST_AMPLIFICATION;
  return static_cast<int>(std::floor(std::log2(LARGEST_MAGNITUDE / largestCompanded) / 0.1875));
}

}  // namespace

struct Quantiser::Band {
  int64_t acceptedNoise = 0;
  int amplification = 0;
  int step = std::numeric_limits<int>::min();  // of the last quantisation
  int64_t noise = 0;
  int largest = 0;
  bool counted = false;
};

// The working state while one channel of a frame is quantised.
class Quantiser::Channel {
 public:
  Channel(const Quantiser& quantiser, std::span<const int32_t, FRAME_LINES> spectrum, ChannelStream& result)
      : quantiser(quantiser), spectrum(spectrum), result(result) {
    int32_t largestLine = 0;
    for (int i = 0; i < result.bands[CODED_BANDS]; ++i) {
      magnitudes[i] = static_cast<float>(std::abs(spectrum[i]));
      companded[i] = CompandedMagnitude(spectrum[i]);
      largestLine = std::max(largestLine, std::abs(spectrum[i]));
    }
    common = StartCommon(largestLine);
    finest = FinestStep(CompandedMagnitude(largestLine));
  }

  void SetAcceptedNoise(int band, int64_t noise) { bands[band].acceptedNoise = std::max<int64_t>(noise, 1); }
  bool FitInto(int budget);

 private:
  void QuantiseBand(int band);
  void ShapeNoise();
  int Quantise();

  const Quantiser& quantiser;
  std::span<const int32_t, FRAME_LINES> spectrum;
  ChannelStream& result;
  std::array<float, FRAME_LINES> magnitudes, companded;
  std::array<Band, CODED_BANDS> bands;
  int common, finest;
};

void Quantiser::Channel::QuantiseBand(int index) {
  Band& band = bands[index];
  const int step = std::min(band.amplification - common, finest);
  if (step == band.step) return;
  band.step = step;
  band.counted = false;
  const float scale = std::exp2(0.1875f * step);
  const float unit = std::exp2(-0.25f * step);
  // Bands are whole groups of four lines, which the processor takes at once.
  std::array<float, 4> noise{};
  std::array<int, 4> largest{};
  for (int group = result.bands[index]; group < result.bands[index + 1]; group += 4) {
    for (int i = 0; i < 4; ++i) {
      const int magnitude = static_cast<int>(companded[group + i] * scale + ROUNDING);
      const float error = magnitudes[group + i] - quantiser.reconstruction[magnitude] * unit;
      noise[i] += error * error;
      largest[i] = std::max(largest[i], magnitude);
      result.values[group + i] = static_cast<int16_t>(spectrum[group + i] < 0 ? -magnitude : magnitude);
    }
  }
  band.noise = static_cast<int64_t>(noise[0] + noise[1] + noise[2] + noise[3]) >> 16;
  band.largest = *std::ranges::max_element(largest);
}

// Amplifies each band until its noise is accepted; what is accepted doubles on the way, so that the bands
// share what the budget can't grant.
void Quantiser::Channel::ShapeNoise() {
  for (int i = 0; i < CODED_BANDS; ++i) {
    Band& band = bands[i];
    QuantiseBand(i);
    while (band.noise > band.acceptedNoise && band.amplification < FINEST_AMPLIFICATION) {
      ++band.amplification;
      band.acceptedNoise *= 2;
      QuantiseBand(i);
    }
  }
}

int Quantiser::Channel::Quantise() {
  ShapeNoise();
  int bits = SIDE_BITS;
  for (int i = 0; i < CODED_BANDS; ++i) {
    Band& band = bands[i];
    if (!band.counted) result.codes[i] = ChooseCode(result.BandValues(i), band.largest);
    band.counted = true;
    result.scaleFactors[i] = 100 - band.step;
    bits += result.codes[i].bits;
  }
  BitWriter counter({});
  WriteSections(counter, result);
  WriteScaleFactors(counter, result);
  return bits + counter.Position();
}

bool Quantiser::Channel::FitInto(int budget) {
  // One step of the common value is worth half a bit a line at most, so a wide miss allows several at once.
  const auto stride = [&](int bits) {
    return std::max(1, std::abs(bits - budget) / (result.bands[CODED_BANDS] / 4));
  };
  int bits = Quantise();
  while (bits <= budget && common > 0) {
    common = std::max(0, common - stride(bits));
    bits = Quantise();
  }
  while (bits > budget) {
    common += stride(bits);
    if (common > COARSEST_COMMON) return false;
    bits = Quantise();
  }
  return true;
}

Quantiser::Quantiser() : reconstruction(LARGEST_MAGNITUDE + 1) {
  for (int i = 0; i <= LARGEST_MAGNITUDE; ++i) reconstruction[i] = static_cast<float>(std::pow(i, 4.0 / 3));
}

bool Quantiser::QuantiseAndCode(std::span<const int32_t, FRAME_LINES> spectrum,
                                std::span<const int64_t> energies, std::span<const int64_t> ratios,
                                int budget, ChannelStream& result) const {
  Channel channel(*this, spectrum, result);
  for (int i = 0; i < CODED_BANDS; ++i)
    channel.SetAcceptedNoise(i, (energies[i] * ratios[i] + (1 << 14)) >> 15);
  return channel.FitInto(budget);
}

}  // namespace Sonvex
