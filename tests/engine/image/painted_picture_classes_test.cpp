/*
 * Checks which content an image saves: the encoded bytes it was loaded with, or pixels changed
 * since then. LoadPicture gives an image that has been through a save, Paint changes one pixel and
 * sets Modified, and StoredGrey saves and loads again to read that pixel back. BytesOf serves the
 * opposite case, where nothing was painted and the encoded bytes must come back unchanged.
 */
#include <gtest/gtest.h>

#include "engine/image/image.h"
#include "engine/image/image_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;

constexpr EImageFileFormat FORMATS[] = {
    IFF_UNKNOWN, IFF_BMP, IFF_JPG, IFF_PNG, IFF_TGA, IFF_GIF, IFF_TIF, IFF_HDR, EImageFileFormat{9}};

// A grey picture that no encoding at full quality gives again, as a file brings it.
CPointer<CImage> LoadPicture(EImageFileFormat format) {
  RegisterImageClasses();
  const auto image = MakeObject<CImage>();
  // A value outside the range from IFF_BMP to IFF_HDR gets JPG bytes, while EmbedFormat below
  // keeps the odd value, so a label that does not match its bytes is covered too.
  const EImageFileFormat encoded = format >= IFF_BMP && format <= IFF_HDR ? format : IFF_JPG;
  Bytes bytes;
  EXPECT_EQ(EncodeImageData(MakePicture(PF_BGR8, 8, 8, std::vector<uint8_t>(192, 90)), encoded, 30, 0, bytes),
            QV_S_OK);
  EXPECT_TRUE(image->Embedded.Assign(bytes));
  image->EmbedFormat = format;
  return SaveAndLoad(image.Get());
}

Bytes BytesOf(const CPointer<CImage>& image) {
  return {image->Embedded.Bytes().begin(), image->Embedded.Bytes().end()};
}

// The grey is first converted to the image's own pixel format, which need not be PF_BGR8 after
// decoding. The row is fetched after MapPixels, since unmapped pixels may have no address.
void Paint(CImage& image, uint8_t grey) {
  CPixelBuffer pixel;
  ASSERT_EQ(ConvertPixelBuffer(MakePicture(PF_BGR8, 1, 1, {grey, grey, grey}), image.QVImage.format, pixel),
            QV_S_OK);
  ASSERT_EQ(image.MapPixels(), QV_S_OK);
  std::copy_n(pixel.data, pixel.bytesPerPixel, image.QVImage.Row(7));
  ASSERT_EQ(image.UnMapPixels(), QV_S_OK);
  image.Modified = true;
}

int StoredGrey(CImage& image) {
  const CPointer<CImage> loaded = SaveAndLoad(&image);
  CPixelBuffer pixels;
  // No grey is -1, so a failed load or conversion cannot pass for a stored value.
  if (!loaded || ConvertPixelBuffer(loaded->QVImage, PF_BGR8, pixels).Failed()) return -1;
  // Three channels times 7 rows of 8 pixels is index 168, the blue of the pixel that Paint writes.
  return ChannelsOf(pixels)[3 * 7 * 8];
}

TEST(PaintedPicture, IsStoredAsItIs) {
  for (const EImageFileFormat format : FORMATS) {
    SCOPED_TRACE(format);
    const CPointer<CImage> image = LoadPicture(format);
    ASSERT_TRUE(image);
    Paint(*image, 200);
    EXPECT_NEAR(StoredGrey(*image), 200, 2);
    Paint(*image, 100);
    EXPECT_NEAR(StoredGrey(*image), 100, 2);
    // Clearing the flag must not bring back the bytes from before the painting.
    image->Modified = false;  // as hosts do after a save
    EXPECT_NEAR(StoredGrey(*image), 100, 2);
    Paint(*image, 50);
    EXPECT_NEAR(StoredGrey(*image), 50, 2);
  }
}

TEST(PaintedPicture, IsStoredWhileItStaysMapped) {
  const CPointer<CImage> image = LoadPicture(IFF_PNG);
  ASSERT_EQ(image->MapPixels(), QV_S_OK);
  // Set once for three saves with no unmap between them, so a save has to notice the current
  // pixels by itself.
  image->Modified = true;
  for (const uint8_t grey : {10, 20, 30}) {
    image->QVImage.Row(7)[0] = grey;
    EXPECT_EQ(StoredGrey(*image), grey);
  }
}

TEST(PaintedPicture, IsCopiedAsItIs) {
  const CPointer<CImage> image = LoadPicture(IFF_PNG), target = LoadPicture(IFF_PNG);
  Paint(*image, 200);
  EXPECT_EQ(StoredGrey(*CopyOf(*image)), 200);
  EXPECT_EQ(StoredGrey(*CloneOf(*image)), 200);
  Paint(*image, 100);
  // The target has painted pixels of its own, which the assignment must replace.
  Paint(*target, 1);
  ReleaseList released;
  ASSERT_EQ(image->AssignTo(target, released), QV_S_OK);
  EXPECT_EQ(StoredGrey(*target), 100);
  EXPECT_EQ(StoredGrey(*image), 100);
}

TEST(PaintedPicture, KeepsItsBytesWhenSomethingElseIsModified) {
  for (const EImageFileFormat format : FORMATS) {
    SCOPED_TRACE(format);
    const CPointer<CImage> image = LoadPicture(format);
    ASSERT_TRUE(image);
    const Bytes bytes = BytesOf(image);
    image->Modified = true;
    EXPECT_EQ(BytesOf(SaveAndLoad(image.Get())), bytes);
    ASSERT_EQ(image->MapPixels(), QV_S_OK);
    ASSERT_EQ(image->UnMapPixels(), QV_S_OK);
    EXPECT_EQ(BytesOf(SaveAndLoad(image.Get())), bytes);
    EXPECT_EQ(BytesOf(SaveAndLoad(CopyOf(*image).Get())), bytes);

    // Pixels that are given back, and come again from the bytes.
    FreePixelBuffer(image->QVImage);
    EXPECT_EQ(BytesOf(SaveAndLoad(image.Get())), bytes);

    // Bytes that a host puts in place of others stay too, whatever it has painted.
    Paint(*image, 200);
    const CPointer<CImage> other = LoadPicture(IFF_PNG);
    image->Embedded = other->Embedded;
    image->EmbedFormat = IFF_PNG;
    EXPECT_EQ(BytesOf(SaveAndLoad(image.Get())), BytesOf(other));
  }
}

}  // namespace
}  // namespace QV
