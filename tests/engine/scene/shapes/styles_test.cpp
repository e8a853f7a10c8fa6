/*
 * Checks color shifts, the conversion to HSL and back, and the line and fill styles that hold
 * colors. A style keeps stored values such as Color and Width beside runtime values such as
 * RtColor and RtWidth. Loading and assigning fill the runtime values from the stored ones,
 * AdjustColor writes shifted colors into them, and ApplyControls sets them back. The StyleColor
 * tests work on plain colors, while Styles registers the scene classes before its tests.
 */
#include <gtest/gtest.h>

#include "engine/core/spatial/node.h"
#include "engine/scene/scene_classes.h"
#include "engine/scene/shapes/fill_style.h"
#include "engine/scene/shapes/line_style.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;

// Allows for rounding in the three color channels. Alpha is compared exactly, because neither
// shifts nor conversions may touch it.
void ExpectColor(const CColor& actual, const CColor& expected) {
  EXPECT_NEAR(actual.r, expected.r, 1e-5);
  EXPECT_NEAR(actual.g, expected.g, 1e-5);
  EXPECT_NEAR(actual.b, expected.b, 1e-5);
  EXPECT_EQ(actual.a, expected.a);
}

TEST(StyleColor, IsShifted) {
  // Its hue is 1/12 of a circle, its saturation 0.6 and its lightness 0.5. A hue shift of 0.5 thus
  // gives 7/12, a blue with red and blue exchanged, and -0.5 has to wrap around to the same place.
  // Contrast scales the distance from 0.5: at 1 it doubles, so 0.8 becomes 1.1 and is cut to 1,
  // and below -1 it stays at gray. With contrast -0.5 and inversion, 0.8 goes to 0.65 and then to
  // 0.35.
  constexpr CColor orange{0.8f, 0.5f, 0.2f, 0.3f};
  const struct {
    StyleColorShift shift;
    CColor expected;
  } cases[] = {
      {{}, orange},
      {{.Invert = true}, {0.2f, 0.5f, 0.8f, 0.3f}},
      {{.Hue = 1}, orange},
      {{.Hue = 0.5f}, {0.2f, 0.5f, 0.8f, 0.3f}},
      {{.Hue = -0.5f}, {0.2f, 0.5f, 0.8f, 0.3f}},
      {{.Hue = 11 / 12.0f}, {0.8f, 0.2f, 0.2f, 0.3f}},  // to exactly a full circle
      {{.Saturation = -1}, {0.5f, 0.5f, 0.5f, 0.3f}},
      {{.Saturation = 1}, {1, 0.5f, 0, 0.3f}},
      {{.Brightness = 0.3f}, {1, 0.8f, 0.5f, 0.3f}},
      {{.Contrast = 1}, {1, 0.5f, 0, 0.3f}},
      {{.Contrast = -1}, {0.5f, 0.5f, 0.5f, 0.3f}},
      {{.Contrast = -5}, {0.5f, 0.5f, 0.5f, 0.3f}},
      {{.Contrast = -0.5f, .Invert = true}, {0.35f, 0.5f, 0.65f, 0.3f}},
  };
  for (const auto& [shift, expected] : cases) {
    SCOPED_TRACE(&shift - &cases[0].shift);
    CColor color = orange;
    StyleColorHelper(color, shift);
    ExpectColor(color, expected);
  }
}

TEST(StyleColor, GoesToHslAndBack) {
  // The 64 combinations include black, white and two grays, which have no hue, and colors in which
  // two channels share the maximum.
  constexpr float steps[] = {0, 0.25f, 0.5f, 1};
  for (const float r : steps) {
    for (const float g : steps) {
      for (const float b : steps) {
        CColor color{0, 0, 0, 1};
        HslToRgb(color, RgbToHsl({r, g, b, 1}));
        ExpectColor(color, {r, g, b, 1});
      }
    }
  }
  CColor color;
  // Hue 1 is a full circle and has to give red like hue 0. Alpha is not written, so it stays 0
  // here and 1 in the loop above.
  HslToRgb(color, {1, 1, 0.5f});
  ExpectColor(color, {1, 0, 0, 0});
}

class Styles : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterSceneObjectClasses(); }

  static constexpr CColor red{1, 0, 0, 1}, blue{0, 0, 1, 1};
  // The elements other than zero are all different, so one that is read into the wrong place
  // shows.
  CMatrix4 matrix{{2, 0, 0, 0, 0, 3, 0, 0, 0, 0, 4, 0, 5, 6, 7, 1}};
};

TEST_F(Styles, LoadLines) {
  ByteWriter level;
  // The numbers 1, 2 and 2 are the caps and the join, and the byte 9 combines two attribute flags,
  // 8 and 1.
  level << 1 << 1 << uint64_t{0} << 2.5f << red << 0.5f << 1 << 2 << 2 << uint8_t{9} << 4.0f;
  level << 7 << 7 << 7 << 7;  // only version 1.01 has these
  const auto line = LoadLevel<CLineStyle>(57, level);
  ASSERT_TRUE(line);
  EXPECT_EQ(line->Width, 2.5f);
  EXPECT_EQ(line->RtWidth, 2.5f);
  EXPECT_EQ(line->RtColor, red);
  EXPECT_EQ(line->RtOpacity, 0.5f);
  EXPECT_EQ(line->StartCap, ECapStyle::CS_NONE);
  EXPECT_EQ(line->EndCap, ECapStyle::CS_SQUARE);
  EXPECT_EQ(line->JoinStyle, EJoinStyle::JS_MITER);
  EXPECT_EQ(line->AttributeFlag, ATTR_HAS_FILL | ATTR_PIXEL_HINTING);
  EXPECT_EQ(line->MiterLimitFactor, 4);
  // The four extra numbers are read past and not kept, so the line is saved at the same size as a
  // new one.
  EXPECT_EQ(line->GetSaveSize(), MakeObject<CLineStyle>()->GetSaveSize());
}

