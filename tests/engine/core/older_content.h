/*
 * Helpers for tests that compare saved bytes with records written by hand. Some build or look for
 * such records, and ExpectSameAfterLoad compares a whole file with what its loaded copy saves.
 * OlderMeshFile and ExpectOlderMesh belong together: the numbers written by the one are those
 * expected by the other, so they have to change together.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "engine/core/parts.h"
#include "engine/core/spatial/tri_mesh.h"
#include "tests/engine/core/content.h"

// What the older revision writes, by hand.
namespace QV::Testing {

// Zero is how a missing object is stored in a link.
inline uint64_t IdOf(const CBase* object) {
  return object ? uint64_t{object->KestID} : 0;
}

// The first of the three links is the one for the controls; the other two stay empty.
inline ByteWriter TamorLevelWith(const CBase* controls = nullptr) {
  return ByteWriter() << 2 << 1 << IdOf(controls) << uint64_t{0} << uint64_t{0};
}

// Looks for the complete record, name and identifier included, anywhere in the file, so a single
// differing byte means it isn't found.
inline bool HasRecord(const Bytes& file, const CBase& object, const ByteWriter& levels) {
  return !std::ranges::search(file, MakeRecord(object.GetClassInfo().name, IdOf(&object), levels.bytes))
              .empty();
}

// Loads what a root saves, and expects the same bytes of that but for the identifiers.
template <typename T>
CPointer<T> ExpectSameAfterLoad(T* root) {
  const auto objectsOf = [](CBase* top) {
    std::vector<CBase*> objects;
    for (Walk walk(top); CBase* object = walk.Next();) objects.push_back(object);
    return objects;
  };
  const Bytes file = SaveRoot(root);
  const CPointer<T> loaded = LoadRoot<T>(file);
  // Both trees are walked in the same order, which pairs objects by position.
  const std::vector<CBase*> before = objectsOf(root), after = objectsOf(loaded);
  EXPECT_EQ(after.size(), before.size());
  Bytes again = SaveRoot(loaded);
  // Loaded objects have identifiers of their own. The old one is put back where the first file has
  // it and the second has the new one at the same offset, so other bytes that happen to look like
  // an identifier stay. Every offset is tried because records aren't aligned.
  for (size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
    const uint64_t old = IdOf(before[i]), now = IdOf(after[i]);
    // Adding 8 on the left avoids an unsigned underflow for files shorter than that.
    for (size_t at = 0; at + 8 <= std::min(file.size(), again.size()); ++at) {
      if (!std::memcmp(&file[at], &old, 8) && !std::memcmp(&again[at], &now, 8))
        std::memcpy(&again[at], &old, 8);
    }
  }
  EXPECT_EQ(again, file);
  return loaded;
}

// A mesh of one triangle in which every array is there, with a map and an object in the geometry's own link.
inline Bytes OlderMeshFile(uint64_t mesh, uint64_t attached, uint64_t map) {
  using Three = std::array<int32_t, 3>;
  constexpr std::array<float, 9> TRIANGLE{0, 0, 0, 1, 0, 0, 0, 1, 0};
  constexpr uint64_t NONE = 0;

  ByteWriter levels = TamorLevelWith();
  // Version 5 is the last with a matrix, a translation and a scale as the basis.
  levels << 2 << 5 << CMatrix3::IDENTITY << 1.f << 2.f << 3.f << 4.f << 5.f << 6.f;  // CSpatial
  levels << 448 << NONE << NONE << true << false << true << 1;
  // Version 1 of the geometry still has its vertices inline. The index arrays here and below hold
  // different orders, so arrays read into the wrong place show up.
  levels << 2 << 1 << 3 << TRIANGLE << 1 << Three{4, 5, 6};                                // CGeometry
  levels << 1 << 1 << 0.f << 0.f << 1.f << 1 << 1 << 0.25f << 0.5f << 0.75f;               // normals, colours
  levels << 3 << 1 << Three{2, 1, 0} << 1 << Three{} << 1 << Three{} << attached << true;  // their maps
  levels << 2 << 5 << 1 << 1 << Three{0, 1, 2} << 1 << Three{} << 1 << Three{};            // CTriMesh
  levels << 1 << Three{2, 1, 0} << 1 << 7 << 1 << 8 << 1 << map;
  levels << 1 << Three{0, 1, 2} << Three{1, 2, 0} << Three{2, 0, 1} << 1
         << Three{7, 0, 1};  // tangents, ranges

  ByteWriter objects;
  objects.Name("_Root") << MakeRecord("CTriMesh", mesh, levels.bytes);
  objects << MakeRecord("CBoundingBox", attached, (TamorLevelWith() << 2 << 0 << Bytes(96)).bytes);
  levels = TamorLevelWith() << 2 << 0 << 3 << 1 << TRIANGLE << 1 << 1 << Three{1, 2, 0};
  objects << MakeRecord("CUvwMap", map, (levels << 3 << 1 << Three{2, 0, 1}).bytes);
  return MakeFile({}, {}, {}, objects.bytes);
}

// Moves the mesh and updates its world arrays, so save it beforehand if its loaded state matters.
// A failed ASSERT ends just this function, not the calling test.
inline void ExpectOlderMesh(CTriMesh& mesh) {
  using Indices = std::vector<uint32_t>;
  const auto all = [](const CBuffer<uint32_t>& buffer) { return Indices(buffer.begin(), buffer.end()); };
  EXPECT_EQ(mesh.Basis.Translate, (CVector3<float>{1, 2, 3}));
  EXPECT_EQ(mesh.Basis.Scale, (CVector3<float>{4, 5, 6}));
  EXPECT_TRUE(mesh.Freeze && !mesh.IsHide && mesh.IsBone);
  EXPECT_TRUE(dynamic_cast<CBoundingBox*>(mesh.GeometryData.Get()));

  const CTriMeshData* data = mesh.GetMeshData(0);
  ASSERT_TRUE(data);
  EXPECT_EQ(all(data->XYZMtlID), (Indices{4, 5, 6}));
  EXPECT_EQ(all(data->XYZTriIndex), (Indices{0, 1, 2}));
  EXPECT_EQ(all(data->VertexTriIndex), (Indices{2, 1, 0}));
  EXPECT_EQ(all(data->Smooth), Indices{8});
  EXPECT_EQ(data->AttributeRanges.at(0).ID, 7);
  const CUvwMap* map = data->UvwMaps.at(0);
  ASSERT_TRUE(map && map->UvwMapData);
  EXPECT_EQ(map->UVW.size(), 3u);
  EXPECT_EQ(all(map->UvwMapData->UVWTriIndex), (Indices{1, 2, 0}));
  EXPECT_EQ(all(map->UvwMapData->VertexUVWMap), (Indices{2, 0, 1}));

  // The world matrix is set directly, so the basis with its scale of 4, 5, 6 plays no part: (1, 0,
  // 0) goes to (11, 0, 0), and the normal isn't moved by a translation.
  mesh.WorldMatrix.SetTranslation({10, 0, 0});
  ASSERT_EQ(mesh.ApplyControls(0), QV_S_OK);
  EXPECT_EQ(mesh.WorldXYZ[1], (CVector3<float>{11, 0, 0}));
  EXPECT_EQ(mesh.WorldNormal[0], CVector3<float>::UNIT_Z);
}

}  // namespace QV::Testing
