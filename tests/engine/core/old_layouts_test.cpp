/*
 * Writes records field by field as earlier versions stored them, loads them and checks what
 * arrives. The loops run over minor versions: a field is written from the version that has it, and
 * the matching expectation says what an older file yields in its place. Fields have no names in
 * the data, so one wrong width shifts all that follow; the last fields of a level therefore show
 * that the earlier ones were read correctly. Classes have to be registered before loading, which
 * the fixture does once for all tests.
 */
#include <gtest/gtest.h>

#include <array>

#include "engine/core/class_factory.h"
#include "engine/core/core_classes.h"
#include "engine/core/records/lua_raw_data.h"
#include "engine/core/spatial/tri_mesh.h"
#include "tests/engine/core/older_content.h"

// Files of every earlier version, written by hand.
namespace QV {
namespace {

using namespace Testing;

// The least that a geometry can be, and a thumbnail without anything.
class CPlainGeometry : public Stored<CPlainGeometry, CGeometry, "CPlainGeometry", 1, 0> {};
class CPlainThumbnail : public Stored<CPlainThumbnail, CBase, "CThumbnail", 1, 0> {
 public:
  // Reads no bytes, so the next object is expected right after the thumbnail's name.
  void Transfer(Record&) override {}
};

// As rows these take X to Y, a quarter turn about Z.
constexpr std::array<float, 9> TURNED{0, 1, 0, -1, 0, 0, 0, 0, 1};
constexpr std::array<float, 9> TRIANGLE{0, 0, 0, 1, 0, 0, 0, 1, 0};

class OldLayouts : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    RegisterCoreClasses();
    RegisterClasses<CPlainGeometry>();
  }

  // An identifier: narrow ones have four bytes.
  static Bytes Link(uint32_t identifier, bool wide) {
    ByteWriter link;
    link << identifier;
    if (wide) link << 0;
    return link.bytes;
  }
  // Version 2.1 of the base level with three empty links, 32 bytes in all.
  static Bytes TamorLevel() {
    return (ByteWriter() << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0}).bytes;
  }
  // A triangle in which nothing but the positions is there.
  static Bytes InlineVertices() {
    return (ByteWriter() << 3 << TRIANGLE << 0 << 0 << 0 << 0 << 0 << 0 << 0 << 0 << 0).bytes;
  }
  // A root, then the raw data 7 and 8 that it can link to.
  static Bytes File(std::string_view className, const Bytes& levels) {
    const Bytes data = (ByteWriter() << 2 << 3 << uint64_t{0} << 2 << 0 << 0 << 0).bytes;
    ByteWriter objects;
    objects.Name("_Root") << MakeRecord(className, 1, levels) << MakeRecord("CRawData", 7, data)
                          << MakeRecord("CRawData", 8, data);
    return MakeFile({}, {}, {}, objects.bytes);
  }
};

TEST_F(OldLayouts, OfSpatialObjects) {
  for (int minor = 0; minor <= 7; ++minor) {
    // Links grew from four to eight bytes with minor version 4.
    const bool wide = minor >= 4;
    ByteWriter levels;
    levels << TamorLevel() << 2 << minor;
    CRts basis;
    basis.Translate = {1, 2, 3};
    if (minor >= 6) levels << basis;
    else levels << TURNED << basis.Translate << CVector3<float>{2, 2, 2};
    levels << 512 << Link(7, wide) << Link(0, wide) << false;
    if (minor >= 2) levels << true;
    // Fields aren't stored in the order they were added: this one came with version 5 but stands
    // before the one from version 3.
    if (minor >= 5) levels << true;
    if (minor >= 3) levels << 1;
    if (minor >= 7) levels << Link(8, true);
    levels << 2 << 5 << Link(0, true) << 0 << true << false << 0 << 0 << 0;  // the geometry's
    const auto loaded = LoadRoot<CPlainGeometry>(File("CPlainGeometry", levels.bytes));
    ASSERT_TRUE(loaded) << minor;
    EXPECT_EQ(loaded->Basis.Translate, basis.Translate);
    EXPECT_FLOAT_EQ(loaded->Basis.Scale.x, minor >= 6 ? 1 : 2);
    // A quarter turn about Z has z = sin(45 degrees) = 0.7071.
    EXPECT_NEAR(loaded->Basis.Rotate.z, minor >= 6 ? 0 : 0.7071f, 1e-4f);
    // Version 0 has the field too, but its value isn't taken over.
    EXPECT_EQ(loaded->Inherited, minor == 0 ? 0 : 512);
    EXPECT_TRUE(loaded->SubObject && loaded->SubObject->KestID);
    EXPECT_EQ(loaded->ExtraSubObject.Get() != nullptr, minor >= 7);
    EXPECT_FALSE(loaded->Active);
    EXPECT_EQ(loaded->IsHide, minor >= 2);
    EXPECT_EQ(loaded->Freeze, minor >= 5);
    EXPECT_EQ(loaded->RenderState, minor >= 3 ? ERenderState::RS_GouraudShading : ERenderState::RS_Normal);
    // This comes from the geometry's level, so it also shows that the spatial level ended where it
    // should.
    EXPECT_TRUE(loaded->IsBone);
  }
}