TEST_F(Styles, LoadFills) {
  ByteWriter solid;
  solid << 1 << 1 << red << 0.5f << 7 << 7 << 7 << 7;
  const auto fill = LoadLevel<CFillStyle>(28, solid);
  ASSERT_TRUE(fill);
  EXPECT_EQ(fill->RtColor, red);
  EXPECT_EQ(fill->RtOpacity, 0.5f);

  ByteWriter gradient;
  // The second 2 is the number of records. Each of them is a ratio followed by a color.
  gradient << 1 << 0 << 2 << matrix << 2 << 0.25f << red << 0.75f << blue;
  const auto row = LoadLevel<CGradientFillStyle>(80, gradient);
  ASSERT_TRUE(row);
  EXPECT_EQ(row->GradientType, EGradientType::FocalRadial);
  EXPECT_EQ(row->RtTransformMatrix, matrix);
  ASSERT_EQ(row->RtGradientRecs.size(), 2u);
  EXPECT_EQ(row->RtGradientRecs[1].Ratio, 0.75f);
  EXPECT_EQ(row->RtGradientRecs[1].Color, blue);

  ByteWriter bitmap;
  // The last value is the link to the bitmap. Zero means that there is none.
  bitmap << 1 << 0 << 2 << matrix << uint64_t{0};
  const auto picture = LoadLevel<CBitmapFillStyle>(84, bitmap);
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->RepeatMode, ERepeatMode::Wrap);
  EXPECT_EQ(picture->RtTransformMatrix, matrix);
  EXPECT_FALSE(picture->HasBitmap());
}

TEST_F(Styles, LoadTexturesOfOldVersions) {
  ByteWriter levels;
  // The levels of one object follow each other, the most basic first. If the extra byte of the
  // middle one were not read, the color and opacity after it would be taken from the wrong place.
  levels << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0};
  levels << 2 << 0 << 1 << 5 << uint8_t{1};  // a byte that only old textures have
  levels << 1 << 0 << blue << 0.5f;
  ByteWriter objects;
  objects.Name("_Root") << MakeRecord("CFillStyle", 1, levels.bytes);
  const auto fill = LoadRoot<CFillStyle>(MakeFile({}, {}, {}, objects.bytes));
  ASSERT_TRUE(fill);
  EXPECT_EQ(fill->Color, blue);
  fill->Invalidate();
  EXPECT_TRUE(fill->IsValid());
}

TEST_F(Styles, ShareTheirPartsAndStartFromStoredValuesWhenAssigned) {
  const auto part = MakeObject<CNode>();
  const auto line = MakeObject<CLineStyle>(), otherLine = MakeObject<CLineStyle>();
  line->LinkedObject = part;
  line->Width = 2;
  // RtWidth and RtColor differ from their stored values here, so the checks tell which of the two
  // a target starts from.
  line->RtWidth = 9;
  const auto fill = MakeObject<CBitmapFillStyle>(), otherFill = MakeObject<CBitmapFillStyle>();
  fill->Bitmap = part;
  fill->TransformMatrix = matrix;
  fill->Color = red;
  fill->RtColor = blue;
  ReleaseList released;
  ASSERT_EQ(line->AssignTo(otherLine, released), QV_S_OK);
  ASSERT_EQ(fill->AssignTo(otherFill, released), QV_S_OK);
  EXPECT_EQ(otherLine->RtWidth, 2);
  EXPECT_EQ(otherFill->RtColor, red);
  EXPECT_EQ(otherFill->RtTransformMatrix, matrix);
  EXPECT_EQ(otherLine->LinkedObject, part);
  EXPECT_EQ(line->LinkedObject, part);
  EXPECT_EQ(otherFill->Bitmap, part);
  EXPECT_TRUE(fill->HasBitmap());
  // A fill cannot be assigned to a line; the class of the target has to fit.
  EXPECT_EQ(fill->AssignTo(line, released), QV_E_BADFORMAT);
}

TEST_F(Styles, AdjustAllColorsOfAGradient) {
  const auto fill = MakeObject<CGradientFillStyle>();
  fill->Color = red;
  fill->GradientRecs = {{0, red}, {1, blue}};
  fill->Update = false;
  // The records were set without their runtime copies, so AdjustColor has to build these from the
  // stored ones. Red becomes cyan and blue becomes yellow, and Update, cleared above, is set
  // again.
  fill->AdjustColor({.Invert = true});
  EXPECT_EQ(fill->RtColor, (CColor{0, 1, 1, 1}));
  ASSERT_EQ(fill->RtGradientRecs.size(), 2u);
  EXPECT_EQ(fill->RtGradientRecs[1].Color, (CColor{1, 1, 0, 1}));
  EXPECT_TRUE(fill->Update);
  EXPECT_TRUE(fill->Modified);

  // What a control has added is taken back by the next evaluation.
  fill->RtGradientRecs[1].Ratio = 0.5f;
  EXPECT_EQ(fill->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(fill->RtGradientRecs[1].Ratio, 1);
}

}  // namespace
}  // namespace QV
