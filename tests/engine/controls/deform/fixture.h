/*
 * Gives the deform tests their common base and short helpers: shifts, evaluation into a plain list
 * of points, comparison within a tolerance, and the leading bytes of stored controls. Evaluate
 * leaves its results in the mesh too, so a test can go on from there.
 */
#pragma once

#include <gmock/gmock.h>

#include "engine/controls/deform/deform_classes.h"
#include "engine/core/core_classes.h"
#include "tests/engine/controls/deform/character.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/core/math/near.h"

namespace QV::Testing {

class Deform : public testing::Test {
 protected:
  // Runs for each test, so registering the classes again has to do no harm.
  Deform() {
    RegisterCoreClasses();
    RegisterDeformClasses();
  }
};

inline CMatrix4 Shift(float x, float y, float z) {
  return ComposeScaledMatrix({}, {x, y, z}, {1, 1, 1});
}

inline Points PositionsOf(CGeometry& mesh) {
  return {mesh.WorldXYZ.begin(), mesh.WorldXYZ.end()};
}

inline Points Evaluate(CGeometry& mesh, Time time = 0) {
  // A call that does nothing, with QV_S_FALSE, fails the test too, so steps that expect one call
  // ApplyControls themselves.
  EXPECT_EQ(mesh.ApplyControls(time), QV_S_OK);
  return PositionsOf(mesh);
}

inline auto AreNear(const Points& points, float tolerance = 1e-5f) {
  std::vector<testing::Matcher<const CVector3<float>&>> matchers;
  for (const CVector3<float>& point : points) matchers.push_back(Near(point, tolerance));
  // Compares the number of points as well.
  return testing::ElementsAreArray(matchers);
}

template <typename Control>
CPointer<Control> AddNew(CTamor& target) {
  const auto control = MakeObject<Control>();
  EXPECT_EQ(target.AddControl(control), QV_S_OK);
  // The target holds the control as well, so a caller may drop the pointer.
  return control;
}

// The stored levels of a data control, up to the version of its own.
inline ByteWriter DeformLevels(int32_t major, int32_t minor, uint64_t target = 0) {
  return ByteWriter() << DataLevels(1, target) << major << minor;
}

// Loads a control from its levels, which it has to write as they were.
template <typename T>
CPointer<T> LoadUnchanged(const ByteWriter& levels) {
  const CPointer<T> control = LoadControl<T>(levels.bytes);
  EXPECT_TRUE(SavesAs(control, levels.bytes));
  return control;
}

}  // namespace QV::Testing
