// The library isn't asked here: a few bytes can make it copy gigabytes while it only opens a file.

#include <tiff.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

// The first directory of a file, in either byte order and with offsets of 4 or 8 bytes.
class TiffDirectory {
 public:
  explicit TiffDirectory(std::span<const std::byte> data)
      : data(data),
        bigEndian(ValueAt<char>(data, 0) == 'M'),
        offsetBytes(Number(2, 2) == TIFF_VERSION_BIG ? 8 : 4) {
    const uint64_t start = Number(offsetBytes, offsetBytes);
    const size_t countBytes = offsetBytes == 8 ? 8 : 2;
    if (start >= data.size()) return;
    first = start + countBytes;
    count = Number(start, countBytes);
    if (first > data.size() || count > (data.size() - first) / EntryBytes()) count = 0;
  }

  uint64_t Count() const { return count; }

  struct Entry {
    uint64_t tag;
    uint64_t count;  // as far as the file has room for the values
    size_t valueBytes;
    uint64_t start;
  };
  Entry At(uint64_t index) const {
    static constexpr uint8_t TYPE_BYTES[] = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 1, 1, 8, 8, 8};
    const uint64_t at = OffsetOf(index), value = at + 4 + offsetBytes;
    const size_t bytes = TYPE_BYTES[std::min<uint64_t>(Number(at + 2, 2), std::size(TYPE_BYTES) - 1)];
    const uint64_t values = std::min(Number(at + 4, offsetBytes), data.size() / bytes);
    return {Number(at, 2), values, bytes, values * bytes <= offsetBytes ? value : Number(value, offsetBytes)};
  }

  uint64_t OffsetOf(uint64_t index) const { return first + index * EntryBytes(); }

  // The first value of a tag; of the first entry, where the file has it twice.
  double Value(uint16_t tag, double absent) const {
    for (uint64_t i = 0; i < count; ++i) {
      if (const Entry entry = At(i); entry.tag == tag)
        return static_cast<double>(Number(entry.start, entry.valueBytes));
    }
    return absent;
  }

  // What the strips or tiles take of the file, counted again wherever they share bytes.
  double SumOfLengths(const Entry& lengths) const {
    double sum = 0;
    for (uint64_t i = 0; i < lengths.count; ++i)
      sum += std::min(Number(lengths.start + i * lengths.valueBytes, lengths.valueBytes), data.size());
    return sum;
  }

 private:
  size_t EntryBytes() const { return 4 + 2 * offsetBytes; }
  uint64_t Number(uint64_t at, size_t bytes) const {
    const auto value = ValueAt<uint64_t>(data, at);
    const size_t spare = 64 - 8 * bytes;
    return (bigEndian ? __builtin_bswap64(value) : value << spare) >> spare;
  }

  std::span<const std::byte> data;
  bool bigEndian;
  size_t offsetBytes;
  uint64_t first = 0;
  uint64_t count = 0;
};

// The others hold whole files of other formats, which have sizes of their own.
constexpr double PREDICTABLE_COMPRESSIONS[] = {
    COMPRESSION_NONE, COMPRESSION_CCITTRLE,      COMPRESSION_CCITTFAX3, COMPRESSION_CCITTFAX4,
    COMPRESSION_LZW,  COMPRESSION_ADOBE_DEFLATE, COMPRESSION_DEFLATE,   COMPRESSION_PACKBITS};

// The library copies the values of every tag, and sorts its table anew for each tag that it doesn't know.
void AddCostOfTags(const TiffDirectory& directory, PictureHeader& header) {
  bool summed = false;
  for (uint64_t i = 0; i < directory.Count(); ++i) {
    const TiffDirectory::Entry entry = directory.At(i);
    header.bytes += 16.0 * entry.count;
    header.nanoseconds += 20.0 * entry.count + 100.0 * (directory.Count() + 200);
    if (entry.tag != TIFFTAG_STRIPBYTECOUNTS && entry.tag != TIFFTAG_TILEBYTECOUNTS) continue;
    if (std::exchange(summed, true)) return header.SetCostUnknown();
    header.nanoseconds += 50 * directory.SumOfLengths(entry);
  }
  if (!summed) header.SetCostUnknown();  // the library guesses the lengths
}

}  // namespace

std::vector<size_t> FindTiffProfiles(std::span<const std::byte> data) {
  constexpr uint64_t PROFILES[] = {TIFFTAG_XMLPACKET, TIFFTAG_RICHTIFFIPTC, TIFFTAG_PHOTOSHOP,
                                   TIFFTAG_ICCPROFILE};
  const TiffDirectory directory(data);
  std::vector<size_t> labels;
  for (uint64_t i = 0; i < directory.Count(); ++i) {
    if (std::ranges::count(PROFILES, directory.At(i).tag))
      labels.insert(labels.end(), {directory.OffsetOf(i), directory.OffsetOf(i) + 1});
  }
  return labels;
}

Result ReadTiffHeader(std::span<const std::byte> data, PictureHeader& header) {
  const TiffDirectory directory(data);
  const auto positive = [&](uint16_t tag) { return std::max(directory.Value(tag, 1), 1.0); };
  const double width = directory.Value(TIFFTAG_IMAGEWIDTH, 0),
               height = directory.Value(TIFFTAG_IMAGELENGTH, 0);
  if (std::min(width, height) < 1 || std::max(width, height) > UINT32_MAX) return QV_E_FAIL;
  header = {static_cast<int64_t>(width), static_cast<int64_t>(height)};
  header.AddForEachPixel(8, 15);  // with the library's colours, or of 16 bits a channel
  AddCostOfTags(directory, header);

  // Tiles are decoded whole, however little of them the picture shows. A strip is a tile as wide as the
  // picture.
  const bool tiled =
      directory.Value(TIFFTAG_TILEWIDTH, -1) >= 0 || directory.Value(TIFFTAG_TILELENGTH, -1) >= 0;
  const double stripRows = std::max(directory.Value(TIFFTAG_ROWSPERSTRIP, height), 1.0);
  const double blockWidth = std::max(directory.Value(TIFFTAG_TILEWIDTH, width), 1.0);
  const double blockHeight =
      std::max(directory.Value(TIFFTAG_TILELENGTH, tiled ? stripRows : std::min(stripRows, height)), 1.0);
  const double samples = positive(TIFFTAG_SAMPLESPERPIXEL);
  const double blocks =
      std::ceil(width / blockWidth) * std::ceil(height / blockHeight) * positive(TIFFTAG_IMAGEDEPTH);
  const double blockBytes = blockWidth * blockHeight * positive(TIFFTAG_TILEDEPTH) * samples *
                            std::ceil(positive(TIFFTAG_BITSPERSAMPLE) / 8);
  header.bytes += blockBytes + 16 * blocks * samples + 16 * blockWidth;
  header.nanoseconds += 200'000 + blocks * (8 * blockBytes + 2000 * samples);
  if (std::ranges::count(PREDICTABLE_COMPRESSIONS, directory.Value(TIFFTAG_COMPRESSION, COMPRESSION_NONE)) ==
      0)
    header.SetCostUnknown();
  return QV_S_OK;
}

}  // namespace QV
