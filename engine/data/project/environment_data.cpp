#include "engine/data/project/environment_data.h"

#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CWaterData::TransferFields(Record& record) {
  record.Array(DefaultUvwData);
  record.Value(WaveSize);
  record.Value(Speed);
}

void CWaterData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"DefaultUvwData", &DefaultUvwData);
  visitor.Member(u"WaveSize", &WaveSize);
  visitor.Member(u"Speed", &Speed);
}

void CSkyData::TransferFields(Record& record) {
  record.Array(DefaultUvwData);
}

void CSkyData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"DefaultUvwData", &DefaultUvwData);
}

void CLightData::TransferFields(Record& record) {
  record.Link(HeldObject);
}

void CLightData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Own(HeldObject, Parts::Unresolved);
}

void CPostEffectData::TransferFields(Record& record) {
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

void CPostEffectData::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, u"Variables", Variables);
}

}  // namespace QV
