#include "engine/controls/media/light_range_controls.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Up to version 2.00 of both controls, three values that nothing keeps stood behind each range.
template <typename Key>
void TransferRanges(const Record& record, KeyColumns<Key>& columns) {
  if (record.Since(2, 1)) return columns.Value(&Key::Range);
  columns.Converted([](const Key& key) { return CVector4{key.Range}; },
                    [](Key& key, const CVector4& stored) { key.Range = stored.x; });
}

}  // namespace

void CPointLightControl::TransferFields(Record& record) {
  if (record.Since(2, 3)) record.Keys(Keys);
  else TransferColumns(record);
  if (!record.Upgrades(Info)) return;

  // As if each key were set anew at the time when it played.
  for (CRangeKey& key : Keys) key.Time = ScaleTime(UnscaleTime(key.Time));
  SnapKeys(Keys, FPS_60);
  Modified |= !Keys.empty();
  Frequency = 1;
}

void CPointLightControl::TransferColumns(Record& record) {
  KeyColumns columns(record, Keys);
  columns.Times(2, 3);
  if (!record.Since(2, 2)) return TransferRanges(record, columns);
  columns.Records(8, [&record](CRangeKey& key) {
    record.Value(key.Range);
    record.Value(key.TransitionType);
  });
}

void CPointLightControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"Range", &Values.Range);
  DescribeKeys(visitor, Keys);
}

Result CPointLightControl::ApplyControls(Time time) {
  const CPointLight* light = GetTarget();
  if (!light) return QV_E_INVALIDARG;
  SetValues(CPointLightValues::Of(*light));
  if (const auto keys = FindKeysAround(time, Keys, LastIndex))
    Values.Range = keys.Between(&CRangeKey::Range, keys.Eased());
  return QV_S_OK;
}

Result CPointLightControl::SetKey(CRangeKey key, float framesPerSecond) {
  key.Time = ScaleTime(key.Time);
  InsertKey(Keys, key, framesPerSecond);
  Modified = true;
  return QV_S_OK;
}

CSpotLightValues CSpotLightValues::Of(const CSpotLight& light) {
  return {light.Range, {light.Falloff, light.Phi, light.Theta}};
}

void CSpotLightValues::WriteTo(CSpotLight& light) const {
  light.Range = Range;
  light.Falloff = FalloffPhiTheta.x;
  light.Phi = FalloffPhiTheta.y;
  light.Theta = FalloffPhiTheta.z;
}

void CSpotLightControl::TransferFields(Record& record) {
  if (record.Since(2, 3)) return record.Keys(Keys);
  KeyColumns columns(record, Keys);
  columns.Times(2, 3);
  columns.Value(&CSpotLightKey::FalloffPhiTheta);
  TransferRanges(record, columns);
  if (record.Since(2, 2)) columns.Value(&CSpotLightKey::TransitionType);
}

void CSpotLightControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"Range", &Values.Range);
  visitor.Member(u"FalloffPhiTheta", &Values.FalloffPhiTheta);
  DescribeKeys(visitor, Keys);
}

Result CSpotLightControl::ApplyControls(Time time) {
  const CSpotLight* light = GetTarget();
  if (!light) return QV_E_INVALIDARG;
  SetValues(CSpotLightValues::Of(*light));
  if (const auto keys = FindKeysAround(time, Keys, LastIndex)) {
    const float eased = keys.Eased();
    Values.Range = keys.Between(&CSpotLightKey::Range, eased);
    Values.FalloffPhiTheta = keys.Between(&CSpotLightKey::FalloffPhiTheta, eased);
  }
  return QV_S_OK;
}

}  // namespace QV
