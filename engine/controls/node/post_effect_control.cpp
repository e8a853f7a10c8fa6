#include "engine/controls/node/post_effect_control.h"

#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/scene/environment/post_effect.h"

namespace QV {
namespace {

struct PostEffectValues {
  using Target = CPostEffect;
  static auto Fields(CPostEffect& effect) { return std::tie(effect.Variables); }
};

CVector4 AnimateVariable(Time time, CPostEffectControl::CRow& row, const CVector4& present) {
  const auto keys = FindKeysAround(time, row.Keys, row.LastIndex);
  if (!keys) return present;
  const auto between = [eased = keys.Eased()](float a, float b) { return a + eased * (b - a); };
  const CVector4 &from = keys.Previous->afData, &to = keys.Next->afData;
  return {between(from.x, to.x), between(from.y, to.y), between(from.z, to.z), between(from.w, to.w)};
}

}  // namespace

void CPostEffectControl::TransferFields(Record& record) {
  record.List(Rows, 4, [&record](CRow& row) {
    if (record.Since(1, 1)) return record.Keys(row.Keys);
    record.List(row.Keys, 28, [&record](CVarKey& key) {
      record.Value(key.Time);
      record.Value(key.TransitionType);
      record.Value(key.TransitionStrength);
      record.Value(key.afData);
    });
  });
}

void CPostEffectControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  parts.Work(Rows.size());
}

void CPostEffectControl::DescribeFields(CMemberVisitor& visitor) {
  for (uint32_t index = 0; index < Rows.size(); ++index) {
    visitor.OpenElement(index);
    visitor.Member(u"Last Index", &Rows[index].LastIndex);
    DescribeKeys(visitor, Rows[index].Keys);
    visitor.Close();
  }
}

Result CPostEffectControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  auto* effect = GetTargetAs<CPostEffect>();
  if (!effect) return QV_E_INVALIDARG;
  if (Rows.size() != effect->Variables.size()) return QV_E_BADFORMAT;
  const ShownValues<PostEffectValues> shown(*effect);
  for (size_t row = 0; row < Rows.size(); ++row) {
    CVector4& data = effect->Variables[row].Data;
    data = AnimateVariable(time, Rows[row], data);
  }
  return QV_S_OK;
}

Time CPostEffectControl::GetEndTime() const {
  return GetLatestTrackTime(Rows, &CRow::Keys);
}

Result CPostEffectControl::EvaluateRow(Time time, size_t row, CVector4& value) {
  const auto* effect = GetTargetAs<CPostEffect>();
  if (!effect) return QV_E_INVALIDARG;
  if (row >= Rows.size() || row >= effect->Variables.size()) return QV_E_OUTOFRANGE;
  value = AnimateVariable(time, Rows[row], effect->Variables[row].Data);
  return QV_S_OK;
}

}  // namespace QV
