#pragma once

#include <cstdint>
#include <vector>

#include "libs/aacenc/bit_writer.h"
#include "libs/aacenc/sonvex.h"

namespace Sonvex {

constexpr int ADTS_HEADER_BYTES = 7;

enum class ElementType { SingleChannel = 0, ChannelPair = 1, LowFrequency = 3, Fill = 6, End = 7 };

// One channel or a pair of them, as they follow each other in a frame.
struct Element {
  ElementType type;
  int tag;
  int firstChannel;
};

// Empty when the channels can't be arranged: a low-frequency channel has to be left over after the pairs.
std::vector<Element> ArrangeChannels(int channels, bool lowFrequency);

// Fill elements for as many of the bits as they can take; up to 6 are left.
void WriteFill(BitWriter& writer, int bits);

// The MPEG-4 "esds" box.
std::vector<uint8_t> MakeDecoderConfig(const MusicEncoreConfig& config, int rateIndex);
std::vector<uint8_t> MakeAdifHeader(const MusicEncoreConfig& config, int rateIndex,
                                    const std::vector<Element>& elements);
void WriteAdtsHeader(BitWriter& writer, const MusicEncoreConfig& config, int rateIndex, int frameBytes);

}  // namespace Sonvex
