#include "engine/controls/media/light_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CLightValues::WriteTo(CLight& light) const {
  light.Rgb = Rgb;
  light.Multiplier = Multiplier;
}

void CLightDataControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.ColorMember(u"RgbData", Values.Rgb);
  visitor.Member(u"Multiplier", &Values.Multiplier);
}

struct CLightControl::CColorKey_V23
    : StoredKey<CColorKey_V23, CTransitionKey, "CLightControl", "CColorKey_V23", 1, 1> {
  CVector3<float> Color = RGB_WHITE;
  float Multiplier = 1;

  void Transfer(Record& record) {
    CTransitionKey::Transfer(record);
    record.KeyLevel(Info);
    record.Value(Color);
    if (record.Since(1, 1)) record.Value(Multiplier);
  }
};

void CLightControl::TransferFields(Record& record) {
  if (!record.Since(2, 3)) return TransferColumns(record);
  if (!record.Since(2, 4)) return ReadJointKeys(record);
  record.Keys(ColorKeys);
  record.Keys(MultiplierKeys);
}

// Version 2.03 had both values in one key.
void CLightControl::ReadJointKeys(Record& record) {
  std::vector<CColorKey_V23> keys;
  record.Keys(keys);
  for (const CColorKey_V23& key : keys) {
    ColorKeys.push_back({key, key.Color});
    MultiplierKeys.push_back({key, key.Multiplier});
  }
}

// Up to version 2.02 there were only colours.
void CLightControl::TransferColumns(Record& record) {
  KeyColumns columns(record, ColorKeys);
  if (record.Since(2, 2)) {
    columns.Times(2, 3);
    columns.Records(16, [&record](CColorKey& key) {
      record.Value(key.Color);
      record.Value(key.TransitionType);
    });
  } else {
    columns.Value(&CColorKey::Color);
    columns.Times(2, 3);
  }
  if (!record.Upgrades(Info)) return;
  DivideByFrequency(*this, ColorKeys);
  if (record.Since(2, 1)) return;
  for (CColorKey& key : ColorKeys) key.Time = SubtractTimes(key.Time, ToTime(Weight));  // it held the start
}

void CLightControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"ColorLastIndex", &ColorLastIndex);
  DescribeKeys(visitor, u"Color Keys", ColorKeys);
  visitor.Member(u"MultiplierLastIndex", &MultiplierLastIndex);
  DescribeKeys(visitor, u"Multiplier Keys", MultiplierKeys);
}

Result CLightControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  const CLight* light = GetTarget();
  if (!light) return QV_E_INVALIDARG;
  SetValues(CLightValues::Of(*light));
  const Time local = ScaleTime(time);
  if (const auto keys = FindKeysAround(local, ColorKeys, ColorLastIndex))
    Values.Rgb = keys.Between(&CColorKey::Color, keys.Eased());
  if (const auto keys = FindKeysAround(local, MultiplierKeys, MultiplierLastIndex))
    Values.Multiplier = keys.Between(&CMultiplierKey::Multiplier, keys.Eased());
  return QV_S_OK;
}

}  // namespace QV
