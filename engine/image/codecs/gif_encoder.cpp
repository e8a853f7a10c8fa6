/*
 * Writes a picture as a GIF with one frame and at most 256 colours. CountColours numbers the
 * colours as it passes over the pixels; if they fit, WriteGif stores them unchanged. Otherwise
 * colours are chosen from a sample, Dither replaces the pixels of the reduced picture by them, and
 * the count starts afresh. WriteGif looks up the numbers of the count before it, so the same
 * pixels must have passed through the same ColourNumbers.
 */
#include <gif_lib.h>

#include <algorithm>
#include <array>
#include <limits>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

constexpr size_t MOST_COLOURS = 256;

// Closing writes the byte that ends the file, so the vector given to EGifOpen has to outlive the
// handle.
struct FinishGif {
  void operator()(GifFileType* gif) const { EGifCloseFile(gif, nullptr); }
};
struct FreeColourMap {
  void operator()(ColorMapObject* map) const { GifFreeMapObject(map); }
};

// A return of 0 makes the library report the write as failed.
int WriteBytes(GifFileType* gif, const GifByteType* source, int length) {
  auto& bytes = *static_cast<std::vector<std::byte>*>(gif->UserData);
  return AppendBytes(bytes, source, static_cast<size_t>(length)) ? length : 0;
}

// Numbers a picture's colours as they come. All that is transparent counts as one.
class ColourNumbers {
 public:
  static constexpr uint32_t CLEAR = 1 << 24;

  explicit ColourNumbers(const CPixelBuffer& picture) : hasAlpha(picture.format == PF_BGRA8) {}

  // A new colour gets the count so far as its number: 0, 1, 2 and so on. While neighbours have the
  // same colour, last spares a lookup; it starts with a value above CLEAR, which no pixel gives.
  size_t operator()(const uint8_t* pixel) {
    const uint32_t colour = hasAlpha && pixel[3] < 128 ? CLEAR : pixel[0] | pixel[1] << 8 | pixel[2] << 16;
    if (colour != last.first) last = *numbers.try_emplace(colour, numbers.size()).first;
    return last.second;
  }
  const std::unordered_map<uint32_t, size_t>& All() const { return numbers; }

 private:
  bool hasAlpha;
  std::unordered_map<uint32_t, size_t> numbers;
  std::pair<uint32_t, size_t> last{std::numeric_limits<uint32_t>::max(), 0};
};

bool CountColours(const CPixelBuffer& picture, ColourNumbers& numbers) {
  for (int32_t y = 0; y < picture.height; ++y) {
    const uint8_t* pixel = picture.Row(y);
    for (int32_t x = 0; x < picture.width; ++x, pixel += picture.bytesPerPixel) {
      // The 257th colour gets number 256, which no longer fits a pixel's byte.
      if (numbers(pixel) >= MOST_COLOURS) return false;
    }
  }
  return true;
}

// Some pixels from all over the picture.
Result TakeSample(const CPixelBuffer& picture, CPixelBuffer& sample) {
  constexpr int64_t SIDE = 509;  // a prime: no pattern repeats in step with it
  if (const Result result = AllocatePicture(sample, SIDE, SIDE, picture.format); result.Failed())
    return result;
  const int64_t pixels = int64_t{picture.width} * picture.height;
  uint8_t* to = sample.data;
  for (int64_t i = 0; i < SIDE * SIDE; ++i) {
    // Spreads the sample evenly. In a picture of 1000 by 1000, i = 500 gives 500 * 1000000 /
    // 259081 = 1929, which is column 929 of row 1. A small picture gives some pixels more than
    // once.
    const int64_t from = i * pixels / (SIDE * SIDE);
    const uint8_t* row = picture.Row(static_cast<int32_t>(from / picture.width));
    to = std::copy_n(row + from % picture.width * picture.bytesPerPixel, picture.bytesPerPixel, to);
  }
  return QV_S_OK;
}

using Channels = std::array<int, 3>;

// Compares by the sum of squared differences; the first of equally near colours wins. Without
// colours the answer is null, so Dither must be given some.
const uint8_t* FindNearest(std::span<const uint8_t> colours, const Channels& wanted) {
  const uint8_t* nearest = nullptr;
  int least = std::numeric_limits<int>::max();
  for (size_t i = 0; i < colours.size(); i += 3) {
    int distance = 0;
    for (size_t c = 0; c < 3; ++c) distance += (colours[i + c] - wanted[c]) * (colours[i + c] - wanted[c]);
    if (distance < least) nearest = &colours[i];
    least = std::min(distance, least);
  }
  return nearest;
}

