#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <random>
#include <span>
#include <vector>

namespace Sonvex {

using Sound = std::vector<int16_t>;  // of one channel

template <typename Function>
Sound MakeSound(int samples, Function valueAt) {
  Sound sound(samples);
  for (int i = 0; i < samples; ++i) {
    sound[i] = static_cast<int16_t>(std::clamp(std::lround(valueAt(i)), -32768L, 32767L));
  }
  return sound;
}

inline Sound MakeTone(int samples, double amplitude, double cyclesPerSample) {
  return MakeSound(samples,
                   [&](int i) { return amplitude * std::sin(2 * std::numbers::pi * cyclesPerSample * i); });
}

// From low to high up to `top` cycles per sample.
inline Sound MakeSweep(int samples, double amplitude, double top) {
  return MakeSound(samples,
                   [&](double i) { return amplitude * std::sin(std::numbers::pi * top * i * i / samples); });
}

// Half-second notes of a chord whose overtones die away, over a soft noise.
inline Sound MakeMusic(int samples, int sampleRate, unsigned seed) {
  std::minstd_rand random(seed);
  std::uniform_real_distribution<double> noise(-150, 150);
  const double root = 110 * std::exp2(seed % 5 / 12.0);
  return MakeSound(samples, [&](int i) {
    const double time = std::fmod(static_cast<double>(i) / sampleRate, 0.5);
    double value = noise(random);
    for (double interval : {1.0, 1.26, 1.498, 2.0}) {
      for (int overtone = 1; overtone <= 8 && overtone * interval * root < sampleRate / 3.0; ++overtone) {
        value += 3500.0 / overtone * std::exp(-4 * time * overtone) *
                 std::sin(2 * std::numbers::pi * overtone * interval * root * time);
      }
    }
    return value;
  });
}

// A buzzing voice: pulses of a wandering pitch ring in two resonances, and every third syllable hisses.
inline Sound MakeSpeech(int samples, int sampleRate) {
  std::minstd_rand random(7);
  std::normal_distribution<double> breath(0, 300);
  double phase = 0, ring[2][2] = {};
  return MakeSound(samples, [&](int i) {
    const double time = static_cast<double>(i) / sampleRate;
    const int syllable = static_cast<int>(time * 5);
    phase += (120 + 30 * std::sin(3 * time)) / sampleRate;
    double input = syllable % 3 == 2 ? breath(random) : 0;
    if (phase >= 1) {
      phase -= 1;
      input += syllable % 3 == 2 ? 0 : 6000;
    }
    double value = 0;
    for (int j = 0; j < 2; ++j) {
      const double hertz = j == 0 ? 500 + 200 * (syllable % 4) : 1400 + 300 * (syllable % 3);
      const double damping = std::exp(-std::numbers::pi * 90 / sampleRate);
      const double next = input +
                          2 * damping * std::cos(2 * std::numbers::pi * hertz / sampleRate) * ring[j][0] -
                          damping * damping * ring[j][1];
      ring[j][1] = ring[j][0];
      value += ring[j][0] = next;
    }
    return value * 0.4;
  });
}

inline Sound Interleave(std::span<const Sound> channels) {
  Sound samples(channels.size() * channels[0].size());
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = channels[i % channels.size()][i / channels.size()];
  return samples;
}

// The signal over the error in decibels, when the sound comes back `delay` samples late.
inline double SignalToNoise(std::span<const int16_t> sound, std::span<const float> decoded, size_t delay) {
  double signal = 0, noise = 1e-9;
  for (size_t i = 0; i < sound.size(); ++i) {
    const double error = sound[i] - (i + delay < decoded.size() ? decoded[i + delay] : 0);
    signal += static_cast<double>(sound[i]) * sound[i];
    noise += error * error;
  }
  return 10 * std::log10(signal / noise);
}

}  // namespace Sonvex
