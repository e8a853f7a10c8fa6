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

Mdct::Mdct() : fft(FRAME_LINES / 2), window(WINDOW_SAMPLES), twiddles(FRAME_LINES / 2) {
  for (int i = 0; i < WINDOW_SAMPLES; ++i) window[i] = ToQ28(std::sin(pi * (i + 0.5) / WINDOW_SAMPLES));
  for (int i = 0; i < FRAME_LINES / 2; ++i) twiddles[i] = UnitRoot(pi * (i + 0.125) / FRAME_LINES);
}

void Mdct::Run(std::span<const int16_t, WINDOW_SAMPLES> samples,
               std::span<int32_t, FRAME_LINES> lines) const {
  constexpr int QUARTER = FRAME_LINES / 2;
  const auto windowed = [&](int i) {
    return static_cast<int32_t>(RoundQ28(static_cast<int64_t>(samples[i]) * window[i]));
  };
  // The window's four quarters fold into one frame, whose even values (from the front) and odd ones (from the
  // back) are the two parts of a complex number.
  const auto folded = [&](int i) {
    return i < QUARTER ? -windowed(3 * QUARTER - 1 - i) - windowed(3 * QUARTER + i)
                       : windowed(i - QUARTER) - windowed(3 * QUARTER - 1 - i);
  };
  std::array<Complex, QUARTER> work;
  for (int i = 0; i < QUARTER; ++i) {
    work[fft.Slot(i)] = Rotate({folded(2 * i), folded(FRAME_LINES - 1 - 2 * i)}, twiddles[i]);
  }
  fft.Run(work);
  for (int i = 0; i < QUARTER; ++i) {
    const Complex line = Rotate(work[i], twiddles[i]);
    lines[2 * i] = 2 * line.re;
    lines[FRAME_LINES - 1 - 2 * i] = -2 * line.im;
  }
}

}  // namespace Sonvex
