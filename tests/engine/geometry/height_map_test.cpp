/*
 * Tests height queries, patch bounds, loading and ownership of a terrain map, a square grid of
 * samples 50 units apart that MapOffset moves. QueryHeight is compared with rays cast on the same
 * triangles, and UpdatePatchBounds with boxes worked out by hand. Hand-written levels cover older
 * layouts and another class stored under the same name.
 */
#include "engine/geometry/height_map.h"

#include "engine/core/math/ray.h"
#include "engine/geometry/path.h"
#include "tests/engine/core/math/near.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

using Vector = CVector3<float>;

constexpr size_t LEVEL_SIZE = 72;
constexpr uint32_t SIDE = HeightGrid::SIDE;

// The ground lies at z = 5, and 512 cells of 50 units a side reach from (100, 200) to (25700,
// 25800).
CPointer<CHeightMap> MakeFlatMap() {
  CPointer<CHeightMap> map = MakeObject<CHeightMap>();
  map->MapOffset = {100, 200, 5};
  EXPECT_EQ(map->HeightData.Set(SIDE * SIDE), QV_S_OK);
  return map;
}

using HeightMap = RandomMath;

// Two triangles for each cell, cut from its start or across.
std::vector<uint32_t> MakeTriangles(bool falling) {
  std::vector<uint32_t> indices;
  for (uint32_t row = 0; row + 1 < SIDE; ++row) {
    for (uint32_t column = 0; column + 1 < SIDE; ++column) {
      // Here a and b are neighbours in one row, c and d those in the next. Each cell takes six
      // indices, which the lookup by 6 * cell relies on.
      const uint32_t a = row * SIDE + column, b = a + 1, c = a + SIDE, d = c + 1;
      if (falling) indices.insert(indices.end(), {a, b, c, b, d, c});
      else indices.insert(indices.end(), {a, b, d, a, d, c});
    }
  }
  return indices;
}

