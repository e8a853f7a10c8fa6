#include <algorithm>
#include <array>
#include <bit>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

// Red, green and blue with one exponent for all three, whose bias is 128.
using Rgbe = std::array<uint8_t, 4>;

constexpr std::string_view FORMAT_LINE = "FORMAT=32-bit_rle_rgbe";

// Rows of other widths are always stored flat: all bytes of a pixel, then the next pixel.
constexpr bool HasRunLengths(int32_t width) {
  return width >= 8 && width <= 32767;
}

// What a mantissa's last bit is worth, for each exponent byte.
constexpr std::array<float, 256> UNITS = [] {
  std::array<float, 256> units{};
  double unit = 1;
  for (int i = 0; i < 135; ++i) unit /= 2;
  for (size_t exponent = 1; exponent < units.size(); ++exponent, unit *= 2)
    units[exponent] = static_cast<float>(unit);
  return units;
}();

void RgbeToFloat(const Rgbe& rgbe, uint8_t* pixel) {
  const float unit = UNITS[rgbe[3]];
  const float channels[] = {rgbe[0] * unit, rgbe[1] * unit, rgbe[2] * unit};
  std::memcpy(pixel, channels, sizeof(channels));
}

// What the format can't hold gets the nearest value that it can; no number is 0.
Rgbe FloatToRgbe(const uint8_t* pixel) {
  constexpr float MOST = 0x1.fep126f;
  std::array<float, 3> channels;
  std::memcpy(channels.data(), pixel, sizeof(channels));
  for (float& channel : channels) channel = channel > 0 ? std::min(channel, MOST) : 0;
  const float largest = std::ranges::max(channels);
  if (largest < 1e-32) return {};
  // The largest channel is between 0.5 and 1 times 2^exponent, and gets a mantissa of 128 to 255.
  const int exponent = static_cast<int>(std::bit_cast<uint32_t>(largest) >> 23) - 126;
  const auto scale = std::bit_cast<float>(static_cast<uint32_t>(127 + 8 - exponent) << 23);
  return {static_cast<uint8_t>(channels[0] * scale), static_cast<uint8_t>(channels[1] * scale),
          static_cast<uint8_t>(channels[2] * scale), static_cast<uint8_t>(exponent + 128)};
}

class Reader {
 public:
  explicit Reader(std::span<const std::byte> data)
      : rest(reinterpret_cast<const char*>(data.data()), data.size()) {}

  bool ReadRgbeHeader(int32_t& width, int32_t& height);
  bool ReadRgbePixelsRle(const CPixelBuffer& buffer);

 private:
  std::optional<std::string> ReadLine();
  std::optional<Rgbe> ReadPixel();
  bool ReadRgbePixels(const CPixelBuffer& buffer, int32_t firstRow, const Rgbe* firstPixel);
  bool ReadRgbeBytesRle(std::span<uint8_t> row);

  std::string_view rest;
};

// Lines hold at most 127 characters.
std::optional<std::string> Reader::ReadLine() {
  const size_t length = std::min(rest.find('\n'), rest.size());
  if (rest.empty() || length > 127) return std::nullopt;
  std::string line(rest.substr(0, length));
  rest.remove_prefix(std::min(length + 1, rest.size()));
  return line;
}

// Gamma and exposure don't change the pixels, so every line but the format and the size is skipped.
bool Reader::ReadRgbeHeader(int32_t& width, int32_t& height) {
  std::optional<std::string> line = ReadLine();
  for (; line && *line != FORMAT_LINE; line = ReadLine()) {
    if (line->empty()) return false;
  }
  while (line && (line = ReadLine())) {
    if (std::sscanf(line->c_str(), "-Y %d +X %d", &height, &width) == 2) return true;
  }
  return false;
}

// The last pixel may lack some of its bytes.
std::optional<Rgbe> Reader::ReadPixel() {
  if (rest.empty()) return std::nullopt;
  Rgbe pixel{};
  rest.remove_prefix(rest.copy(reinterpret_cast<char*>(pixel.data()), pixel.size()));
  return pixel;
}

bool Reader::ReadRgbePixels(const CPixelBuffer& buffer, int32_t firstRow, const Rgbe* firstPixel) {
  for (int32_t y = firstRow; y < buffer.height; ++y) {
    for (int32_t x = 0; x < buffer.width; ++x) {
      const std::optional<Rgbe> pixel = firstPixel ? *firstPixel : ReadPixel();
      if (!pixel) return false;
      firstPixel = nullptr;
      RgbeToFloat(*pixel, buffer.Row(y) + size_t(x) * 12);
    }
  }
  return true;
}

// Packets: 128 + n and a byte that comes n times, or n and n bytes.
bool Reader::ReadRgbeBytesRle(std::span<uint8_t> row) {
  while (!row.empty()) {
    if (rest.size() < 2) return false;
    const auto code = static_cast<uint8_t>(rest[0]);
    const bool run = code > 128;
    const size_t count = run ? code - 128u : code;
    if (count == 0 || count > row.size()) return false;
    if (run) {
      std::memset(row.data(), rest[1], count);
    } else if (rest.copy(reinterpret_cast<char*>(row.data()), count, 1) < count) {
      return false;
    }
    rest.remove_prefix(run ? 2 : 1 + count);
    row = row.subspan(count);
  }
  return true;
}

