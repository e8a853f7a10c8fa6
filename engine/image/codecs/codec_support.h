#pragma once

#include <algorithm>
#include <csetjmp>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <utility>
#include <vector>

#include "base/byte_source.h"
#include "base/result.h"
#include "engine/image/pixel_buffer.h"

namespace QV {

// Refuses a size that no real picture has.
Result CheckPictureSize(int64_t width, int64_t height);

// Gives the buffer the shape of a picture from outside, if its size passes that check. Its pixels are
// undefined.
Result AllocatePicture(CPixelBuffer& buffer, int64_t width, int64_t height, EPixelFormat format);

// What every codec for colours takes.
inline constexpr EPixelFormat COLOUR_PIXELS[] = {PF_BGR8, PF_BGRA8};

// Gives `converted` the source's picture in one of these formats, whatever its own. QV_S_FALSE, and nothing
// done, when it is in one of them already.
Result ConvertToAnyOf(std::span<const EPixelFormat> formats, const CPixelBuffer& source,
                      CPixelBuffer& converted);

// For the callbacks of C libraries, through which no exception may pass: false when memory is out.
bool AppendBytes(std::vector<std::byte>& bytes, const void* data, size_t length) noexcept;

// Density units of image files, and the resolution that JPEG and TIFF keep in a pixel buffer.
enum : int { DENSITY_INCH = 1, DENSITY_CENTIMETRE = 2 };
int32_t DensityToDotsPerMetre(float density, int unit);
int32_t DotsPerMetreToDensity(int32_t dots, int unit);

// The other codecs keep dots per inch there.
inline constexpr int32_t UNKNOWN_DPI = 300;
int32_t DotsPerCentimetreToInch(double dots);

// Calls into a C library that can't go on after an error: its error callback calls Leave(), and Run() answers
// false. Nothing that is made inside may need a destructor.
class LibraryCalls {
 public:
  template <typename Calls>
  bool Run(Calls&& calls) {
    if (setjmp(target) != 0) return false;
    std::forward<Calls>(calls)();
    return true;
  }
  [[noreturn]] void Leave() { longjmp(target, 1); }

 private:
  jmp_buf target;
};

}  // namespace QV
