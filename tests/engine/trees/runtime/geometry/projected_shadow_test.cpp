/*
 * Checks how a projected shadow's section is read and written, and how vertices get their place on
 * the shadow map. A vertex is taken relative to the tree's centre, measured along the two axes and
 * divided by twice the radius. Corners, if given, then squeeze the result into their part of a
 * larger texture.
 */
#include "engine/trees/runtime/geometry/projected_shadow.h"

#include <gtest/gtest.h>

#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {
namespace {

TEST(ProjectedShadowTest, SectionKeepsTheNameOfTheMap) {
  CProjectedShadow cShadow;
  EXPECT_EQ(Read(cShadow, Stream(18000, 18001)), "malformed frond info (token 18001) []");
  const SylVec3 u{1, 0, 0}, v{0, 1, 0}, w{0, 0, 1};
  ASSERT_EQ(Read(cShadow, Stream(18000, 18005, std::string("maps/oak\\shadow.tga"), 18004, w, 18003, v, 18002,
                                 u, 18001)),
            "");
  EXPECT_EQ(Write(cShadow),
            Stream(18000, 18002, u, 18003, v, 18004, w, 18005, std::string("shadow.tga"), 18001));
}

TEST(ProjectedShadowTest, ProjectsVerticesAlongTheAxes) {
  const CWindMatrices cMatrices;
  const CWindEngine cEngine(cMatrices);
  CProjectedShadow cShadow;
  cShadow.m_vAxisU = {1, 0, 0};
  cShadow.m_vAxisV = {0, 0, -1};
  const SylTexCorners afCorners{0.75f, 1, 0.25f, 1, 0.25f, 0, 0.75f, 0};
  const auto Project = [&](const SylVec3& cPosition, float fRadius, const SylTexCorners* pCorners) {
    CIndexedGeometry cGeometry(cEngine, false);
    cGeometry.AddVertex(cPosition, {}, {});
    cShadow.ComputeTexCoords(cGeometry, {0, 0, 5}, fRadius, pCorners);
    return cGeometry.m_avTexCoords[CProjectedShadow::TEX_LAYER].at(0);
  };
  // The quick square root makes 20.5 of 20, and nearly 0 of 0.
  EXPECT_EQ(Project({10, 3, 15}, 10, nullptr), (SylVec2{1.025f, 1.5f * 0x1p-64f / 20}));
  // The vertex lies outside the low edge: -10 + 8 = -2. The root of the square loses the sign, so
  // it lands at 2 / 16, just as -6 does below.
  EXPECT_EQ(Project({-10, 3, -3}, 8, nullptr), (SylVec2{2.0f / 16, 1.0f}));
  EXPECT_EQ(Project({-6, 3, -3}, 8, &afCorners), (SylVec2{0.25f + 0.5f * 2 / 16, 1.0f}));
  // A radius of 0 gives the origin instead of a division by 0.
  EXPECT_EQ(Project({1, 2, 3}, 0, nullptr), SylVec2());
}

}  // namespace
}  // namespace Sylvrane