TEST_F(OldLayouts, OfGeometries) {
  // Vertices got a record of their own with version 2; older roots hold them inline and leave this
  // record unlinked.
  const Bytes data =
      MakeRecord("CGeometryData", 9, (ByteWriter() << TamorLevel() << 1 << 0 << InlineVertices()).bytes);
  for (int minor = 0; minor <= 5; ++minor) {
    ByteWriter levels;
    levels << TamorLevel() << 2 << 7 << CRts() << 0 << Link(0, true) << Link(0, true) << true << false
           << false << 2 << Link(0, true) << 2 << minor;
    if (minor <= 1) levels << InlineVertices();
    levels << Link(0, minor >= 1);
    // Version 2 has a single link without a count, and version 3 turned it into a list.
    if (minor >= 3) levels << 1;
    if (minor >= 2) levels << Link(9, true);
    levels << true;
    // The second link is 1, the root itself, which the loader must resolve to the object being
    // loaded.
    if (minor >= 4) levels << true << 1 << Link(0, true) << Link(1, true);
    // The world arrays are stored as sizes without contents. Older files get as many world
    // positions as there are vertices, and no normals.
    if (minor >= 5) levels << 4 << 5;
    const Bytes objects =
        (ByteWriter().Name("_Root") << MakeRecord("CPlainGeometry", 1, levels.bytes) << data).bytes;
    const auto loaded = LoadRoot<CPlainGeometry>(MakeFile({}, {}, {}, objects));
    ASSERT_TRUE(loaded) << minor;
    ASSERT_EQ(loaded->GeometryDataList.size(), 1u);
    EXPECT_EQ(loaded->GeometryDataList[0]->XYZ.size(), 3u);
    // The record holds no bound, so it has to be worked out from the positions.
    EXPECT_EQ(loaded->GeometryDataList[0]->Bound.Maximum, (CVector3<float>{1, 1, 0}));
    EXPECT_EQ(loaded->WorldXYZ.size(), minor >= 5 ? 4u : 3u);
    EXPECT_EQ(loaded->WorldNormal.size(), minor >= 5 ? 5u : 0u);
    EXPECT_TRUE(loaded->IsBone);
    EXPECT_EQ(loaded->UpdateDynamicWorldBoundFromVertex, minor >= 4);
    ASSERT_EQ(loaded->TransformBy.size(), minor >= 4 ? 1u : 0u);
    if (minor >= 4) {
      EXPECT_EQ(loaded->TransformBy[0].TransformBy, loaded);
    }
  }
}

TEST_F(OldLayouts, OfMeshesWithTheirTrianglesInside) {
  const auto old = LoadRoot<CTriMesh>(OlderMeshFile(1, 2, 3));
  ASSERT_TRUE(old);
  // The list is built before the first pass, so the copy is saved before ExpectOlderMesh moves the
  // mesh.
  for (const CPointer<CTriMesh>& mesh : {old, SaveAndLoad(old.Get())}) {
    ASSERT_TRUE(mesh);
    ExpectOlderMesh(*mesh);
  }
}

TEST_F(OldLayouts, OfTextureCoordinates) {
  // Coordinates, triangle indices and the vertex map are all inline here, and loading must make a
  // separate UvwMapData for the last two.
  const Bytes inlined = (ByteWriter() << TamorLevel() << 2 << 0 << 3 << 1 << TRIANGLE << 1 << 1 << 0 << 1 << 2
                                      << 3 << 1 << 2 << -1 << 0)
                            .bytes;
  const auto map = LoadRoot<CUvwMap>(File("CUvwMap", inlined));
  ASSERT_TRUE(map && map->UvwMapData);
  EXPECT_EQ(map->UVW[1], CVector3<float>::UNIT_X);
  EXPECT_EQ(std::vector(map->UvwMapData->UVWTriIndex.begin(), map->UvwMapData->UVWTriIndex.end()),
            (std::vector<uint32_t>{0, 1, 2}));
  // The stored -1 becomes 0.
  EXPECT_EQ(std::vector(map->UvwMapData->VertexUVWMap.begin(), map->UvwMapData->VertexUVWMap.end()),
            (std::vector<uint32_t>{2, 0, 0}));

  for (const int minor : {0, 1}) {  // four indices: one is too many
    ByteWriter levels;
    // Of -1, 1, 2 and 3 the first three are kept, as a triangle needs three. The last index must
    // still be read past, or the 5 after it wouldn't arrive.
    levels << TamorLevel() << 1 << minor << 4 << -1 << 1 << 2 << 3 << 1 << 5;
    const auto data = LoadRoot<CUvwMapData>(File("CUvwMapData", levels.bytes));
    ASSERT_TRUE(data);
    ASSERT_EQ(data->UVWTriIndex.size(), 3u);
    // Version 0 turns -1 into 0, while version 1 keeps its bits.
    EXPECT_EQ(data->UVWTriIndex[0], minor == 0 ? 0 : UINT32_MAX);
    EXPECT_EQ(data->VertexUVWMap[0], 5u);
  }
}

