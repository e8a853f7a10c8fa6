/*
 * Checks how leaves are stored in a model: the general leaf settings with their textures, the leaf
 * records of each level of detail, and the meshes. Most tests read a stream, look at a few members
 * and write it again, since the written bytes show the full state at once. The number of textures
 * is set by the leaf section, and the mesh section then fills those textures by position, so it
 * has to be read after it.
 */
#include "engine/trees/runtime/model/leaf_info.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/trees/runtime/model/leaf_record.h"
#include "engine/trees/runtime/model/mesh.h"
#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {
namespace {

using testing::Each;
using testing::ElementsAre;

const std::string NONE;

TEST(LeafInfoTest, IsWrittenInFull) {
  SSylLeafInfo sInfo;
  sInfo.m_vLeafTextures.resize(2);
  // The size also decides the last field of the texture, height by width: 0.5 / 0.2 = 2.5, against
  // 0.12 / 0.12 = 1 for the other one.
  sInfo.m_vLeafTextures[1].m_vRelativeSize = {0.2f, 0.5f, 0.0f};
  const SylVec3 cGrey{0.8f, 0.8f, 0.8f}, cOrigin{0.5f, 1, 0}, cSize{0.12f, 0.12f, 0}, cCard{10, 10, 0};
  const Bytes vBytes = Stream(
      1004, 3000, 0.75f, 3001, 1, 3002, 0.8f, 3003, false, 3004, -1.0f, 3009, true, 3010, 1.0f, 3005, -1.0f,
      3006, false, 3007, 0.5f, 3008, 2, 1009, 1006, 2, 1007, 4000, false, 4001, cGrey, 4002, 0.2f, 4003, NONE,
      4004, cOrigin, 4005, cSize, 4006, cCard, 4007, 1.0f, 1008, 1007, 4000, false, 4001, cGrey, 4002, 0.2f,
      4003, NONE, 4004, cOrigin, 4005, SylVec3{0.2f, 0.5f, 0}, 4006, cCard, 4007, 2.5f, 1008, 1010, 1005);
  EXPECT_EQ(Write(sInfo), vBytes);
  SSylLeafInfo sRead;
  ASSERT_EQ(Read(sRead, vBytes), "");
  EXPECT_EQ(Write(sRead), vBytes);
}

TEST(LeafInfoTest, Reads) {
  SSylLeafInfo sInfo;
  sInfo.m_vLeafTextures.resize(5);
  // The reader takes -1 in place of the tokens that frame the textures. The count of 2 shrinks the
  // list from 5, and the file name loses its folder.
  ASSERT_EQ(Read(sInfo, Stream(1004, 1009, -1, 2, -1, 1008, -1, 4003, std::string("leaves/oak.tga"), 1008, -1,
                               3001, 5, 1005)),
            "");
  ASSERT_EQ(sInfo.m_vLeafTextures.size(), 2u);
  EXPECT_EQ(sInfo.m_vLeafTextures[1].m_strFilename, "oak.tga");
  EXPECT_EQ(sInfo.m_nDimmingDepth, 5);

  // The later section decides on the dimming alone.
  const auto Smoothing = [&](CTreeRecord& record) { sInfo.TransferNormalSmoothing(record); };
  ASSERT_EQ(ReadFields(Stream(28000, 28004, 3, 28004, 4, 28001), Smoothing), "");
  EXPECT_EQ(sInfo.m_nPlacementDepth, 5);
  EXPECT_EQ(WriteFields(Smoothing), Stream(28000, 28002, false, 28003, 30.0f, 28004, 4, 28001));

  EXPECT_EQ(Read(sInfo, Stream(1004, 1005)), "malformed general leaf information []");
  // As a count, -1 is an error, unlike the -1 tokens above.
  EXPECT_EQ(Read(sInfo, Stream(1004, 1009, 1006, -1, 1010, 1005)), "malformed general leaf information []");
  EXPECT_EQ(Read(sInfo, Stream(1004, 1009, 1006, 1, 1007, 4008)), "malformed single leaf information []");
}

TEST(LeafInfoTest, MeshesAreMatchedByPosition) {
  SSylLeafInfo sInfo;
  const auto Meshes = [&](CTreeRecord& record) { sInfo.TransferLeafMeshes(record); };
  EXPECT_EQ(WriteFields(Meshes), Stream(72000, 72004));
  // A mesh entry with no texture to go to is read and dropped without an error.
  EXPECT_EQ(ReadFields(Stream(72000, 7000, 72003, 7, 7001, 72004), Meshes), "");

  sInfo.m_vLeafTextures.resize(3);
  // The unknown 99 uses up position 1. So the mesh 7 goes to texture 2, texture 1 keeps 0, and the
  // entry with 8 finds no texture left.
  ASSERT_EQ(ReadFields(Stream(72000, 7000, 72001, true, 72002, 9, 7001, 99, 7000, 72003, 7, 7001, 7000, 72003,
                              8, 7001, 72004),
                       Meshes),
            "");
  EXPECT_EQ(sInfo.m_vLeafTextures[1].m_nMeshIndex, 0);
  EXPECT_EQ(WriteFields(Meshes), Stream(72000, 7000, 72001, true, 72003, 0, 72005, 0.0f, 72006, 0.0f, 7001,
                                        7000, 72001, false, 72003, 0, 72005, 0.0f, 72006, 0.0f, 7001, 7000,
                                        72001, false, 72003, 7, 72005, 0.0f, 72006, 0.0f, 7001, 72004));
  // An entry has to hold at least one field.
  EXPECT_EQ(ReadFields(Stream(72000, 7000, 7001, 72004), Meshes), "malformed leaf mesh info []");
}

TEST(LeafInfoTest, TablesFollowTheSeedAndTheFlip) {
  SylRandomSource cRandom(7), cSame(7);
  const SSylLeafTables sTables(2, true, cRandom);
  // The first number drawn goes to the first time offset, so a change in the order of draws would
  // alter how a tree of a given seed moves.
  EXPECT_EQ(sTables.m_afTimeOffsets[0], cSame.Range(0.0f, 10000.0f));
  // A count of 2 makes 4 sets of texture corners.
  EXPECT_EQ(sTables.m_vTexCoords.size(), 4u);
  EXPECT_THAT(sTables.m_vTexCoords, Each(ElementsAre(0, -1, -1, -1, -1, 0, 0, 0)));
}

TEST(LeafRecordTest, LevelsComeBack) {
  SylLeafLods vLods;
  const auto Lods = [&](CTreeRecord& record) { TransferLeafLods(record, vLods); };
  const SylVec3 cUp{0, 0, 1}, cPosition{1, 2, 3};
  // The second level is empty and must still come back. Of the four corner colours the record
  // gives one, and the others keep their default of all bits set.
  const Bytes vBytes =
      Stream(7000, 2, 7002, 7004, 7006, 0x123456, 0, 7007, uint8_t{2}, 7008, uint8_t{200}, 7010, cUp, 7011,
             uint8_t{5}, 7012, uint8_t{128}, 7013, 4, 7015, cPosition, 7016, 0, 7005, 7003, 7002, 7003, 7001);
  ASSERT_EQ(ReadFields(vBytes, Lods), "");
  ASSERT_EQ(vLods.size(), 2u);
  const SylLeafLodRecord& sLeaf = vLods[0].at(0);
  EXPECT_THAT(sLeaf.m_aulColors, ElementsAre(0x123456u, ~0u, ~0u, ~0u));
  // Weights are stored as a byte: 128 / 255 = 0.5019608, which must round back to 128 on writing.
  EXPECT_FLOAT_EQ(sLeaf.m_afWindWeights[0], 0.5019608f);
  EXPECT_EQ(WriteFields(Lods), vBytes);

  // 1.5 * 255 wouldn't fit a byte, so the weight is limited to 1 when written.
  vLods[0][0].m_afWindWeights[0] = 1.5f;
  ASSERT_EQ(ReadFields(WriteFields(Lods), Lods), "");
  EXPECT_EQ(vLods[0][0].m_afWindWeights[0], 1.0f);
}

TEST(LeafRecordTest, RefusesMalformedLevels) {
  const struct {
    Bytes m_vBytes;
    std::string m_strError;
    // How many levels are left afterwards. The list gets its size before the levels are read, so a
    // later error leaves them there, whereas a count that is refused leaves none.
    size_t m_nLevels;
  } asCases[] = {
      {Stream(7000, 0, 7001), "", 0},
      {Stream(7000, 2, 7002, 7003, 7001), "", 2},
      {Stream(7000, 1, 7002, 7003, 7002), "too many leaf lod levels []", 1},
      {Stream(7000, 1, 7002, 7003, 9999), "too many leaf lod levels []", 1},
      {Stream(7000, 1, 7004), "malformed leaf lod data []", 1},
      {Stream(7000, 1, 7002, 7005), "malformed leaf lod data []", 1},
      {Stream(7000, -1, 7001), "malformed leaf lod data []", 0},
      {Stream(7000, 1000000, 7001), "malformed leaf lod data []", 0},
      {Stream(7000, 1, 7002, 7004, 7005), "malformed billboard leaf []", 1},
      {Stream(7000, 1, 7002, 7004, 7009, 0), "malformed billboard leaf []", 1},
  };
  for (const auto& sCase : asCases) {
    SylLeafLods vLods;
    EXPECT_EQ(ReadFields(sCase.m_vBytes, [&](CTreeRecord& record) { TransferLeafLods(record, vLods); }),
              sCase.m_strError);
    EXPECT_EQ(vLods.size(), sCase.m_nLevels);
  }
}

TEST(MeshTest, ComesBackWhateverItsCountsSay) {
  std::vector<SylMesh> vMeshes;
  const auto Meshes = [&](CTreeRecord& record) { TransferMeshes(record, vMeshes); };
  EXPECT_EQ(WriteFields(Meshes), Stream(71000, 71001, 0, 71015));
  // A section with neither a count nor a mesh is refused, though a count of 0 is fine.
  EXPECT_EQ(ReadFields(Stream(71000, 71015), Meshes), "malformed mesh info []");
  EXPECT_EQ(ReadFields(Stream(71000, 71002, 71006, SylVec3{}), Meshes), "malformed mesh info []");

  const SylVec3 a{1, 2, 3}, b{4, 5, 6}, none;
  // The vertex count is far too high and the index count is missing. Both are ignored in reading,
  // and the lists grow with what is there.
  ASSERT_EQ(
      ReadFields(Stream(71000, 71002, 71003, std::string("leaf"), 71004, 2000000000, 71005, 71006, a, 71010,
                        0.25f, 0.5f, 71011, 71005, 71009, b, 71011, 71013, 1, 71013, 0, 71014, 71015),
                 Meshes),
      "");
  // The counts are now those of the lists, 2 and 2, and fields that a vertex lacked are written as
  // zeros.
  EXPECT_EQ(WriteFields(Meshes), Stream(71000, 71001, 1, 71002, 71003, std::string("leaf"), 71004, 2, 71005,
                                        71006, a, 71007, none, 71008, none, 71009, none, 71010, 0.25f, 0.5f,
                                        71011, 71005, 71006, none, 71007, none, 71008, none, 71009, b, 71010,
                                        0.0f, 0.0f, 71011, 71012, 2, 71013, 1, 71013, 0, 71014, 71015));
}

}  // namespace
}  // namespace Sylvrane
