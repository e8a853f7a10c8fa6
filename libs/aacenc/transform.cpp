#include "libs/aacenc/transform.h"

#include <array>
#include <bit>
#include <cmath>
#include <numbers>

namespace Sonvex {

using std::numbers::pi;

Complex UnitRoot(double angle) {
  return {ToQ28(std::cos(angle)), ToQ28(-std::sin(angle))};
}

FixedFft::FixedFft(int size) : slots(size), roots(size) {
  const int bits = std::countr_zero(static_cast<unsigned>(size));
  for (int i = 0; i < size; ++i) {
    for (int bit = 0; bit < bits; ++bit) slots[i] |= (i >> bit & 1) << (bits - 1 - bit);
    roots[i] = UnitRoot(2 * pi * i / size);
  }
}

void FixedFft::Run(std::span<Complex> values) const {
  const int size = static_cast<int>(values.size());
  int quarter = 1;
  if (std::countr_zero(values.size()) % 2 != 0) {
    for (int i = 0; i < size; i += 2) {
      const Complex first = values[i], second = values[i + 1];
      values[i] = first + second;
      values[i + 1] = first - second;
    }
    quarter = 2;
  }
  // Each pass joins four transforms into one.
  for (; quarter < size; quarter *= 4) {
    const int rootStep = size / 4 / quarter;
    for (int start = 0; start < size; start += 4 * quarter) {
      for (int i = 0; i < quarter; ++i) {
        Complex* const value = &values[start + i];
        Complex a = value[0], b = value[quarter], c = value[2 * quarter], d = value[3 * quarter];
        if (i != 0) {
          b = Rotate(b, roots[2 * i * rootStep]);
          c = Rotate(c, roots[i * rootStep]);
          d = Rotate(d, roots[3 * i * rootStep]);
        }
        const Complex sum = c + d, difference = c - d, turned{difference.im, -difference.re};
        value[0] = a + b + sum;
        value[quarter] = a - b + turned;
        value[2 * quarter] = a + b - sum;
        value[3 * quarter] = a - b - turned;
      }
    }
  }
}

Mdct::Mdct() : fft(kFrameLines / 2), window(kWindowSamples), twiddles(kFrameLines / 2) {
  for (int i = 0; i < kWindowSamples; ++i) window[i] = ToQ28(std::sin(pi * (i + 0.5) / kWindowSamples));
  for (int i = 0; i < kFrameLines / 2; ++i) twiddles[i] = UnitRoot(pi * (i + 0.125) / kFrameLines);
}

void Mdct::Run(std::span<const int16_t, kWindowSamples> samples,
               std::span<int32_t, kFrameLines> lines) const {
  constexpr int kQuarter = kFrameLines / 2;
  const auto windowed = [&](int i) {
    return static_cast<int32_t>(RoundQ28(static_cast<int64_t>(samples[i]) * window[i]));
  };
  // The window's four quarters fold into one frame, whose even values (from the front) and odd ones (from the
  // back) are the two parts of a complex number.
  const auto folded = [&](int i) {
    return i < kQuarter ? -windowed(3 * kQuarter - 1 - i) - windowed(3 * kQuarter + i)
                        : windowed(i - kQuarter) - windowed(3 * kQuarter - 1 - i);
  };
  std::array<Complex, kQuarter> work;
  for (int i = 0; i < kQuarter; ++i) {
    work[fft.Slot(i)] = Rotate({folded(2 * i), folded(kFrameLines - 1 - 2 * i)}, twiddles[i]);
  }
  fft.Run(work);
  for (int i = 0; i < kQuarter; ++i) {
    const Complex line = Rotate(work[i], twiddles[i]);
    lines[2 * i] = 2 * line.re;
    lines[kFrameLines - 1 - 2 * i] = -2 * line.im;
  }
}

}  // namespace Sonvex