// Gives each pixel the nearest of the colours. The pixels behind it and below make up for the difference, by
// the shares of Floyd and Steinberg.
void Dither(const CPixelBuffer& picture, std::span<const uint8_t> colours) {
  std::vector<const uint8_t*> nearest(1 << 18);  // by the 6 high bits of each channel
  // A spare entry at either end lets shares go to x - 1 and x + 1 without a check at the borders.
  std::vector<Channels> owed(static_cast<size_t>(picture.width) + 2), owedBelow(owed);  // in sixteenths
  for (int32_t y = 0; y < picture.height; ++y) {
    uint8_t* pixel = picture.Row(y);
    for (size_t x = 1; x <= static_cast<size_t>(picture.width); ++x, pixel += picture.bytesPerPixel) {
      Channels wanted;
      size_t key = 0;
      for (size_t c = 0; c < 3; ++c) {
        wanted[c] = std::clamp(pixel[c] + owed[x][c] / 16, 0, 255);
        key = key << 6 | wanted[c] >> 2;
      }
      // The first colour with a key decides for all that share it, so there is at most one search
      // for each key.
      if (!nearest[key]) nearest[key] = FindNearest(colours, wanted);
      for (size_t c = 0; c < 3; ++c) {
        pixel[c] = nearest[key][c];
        // A wanted 100 that gets 84 leaves 16: the pixel to the right is owed 7 of it, those below
        // 3, 5 and 1.
        const int difference = wanted[c] - pixel[c];
        owed[x + 1][c] += 7 * difference;
        owedBelow[x - 1][c] += 3 * difference;
        owedBelow[x][c] += 5 * difference;
        owedBelow[x + 1][c] += difference;
      }
    }
    // What was owed below is now owed in the next row, and the row after that starts with nothing.
    owed.swap(owedBelow);
    std::ranges::fill(owedBelow, Channels{});
  }
}

Result WriteGif(const CPixelBuffer& picture, ColourNumbers& numbers, std::vector<std::byte>& bytes) {
  const std::unique_ptr<ColorMapObject, FreeColourMap> map(GifMakeMapObject(MOST_COLOURS, nullptr));
  const std::unique_ptr<GifFileType, FinishGif> gif(EGifOpen(&bytes, WriteBytes, nullptr));
  if (!map || !gif) return QV_E_OUTOFMEMORY;
  GraphicsControlBlock control{};
  control.TransparentColor = NO_TRANSPARENT_COLOR;
  for (const auto& [colour, number] : numbers.All()) {
    if (colour == ColourNumbers::CLEAR) control.TransparentColor = static_cast<int>(number);
    else map->Colors[number] = {GifByteType(colour >> 16), GifByteType(colour >> 8), GifByteType(colour)};
  }
  GifByteType extension[4];
  EGifGCBToExtension(&control, extension);
  // Has to come before the screen description, which writes the version; the extension needs
  // GIF89a.
  EGifSetGifVersion(gif.get(), true);
  bool written = EGifPutScreenDesc(gif.get(), picture.width, picture.height, 8, 0, map.get()) &&
                 EGifPutExtension(gif.get(), GRAPHICS_EXT_FUNC_CODE, sizeof extension, extension) &&
                 EGifPutImageDesc(gif.get(), 0, 0, picture.width, picture.height, false, nullptr);
  std::vector<GifPixelType> line(static_cast<size_t>(picture.width));
  for (int32_t y = 0; written && y < picture.height; ++y) {
    const uint8_t* pixel = picture.Row(y);
    for (GifPixelType& number : line) {
      number = static_cast<GifPixelType>(numbers(pixel));
      pixel += picture.bytesPerPixel;
    }
    written = EGifPutLine(gif.get(), line.data(), picture.width);
  }
  return written ? QV_S_OK : QV_E_OUTOFMEMORY;
}

}  // namespace

Result EncodeGifImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  // GIF stores sizes in 16 bits, so 65535 passes and 65536 fails.
  if (std::max(buffer.width, buffer.height) > UINT16_MAX) return QV_E_FAIL;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  ColourNumbers numbers(buffer);
  if (CountColours(buffer, numbers)) return WriteGif(buffer, numbers, bytes);

  CPixelBuffer sample, reduced = buffer;
  const PixelMap reducedMap(reduced);
  if (reducedMap.Failed()) return reducedMap.GetResult();
  if (const Result result = TakeSample(buffer, sample); result.Failed()) return result;
  const std::vector<uint8_t> colours = ChooseColours(sample, MOST_COLOURS - 1);  // and transparency
  if (colours.empty()) return QV_E_FAIL;
  Dither(reduced, colours);
  // The count that failed left the original colours in numbers, so the reduced picture needs a
  // fresh start.
  numbers = ColourNumbers(reduced);
  return CountColours(reduced, numbers) ? WriteGif(reduced, numbers, bytes) : QV_E_FAIL;
}

}  // namespace QV
