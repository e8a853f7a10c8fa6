/*
 * Measures, decodes and takes apart GIF data held in memory. The header reader, the profile finder
 * and the decoder each open giflib on a span that ReadBytes shrinks as the library reads, so what
 * is left of the span tells how far it got. FindPicture then brings the library to the first
 * picture; later ones are not decoded. ReadRows has to follow on the same handle, since the
 * library reads forwards. SplitGif does without the library: it walks the blocks itself and hands
 * out a file for each frame.
 */
#include <gif_lib.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <memory>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

using Colour = std::array<uint8_t, 3>;  // blue, green, red

struct CloseGif {
  void operator()(GifFileType* gif) const { DGifCloseFile(gif, nullptr); }
};

// UserData points to the caller's own span, which must outlive the handle. Near the end the
// library gets fewer bytes than it asked for and takes that as a failed read.
int ReadBytes(GifFileType* gif, GifByteType* target, int length) {
  auto& data = *static_cast<std::span<const std::byte>*>(gif->UserData);
  const size_t count = std::min(data.size(), static_cast<size_t>(length));
  std::memcpy(target, data.data(), count);
  data = data.subspan(count);
  return static_cast<int>(count);
}

// Told of an extension when its first block has been read, which starts with its length; null without one.
using MeetExtension = std::function<void(int code, const GifByteType* block)>;

// Goes to the first picture, past everything else that the file holds.
bool FindPicture(GifFileType* gif, const MeetExtension& meet = {}) {
  GifRecordType type;
  while (DGifGetRecordType(gif, &type) == GIF_OK) {
    if (type == IMAGE_DESC_RECORD_TYPE) return DGifGetImageDesc(gif) == GIF_OK;
    if (type == TERMINATE_RECORD_TYPE) return false;
    int code = 0;
    GifByteType* block = nullptr;
    if (type == EXTENSION_RECORD_TYPE && DGifGetExtension(gif, &code, &block) != GIF_OK) return false;
    // Comes before the loop below, because reading the next block overwrites this one in the
    // library's buffer.
    if (meet) meet(code, block);
    while (block) {
      if (DGifGetExtensionNext(gif, &block) != GIF_OK) return false;
    }
  }
  return false;
}

// There are 256 entries whatever the map holds, so each pixel byte is a valid index. Those that
// the map lacks stay black, as do all of them without a map.
std::array<Colour, 256> Colours(const ColorMapObject* map) {
  std::array<Colour, 256> colours{};
  for (int i = 0; map && i < std::min(map->ColorCount, 256); ++i) {
    colours[i] = {map->Colors[i].Blue, map->Colors[i].Green, map->Colors[i].Red};
  }
  return colours;
}

// Reads the picture's rows into their place on the canvas. One that is damaged further down shows what comes
// before; false when that is nothing.
bool ReadRows(GifFileType* gif, const CPixelBuffer& canvas) {
  struct Pass {
    int first, step;
  };
  static constexpr Pass PLAIN[] = {{0, 1}};
  static constexpr Pass INTERLACED[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  const GifImageDesc& picture = gif->Image;
  const std::array<Colour, 256> colours = Colours(picture.ColorMap ? picture.ColorMap : gif->SColorMap);
  std::vector<GifPixelType> line(static_cast<size_t>(picture.Width));
  int rowsRead = 0;
  bool damaged = false;
  // Interlaced rows are stored in four passes. With a height of 10 they come as 0 and 8, then 4,
  // then 2 and 6, then the odd ones.
  for (const Pass& pass :
       picture.Interlace ? std::span<const Pass>(INTERLACED) : std::span<const Pass>(PLAIN)) {
    for (int y = pass.first; y < picture.Height; y += pass.step) {
      // Once a line has failed, the library is not asked again. The rows that remain are still
      // written, with the background's index.
      damaged = damaged || DGifGetLine(gif, line.data(), picture.Width) != GIF_OK;
      if (damaged && rowsRead == 0) return false;
      if (damaged) std::ranges::fill(line, static_cast<GifPixelType>(gif->SBackGroundColor));
      else ++rowsRead;
      uint8_t* pixel = canvas.Row(picture.Top + y) + 3 * picture.Left;
      for (const GifPixelType index : line) {
        std::memcpy(pixel, colours[index].data(), 3);
        pixel += 3;
      }
    }
  }
  return true;
}

}  // namespace

