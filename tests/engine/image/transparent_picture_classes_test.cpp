#include <gtest/gtest.h>

#include "engine/image/image.h"
#include "engine/image/image_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;

// Two pixels of which the second has this alpha, as they come back from a file.
CPointer<CImage> Store(EImageFileFormat format, uint8_t alpha) {
  RegisterImageClasses();
  const auto image = MakeObject<CImage>();
  image->QVImage = MakePicture(PF_BGRA8, 2, 1, {10, 20, 30, 255, 40, 50, 60, alpha}, PS_BLOCK);
  image->EmbedFormat = format;
  return SaveAndLoad(image.Get());
}

TEST(TransparentPicture, StaysSoInEveryFormat) {
  for (const EImageFileFormat format : {IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF, IFF_HDR}) {
    for (const uint8_t alpha : {0, 128}) {
      const CPointer<CImage> loaded = Store(format, alpha);
      ASSERT_TRUE(loaded) << format;
      ASSERT_EQ(loaded->QVImage.format, PF_BGRA8) << format;
      EXPECT_EQ(ChannelsOf(loaded->QVImage)[7], alpha) << format;
    }
  }
}

TEST(TransparentPicture, ChangesItsFormatOnlyWhereItHasTo) {
  for (const EImageFileFormat format : {IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF, IFF_HDR})
    EXPECT_EQ(Store(format, 255)->EmbedFormat, format) << "it has no transparency";
  for (const EImageFileFormat format : {IFF_BMP, IFF_TGA, IFF_TIF})
    EXPECT_EQ(Store(format, 128)->EmbedFormat, format);
  EXPECT_EQ(Store(IFF_GIF, 0)->EmbedFormat, OLDER_REVISION ? IFF_GIF : IFF_PNG);
}

}  // namespace
}  // namespace QV
