#include "libs/aacenc/stream_format.h"

#include <algorithm>
#include <initializer_list>

namespace Sonvex {
namespace {

struct Field {
  int bits;
  int64_t value;
};

void PutFields(BitWriter& writer, std::initializer_list<Field> fields) {
  for (const Field& field : fields) writer.PutBits(static_cast<uint32_t>(field.value), field.bits);
}

}  // namespace

std::vector<Element> ArrangeChannels(int channels, bool lowFrequency) {
  std::vector<Element> elements;
  int next = 0;
  if (channels != 2) elements.push_back({ElementType::SingleChannel, 0, next++});
  for (int tag = 0; next + 2 <= channels; next += 2)
    elements.push_back({ElementType::ChannelPair, tag++, next});
  if (next < channels) {
    elements.push_back(lowFrequency ? Element{ElementType::LowFrequency, 0, next}
                                    : Element{ElementType::SingleChannel, 1, next});
  } else if (lowFrequency) {
    return {};
  }
  return elements;
}

void WriteFill(BitWriter& writer, int bits) {
  constexpr int LONGEST = 270;
  while (bits > 6) {
    const int count = std::min((bits - 7) / 8, LONGEST);
    writer.PutBits(static_cast<int>(ElementType::Fill), 3);
    writer.PutBits(std::min(count, 15), 4);
    int zeroBytes = count;
    if (count >= 15) {
      writer.PutBits(count - 15, 8);
      zeroBytes = count - 1;
    }
    for (; zeroBytes > 0; --zeroBytes) writer.PutBits(0, 8);
    bits -= 8 * count + 7;
  }
}

std::vector<uint8_t> MakeDecoderConfig(const MusicEncoreConfig& config, int rateIndex) {
  std::vector<uint8_t> bytes(37);
  BitWriter writer(bytes);
  PutFields(writer, {{32, 0x65736473},  // "esds"
                     {32, 0},           // version and flags
                     {8, 3},            // elementary stream descriptor
                     {8, 25},
                     {24, 0},
                     {8, 4},  // decoder configuration descriptor
                     {8, 17},
                     {8, 64},  // MPEG-4 audio
                     {6, 5},   // an audio stream
                     {2, 1},
                     {24, config.maxFrameBytes},
                     {32, int64_t{config.channels} * config.bitRatePerChannel},
                     {32, config.bitRatePerChannel},
                     {8, 5},  // decoder-specific information
                     {8, 2},
                     {5, config.profile + 1},
                     {4, rateIndex},
                     {4, config.channels},
                     {3, 0},
                     {8, 6},  // synchronisation layer descriptor
                     {8, 1},
                     {8, 2},
                     {16, 0}});
  return bytes;
}

std::vector<uint8_t> MakeAdifHeader(const MusicEncoreConfig& config, int rateIndex,
                                    const std::vector<Element>& elements) {
  const auto lowFrequency = std::ranges::count(elements, ElementType::LowFrequency, &Element::type);
  std::vector<uint8_t> bytes(200);
  BitWriter writer(bytes);
  PutFields(writer, {{32, 0x41444946},  // "ADIF"
                     {4, 0},            // no copyright identifier, constant rate
                     {23, int64_t{config.channels} * config.bitRatePerChannel},
                     {4, 0},   // one program configuration follows
                     {20, 0},  // buffer fullness
                     {4, 0},   // its tag
                     {2, config.profile},
                     {4, rateIndex},
                     {4, std::ssize(elements) - lowFrequency},  // front elements
                     {8, 0},                                    // side and back elements
                     {2, lowFrequency},
                     {7, 0},    // associated data and coupling elements
                     {3, 0}});  // mixdowns
  for (const Element& element : elements) {
    if (element.type != ElementType::LowFrequency)
      writer.PutBits(element.type == ElementType::ChannelPair, 1);
    writer.PutBits(element.tag, 4);
  }
  writer.ByteAlign();
  writer.PutBits(0, 8);  // no comment
  bytes.resize(writer.Position() / 8);
  return bytes;
}

void WriteAdtsHeader(BitWriter& writer, const MusicEncoreConfig& config, int rateIndex, int frameBytes) {
  PutFields(writer, {{12, 0xFFF},
                     {1, 1},  // MPEG-2
                     {2, 0},  // layer
                     {1, 1},  // no checksum follows
                     {2, config.profile},
                     {4, rateIndex},
                     {1, config.adtsPrivate},
                     {3, config.channels},
                     {1, config.adtsOriginal},
                     {1, config.adtsHome},
                     {2, 0},  // copyright identification
                     {13, frameBytes},
                     {11, 0x7FF},  // buffer fullness: not told
                     {2, 0}});     // one raw data block
}

}  // namespace Sonvex
