#include "engine/data/character/facial_profile.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

void DescribeBone(CMemberVisitor& visitor, CFacialProfile::BoneList& bones, uint32_t index) {
  visitor.ObjectMember(u"Bone " + NumberToWideString(index), bones[index]);
}

void DescribeGroup(CMemberVisitor& visitor, std::u16string_view heading, CFacialProfile::BoneGroup& group) {
  visitor.Open(heading);
  for (uint32_t bone = 0; bone < group.Bones.size(); ++bone) {
    DescribeBone(visitor, group.Bones, bone);
    visitor.Open({});
    for (uint32_t pose = 0; bone < group.Poses.size() && pose < group.Poses[bone].size(); ++pose)
      visitor.Member(NumberToWideString(pose), &group.Poses[bone][pose]);
    visitor.Close();
  }
  visitor.Close();
}

void DescribeLookAt(CMemberVisitor& visitor, const std::u16string& side,
                    BoneMap<CFacialProfile::EyeLookAt>& map) {
  visitor.Open(side + u"LookAtMap");
  for (const auto& entry : map) {
    CFacialProfile::EyeLookAt shown = entry.Value;  // the host can't change these
    visitor.Open(entry.Name());
    visitor.Member(side + u"EyeLookDir", &shown.LookDir);
    visitor.Member(side + u"EyeUp", &shown.Up);
    visitor.Member(side + u"EyeLeftCons", &shown.LeftCons);
    visitor.Member(side + u"EyeRightCons", &shown.RightCons);
    visitor.Member(side + u"EyeUpCons", &shown.UpCons);
    visitor.Member(side + u"EyeDownCons", &shown.DownCons);
    visitor.Close();
  }
  visitor.Close();
}

void DescribeEyelid(CMemberVisitor& visitor, std::u16string_view heading, CFacialProfile::BoneList& bones) {
  visitor.Open(heading);
  for (uint32_t bone = 0; bone < bones.size(); ++bone) DescribeBone(visitor, bones, bone);
  visitor.Close();
}

}  // namespace

void CFacialProfile::TransferFields(Record& record) {
  record.Link(HeadRoot);
  for (BoneGroup* group : {&Viseme, &Expression, &LeftEye, &RightEye, &Head, &Jaw}) {
    record.Links(group->Bones);
    record.List(group->Poses, 4, [&record](std::vector<CRts>& poses) { record.Array(poses); });
  }
  if (record.Since(1, 1)) {
    LeftLookAtMap.Transfer(record);
    RightLookAtMap.Transfer(record);
  }
  if (record.Since(1, 2)) {
    record.Links(UpperEyelidBlinkBoneL);
    record.Links(LowerEyelidBlinkBoneL);
  }
  if (record.Since(1, 3)) {
    record.Links(UpperEyelidBlinkBoneR);
    record.Links(LowerEyelidBlinkBoneR);
  }
}

std::array<CFacialProfile::BoneList*, 10> CFacialProfile::BoneLists() {
  return {&Viseme.Bones,
          &Expression.Bones,
          &LeftEye.Bones,
          &RightEye.Bones,
          &Head.Bones,
          &Jaw.Bones,
          &UpperEyelidBlinkBoneL,
          &LowerEyelidBlinkBoneL,
          &UpperEyelidBlinkBoneR,
          &LowerEyelidBlinkBoneR};
}

void CFacialProfile::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Refer(HeadRoot);
  for (BoneList* bones : BoneLists()) parts.Refer(*bones);
  LeftLookAtMap.ForEachPart(parts);
  RightLookAtMap.ForEachPart(parts);
}

bool CFacialProfile::HasContent() {
  return HeadRoot || !std::ranges::all_of(BoneLists(), [](BoneList* bones) { return bones->empty(); }) ||
         !LeftLookAtMap.empty() || !RightLookAtMap.empty() || CCustomData::HasContent();
}

void CFacialProfile::DropRepeatedBones() {
  LeftLookAtMap.DropRepeated();
  RightLookAtMap.DropRepeated();
}

Result CFacialProfile::ResolveReferences(const CLoadContext&) {
  DropRepeatedBones();
  return QV_S_OK;
}

Result CFacialProfile::ResolveOwnNames(NameFinder& finder) {
  finder.FindAgain(HeadRoot, CNode::Info);
  for (BoneList* bones : BoneLists()) {
    for (CLink<CBase>& bone : *bones) finder.FindAgain(bone, CNode::Info);
  }
  LeftLookAtMap.FindAgain(finder);
  RightLookAtMap.FindAgain(finder);
  return QV_S_OK;
}

Result CFacialProfile::RemapReferences(const PointerMap& map) {
  LeftLookAtMap.DropUncloned(map);
  RightLookAtMap.DropUncloned(map);
  const Result result = CCustomData::RemapReferences(map);
  DropRepeatedBones();
  return result;
}

void CFacialProfile::DescribeFields(CMemberVisitor& visitor) {
  visitor.ObjectMember(u"HeadRoot", HeadRoot);
  DescribeGroup(visitor, u"Viseme", Viseme);
  DescribeGroup(visitor, u"Expression", Expression);
  DescribeGroup(visitor, u"Jaw", Jaw);
  DescribeGroup(visitor, u"LeftEye", LeftEye);
  DescribeGroup(visitor, u"RightEye", RightEye);
  DescribeGroup(visitor, u"Head", Head);
  DescribeLookAt(visitor, u"Left", LeftLookAtMap);
  DescribeLookAt(visitor, u"Right", RightLookAtMap);
  DescribeEyelid(visitor, u"UpperEyelidBlinkBoneL", UpperEyelidBlinkBoneL);
  DescribeEyelid(visitor, u"LowerEyelidBlinkBoneL", LowerEyelidBlinkBoneL);
  DescribeEyelid(visitor, u"UpperEyelidBlinkBoneR", UpperEyelidBlinkBoneR);
  DescribeEyelid(visitor, u"LowerEyelidBlinkBoneR", LowerEyelidBlinkBoneR);
}

}  // namespace QV
