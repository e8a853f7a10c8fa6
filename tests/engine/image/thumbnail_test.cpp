/*
 * Checks the stored form of a thumbnail: the exact bytes written now, the older layouts that must
 * still load, and what a copy takes along. Fields gives the part that the old layouts share, and
 * ExpectFields looks for its values in the loaded object, so the two must be changed together.
 */
#include "engine/image/thumbnail.h"

#include <gtest/gtest.h>

#include "engine/image/image_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;

class Thumbnail : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterImageClasses(); }

  // The fields behind the version header, with one grey pixel.
  static ByteWriter Fields() {
    // The flag byte is 2 rather than 1, and EnableKeyColor must still read as true.
    return ByteWriter() << 1 << 1 << 5 << uint16_t{0} << 72 << 72 << 1 << uint8_t{99} << 4 << 3 << uint8_t{2}
                        << 5;
  }
  static void ExpectFields(CBase* object) {
    const auto* thumbnail = dynamic_cast<CThumbnail*>(object);
    ASSERT_NE(thumbnail, nullptr);
    EXPECT_EQ(ChannelsOf(thumbnail->QVImage), std::vector<uint8_t>{99});
    EXPECT_EQ(thumbnail->TotalFrame, 4u);
    EXPECT_TRUE(thumbnail->EnableKeyColor);
    EXPECT_EQ(thumbnail->KeyColor, 5u);
  }
};

TEST_F(Thumbnail, WritesTheFormatByteForByte) {
  const auto thumbnail = MakeObject<CThumbnail>();
  ByteWriter level;
  level << 2 << 1 << 0 << 0 << 0 << uint16_t{0} << 96 << 96 << 0 << 1 << 0 << uint8_t{0} << 0;
  const Bytes file = MakeFile(
      {}, {}, {},
      (ByteWriter().Name("_Root") << MakeRecord("CThumbnail", thumbnail->KestID, level.bytes)).bytes);
  // The fixed size also catches a change in the helpers that build the expected file.
  EXPECT_EQ(file.size(), 125u);
  EXPECT_EQ(SaveRoot(thumbnail), file);

  const uint32_t empty = thumbnail->GetSaveSize();
  thumbnail->QVImage.rowAlignment = 1;
  ASSERT_EQ(CreatePixelBuffer(thumbnail->QVImage, 2, 2, PF_BGR8), QV_S_OK);
  // Padding counts: two rows of 6 bytes are stored as 8 each, which makes 16.
  EXPECT_EQ(thumbnail->GetSaveSize(), empty + 16);
}

TEST_F(Thumbnail, ReadsTheLayoutsOfOldFiles) {
  const struct {
    int32_t minor;
    size_t links;
  } sceneLevels[] = {{1, 24}, {0, 12}};
  for (const auto& [minor, links] : sceneLevels) {
    ByteWriter levels;
    // The links are filled with ones, so skipping the wrong number of bytes would shift the fields
    // and spoil their values. Minor version 1 has 24 such bytes, version 0 has 12.
    levels << 2 << minor << Bytes(links, std::byte{1}) << 2 << 1 << Fields().bytes;
    ByteWriter file;
    file.Text("_QVKest") << 2 << 5;
    file.Name("_Thumbnail") << MakeRecord("CThumbnail", 1, levels.bytes) << 0;
    CStream stream;
    ASSERT_EQ(Load(stream, file.bytes), QV_S_OK);
    ExpectFields(stream.GetThumbnail());
  }

  ByteWriter oldest;
  // Here the fields follow the name directly, with no class record and no version numbers before
  // them.
  oldest.Text("QVTamor.........1.50 ").Name("_TamorThumbnail") << Fields().bytes;
  CStream stream;
  ASSERT_EQ(Load(stream, oldest.bytes), QV_S_OK);
  ExpectFields(stream.GetThumbnail());
}

TEST_F(Thumbnail, CopiesWithoutItsName) {
  const auto thumbnail = MakeObject<CThumbnail>();
  thumbnail->Name = u"cover";
  thumbnail->QVImage = MakePicture(PF_GREY8, 1, 1, {7});
  CPointer<CBase> copy;
  ASSERT_EQ(thumbnail->CreateCopy(copy), QV_S_OK);
  EXPECT_TRUE(copy->Name.empty());
  // The cast to a reference throws if the copy is of another class.
  EXPECT_EQ(ChannelsOf(dynamic_cast<CThumbnail&>(*copy).QVImage), std::vector<uint8_t>{7});
}

}  // namespace
}  // namespace QV
