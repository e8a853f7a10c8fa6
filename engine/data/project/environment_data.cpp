#include "engine/data/project/environment_data.h"

#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CWaterData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(Info);
  record.Array(DefaultUvwData);
  record.Value(WaveSize);
  record.Value(Speed);
}

void CWaterData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CWaterData Member");
  visitor.Member(u"DefaultUvwData", &DefaultUvwData);
  visitor.Member(u"WaveSize", &WaveSize);
  visitor.Member(u"Speed", &Speed);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

void CSkyData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(Info);
  record.Array(DefaultUvwData);
}

void CSkyData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CSkyData Member");
  visitor.Member(u"DefaultUvwData", &DefaultUvwData);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

void CLightData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(Info);
  record.Link(HeldObject);
}

void CLightData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Own(HeldObject, Parts::Unresolved);
}

void CPostEffectData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(Info);
  record.List(Variables, 12, [&record](CVariable& variable) {
    record.Value(variable.VariableType);
    record.Text(variable.Display);
    record.Array(variable.Params);
  });
}

void CPostEffectData::CVariable::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array TYPE_NAMES{u"VT_Slider"};
  visitor.EnumMember(u"VariableType", VariableType, TYPE_NAMES);
  visitor.TextMember(u"Display", Display);
  visitor.Member(u"Params", &Params);
}

void CPostEffectData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CPostEffectData Member");
  DescribeKeys(visitor, u"Variables", Variables);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

}  // namespace QV
