/*
 * Checks what grass keeps when saved and loaded, how it computes its bounds, and how it reads a
 * level written by hand with narrow identifiers.
 */
#include "engine/geometry/grass.h"

#include <gtest/gtest.h>

#include "engine/core/spatial/uvw_map.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

constexpr size_t LEVEL_SIZE = 108;

TEST(Grass, StoresItsBladesButNoTransform) {
  const CPointer<CGrass> grass = MakeObject<CGrass>();
  const uint32_t empty = grass->GetSaveSize();
  grass->Regions.resize(2);
  grass->Regions[0].Blades.resize(3);
  grass->Regions[1].Blades.resize(5);
  grass->Regions[1].Blades[4].Throw = 0.5f;
  grass->Basis.Translate = {1, 2, 3};
  grass->AttachedObject2 = MakeObject<CUvwMap>();
  // Two regions of 44 bytes and 3 + 5 = 8 blades of 60 add 88 + 480 = 568 bytes; the transform and
  // the attached object add nothing.
  EXPECT_EQ(grass->GetSaveSize(), empty + 2 * 44 + 8 * 60);

  const CPointer<CGrass> loaded = SaveAndLoad<CGrass>(grass);
  ASSERT_TRUE(loaded);
  ASSERT_EQ(loaded->Regions.size(), 2);
  ASSERT_EQ(loaded->Regions[1].Blades.size(), 5);
  EXPECT_EQ(loaded->Regions[1].Blades[4].Throw, 0.5f);
  EXPECT_EQ(loaded->Basis, CRts::IDENTITY);
  EXPECT_TRUE(loaded->AttachedObject2 && !loaded->AttachedObject1);
}

TEST(Grass, BoundsTheField) {
  const CPointer<CGrass> grass = MakeObject<CGrass>();
  grass->GrassBound.Maximum = {2, 2, 2};
  EXPECT_EQ(grass->ComputeBoundingBox(), QV_S_FALSE);
  // The box runs from 0 to 2, so the radius is half its diagonal, sqrt(12) / 2 = sqrt(3).
  EXPECT_EQ(grass->WorldBound.Centre, (CVector3<float>{1, 1, 1}));
  EXPECT_NEAR(grass->WorldBound.Radius, std::sqrt(3.0f), 1e-6);
}

TEST(Grass, LoadsNarrowIdentifiers) {
  ByteWriter level;
  // The values follow the stored order, with the two identifiers, 11 and 12, last.
  level << 2 << 0 << 1.0f << 2.0f << CVector3<float>{} << 3.0f << 4.0f << 5.0f << 6 << 7 << 0 << CBound{}
        << 11 << 12;
  const CPointer<CGrass> grass = LoadLevel<CGrass>(LEVEL_SIZE, level);
  ASSERT_TRUE(grass);
  EXPECT_EQ(grass->WindFrequency, 5);
  EXPECT_EQ(grass->NumRegionRows, 7u);
}

}  // namespace
}  // namespace QV::Testing
