#include "engine/core/records/lua_raw_data.h"

#include <algorithm>
#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CLuaRawData::TransferFields(Record& record) {
  record.Links(LinkedObjects);
  record.Array(FileStart);
  record.Array(Type);
  record.List(Strings, 4, [&](std::string& text) { record.Text(text); });
  if (record.Since(1, 4)) {
    record.List(Values, 4, [&](CCustomValue& value) { value.Transfer(record); });
  } else {
    record.List(Values, 8, [&](CCustomValue& value) { record.Link(value.Content.emplace<CLink<CBase>>()); });
  }
  if (record.Since(1, 1)) record.Value(ForceSecret);
  if (record.Since(1, 2)) record.Links(static_cast<std::vector<CPointer<CBase>>&>(ExtraObjects));
  if (record.Since(1, 3)) record.Link(ExtraObject);
}

void CLuaRawData::ForEachPart(Parts& parts) {
  CRawData::ForEachPart(parts);
  parts.Own(ExtraObject, Parts::Unresolved);
  parts.Own(ExtraObjects, Parts::Unresolved);
  parts.Own(LinkedObjects, Parts::Unresolved);
  for (CCustomValue& value : Values) value.ForEachPart(parts);
}

Result CLuaRawData::RemapReferences(const PointerMap& map) {
  if (!std::ranges::all_of(Values, &CCustomValue::IsComplete)) return QV_E_INVALIDARG;
  return CRawData::RemapReferences(map);
}

void CLuaRawData::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"ST_Variable", u"ST_Aml", u"ST_Script", u"ST_AppUI",
                                        u"ST_DataConverter"};
  visitor.Open(u"Script");
  for (size_t i = 0; i < std::min(FileStart.size(), Type.size()); ++i) {
    visitor.Member(u"FileStart", &FileStart[i]);
    if (Type[i] == EScriptType::ST_NotSet) visitor.TextMember(u"Type", u"ST_NotSet");
    else if (Type[i] == EScriptType::ST_Invalid) visitor.TextMember(u"Type", u"ST_Invalid");
    else visitor.EnumMember(u"Type", Type[i], typeNames);
  }
  visitor.Close();
  visitor.Member(u"ForceSecret", &ForceSecret);
}

}  // namespace QV
