/*
 * Loads a bit array from hand-written bytes, saves it again and assigns it, to show that the words
 * stay as stored until assignment fits their number to the bit count.
 */
#include "engine/scene/nodes/bit_array.h"

#include <gtest/gtest.h>

#include "engine/core/class_factory.h"
#include "engine/core/record.h"
#include "engine/core/stored.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;

class CSelection : public Stored<CSelection, CBase, "CSelection", 1, 0> {
 public:
  CBitArray Bits;

  void Transfer(Record& record) override {
    CBase::Transfer(record);
    record.Level(Info);
    Bits.Transfer(record);
  }
};

TEST(BitArray, HasWordsForItsBitsOnceAssigned) {
  RegisterClasses<CSelection>();
  const struct {
    int32_t bits;
    std::vector<uint32_t> stored;
    std::vector<uint32_t> assigned;
  } cases[] = {{33, {7, 1}, {7, 1}}, {33, {7}, {7, 0}}, {32, {7, 1}, {7}},
               {0, {7}, {}},         {-5, {7}, {}},     {33, {}, {0, 0}}};
  // 33 bits need two words, so {7} becomes {7, 0}; 32 need one, so {7, 1} is cut to {7}; a count
  // of 0 or -5 leaves none.
  for (const auto& [bits, stored, assigned] : cases) {
    ByteWriter level;
    level << 1 << 0 << bits << static_cast<int32_t>(stored.size()) << int32_t{!stored.empty()};
    for (const uint32_t word : stored) level << word;
    const auto loaded = LoadLevel<CSelection>(8 + 12, level);
    ASSERT_TRUE(loaded) << bits;
    EXPECT_EQ(std::vector(loaded->Bits.Words.begin(), loaded->Bits.Words.end()), stored);
    const Bytes saved = SaveRoot(loaded);
    EXPECT_EQ(Bytes(saved.end() - static_cast<std::ptrdiff_t>(level.bytes.size()), saved.end()), level.bytes);

    CBitArray other;
    other = loaded->Bits;
    EXPECT_EQ(other.BitCount, bits);
    EXPECT_EQ(std::vector(other.Words.begin(), other.Words.end()), assigned) << bits;
  }
  // Two billion words are announced but none follow, so loading has to fail. With the last flag at
  // 0 the count is ignored and the array stays empty.
  EXPECT_FALSE(LoadLevel<CSelection>(20, ByteWriter() << 1 << 0 << 32 << 2'000'000'000 << 1));
  const auto none = LoadLevel<CSelection>(20, ByteWriter() << 1 << 0 << 32 << 2'000'000'000 << 0);
  ASSERT_TRUE(none);
  EXPECT_TRUE(none->Bits.Words.empty());
}

}  // namespace
}  // namespace QV