TEST_F(HeightMap, AnswersTheTriangleBelow) {
  const CPointer<CHeightMap> map = MakeFlatMap();
  for (float& height : map->HeightData) height = AnyNumber(0, 80);
  const auto vertex = [&](uint32_t index) {
    return map->MapOffset + Vector{50.0f * static_cast<float>(index % SIDE),
                                   50.0f * static_cast<float>(index / SIDE), map->HeightData[index]};
  };
  for (const bool falling : {false, true}) {
    const std::vector<uint32_t> indices = MakeTriangles(falling);
    ASSERT_EQ(map->TriIndex.Set(indices.size(), indices.data()), QV_S_OK);
    int hits = 0;
    for (int i = 0; i < 10'000; ++i) {
      const float x = AnyNumber(100, 25700), y = AnyNumber(200, 25800);
      // The point (260, 310) lies in column 3 of row 2, so its cell is 2 * 512 + 3 = 1027 and its
      // triangles start at indices 6162 and 6165.
      const auto cell =
          static_cast<size_t>((y - 200) / 50) * (SIDE - 1) + static_cast<size_t>((x - 100) / 50);
      for (const size_t first : {6 * cell, 6 * cell + 3}) {
        const auto hit = IntersectRayTriangle(vertex(indices[first]), vertex(indices[first + 1]),
                                              vertex(indices[first + 2]), {x, y, 1000}, {0, 0, -1}, true);
        if (!hit) continue;
        ++hits;
        float z = 0;
        Vector normal;
        ASSERT_TRUE(map->QueryHeight(x, y, z, normal));
        EXPECT_NEAR(z, hit->Point.z, 0.02);
        EXPECT_THAT(normal, Near(hit->Normal, 1e-4f));
      }
    }
    // A point on an edge may hit both triangles or, by rounding, neither, so the count needn't be
    // exactly 10,000; the bound guards against a loop that checks nothing.
    EXPECT_GT(hits, 9'900);
  }
}

TEST_F(HeightMap, HasGroundUpToItsEdges) {
  const CPointer<CHeightMap> map = MakeFlatMap();
  // Raises the sample at the far corner; 7 + 5 = 12 there shows that the far edges belong to the
  // map.
  map->HeightData[SIDE * SIDE - 1] = 7;
  float z = -1;
  Vector normal;
  EXPECT_TRUE(map->QueryHeight(100, 200, z, normal));
  EXPECT_EQ(z, 5);
  EXPECT_TRUE(map->QueryHeight(25700, 25800, z, normal));
  EXPECT_EQ(z, 12);
  EXPECT_FALSE(map->QueryHeight(99, 200, z, normal));
  EXPECT_FALSE(map->QueryHeight(25701, 200, z, normal));
  EXPECT_FALSE(map->QueryHeight(NAN, 200, z, normal));
  // With too few heights for the grid, the query fails and leaves z at the 12 found before.
  ASSERT_EQ(map->HeightData.Set(100), QV_S_OK);
  EXPECT_FALSE(map->QueryHeight(100, 200, z, normal));
  EXPECT_EQ(z, 12);
}

TEST_F(HeightMap, BoundsItsPatches) {
  const CPointer<CHeightMap> map = MakeFlatMap();
  // Patches are 64 cells wide, eight to a row, and share their border samples, so this one lifts
  // patches 0, 1, 8 and 9 to 10 + 5 = 15.
  map->HeightData[64 * SIDE + 64] = 10;
  ASSERT_EQ(map->UpdatePatchBounds(), QV_S_OK);
  const CHeightMap::PatchBounds& patches = map->PatchBound;
  for (size_t i = 0; i < patches.size(); ++i) {
    const bool raised = i == 0 || i == 1 || i == 8 || i == 9;
    EXPECT_EQ(patches[i].Maximum.z, raised ? 15 : 5) << i;
  }
  EXPECT_EQ(patches[0].Minimum, (Vector{100, 200, 5}));
  EXPECT_EQ(patches[0].Maximum, (Vector{3300, 3400, 15}));
  EXPECT_EQ(patches[63].Minimum, (Vector{22500, 22600, 5}));
  EXPECT_EQ(map->WorldBound.Maximum, (Vector{25700, 25800, 15}));

  ASSERT_EQ(map->HeightData.Set(100), QV_S_OK);
  // With too few heights the old bounds stay; patches is a reference, so the next check sees the
  // live array.
  EXPECT_EQ(map->UpdatePatchBounds(), QV_S_FALSE);
  EXPECT_EQ(patches[0].Maximum.z, 15);
}

TEST_F(HeightMap, LoadsOldLayouts) {
  for (const int minor : {0, 1}) {
    for (const float scale : {2.0f, 0.0f}) {
      ByteWriter level;
      level << 1 << minor << scale << Vector{1, 2, 3} << 1 << 6.0f << 0 << 0 << 6.0f << 6.0f << true << false
            << true << 2 << 0 << uint64_t{0};
      // Version 1.1 ends with one more flag, Hide; a 1.0 map isn't hidden.
      if (minor == 1) level << true;
      const CPointer<CHeightMap> map = LoadLevel<CHeightMap>(LEVEL_SIZE, level);
      ASSERT_TRUE(map);
      // Stored heights are divided by the scale, 6 / 2 = 3, but a scale of 0 leaves them as they
      // are.
      EXPECT_EQ(map->RawHeights[0], scale == 2 ? 3 : 6);
      EXPECT_EQ(map->Hide, minor == 1);
      EXPECT_FALSE(map->ReceiveShadow);
    }
  }
}

// The older revision has a class of this name that only stores a link.
TEST_F(HeightMap, TellsAnOlderTerrainFromANewerMap) {
  // Version and size decide together: 2.1 with 8 bytes and 2.0 with 4 count as the older class,
  // which a load can refuse or skip. The other cases are version errors in both modes.
  const struct {
    int major, minor;
    size_t fields;
    Result refusing, skipping;
  } cases[] = {{2, 1, 8, QV_E_UNKNOWNCLASS, QV_S_OK},
               {2, 0, 4, QV_E_UNKNOWNCLASS, QV_S_OK},
               {2, 1, LEVEL_SIZE, QV_E_VERSION, QV_E_VERSION},
               {2, 2, 8, QV_E_VERSION, QV_E_VERSION},
               {1, 3, 8, QV_E_VERSION, QV_E_VERSION}};
  for (const auto& [major, minor, fields, refusing, skipping] : cases) {
    SCOPED_TRACE(testing::Message() << major << '.' << minor << ", " << fields << " bytes");
    ByteWriter level;
    level << major << minor << Bytes(fields);
    const Bytes file = FileWithLevel<CHeightMap>(LEVEL_SIZE, level);
    CStream stream;
    EXPECT_EQ(Load(stream, file, PARSE_ALL, 0), refusing);
    EXPECT_EQ(Load(stream, file), skipping);
  }
}

TEST_F(HeightMap, KeepsWhatItOwns) {
  const CPointer<CHeightMap> map = MakeObject<CHeightMap>();
  // The null child has to survive, so that those after it keep their index.
  map->ChildObjects = {MakeObject<CPath>(), nullptr, MakeObject<CHeightMap>()};
  map->ExtraObject = MakeObject<CPath>();
  const CPointer<CHeightMap> loaded = SaveAndLoad<CHeightMap>(map);
  ASSERT_TRUE(loaded);
  ASSERT_EQ(loaded->ChildObjects.size(), 3);
  EXPECT_TRUE(loaded->ChildObjects[0] && !loaded->ChildObjects[1] && loaded->ExtraObject);

  const CPointer<CHeightMap> target = MakeObject<CHeightMap>();
  ReleaseList released;
  EXPECT_EQ(map->AssignTo(target, released), QV_S_OK);
  // Assigning shares the children: both maps point to the same object.
  EXPECT_EQ(target->ChildObjects[2], map->ChildObjects[2]);
}

}  // namespace
}  // namespace QV::Testing
