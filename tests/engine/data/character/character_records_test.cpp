/*
 * Checks the records that hold data of characters: accessories, faces, deformations, hair,
 * springs, motion graphs and morph targets. A History lists stored fields by version, and
 * ExpectHistory compares what is read from them with an outline in text. Further tests start from
 * a RecordFile and look at what becomes of repeated keys and of links to bones when a record is
 * saved, copied, assigned, cloned or resolved by name. Numbers mostly run on from field to field,
 * so a value that lands in the wrong member shows in the outline.
 */
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh.h"
#include "engine/data/character/acc_data.h"
#include "engine/data/character/character_classes.h"
#include "engine/data/character/character_data.h"
#include "engine/data/character/deform_data.h"
#include "engine/data/character/facial_profile.h"
#include "engine/data/character/hair_data.h"
#include "engine/data/character/mo_graph_info.h"
#include "engine/data/character/morph_target_data.h"
#include "engine/data/character/spring_ctrl_data.h"
#include "engine/data/character/uv_map_data.h"
#include "tests/engine/data/golden_records.h"

namespace QV {
namespace {

using namespace Testing;

class CharacterRecords : public testing::Test {
 protected:
  static void SetUpTestSuite() { RegisterCharacterClasses(); }
};

// An int 0 and a 0.f are the same four zero bytes, so only the ones need to be floats.
const Bytes IDENTITY = Pack(1.f, 0, 0, 0, 0, 1.f, 0, 0, 0, 0, 1.f, 0, 0, 0, 0, 1.f);

template <typename T = CNode>
CPointer<T> Named(const char16_t* name, CNode* parent = nullptr) {
  const CPointer<T> object = MakeObject<T>();
  object->Name = name;
  // Goes straight into the list of children, so that a test decides their order and which of
  // several equal names comes first.
  if (parent) parent->Children.push_back(object);
  return object;
}

template <typename T>
std::vector<CBase*> BonesOf(BoneMap<T>& map) {
  // Keeps the order of the map and its entries without a bone, as the tests compare both.
  std::vector<CBase*> bones;
  for (const auto& entry : map) bones.push_back(entry.Bone);
  return bones;
}
using Bones = std::vector<CBase*>;

// A row gives the first and the last version that store a field, then its bytes. Where a fourth
// entry follows, it is what older files are saved with instead, and a number behind that is the
// version from which the row's own bytes are expected. The scale 48, 49, 50, for example, stands
// in its own row since 213, but files of 211 already have it at the end of another.
const History CHARACTER{
    200,
    215,
    {
        {200, 207, Pack(true, true)},
        {200, NOW, Pack(true)},
        {200, 214, Pack(7.f)},
        {215, NOW, Pack("blink", Floats(1, 4), 2, 5.f, 6.f, 1, 7.f, 1, 8.f, 2, 9, 10),
         Pack("", .5f, .5f, .2f, .2f, 1, 7.f, 1, 7.f, 1, 1.f, 1, 100000)},
        {200, NOW, Floats(11, 22)},
        {200, 205, Pack(Narrow('A'), Narrow('B'))},
        {206, NOW, Pack(Wide('A'), Wide('B')), {}, 200},
        {201, NOW, Pack("root", 2, 1, 4, 2, 0, "arm", "leg", 1, Floats(23, 28), "knee"), Pack("", 0, 0)},
        {202, NOW, Pack(29, 2, "l", "r", "r", "l"), Pack(1, 0)},
        {203, NOW, Pack(1, "hip", Floats(30, 32)), Pack(0)},
        {205, NOW, Pack(false), Pack(true), 207},
        {209, NOW, Pack(1, "neck", Floats(33, 47)), Pack(0)},
        {210, 212, Pack(1, "first", Floats(1, 3))},
        {211, 212, Pack(2, "second", Floats(1, 3), "", Floats(1, 3), 48, 49, 50)},
        {212, 212, Pack(1, "third", Floats(1, 3))},
        {213, NOW, Pack(2, Wide('D'), Floats(51, 53), Wide('C'), Floats(54, 56)), Pack(0)},
        {213, NOW, Pack(1, Wide('C'), Floats(57, 59)), Pack(0)},
        {213, NOW, Pack(2, Wide('C'), Floats(60, 62), Wide('D'), Floats(63, 65)), Pack(0)},
        {213, NOW, Pack(48, 49, 50), Pack(100, 100, 100), 211},
        {213, NOW, Pack(Floats(66, 68), 69, -1, 71), Bytes(24)},
        {214, NOW, Pack(2, Wide('D'), Floats(72, 86), Wide('C'), Floats(87, 101)), Pack(0)},
    }};

TEST_F(CharacterRecords, CharacterOfEveryVersion) {
  // The outline has its own order. Floats(11, 22) is one run in the file: two weights, Pelvis,
  // Shose, then the adjusted colour 15..18 and the original one 19..22.
  ExpectHistory<CCharacterData>(
      CHARACTER,
      "CCharacterData Member{ShowTeeth=no VocalLoop=yes AutoBlinkInfo.BlinkDown=1 AutoBlinkInfo.BlinkUp=2 "
      "AutoBlinkInfo.BlinkIntervalMax=3 AutoBlinkInfo.BlinkIntervalMin=4 AutoBlinkInfo.FrequencyMax=5,6 "
      "AutoBlinkInfo.FrequencyMin=7 AutoBlinkInfo.FrequencyRatio=8 AutoBlinkInfo.FrequencyMaxTime=9,10 "
      "VisemeWeight=11 ScenarioWeight=12 AdjustedSkinColor=15..18 OriginalSkinColor=19..22 Pelvis=13 "
      "Shose=14 ActiveIdleMotion=no CCharacterData Bone Info{CharRootName=root LengthBone=29 "
      "IKTypeMap{arm{IKtype=IKTYPE_QIK IKANtype=IKANTYPE_FInv} leg{IKtype=IKTYPE_ROOT "
      "IKANtype=IKANTYPE_NONE}} IKConstraint{knee{Lower=23..25 Higher=26..28}} BoneMirror{l=r r=l} "
      "BSM{hip=30..32} BodyScale=0 BoneScale=48..50 DefaultBasisMap{neck=33..47} OriginScaleMap{D=51..53 "
      "C=54..56} TempScaleMap{C=60..62 D=63..65} ScaleRatio{C=57..59}} kOriginalHipT=66..68} "
      "m_mpNonStdOriginalTPose{D=72..86 C=87..101}");
}

TEST_F(CharacterRecords, CharacterKeepsTheFirstOfRepeatedKeysAndItsBlinksWhereNoneAreStored) {
  // Builds a level of version 2.15 in which only the lists under test vary; the runs of zero bytes
  // fill the fields between them.
  const auto level = [](const Bytes& blinks, const Bytes& types, const Bytes& mirror, const Bytes& scales) {
    return Pack(2, 15, false, "", Bytes(16), blinks, Bytes(48 + 16), "", types, 0, 1, mirror, 0, false, 0,
                scales, scales, scales, Bytes(36), 0);
  };
  // Three pairs of types come before their three names: b has 1, 1, a has 2, 2 and the second b
  // has 0, 0. The second b is dropped, and the rest is saved in the order of the names.
  const RecordFile<CCharacterData> file(level(Pack(0, 0, 0, 0), Pack(3, 1, 1, 2, 2, 0, 0, "b", "a", "b"),
                                              Pack(2, "k", "first", "k", "later"),
                                              Pack(4, Wide('X'), Floats(1, 3), Wide('B'), Floats(4, 6),
                                                   NOWHERE, Floats(7, 9), Wide('B'), Floats(10, 12))));
  // The four empty lists of blinks come back as one frequency each way of 2, a ratio of 1 and a
  // time of 100000.
  file.ExpectSaved(level(Pack(1, 2.f, 1, 2.f, 1, 1.f, 1, 100000), Pack(2, 2, 2, 1, 1, "a", "b"),
                         Pack(1, "k", "first"), Pack(2, NOWHERE, Floats(1, 3), Wide('B'), Floats(4, 6))));
}

TEST_F(CharacterRecords, CharacterIsCopiedClonedAndAssigned) {
  const RecordFile<CCharacterData> file(CHARACTER.StoredAt(215));
  // Version 215 no longer stores this flag, which is off in the outline above. Set by hand, it
  // shows whether copying and assigning take it along.
  file->ShowTeeth = true;
  const std::string outline = Outline::Of(*file);
  // Set after the outline was taken. Both copies must still match that outline, so neither takes
  // BodyScale over.
  file->BodyScale = 5;
  const CPointer<CCharacterData> copy = CopyOf(*file), target = MakeObject<CCharacterData>();
  EXPECT_FALSE(target->HasContent());
  ReleaseList released;
  ASSERT_EQ(file->AssignTo(target, released), QV_S_OK);
  for (CCharacterData* other : {copy, target}) {
    EXPECT_EQ(Outline::Of(*other), outline);
    // Copies share the object with the original; a clone, further down, gets a sub-object of its
    // own with the same name.
    EXPECT_EQ(other->SubObject2.Get(), file.Object('B'));
  }
  target->SubObject1 = nullptr;
  EXPECT_EQ(target->FindByName({.Name = u"B"}), file.Object('B'));
  target->SubObject2 = nullptr;
  // With both sub-objects gone, the other members still count as content.
  EXPECT_TRUE(target->HasContent());
  EXPECT_EQ(file->AssignTo(MakeObject<CAccData>(), released), QV_E_BADFORMAT);

  const CPointer<CNode> c = Named(u"C");
  const CPointer<CCharacterData> clone = CloneOf(*file, {{file.Object('C'), c}});
  EXPECT_NE(clone->SubObject1.Get(), file.Object('A'));
  EXPECT_EQ(clone->SubObject1->Name, u"A");
  // C was mapped to c. D wasn't mapped, yet the scale maps keep their entry for it.
  EXPECT_EQ(BonesOf(clone->OriginScaleMap), (Bones{file.Object('D'), c}));
  EXPECT_EQ(BonesOf(clone->ScaleRatio), Bones{c});
  EXPECT_EQ(BonesOf(clone->TempScaleMap), (Bones{c, file.Object('D')}));
  // Here D is dropped: this map keeps only bones that the clone has a counterpart for.
  EXPECT_EQ(BonesOf(clone->m_mpNonStdOriginalTPose), Bones{c});
}

TEST_F(CharacterRecords, CharacterKeepsItsScalesWhenOtherLinksAreRemapped) {
  const CPointer<CCharacterData> character = MakeObject<CCharacterData>();
  const CPointer<CNode> bone = Named(u"bone");
  for (auto* scales : {&character->OriginScaleMap, &character->ScaleRatio, &character->TempScaleMap}) {
    scales->Insert(bone, {});
    // Both nodes die with the loop and leave two entries whose bones are null. Remapping must not
    // merge or drop them, although two entries with an equal key could not be inserted.
    for (const CPointer<CNode>& lost : {Named(u"lost"), Named(u"gone")}) scales->Insert(lost, {});
    ASSERT_EQ(CBase::RemapReferencesInTree(character, {}), QV_S_OK);
    EXPECT_EQ(BonesOf(*scales), (Bones{bone, nullptr, nullptr}));
  }
}

TEST_F(CharacterRecords, BonesAreFoundAgainAmongNodesByName) {
  const CPointer<CNode> root = Named(u"root"), hip = Named(u"hip"), lost = Named(u"Hip"),
                        mesh = Named(u"mesh");
  Named<CTriMesh>(u"mesh", root);
  // This one lies a level deeper than the "hip" added next, but in an earlier branch. The search
  // has to go down a branch before it moves on to the next, or it would find the other.
  const CPointer<CNode> found = Named(u"hip", Named(u"", root));
  Named(u"hip", root);

  const CPointer<CCharacterData> character = MakeObject<CCharacterData>();
  const CPointer<CFacialProfile> face = MakeObject<CFacialProfile>();
  // Only the character is asked to resolve names; the face is reached because it is the next
  // record.
  EXPECT_EQ(character->SetNextRecord(face), QV_S_OK);
  const auto allScales = {&character->OriginScaleMap, &character->ScaleRatio, &character->TempScaleMap};
  float sign = 0;
  // The signs 1 to 5 tell which entry survived. "Hip" differs from "hip" in case, the only "mesh"
  // in the tree is no node, and the second hip is ignored by the maps as a repeated key.
  for (CBase* bone : Bones{lost, hip, nullptr, mesh, hip}) {
    CRts pose;
    pose.Sign = ++sign;
    character->m_mpNonStdOriginalTPose.Insert(bone, pose);
    for (auto* scales : allScales) scales->Insert(bone, {sign, 0, 0});
    face->RightLookAtMap.Insert(bone, {});
    face->Jaw.Bones.push_back(bone);
  }
  face->HeadRoot = hip;
  face->LowerEyelidBlinkBoneR = {hip};
  EXPECT_EQ(BonesOf(face->RightLookAtMap), (Bones{lost, hip, nullptr, mesh}));

  ASSERT_EQ(character->ResolveNames(root), QV_S_OK);
  // The lost bone, the null and the mesh all become null, and the first of them stays with sign 1.
  // The hip keeps 2 and now leads to the node in the tree.
  EXPECT_EQ(BonesOf(character->m_mpNonStdOriginalTPose), (Bones{nullptr, found}));
  EXPECT_EQ(character->m_mpNonStdOriginalTPose.begin()->Value.Sign, 1);
  for (auto* scales : allScales) {
    ASSERT_EQ(BonesOf(*scales), (Bones{nullptr, found}));
    EXPECT_EQ(scales->Find(found)->x, 2);
    // Erasing takes the entry away once and leaves the one without a bone.
    EXPECT_TRUE(scales->Erase(found) && !scales->Erase(found) && !scales->Find(found) && !scales->empty());
  }
  EXPECT_EQ(BonesOf(face->RightLookAtMap), (Bones{nullptr, found}));
  // A list keeps its five places, null or not, since the position of a bone has a meaning there:
  // its poses are found by the same index.
  EXPECT_EQ(Bones(face->Jaw.Bones.begin(), face->Jaw.Bones.end()),
            (Bones{nullptr, found, nullptr, nullptr, found}));
  EXPECT_EQ(face->HeadRoot.Get(), found.Get());
  EXPECT_EQ(face->LowerEyelidBlinkBoneR[0].Get(), found.Get());
}

// Were each bone compared with each, this would take minutes.
TEST_F(CharacterRecords, LargeRigsTakeTimeInProportion) {
  constexpr uint32_t COUNT = 50000;
  const CPointer<CNode> root = Named(u"root");
  const CPointer<CFacialProfile> face = MakeObject<CFacialProfile>();
  // The bones are children of the root themselves, so each name leads back to the same node.
  // Comparing 50,000 bones with 50,000 nodes would mean 2.5 billion comparisons of names.
  for (uint32_t i = 0; i < COUNT; ++i) face->Head.Bones.push_back(Named(NumberToWideString(i).c_str(), root));
  ASSERT_EQ(face->ResolveNames(root), QV_S_OK);
  EXPECT_EQ(face->Head.Bones.back().Get(), root->Children.back().Get());
}

TEST_F(CharacterRecords, AccessoryOfEveryVersion) {
  // Files up to 203 put the last part of a rotation first: 4, then 1..3, is read as 1..4. Names
  // come behind all the offsets, and saving sorts by them, so "a" with 8..14 moves to the front.
  const History history{
      200,
      205,
      {
          {200, 203, Pack(2, 4.f, Floats(1, 3), Floats(5, 7), 11.f, Floats(8, 10), Floats(12, 14), "b", "a")},
          {204, NOW, Pack(2, Floats(8, 14), Floats(1, 7), "a", "b"), {}, 200},
          {201, NOW, Pack("hand"), Pack("")},
          {202, NOW, Pack(false), Pack(true), 203},
          {205, NOW, Pack(15), Pack(-1)},
      }};
  ExpectHistory<CAccData>(history,
                          "CAccData Member{ActiveIdleMotion=no DefBoneName=hand "
                          "OffsetMap{a{Rotation=8..11 Translate=12..14} b{Rotation=1..4 Translate=5..7}}}");

  const RecordFile<CAccData> file(history.StoredAt(205));
  EXPECT_FALSE(CopyOf(*file)->ActiveIdleMotion);
  const CPointer<CAccData> target = MakeObject<CAccData>();
  ReleaseList released;
  ASSERT_EQ(file->AssignTo(target, released), QV_S_OK);
  // Assigning leaves this flag of the target as it was, unlike a copy, which takes the stored
  // "no". ExtraInt is assigned.
  EXPECT_TRUE(target->ActiveIdleMotion);
  EXPECT_EQ(target->ExtraInt, 15);
}

// A pose takes 15 floats. The first bone of the first part therefore has 1..15 and 16..30, and the
// second bone, for which no list is left, has no poses. Lists beyond the number of bones are read
// and dropped, as with 31..45.
const History FACE{
    100,
    103,
    {
        {100, NOW, Pack(Wide('A'))},
        {100, NOW, Pack(2, Wide('B'), NOWHERE, 1, 2, Floats(1, 30))},  // fewer lists of poses than bones
        {100, NOW, Pack(1, Wide('C'), 2, 0, 1, Floats(31, 45))},       // and more
        {100, NOW, Pack(1, Wide('D'), 0, 1, Wide('A'), 0, 1, Wide('B'), 0, 0, 0)},
        {101, NOW, Pack(2, Wide('D'), Floats(46, 55), Wide('B'), Floats(56, 65), 1, NOWHERE, Floats(66, 75)),
         Pack(0, 0)},
        {102, NOW, Pack(1, Wide('A'), 1, Wide('B')), Pack(0, 0)},
        {103, NOW, Pack(1, Wide('C'), 2, Wide('D'), Wide('B')), Pack(0, 0)},
    }};

TEST_F(CharacterRecords, FacialProfileOfEveryVersion) {
  ExpectHistory<CFacialProfile>(
      FACE,
      "CFacialProfile Member{HeadRoot=&A Viseme{Bone 0=&B {0=1..15 1=16..30} Bone 1=& "
      "{}} Expression{Bone 0=&C {}} Jaw{} LeftEye{Bone 0=&D {}} RightEye{Bone 0=&A {}} Head{Bone 0=&B "
      "{}} LeftLookAtMap{D{LeftEyeLookDir=46..48 LeftEyeUp=49..51 LeftEyeLeftCons=52 LeftEyeRightCons=53 "
      "LeftEyeUpCons=54 LeftEyeDownCons=55} B{LeftEyeLookDir=56..58 LeftEyeUp=59..61 LeftEyeLeftCons=62 "
      "LeftEyeRightCons=63 LeftEyeUpCons=64 LeftEyeDownCons=65}} RightLookAtMap{{RightEyeLookDir=66..68 "
      "RightEyeUp=69..71 RightEyeLeftCons=72 RightEyeRightCons=73 RightEyeUpCons=74 RightEyeDownCons=75}} "
      "UpperEyelidBlinkBoneL{Bone 0=&A} LowerEyelidBlinkBoneL{Bone 0=&B} UpperEyelidBlinkBoneR{Bone 0=&C} "
      "LowerEyelidBlinkBoneR{Bone 0=&D Bone 1=&B}}");

  // Of two entries for A the first stays, with 1..10. The 56 zero bytes are an empty head link of
  // 8 and two counts for each of six parts; the 16 at the end of the saved level are the four
  // empty blink lists that version 103 has.
  const Bytes once = Pack(1, Wide('A'), Floats(1, 10)),
              twice = Pack(2, Wide('A'), Floats(1, 10), Wide('A'), Floats(11, 20));
  RecordFile<CFacialProfile>(Pack(1, 1, Bytes(56), twice, twice))
      .ExpectSaved(Pack(1, 3, Bytes(56), once, once, Bytes(16)));
}

TEST_F(CharacterRecords, ClonedFaceKeepsOutsideBonesInItsListsButNotInItsMaps) {
  const RecordFile<CFacialProfile> file(FACE.StoredAt(103));
  const CPointer<CNode> b = Named(u"B");
  const CPointer<CFacialProfile> clone = CloneOf(*file, {{file.Object('B'), b}});
  EXPECT_EQ(clone->HeadRoot.Get(), file.Object('A'));
  EXPECT_EQ(clone->Head.Bones[0].Get(), b.Get());
  // D has no counterpart in the clone. A list keeps its link to the old bone, while the maps below
  // drop such entries, and the one without a bone as well.
  EXPECT_EQ(clone->LowerEyelidBlinkBoneR[0].Get(), file.Object('D'));
  EXPECT_EQ(clone->LowerEyelidBlinkBoneR[1].Get(), b.Get());
  EXPECT_EQ(BonesOf(clone->LeftLookAtMap), Bones{b});
  EXPECT_TRUE(clone->RightLookAtMap.empty());
  EXPECT_EQ(Outline::Of(*CopyOf(*file)), Outline::Of(*file));

  CFacialProfile face;
  face.Jaw.Poses.resize(1);
  // Poses without a bone don't count as content.
  EXPECT_FALSE(face.HasContent());
  face.Jaw.Bones.resize(1);
  EXPECT_TRUE(face.HasContent());
}

TEST_F(CharacterRecords, Deformation) {
  History history{100, 100, {}};
  std::string outline = "CDeformData Members{HeadMesh{Feature Info{";
  // Each feature gets its own contour length, 1 to 5, so features read in the wrong order would
  // show although the rest of their numbers are equal.
  for (int length = 0;
       const std::string label : {"Eye.Left", "Eye.Right", "Teeth.Up", "Teeth.Down", "Tongue"}) {
    history.rows.push_back(
        {100, NOW, Pack(Floats(1, 3), static_cast<float>(++length), Floats(5, 52), Wide('A'), Wide('D'))});
    outline += label + "{Contour Center=1..3 Contour Length=" + std::to_string(length) +
               " AdjLocal Matrix=5..20 MphLocal Matrix=21..36 OrgLocal Matrix=37..52 Key=&A Node=&D} ";
  }
  // Turns the space behind the last feature into the bracket that closes the list.
  outline.back() = '}';
  history.rows.push_back(
      {100, NOW, Pack(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 2, Floats(1, 6), 1, Floats(7, 9))});
  history.rows.push_back({100, NOW, Pack(Wide('A'), NOWHERE, Wide('B'))});
  ExpectHistory<CDeformData>(history,
                             outline +
                                 " Feature Point Index{Eye.Left{Left=1 Right=2 Top=3 Bottom=4} "
                                 "Eye.Right{Left=5 Right=6 Top=7 Bottom=8} Mouth{Left=9 Right=10 Top=11 "
                                 "Bottom=12}}} FaceXyz=1..6 EyelashXyz=7..9}");

  const RecordFile<CDeformData> file(history.StoredAt(100));
  const CPointer<CDeformData> copy = CopyOf(*file), clone = CloneOf(*file);
  // A copy takes over none of the owned objects, but has the rest of the content. A clone gets its
  // own.
  EXPECT_FALSE(copy->OwnedObjects[0]);
  EXPECT_TRUE(copy->HasContent());
  EXPECT_NE(clone->OwnedObjects[0].Get(), file.Object('A'));
  // The key pointed to an owned object and follows it to the clone. D isn't owned, so the node
  // link still leads to the original.
  EXPECT_EQ(clone->HeadMesh.FeatureInfo[4].Key.Get(), clone->OwnedObjects[0].Get());
  EXPECT_EQ(clone->HeadMesh.FeatureInfo[4].Node.Get(), file.Object('D'));
}

TEST_F(CharacterRecords, HairOfEveryVersionAndUnderItsSecondName) {
  // A file of version 201 has the first list of matrices but not the second. It is then expected
  // to be saved with as many identity matrices as the first list has, here two.
  const History history{200,
                        202,
                        {
                            {200, NOW, Pack(Floats(1, 16), 2, Floats(17, 22), 1, Floats(23, 25))},
                            {201, NOW, Pack(2, Floats(26, 57)), Pack(0)},
                            {202, NOW, Pack(2, IDENTITY, IDENTITY), Pack(0), 201},
                        }};
  const std::string identity = "1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1";
  ExpectHistory<CHairData>(
      history,
      "CHairData Member{HairOffset=1..16 HairXYZ=17..22 WorldHairXYZ=23..25 BonePose=26..57 BonePose=" +
          identity + ',' + identity + '}');

  // The first list of poses is empty and the second has one matrix. Unequal lengths like these are
  // kept as they are.
  const Bytes level = Pack(2, 2, IDENTITY, 0, 0, 0, 1, Floats(1, 16));
  RecordFile<CHairData>(level, "CFaceData").ExpectSaved(level);
}

TEST_F(CharacterRecords, Springs) {
  // The three letters fill up the flag to four bytes and reach no member. The second spring has an
  // empty name, two counts of zero and 16 bytes for its flag, the filling and three ratios.
  const Bytes first = Pack("tail", 2, "a", "", 1, Floats(1, 7), 8, 9, true, 'p', 'a', 'd', Floats(10, 12));
  ExpectHistory<CSpringCtrlData>(
      {200, 200, {{200, NOW, Pack(2, first, "", 0, 0, Bytes(16))}}},
      "CSpringCtrlData Members{Spring Data{#0{NodeName=tail Modify Data{Active=yes MassRatio=10 "
      "SpringRatio=11 DampRatio=12} Cnnt Node Name{0=a 1=} Spring Control Data{#0{Gravity=1 Max Length=2 "
      "K=3 Damp=4 Max Angle=6 Mass=5 Not Used=7 Move Activity=8 Type=9}}} #1{NodeName= "
      "Modify Data{Active=no MassRatio=0 SpringRatio=0 DampRatio=0} "
      "Cnnt Node Name{} Spring Control Data{}}}}");
}

TEST_F(CharacterRecords, MotionGraphKeysStayInStoredOrder) {
  const auto key = [](int32_t time, int32_t minor) {
    return Pack(1, 0, time, 1, minor, "g", "m", 7, Floats(1, 15));
  };
  // 500 comes before 100 and must stay there, so the keys are not sorted by time.
  ExpectHistory<CMoGraphInfo>(
      {100, 100, {{100, NOW, Pack(2, key(500, 0), key(100, 0))}}},
      "CMoGraphInfo Member{Info Keys{#0{Time=500ms Graph Name=g Motion Name=m Motion Name=7 "
      "Root transform=1..15 Time=500ms} #1{Time=100ms Graph Name=g Motion Name=m Motion Name=7 "
      "Root transform=1..15 Time=100ms}}}");
  // A key has version numbers of its own. A newer one is refused even though the level around it
  // is known.
  EXPECT_EQ(RecordFile<CMoGraphInfo>(Pack(1, 0, 1, key(0, 1))).result, QV_E_VERSION);
}

TEST_F(CharacterRecords, MorphTargetsAndMapping) {
  // Two targets, the first with two weights and the second with none; the empty one keeps its
  // place.
  ExpectHistory<CMorphTargetData>(
      {100, 100, {{100, NOW, Pack(2, 2, Floats(1, 2), 0)}}},
      "CMorphTargetData Member{WeightData{Target Morph 0{Weight=1 Weight=2} Target Morph 1{}}}");
  ExpectHistory<CUVMapData>(
      {200, 200, {{200, NOW, Pack(true, Bytes(3), 1, 2, 3, 4, Floats(5, 8))}}},
      "CUVMapData Member{cap=yes angle=1 Type=2 R_XYZ=3 Align=4 Uoffset=5 Voffset=6 UTiling=7 VTiling=8}");
}

}  // namespace
}  // namespace QV
