/*
 * Writes small terrain files record by record, loads them through the older height map class and
 * checks what a save and another load leave of them. A second test sends a quad tree through
 * AssignTo and CreateCopy, which differ in what they carry over.
 */
#include <gtest/gtest.h>

#include "plugins/repacker2/classes/height_map.h"
#include "plugins/repacker2/classes/quad_tree.h"
#include "tests/engine/core/content.h"

namespace QV::Testing {
namespace {

// A height map with a quad tree below it, whose third child is height data.
template <typename Identifier>
Bytes MakeTerrain(int32_t minor) {
  // Each record begins with these same values, so the lines below append just what is particular
  // to their class.
  const auto level = [] { return ByteWriter() << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0}; };
  ByteWriter objects;
  objects.Name("_Root") << MakeRecord("CHeightMap", 1, (level() << 2 << minor << Identifier{2}).bytes);
  // An identifier is the number of a record, and 0 is an empty link. So the third child is record
  // 3, the height data.
  const Identifier children[] = {0, 0, 3, 0};
  objects << MakeRecord("CQuadTree", 2, (level() << 2 << minor << uint64_t{7} << 8 << 9 << children).bytes);
  objects << MakeRecord("CHeightData", 3, (level() << 2 << 0).bytes);
  return MakeFile({}, {}, {}, objects.bytes);
}

TEST(OlderTerrain, LoadsWithLinksOfEitherWidthAndKeepsAll) {
  // The width of a link goes with the minor version: four bytes at 0 and eight bytes at 1.
  for (const Bytes& file : {MakeTerrain<uint32_t>(0), MakeTerrain<uint64_t>(1)}) {
    const auto map = SaveAndLoad(LoadRoot<Older::CHeightMap>(file).Get());
    ASSERT_TRUE(map);
    const auto& tree = dynamic_cast<CQuadTree&>(*map->Child);
    EXPECT_EQ(std::tuple(tree.Key.value, tree.ParamA.value, tree.ParamB.value), std::tuple(7, 8, 9));
    EXPECT_TRUE(dynamic_cast<CHeightData*>(tree.Children[2].Get()));
    EXPECT_FALSE(tree.Children[0] || tree.Children[1] || tree.Children[3]);
  }
  CStream stream;
  // The next minor version is refused, even though the rest of the file is laid out as for version
  // 1.
  EXPECT_EQ(Load(stream, MakeTerrain<uint64_t>(2)), QV_E_VERSION);
}

TEST(OlderTerrain, AnAssignmentLeavesTheValuesAndACopyTakesThem) {
  const auto tree = MakeObject<CQuadTree>(), target = MakeObject<CQuadTree>();
  tree->Key = 7;
  tree->Children[1] = MakeObject<CQuadTree>();
  ReleaseList released;
  ASSERT_EQ(tree->AssignTo(target, released), QV_S_OK);
  EXPECT_EQ(target->Key, 0u);
  EXPECT_FALSE(target->HasContent());
  // In the other direction, a target without children must not clear the child that the tree
  // already has.
  ASSERT_EQ(target->AssignTo(tree, released), QV_S_OK);
  EXPECT_TRUE(tree->Children[1]);

  CPointer<CBase> copy;
  ASSERT_EQ(tree->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CQuadTree&>(*copy).Key, 7u);
  EXPECT_FALSE(copy->HasContent());
}

}  // namespace
}  // namespace QV::Testing