Result SplitGif(std::span<const std::byte> data, const TakeFile& take) {
  const auto byteAt = [&](size_t offset) { return ValueAt<uint8_t>(data, offset); };
  // The bytes of a colour table, from the flags at an offset: 3 for each of 2^(n + 1) colours.
  // Flags of 0x91 give n = 1 and 6 << 1 = 12 bytes, which is 4 colours.
  const auto coloursAt = [&](size_t flags) { return byteAt(flags) & 0x80 ? 6 << (byteAt(flags) & 7) : 0; };
  const auto part = [&](size_t from, size_t to) { return data.subspan(from, to - from); };
  const size_t start = std::min<size_t>(13 + coloursAt(10), data.size());
  constexpr size_t CONTROL_BYTES = 8;
  std::span<const std::byte> control;  // of the last frame that has one: it holds for those without
  std::vector<std::byte> file;
  const auto append = [&](std::span<const std::byte> bytes) {
    file.insert(file.end(), bytes.begin(), bytes.end());
  };
  append(part(0, start));
  Result result = QV_E_FILEIO;  // without a frame
  for (size_t at = start; at < data.size() && byteAt(at) != ';';) {
    const size_t block = at;
    const uint8_t kind = byteAt(at++);
    // After the comma come 9 bytes of description, the last of them the flags, then the local
    // colour table and one byte of code size.
    if (kind == ',') at += 10 + coloursAt(at + 8);
    if (kind == '!') ++at;
    if (kind == ',' || kind == '!') {
      while (byteAt(at) != 0) at += 1 + byteAt(at);
      at = std::min(at + 1, data.size());
    }
    append(part(block, at));
    const bool isControl = kind == '!' && byteAt(block + 1) == GRAPHICS_EXT_FUNC_CODE;
    if (isControl && at - block == CONTROL_BYTES) control = part(block, at);
    if (kind != ',') continue;
    if (at < data.size()) file.push_back(std::byte{';'});
    result = take(file);
    if (result.Failed()) return result;
    file.clear();
    append(part(0, start));
    append(control);
    // The file holds the header and this control block by now. The block's fourth byte has the
    // flags, and bit 0 says that there is a transparent colour.
    if (!control.empty()) file[start + 3] &= std::byte{0xFE};  // except for its transparency
  }
  return result;
}

Result ReadGifHeader(std::span<const std::byte> data, PictureHeader& header) {
  const std::unique_ptr<GifFileType, CloseGif> gif(DGifOpen(&data, ReadBytes, nullptr));
  bool emptyExtension = false;
  const auto meet = [&](int, const GifByteType* block) { emptyExtension |= !block; };
  if (!gif || !FindPicture(gif.get(), meet)) return QV_E_FAIL;
  const GifImageDesc& picture = gif->Image;
  // A picture may stick out of the screen: 20 wide at left 90 on a screen of 100 makes a width of
  // 110.
  header = {std::max(gif->SWidth, picture.Left + picture.Width),
            std::max(gif->SHeight, picture.Top + picture.Height)};
  header.AddForEachPixel(3, 15);

  // Every code may clear the library's table. They have one bit more than the byte that was read last says.
  header.nanoseconds += 500.0 * 8 * data.size() / (std::to_integer<int>(data.data()[-1]) + 1);

  if constexpr (OLDER_REVISION) {  // its library gives the picture without the canvas
    header.width = picture.Width;
    header.height = picture.Height;
    if (emptyExtension) header.SetCostUnknown();  // it reads on there, and may find another picture
  }
  return QV_S_OK;
}

std::vector<size_t> FindGifProfiles(std::span<const std::byte> data) {
  std::vector<size_t> labels;
  std::span<const std::byte> rest = data;
  const std::unique_ptr<GifFileType, CloseGif> gif(DGifOpen(&rest, ReadBytes, nullptr));
  if (!gif) return labels;
  FindPicture(gif.get(), [&](int code, const GifByteType* block) {
    // The library has just read this block, so the span now starts behind it. With '!' at 100, a
    // block of 11 bytes ends at 114, and 114 - 11 - 2 = 101 is where the label byte is.
    if (code == APPLICATION_EXT_FUNC_CODE && block)
      labels.push_back(data.size() - rest.size() - block[0] - 2);
  });
  return labels;
}

Result DecodeGifImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  const std::unique_ptr<GifFileType, CloseGif> gif(DGifOpen(&data, ReadBytes, nullptr));
  if (!gif || !FindPicture(gif.get())) return QV_E_FAIL;

  const GifImageDesc& picture = gif->Image;
  const Result allocated = AllocatePicture(buffer, std::max(gif->SWidth, picture.Left + picture.Width),
                                           std::max(gif->SHeight, picture.Top + picture.Height), PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();

  // The buffer is never smaller than the picture, so with equal sizes the picture starts at 0, 0
  // and covers everything.
  if (picture.Width < buffer.width || picture.Height < buffer.height) {
    const Colour background = Colours(gif->SColorMap)[gif->SBackGroundColor & 255];
    if (const Result filled = FillPixelBuffer(buffer, background.data()); filled.Failed()) return filled;
  }
  return ReadRows(gif.get(), buffer) ? QV_S_OK : QV_E_FAIL;
}

}  // namespace QV
