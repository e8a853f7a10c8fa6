#include "engine/data/character/character_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr std::array IK_TYPE_NAMES{u"IKTYPE_IKAN", u"IKTYPE_QIK", u"IKTYPE_ROOT"};
constexpr std::array IKAN_TYPE_NAMES{u"IKANTYPE_NONE", u"IKANTYPE_LH", u"IKANTYPE_RH", u"IKANTYPE_F",
                                     u"IKANTYPE_FInv"};

// Scales were once stored by the names of their bones.
void SkipNamedScales(Record& record) {
  NameMap<CVector3<float>> unused;
  TransferPairs(record, unused);
}

template <typename T>
void DescribeValues(CMemberVisitor& visitor, std::u16string_view heading, NameMap<T>& map) {
  visitor.Open(heading);
  for (auto& [name, value] : map) visitor.Member(name, &value);
  visitor.Close();
}

template <typename T>
void DescribeValues(CMemberVisitor& visitor, std::u16string_view heading, BoneMap<T>& map) {
  visitor.Open(heading);
  for (auto& entry : map) visitor.Member(entry.Name(), &entry.Value);
  visitor.Close();
}

}  // namespace

void CCharacterData::CAutoBlinkInfo::Transfer(Record& record) {
  if (!record.Since(2, 15)) {
    float frequency = 0;
    record.Value(frequency);
    FrequencyMin = FrequencyMax = {frequency};
    return;
  }
  record.Text(Label);
  record.Value(BlinkDown);
  record.Value(BlinkUp);
  record.Value(BlinkIntervalMax);
  record.Value(BlinkIntervalMin);
  record.Array(FrequencyMax);
  record.Array(FrequencyMin);
  record.Array(FrequencyRatio);
  record.Array(FrequencyMaxTime);
}

void CCharacterData::TransferFields(Record& record) {
  if (!record.Since(2, 8)) record.SkipBytes(2);
  record.Value(VocalLoop);
  AutoBlinkInfo.Transfer(record);
  record.Value(VisemeWeight);
  record.Value(ScenarioWeight);
  record.Value(Pelvis);
  record.Value(Shose);
  record.Value(AdjustedSkinColor);
  record.Value(OriginalSkinColor);
  record.Link(SubObject1, record.Since(2, 6));
  record.Link(SubObject2, record.Since(2, 6));
  if (record.Since(2, 1)) {
    record.Text(CharRootName);
    TransferRuns(record, IKTypeMap);
    TransferRuns(record, IKConstraint);
  }
  if (record.Since(2, 2)) {
    record.Value(LengthBone);
    TransferPairs(record, BoneMirror);
  }
  if (record.Since(2, 3)) TransferPairs(record, BSM);
  if (record.Since(2, 5)) record.Value(ActiveIdleMotion);
  if (record.Since(2, 9)) TransferPairs(record, DefaultBasisMap);
  TransferScales(record);
  if (record.Since(2, 14)) m_mpNonStdOriginalTPose.Transfer(record);

  if (record.Reading() && !record.Since(2, 7)) ActiveIdleMotion = true;
}

void CCharacterData::TransferScales(Record& record) {
  if (record.Since(2, 13)) {
    OriginScaleMap.Transfer(record);
    ScaleRatio.Transfer(record);
    TempScaleMap.Transfer(record);
    record.Value(BoneScale);
    record.Value(kOriginalHipT);
    record.Value(HipExtraValues);
    return;
  }
  if (record.Since(2, 10)) SkipNamedScales(record);
  if (record.Since(2, 11)) {
    SkipNamedScales(record);
    record.Value(BoneScale);
  }
  if (record.Since(2, 12)) SkipNamedScales(record);
}

void CCharacterData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Own(SubObject1, Parts::SharedByCopy | Parts::Unresolved);
  parts.Own(SubObject2, Parts::SharedByCopy | Parts::Unresolved);
  OriginScaleMap.ForEachPart(parts);
  ScaleRatio.ForEachPart(parts);
  TempScaleMap.ForEachPart(parts);
  m_mpNonStdOriginalTPose.ForEachPart(parts);
}

bool CCharacterData::HasContent() {
  return !OriginScaleMap.empty() || !ScaleRatio.empty() || !TempScaleMap.empty() ||
         !m_mpNonStdOriginalTPose.empty() || CCustomData::HasContent();
}