// Below 2.00 a record has no size and no versions of its own, texts are narrow, and a basis is a matrix.
TEST_F(OldLayouts, OfTheFirstFiles) {
  // The factory map is shared by the whole program, so the former creator is kept and put back at
  // the end.
  const ClassCreator creator = GetClassFactoryMap().Find("CThumbnail");
  RegisterClasses<CPlainThumbnail>();
  for (const int version : {100, 150}) {
    ByteWriter file;
    file.Text(version == 100 ? "QVTamor.........1.00 " : "QVTamor.........1.50 ").Name("_TamorThumbnail");
    file.Name("_TamorRoot").Name("CPlainGeometry") << 1;
    // Narrow text is in Windows-1252, where the byte 0x80 is the euro sign, U+20AC.
    file.Name("Box\x80") << 0;
    if (version == 150) file << 0 << 0;
    CMatrix4 matrix = CMatrix4::IDENTITY;
    // Twos on the diagonal must come out of the matrix as a scale of 2.
    for (int i = 0; i < 3; ++i) matrix(i, i) = 2;
    file << matrix << false << 2 << 77 << 88 << InlineVertices() << 0 << true;
    const auto loaded = LoadRoot<CPlainGeometry>(file.bytes);
    ASSERT_TRUE(loaded) << version;
    EXPECT_EQ(loaded->Name, u"Box\u20AC");
    EXPECT_EQ(loaded->Basis.Scale, (CVector3<float>{2, 2, 2}));
    EXPECT_FALSE(loaded->Active);
    EXPECT_EQ(loaded->WorldXYZ.size(), 3u);
    EXPECT_TRUE(loaded->IsBone);
  }
  if (creator) GetClassFactoryMap().Register("CThumbnail", creator);
}

TEST_F(OldLayouts, OfScripts) {
  // The bytes are stored inverted: 0xBE is 190, and 255 - 190 = 65 = 0x41.
  const Bytes raw = (ByteWriter() << 2 << 3 << uint64_t{0} << 2 << 0 << 3 << 1 << uint8_t{0xFF}
                                  << uint8_t{0xBE} << uint8_t{0})
                        .bytes;
  for (int minor = 0; minor <= 4; ++minor) {
    ByteWriter levels;
    levels << raw << 1 << minor << 1 << Link(7, true) << 1 << 100 << 1 << 2 << 1;
    levels.Name("text") << 1;
    if (minor >= 4) levels << 6 << 1 << 0 << 1 << 5;  // a table with one pair, whose value is an object
    // Below version 4 the value is just this link; from 4 on it is the value inside the table's
    // pair.
    levels << Link(7, true);
    if (minor >= 1) levels << true;
    if (minor >= 2) levels << 1 << Link(7, true);
    if (minor >= 3) levels << Link(8, true);
    const auto loaded = LoadRoot<CLuaRawData>(File("CLuaRawData", levels.bytes));
    ASSERT_TRUE(loaded) << minor;
    EXPECT_EQ(std::vector(loaded->Bytes.begin(), loaded->Bytes.end()), (std::vector<uint8_t>{0, 0x41, 0xFF}));
    ASSERT_TRUE(loaded->LinkedObjects.size() == 1 && loaded->LinkedObjects[0]);
    EXPECT_EQ(loaded->Strings, std::vector<std::string>{"text"});
    EXPECT_EQ(loaded->ForceSecret, minor >= 1);
    EXPECT_EQ(loaded->ExtraObjects.size(), minor >= 2 ? 1u : 0u);
    EXPECT_EQ(loaded->ExtraObject.Get() != nullptr, minor >= 3);
    ASSERT_EQ(loaded->Values.size(), 1u);
    const CCustomValue* value = &loaded->Values[0];
    // Steps into the table, so that the same check serves all versions.
    if (minor >= 4) value = &std::get<CCustomValue::Table>(value->Content).at(0).Value;
    EXPECT_TRUE(std::get<CLink<CBase>>(value->Content));

    // Saved and remapped like any other, unless a value is missing.
    if (minor == 4) {
      // Version 4 is written back in the same layout, so its levels keep their size; 11 is the
      // length of the class name.
      EXPECT_EQ(loaded->GetSaveSize(), 4 + 11 + 4 + levels.bytes.size() + 20);
    }
    EXPECT_EQ(CBase::RemapReferencesInTree(loaded, {}), QV_S_OK);
    // A default value has no content, which must stop both remapping and saving.
    loaded->Values.emplace_back();
    EXPECT_EQ(CBase::RemapReferencesInTree(loaded, {}), QV_E_INVALIDARG);
    EXPECT_TRUE(SaveRoot(loaded).empty());
  }
}

}  // namespace
}  // namespace QV
