#include <cmath>

#include "engine/core/math/random.h"
#include "engine/geometry/height_map.h"
#include "engine/geometry/particles.h"
#include "engine/geometry/path.h"
#include "tools/draw/view.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

constexpr float EXTENT = (HeightGrid::SIDE - 1) * HeightGrid::SPACING;

// Hills around a volcano, which stands at the world's origin.
CPointer<CHeightMap> MakeGround() {
  const auto map = MakeObject<CHeightMap>();
  map->MapOffset = {-EXTENT / 2, -EXTENT / 2, 0};
  static_cast<void>(map->HeightData.Set(HeightGrid::SIDE * HeightGrid::SIDE));
  for (int32_t i = 0; i < HeightGrid::SIDE * HeightGrid::SIDE; ++i) {
    const float x = static_cast<float>(i % HeightGrid::SIDE) * HeightGrid::SPACING - EXTENT / 2;
    const float y = static_cast<float>(i / HeightGrid::SIDE) * HeightGrid::SPACING - EXTENT / 2;
    const float slope = (std::hypot(x, y) - 1200) / 2000;
    map->HeightData[i] = 3500 * std::exp(-slope * slope) + 500 * SinF(x / 2100) * CosF(y / 1700);
  }
  static_cast<void>(map->UpdatePatchBounds());
  return map;
}

void AddGround(SceneView& view, const CHeightMap& map) {
  constexpr float cell = EXTENT / 96;
  for (float x = -EXTENT / 2; x < EXTENT / 2; x += cell) {
    for (float y = -EXTENT / 2; y < EXTENT / 2; y += cell) {
      std::vector<Vector> corners{{x, y, 0}, {x + cell, y, 0}, {x + cell, y + cell, 0}, {x, y + cell, 0}};
      Vector normal;
      for (Vector& corner : corners) map.QueryHeight(corner.x, corner.y, corner.z, normal);
      const float height = corners[0].z / map.WorldBound.Maximum.z;
      view.AddFace(corners, normal,
                   {0.35f + 0.35f * height, 0.65f - 0.1f * height, 0.3f + 0.15f * height, 1});
    }
  }
}

// A road that lies on the ground and tilts with it.
void AddRoad(SceneView& view) {
  const auto path = MakeObject<CPath>();
  path->CtrlXYZ = {{-12000, -9000, 0}, {-4000, -6000, 0}, {3000, -4000, 0}, {5000, 2000, 0},
                   {-1000, 5000, 0},   {-5000, 1000, 0},  {-12000, 3000, 0}};
  path->ProjectToTerrain = true;
  static_cast<void>(path->Update());
  Vector point, direction, left, right;
  CQuaternion up;
  for (float length = 0; length <= 1; length += 0.004f) {
    if (path->EvaluateWorld(length, point, direction, up).Failed()) return;
    const Vector normal = up.ToMatrix3().Row(2), side = normal.Cross(direction) * 150;
    if (length > 0) view.AddFace({left, right, point - side, point + side}, normal, {1, 0.95f, 0.8f, 1}, 300);
    left = point + side;
    right = point - side;
  }
}

// The pool as a host fills it: what has risen from the crater.
void AddSmoke(SceneView& view) {
  const auto smoke = MakeObject<CParticles>();
  static_cast<void>(smoke->SetSingleGeometryData(MakeObject<CGeometryData>()));
  static_cast<void>(smoke->SetMaxQuantity(200));
  CRandom random;
  for (CParticle& particle : smoke->Particles) {
    const float age = RandomUnit(random), grey = 0.5f + 0.4f * age;
    const Vector way{RandomUnit(random) - 0.5f - age, RandomUnit(random) - 0.5f + age, 2};
    particle.Size = Vector::ONE * (300 + 500 * age);
    particle.Color = {grey, grey, grey, 0.5f - 0.5f * age};
    smoke->WorldXYZ[smoke->LiveQuantity++] = Vector{0, 0, 2700} + way * (2500 * age);
  }
  for (int32_t i = 0; i < smoke->LiveQuantity; ++i)
    view.AddDisc(smoke->WorldXYZ[i], smoke->Particles[i].Size.x, smoke->Particles[i].Color);
}

}  // namespace

SvgPicture DrawTerrain() {
  const CPointer<CHeightMap> map = MakeGround();
  CPath::TerrainProvider = map.Get();
  SceneView view(1.1f, 0.6f);
  AddGround(view, *map);
  AddRoad(view);
  AddSmoke(view);
  CPath::TerrainProvider = nullptr;
  SvgPicture picture(1100, 700);
  view.Draw(picture, {550, 400}, 0.031f);
  return picture;
}

}  // namespace QV