bool Reader::ReadRgbePixelsRle(const CPixelBuffer& buffer) {
  if (!HasRunLengths(buffer.width)) return ReadRgbePixels(buffer, 0, nullptr);
  const auto width = static_cast<size_t>(buffer.width);
  std::vector<uint8_t> components(4 * width);
  for (int32_t y = 0; y < buffer.height; ++y) {
    const std::optional<Rgbe> start = ReadPixel();
    if (!start) return false;
    const Rgbe& mark = *start;
    if (mark[0] != 2 || mark[1] != 2 || mark[2] >= 128) return ReadRgbePixels(buffer, y, &mark);
    if (size_t{mark[2]} * 256 + mark[3] != width) return false;
    for (size_t i = 0; i < 4; ++i) {
      if (!ReadRgbeBytesRle(std::span(components).subspan(i * width, width))) return false;
    }
    for (size_t x = 0; x < width; ++x) {
      const uint8_t* mantissa = &components[x];
      RgbeToFloat({mantissa[0], mantissa[width], mantissa[2 * width], mantissa[3 * width]},
                  buffer.Row(y) + x * 12);
    }
  }
  return true;
}

void Write(std::vector<std::byte>& bytes, std::span<const uint8_t> more) {
  const auto raw = std::as_bytes(more);
  bytes.insert(bytes.end(), raw.begin(), raw.end());
}

void WriteRun(std::vector<std::byte>& bytes, size_t length, uint8_t value) {
  const uint8_t packet[] = {static_cast<uint8_t>(128 + length), value};
  Write(bytes, packet);
}

// How often the first byte comes in a row, as far as one packet can say.
size_t RunLength(std::span<const uint8_t> row) {
  const size_t most = std::min<size_t>(row.size(), 127);
  size_t length = 1;
  while (length < most && row[length] == row[0]) ++length;
  return length;
}

// Runs of four and more bytes get a packet of their own, and so does a shorter one that stands alone before
// such a run. Everything else is stored as it is.
void WriteRgbeBytesRle(std::vector<std::byte>& bytes, std::span<const uint8_t> row) {
  constexpr size_t LEAST_RUN = 4, MOST_LITERALS = 128;
  while (!row.empty()) {
    size_t start = 0, run = 0, shortRun = 0;
    while (start < row.size() && (run = RunLength(row.subspan(start))) < LEAST_RUN) {
      start += run;
      shortRun = run;
    }
    if (shortRun > 1 && shortRun == start) {
      WriteRun(bytes, shortRun, row[0]);
    } else {
      for (size_t from = 0; from < start; from += MOST_LITERALS) {
        const size_t count = std::min(start - from, MOST_LITERALS);
        bytes.push_back(static_cast<std::byte>(count));
        Write(bytes, row.subspan(from, count));
      }
    }
    row = row.subspan(start);
    if (row.empty()) return;
    WriteRun(bytes, run, row[0]);
    row = row.subspan(run);
  }
}

void WriteRgbeHeader(std::vector<std::byte>& bytes, int32_t width, int32_t height) {
  const std::string header = "#?RADIANCE\n" + std::string(FORMAT_LINE) + "\n\n-Y " + std::to_string(height) +
                             " +X " + std::to_string(width) + "\n";
  Write(bytes, std::span(reinterpret_cast<const uint8_t*>(header.data()), header.size()));
}

void WriteRgbePixelsRle(std::vector<std::byte>& bytes, const CPixelBuffer& buffer) {
  const auto width = static_cast<size_t>(buffer.width);
  const uint8_t mark[] = {2, 2, static_cast<uint8_t>(width / 256), static_cast<uint8_t>(width % 256)};
  std::vector<uint8_t> components(4 * width);
  for (int32_t y = 0; y < buffer.height; ++y) {
    for (size_t x = 0; x < width; ++x) {
      const Rgbe pixel = FloatToRgbe(buffer.Row(y) + x * 12);
      if (!HasRunLengths(buffer.width)) Write(bytes, pixel);
      for (size_t i = 0; i < 4; ++i) components[i * width + x] = pixel[i];
    }
    if (!HasRunLengths(buffer.width)) continue;
    Write(bytes, mark);
    for (size_t i = 0; i < 4; ++i) WriteRgbeBytesRle(bytes, std::span(components).subspan(i * width, width));
  }
}

}  // namespace

Result ReadHdrHeader(std::span<const std::byte> data, PictureHeader& header) {
  int32_t width, height;
  if (!Reader(data).ReadRgbeHeader(width, height)) return QV_E_FILEIO;
  header = {width, height};
  header.AddForEachPixel(12, 15);
  return QV_S_OK;
}

Result DecodeHdrImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  Reader reader(data);
  int32_t width, height;
  if (!reader.ReadRgbeHeader(width, height)) return QV_E_FILEIO;
  const Result allocated = AllocatePicture(buffer, width, height, PF_RGB_FLOAT);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  return reader.ReadRgbePixelsRle(buffer) ? QV_S_OK : QV_E_FILEIO;
}

Result EncodeHdrImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  WriteRgbeHeader(bytes, buffer.width, buffer.height);
  WriteRgbePixelsRle(bytes, buffer);
  return QV_S_OK;
}

}  // namespace QV
