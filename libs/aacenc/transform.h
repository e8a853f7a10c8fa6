#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Sonvex {

constexpr int FRAME_LINES = 1024;                // samples of a frame and channel, and lines of its spectrum
constexpr int WINDOW_SAMPLES = 2 * FRAME_LINES;  // a spectrum covers two frames

// Fixed-point factors have 28 fraction bits.
constexpr int32_t ToQ28(double factor) {
  return static_cast<int32_t>(factor * (1 << 28) + (factor < 0 ? -0.5 : 0.5));
}
constexpr int64_t RoundQ28(int64_t product) {
  return (product + (1 << 27)) >> 28;
}

struct Complex {
  int32_t re, im;

  Complex operator+(Complex other) const { return {re + other.re, im + other.im}; }
  Complex operator-(Complex other) const { return {re - other.re, im - other.im}; }
};

// The product with a factor in Q28.
inline Complex Rotate(Complex value, Complex factor) {
  const int64_t re = value.re, im = value.im;
  return {static_cast<int32_t>(RoundQ28(re * factor.re - im * factor.im)),
          static_cast<int32_t>(RoundQ28(re * factor.im + im * factor.re))};
}

// exp(-i * angle) in Q28.
Complex UnitRoot(double angle);

// An unscaled complex Fourier transform in fixed point; the size is a power of two.
class FixedFft {
 public:
  explicit FixedFft(int size);

  // Where input value `index` has to stand.
  int Slot(int index) const { return slots[index]; }
  void Run(std::span<Complex> values) const;

 private:
  std::vector<uint16_t> slots;
  std::vector<Complex> roots;
};

// Turns two frames into the spectrum that AAC codes: sine window, then 1024 lines of the MDCT.
class Mdct {
 public:
  Mdct();
  void Run(std::span<const int16_t, WINDOW_SAMPLES> samples, std::span<int32_t, FRAME_LINES> lines) const;

 private:
  FixedFft fft;
  std::vector<int32_t> window;
  std::vector<Complex> twiddles;
};

}  // namespace Sonvex
