/*
 * Codes the quantised values of a channel without further loss. ChooseCode finds the cheapest
 * codebook for a band by counting bits, and WriteChannelStream later writes the sections, scale
 * factors and values with the codebooks chosen. The counts must match what is written bit for bit,
 * because the quantiser fits a frame into its budget by them.
 */
#include "libs/aacenc/noiseless.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "libs/aacenc/code_tables.h"

namespace Sonvex {
namespace {

int TupleIndex(const Codebook& book, const int16_t* values) {
  // Signed digits are shifted to start at 0: with a largest value of 1 the base is 3, and (1, 0,
  // -1, 0) has the digits 2, 1, 0, 1 and the index 64. Unsigned digits are magnitudes, cut off at
  // the largest, so that 20 becomes 16 in the escape codebook.
  const int base = book.isSigned ? 2 * book.largest + 1 : book.largest + 1;
  const auto digit = [&book, values](int i) {
    return book.isSigned ? values[i] + book.largest : std::min(std::abs(values[i]), book.largest);
  };
  const int pair = digit(0) * base + digit(1);
  return book.valuesPerTuple == 2 ? pair : (pair * base + digit(2)) * base + digit(3);
}

int Length(CodeWord code) {
  // The marker bit isn't counted: 101 in binary stands for the two bits 01.
  return std::bit_width(code) - 1;
}

void PutCode(BitWriter& writer, CodeWord code) {
  // PutBits takes only the low bits, which drops the marker.
  writer.PutBits(code, Length(code));
}

// The bits of a magnitude after its first one; the prefix of ones in an escape sequence tells their number.
int EscapeBits(int magnitude) {
  return std::bit_width(static_cast<unsigned>(magnitude)) - 1;
}

// The bits of the values in a codebook and in the next one, which has the same layout.
std::array<int, 2> CountBits(int codebook, std::span<const int16_t> values) {
  const Codebook& book = CODEBOOKS[codebook];
  const CodeWord* first = book.codes.data();
  // Codebook 11 has no partner and is compared with itself.
  const CodeWord* second = codebook == 11 ? first : CODEBOOKS[codebook + 1].codes.data();
  std::array<int, 2> bits{};
  for (size_t i = 0; i < values.size(); i += book.valuesPerTuple) {
    // One index serves both codebooks. The tuple is read whole, so the number of values must be a
    // multiple of its size.
    const int index = TupleIndex(book, &values[i]);
    bits[0] += Length(first[index]);
    bits[1] += Length(second[index]);
  }
  int extra = 0;
  if (!book.isSigned) extra += static_cast<int>(values.size() - std::ranges::count(values, 0));
  if (book.largest == ESCAPE) {
    // A magnitude of 40 has 5 bits after its first: 2 for the prefix and 5 for the rest, in all 2
    // * 5 - 3 = 7.
    for (int value : values) extra += std::abs(value) >= ESCAPE ? 2 * EscapeBits(std::abs(value)) - 3 : 0;
  }
  return {bits[0] + extra, bits[1] + extra};
}

void WriteValues(BitWriter& writer, const Codebook& book, std::span<const int16_t> values) {
  for (size_t i = 0; i < values.size(); i += book.valuesPerTuple) {
    const auto tuple = values.subspan(i, book.valuesPerTuple);
    PutCode(writer, book.codes[TupleIndex(book, tuple.data())]);
    if (book.isSigned) continue;
    for (int value : tuple) {
      // The signs of the whole tuple come before its first escape sequence.
      if (value != 0) writer.PutBits(value < 0, 1);
    }
    if (book.largest < ESCAPE) continue;
    for (int value : tuple) {
      const int magnitude = std::abs(value);
      if (magnitude < ESCAPE) continue;
      const int bits = EscapeBits(magnitude);
      // The low bits of ~1 are ones with a 0 at the end: 40 gives 10 and then 01000, while 20
      // gives just 0 and then 0100.
      writer.PutBits(~1u, bits - 3);
      writer.PutBits(magnitude, bits);
    }
  }
}

}  // namespace

int ChannelStream::GlobalGain() const {
  const auto coded = std::ranges::find_if(codes, [](const BandCode& code) { return code.codebook != 0; });
  // The first band with a codebook sets the gain, so its own difference in WriteScaleFactors is 0.
  // A silent channel falls back on band 0.
  return scaleFactors[coded == codes.end() ? 0 : coded - codes.begin()];
}

BandCode ChooseCode(std::span<const int16_t> values, int largest) {
  if (largest == 0) return {0, 0};
  // Codebooks come in pairs from 1, each pair reaching further than the last. The search ends at
  // 11, which takes larger values through escapes; at equal cost the lower number wins.
  int codebook = 1;
  while (codebook < 11 && CODEBOOKS[codebook].largest < largest) codebook += 2;
  const auto [bits, otherBits] = CountBits(codebook, values);
  return otherBits < bits ? BandCode{codebook + 1, otherBits} : BandCode{codebook, bits};
}

void WriteSections(BitWriter& writer, const ChannelStream& channel) {
  constexpr int LONGEST = 31;
  for (int band = 0; band < CODED_BANDS;) {
    const int codebook = channel.codes[band].codebook;
    int length = 0;
    while (band < CODED_BANDS && channel.codes[band].codebook == codebook) ++band, ++length;
    writer.PutBits(codebook, 4);
    // A length of 31 means that more follows, so a last one below 31 must end the section, even if
    // it is 0. A run of 40 bands is written as 31 and 9.
    for (; length >= LONGEST; length -= LONGEST) writer.PutBits(LONGEST, 5);
    writer.PutBits(length, 5);
  }
}

void WriteScaleFactors(BitWriter& writer, const ChannelStream& channel) {
  int previous = channel.GlobalGain();
  for (int band = 0; band < CODED_BANDS; ++band) {
    // Empty bands carry no scale factor and leave the previous one as it was: 120, empty, 117 is
    // coded as the differences 0 and -3. The quantiser keeps the bands within 60 steps of each
    // other, which the table needs.
    if (channel.codes[band].codebook == 0) continue;
    PutCode(writer, SCALE_FACTOR_CODES[channel.scaleFactors[band] - previous + 60]);
    previous = channel.scaleFactors[band];
  }
}

void WriteChannelStream(BitWriter& writer, const ChannelStream& channel) {
  // The stream prescribes this order. The fixed fields here take 8 + 4 + 6 + 1 + 3 = 22 bits.
  writer.PutBits(channel.GlobalGain(), 8);
  writer.PutBits(0, 4);  // a long window with the sine shape
  writer.PutBits(CODED_BANDS, 6);
  writer.PutBits(0, 1);  // no prediction
  WriteSections(writer, channel);
  WriteScaleFactors(writer, channel);
  writer.PutBits(0, 3);  // no pulses, temporal noise shaping or gain control
  for (int band = 0; band < CODED_BANDS; ++band) {
    const int codebook = channel.codes[band].codebook;
    if (codebook != 0) WriteValues(writer, CODEBOOKS[codebook], channel.BandValues(band));
  }
}

}  // namespace Sonvex