Result CCharacterData::ResolveReferences(const CLoadContext&) {
  for (auto* scales : {&OriginScaleMap, &ScaleRatio, &TempScaleMap}) scales->DropRepeated();
  m_mpNonStdOriginalTPose.DropRepeated();
  return QV_S_OK;
}

Result CCharacterData::ResolveOwnNames(NameFinder& finder) {
  for (auto* scales : {&OriginScaleMap, &ScaleRatio, &TempScaleMap}) scales->FindAgain(finder);
  m_mpNonStdOriginalTPose.FindAgain(finder);
  return QV_S_OK;
}

Result CCharacterData::RemapReferences(const PointerMap& map) {
  m_mpNonStdOriginalTPose.DropUncloned(map);
  const Result result = CCustomData::RemapReferences(map);
  m_mpNonStdOriginalTPose.DropRepeated();
  return result;
}

void CCharacterData::CAutoBlinkInfo::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"AutoBlinkInfo.BlinkDown", &BlinkDown);
  visitor.Member(u"AutoBlinkInfo.BlinkUp", &BlinkUp);
  visitor.Member(u"AutoBlinkInfo.BlinkIntervalMax", &BlinkIntervalMax);
  visitor.Member(u"AutoBlinkInfo.BlinkIntervalMin", &BlinkIntervalMin);
  visitor.Member(u"AutoBlinkInfo.FrequencyMax", &FrequencyMax);
  visitor.Member(u"AutoBlinkInfo.FrequencyMin", &FrequencyMin);
  visitor.Member(u"AutoBlinkInfo.FrequencyRatio", &FrequencyRatio);
  visitor.Member(u"AutoBlinkInfo.FrequencyMaxTime", &FrequencyMaxTime);
}

void CCharacterData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CCharacterData Member");
  visitor.Member(u"ShowTeeth", &ShowTeeth);
  visitor.Member(u"VocalLoop", &VocalLoop);
  AutoBlinkInfo.DescribeMembers(visitor);
  visitor.Member(u"VisemeWeight", &VisemeWeight);
  visitor.Member(u"ScenarioWeight", &ScenarioWeight);
  visitor.Member(u"AdjustedSkinColor", &AdjustedSkinColor);
  visitor.Member(u"OriginalSkinColor", &OriginalSkinColor);
  visitor.Member(u"Pelvis", &Pelvis);
  visitor.Member(u"Shose", &Shose);
  visitor.Member(u"ActiveIdleMotion", &ActiveIdleMotion);
  DescribeBones(visitor);
  visitor.Member(u"kOriginalHipT", &kOriginalHipT);
  visitor.Close();
  DescribeValues(visitor, u"m_mpNonStdOriginalTPose", m_mpNonStdOriginalTPose);
  CCustomData::DescribeMembers(visitor);
}

void CCharacterData::DescribeBones(CMemberVisitor& visitor) {
  visitor.Open(u"CCharacterData Bone Info");
  visitor.Member(u"CharRootName", &CharRootName);
  visitor.Member(u"LengthBone", &LengthBone);
  visitor.Open(u"IKTypeMap");
  for (auto& [bone, types] : IKTypeMap) {
    visitor.Open(bone);
    visitor.EnumMember(u"IKtype", types.IKtype, IK_TYPE_NAMES);
    visitor.EnumMember(u"IKANtype", types.IKANtype, IKAN_TYPE_NAMES);
    visitor.Close();
  }
  visitor.Close();
  visitor.Open(u"IKConstraint");
  for (auto& [bone, range] : IKConstraint) {
    visitor.Open(bone);
    visitor.Member(u"Lower", &range.Lower);
    visitor.Member(u"Higher", &range.Higher);
    visitor.Close();
  }
  visitor.Close();
  DescribeValues(visitor, u"BoneMirror", BoneMirror);
  DescribeValues(visitor, u"BSM", BSM);
  visitor.Member(u"BodyScale", &BodyScale);
  visitor.Member(u"BoneScale", &BoneScale);
  DescribeValues(visitor, u"DefaultBasisMap", DefaultBasisMap);
  DescribeValues(visitor, u"OriginScaleMap", OriginScaleMap);
  DescribeValues(visitor, u"TempScaleMap", TempScaleMap);
  DescribeValues(visitor, u"ScaleRatio", ScaleRatio);
  visitor.Close();
}

}  // namespace QV
