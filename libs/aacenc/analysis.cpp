/*
 * Works out how much noise the signal itself hides in each scale-factor band. The constructor
 * makes the tables once; AnalyseChannel then turns a window of samples into line powers, derives
 * one factor for the whole spectrum from its flatness and spreads the energy of the partitions
 * over their neighbours. The threshold that results is held against the one in History, so the
 * frames of a channel must come in order and each channel needs a History of its own.
 */
#include "libs/aacenc/analysis.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <numeric>

namespace Sonvex {
namespace {

using std::numbers::pi;

// One unit in Q15; neighbours that weigh less are left out.
constexpr double LEAST_WEIGHT = 1.0 / (1 << 15);

double Bark(double hertz) {
  return 13 * std::atan(0.00076 * hertz) + 3.5 * std::atan(hertz * hertz / (7500.0 * 7500.0));
}

// The part of a masker's energy that spreads over a distance in Bark, upwards when positive.
double Spreading(double distance) {
  const double x = distance * (distance > 0 ? 3 : 1.5);
  // Below 0 only while x lies between 0.5 and 2.5.
  const double dip = 8 * std::min((x - 0.5) * (x - 0.5) - 2 * (x - 0.5), 0.0);
  // At distance 0 this comes to 0 dB, a weight of 1. Far away it falls by about 30 dB per Bark
  // upwards and 37.5 dB downwards.
  const double slope = 15.811389 + 7.5 * (x + 0.474) - 17.5 * std::sqrt(1 + (x + 0.474) * (x + 0.474));
  return std::pow(10, (dip + slope) / 10);
}

// The threshold in quiet as the power of a line, where the ear's best frequency hears a tone of one step.
double QuietPower(double hertz) {
  // The floor of 20 Hz keeps the negative power finite at 0 Hz.
  const double khz = std::max(hertz, 20.0) / 1000;
  const double decibels = 3.64 * std::pow(khz, -0.8) - 6.5 * std::exp(-0.6 * (khz - 3.3) * (khz - 3.3)) +
                          0.001 * std::pow(khz, 4);
  // Near 3.3 kHz the formula gives about -5 dB, which the 5 lifts to 0 and so to a power of 4.
  return 4 * std::pow(10, std::min(decibels + 5, 70.0) / 10);
}

int64_t BitLength(int64_t value) {
  // The added 1 bit makes 0 count as one bit long, like 1, so silent lines need no special case.
  return std::bit_width(static_cast<uint64_t>(value) | 1);
}

}  // namespace

AnalysisModel::AnalysisModel(const SampleRate& rate, int bandwidth)
    : fft(FRAME_LINES),
      window(WINDOW_SAMPLES),
      roots(FRAME_LINES),
      partitions(rate.bands.size() - 1),
      lineCount(bandwidth * int64_t{FRAME_LINES} / (rate.hertz / 2)) {
  for (int i = 0; i < WINDOW_SAMPLES; ++i) {
    window[i] = std::lround(32767 * (0.5 - 0.5 * std::cos(2 * pi * (i + 0.5) / WINDOW_SAMPLES)));
  }
  for (int i = 0; i < FRAME_LINES; ++i) roots[i] = UnitRoot(pi * i / FRAME_LINES);
  MakePartitions(rate);
}

void AnalysisModel::MakePartitions(const SampleRate& rate) {
  std::vector<double> barks;
  for (size_t i = 0; i < partitions.size(); ++i) {
    Partition& partition = partitions[i];
    partition.firstLine = rate.bands[i];
    partition.lastLine = std::min<int>(rate.bands[i + 1], FRAME_LINES - 1);
    const double centre = (partition.firstLine + partition.lastLine) / 2.0 * rate.hertz / WINDOW_SAMPLES;
    partition.quiet = std::lround(QuietPower(centre));
    barks.push_back(Bark(centre));
  }
  // A loop of its own, since each partition needs the Bark values of all the others.
  for (size_t i = 0; i < partitions.size(); ++i) {
    std::vector<double> weights;
    for (double bark : barks) weights.push_back(Spreading(barks[i] - bark));
    const auto heard = [](double weight) { return weight >= LEAST_WEIGHT; };
    const auto first = std::ranges::find_if(weights, heard);
    // Only one unbroken run is kept, so its first index and the weights describe it fully.
    const auto last = std::find_if_not(first, weights.end(), heard);
    const double sum = std::accumulate(first, last, 0.0);
    partitions[i].firstNeighbour = static_cast<int>(first - weights.begin());
    for (auto weight = first; weight != last; ++weight) {
      partitions[i].weights.push_back(static_cast<int32_t>(std::lround(*weight / sum * (1 << 15))));
    }
  }
}

void AnalysisModel::ComputePowers(std::span<const int16_t, WINDOW_SAMPLES> samples, Powers& powers) const {
  std::array<Complex, FRAME_LINES> work;
  const auto windowed = [&](int i) { return samples[i] * window[i] >> 15; };
  for (int i = 0; i < FRAME_LINES; ++i) work[fft.Slot(i)] = {windowed(2 * i), windowed(2 * i + 1)};
  fft.Run(work);
  // Even samples went in as real parts and odd ones as imaginary parts: split their spectra and join them.
  for (int i = 0; i < lineCount; ++i) {
    const Complex a = work[i], b = work[-i & (FRAME_LINES - 1)];
    const Complex odd = Rotate({a.im + b.im, b.re - a.re}, roots[i]);
    const int64_t re = a.re + b.re + odd.re, im = a.im - b.im + odd.im;
    // Both spectra come out doubled and the power thus four times too large: two of the 18 bits
    // undo that.
    powers[i] = (re * re + im * im) >> 18;
  }
  std::fill(powers.begin() + lineCount, powers.end(), 0);
}

// Noise masks more than tones do: the flatter the spectrum, the higher the factor, in Q14.
int AnalysisModel::ThresholdFactor(const Powers& powers) const {
  int64_t sum = 0, logarithms = 0;
  for (int i = 0; i < lineCount; ++i) {
    sum += powers[i];
    // The 14 taken off here returns below as 1380980, about 14 * 98640; 9864 is log10(2) in Q15.
    logarithms += BitLength(powers[i]) - 14;
  }
  // Decibels in Q15: the geometric mean over the arithmetic one.
  const int64_t flatness =
      10 * (logarithms * 9864 / lineCount) - BitLength(sum / lineCount) * 98640 + 1380980;
  // A flatness of -60 dB or less counts as fully tonal. Equal powers in all lines give tonality 0
  // and a factor of 8211, 3 dB down; full tonality gives 260, 18 dB down.
  const int64_t tonality = std::clamp<int64_t>(-flatness / 60, 0, 0x8000);
  return std::lround((1 << 14) * std::pow(10, -(3 + 15 * (tonality / 32768.0)) / 10));
}

void AnalysisModel::AnalyseChannel(std::span<const int16_t, WINDOW_SAMPLES> samples, History& history,
                                   std::span<int64_t> ratios) const {
  Powers powers;
  ComputePowers(samples, powers);
  const int factor = ThresholdFactor(powers);

  std::array<int64_t, MAX_BANDS> energies;
  // Partitions beyond the requested ratios count too, as their energy spreads into the bands
  // below.
  for (size_t i = 0; i < partitions.size(); ++i) {
    energies[i] = 0;
    for (int line = partitions[i].firstLine; line <= partitions[i].lastLine; ++line)
      energies[i] += powers[line];
  }
  for (size_t i = 0; i < ratios.size(); ++i) {
    const Partition& partition = partitions[i];
    int64_t spread = 0;
    for (size_t j = 0; j < partition.weights.size(); ++j) {
      spread += energies[partition.firstNeighbour + j] * partition.weights[j] >> 15;
    }
    int64_t& threshold = history.thresholds[i];
    // A threshold may fall at once but at most doubles from one frame to the next. The threshold
    // in quiet is applied last, so it holds even where doubling would stay below it.
    threshold = std::max(partition.quiet, std::min(spread * factor >> 14, 2 * threshold));

    // The band lacks the line that its partition shares with the next one.
    const int partitionWidth = partition.lastLine - partition.firstLine + 1;
    const bool shared = partition.lastLine < FRAME_LINES - 1;
    const int64_t energy = energies[i] - (shared ? powers[partition.lastLine] : 0);
    const int64_t accepted = threshold * (partitionWidth - shared) / partitionWidth;
    ratios[i] = energy == 0 ? 0 : std::min((accepted << 14) / energy, MASKED_RATIO);
  }
}

}  // namespace Sonvex
