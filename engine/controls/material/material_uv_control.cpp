#include "engine/controls/material/material_uv_control.h"

#include <algorithm>

#include "engine/controls/keys.h"
#include "engine/controls/material/material_data_control.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

struct TextureTransforms {
  using Target = CStandardMaterial;
  static auto Fields(CStandardMaterial& material) {
    return std::tie(material.TexUvTranslate, material.TexUvScale, material.TexUvRotate);
  }
};

}  // namespace

void CMaterialUVControl::CMtrlUvKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(Translate);
  record.Value(Scale);
  if (record.Since(1, 1)) record.Value(Rotate);
}

void CMaterialUVControl::CMtrlUvKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Translate", &Translate);
  visitor.Member(u"Scale", &Scale);
  visitor.Member(u"Rotate", &Rotate);
  CTransitionKey::DescribeMembers(visitor);
}

void CMaterialUVControl::TransferFields(Record& record) {
  if (!record.Since(2, 5)) return TransferColumns(record);
  for (Track& track : Tracks) record.Keys(track.Keys);
}

void CMaterialUVControl::TransferColumns(Record& record) {
  const auto get = [](const CMtrlUvKey& key) { return CUvData{key.Translate, key.Scale}; };
  const auto set = [&record](CMtrlUvKey& key, const CUvData& data) {
    key.Translate = record.Since(2, 1) ? data.Offset : data.FromTiles().Offset;
    key.Scale = data.Tiling;
    key.TransitionType = ETransitionType::TT_STEP;  // where none is stored
  };
  std::vector<KeyColumns<CMtrlUvKey>> lists;
  for (Track& track : Tracks) {
    if (track.Type == TT_DiffuseBlend && !record.Since(2, 2)) continue;
    KeyColumns<CMtrlUvKey>& columns = lists.emplace_back(record, track.Keys);
    columns.Times(2, 4);
    columns.Converted(get, set);
  }
  if (!record.Since(2, 1)) {  // a texture that is no longer animated
    lists.back().Skip<float>();
    lists.back().Skip<CUvData>();
  }
  if (record.Since(2, 3)) {
    for (KeyColumns<CMtrlUvKey>& columns : lists) columns.Value(&CMtrlUvKey::TransitionType);
  }
  if (!record.Upgrades(Info)) return;
  for (Track& track : Tracks) {
    SnapKeys(track.Keys, FPS_60);
    Modified |= !track.Keys.empty();
  }
}

void CMaterialUVControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr const char16_t* names[][2] = {
      {u"DiffuseLastIndex", u"Diffuse Keys"}, {u"SpecularLastIndex", u"Specular Keys"},
      {u"OpacityLastIndex", u"Opacity Keys"}, {u"BumpLastIndex", u"Bump Keys"},
      {u"GlowLastStickyIndex", u"Glow Keys"}, {u"DiffuseBlendLastIndex", u"DiffuseBlend Keys"}};
  for (size_t i = 0; i < Tracks.size(); ++i) {
    visitor.Member(names[i][0], &Tracks[i].LastIndex);
    DescribeKeys(visitor, names[i][1], Tracks[i].Keys);
  }
}

Result CMaterialUVControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  auto* material = GetTargetAs<CStandardMaterial>();
  if (!material) return QV_E_INVALIDARG;
  const KeepModified unchanged(*material);
  const ShownValues<TextureTransforms> shown(*material);
  const Time local = MapRepeatTime(time);
  for (Track& track : Tracks) {
    const auto keys = FindKeysAround(local, track.Keys, track.LastIndex);
    if (!keys) continue;
    const float eased = keys.Previous->TransitionType == ETransitionType::TT_STEP ? 0 : keys.Eased();
    material->SetTexUvTranslate(track.Type, keys.Between(&CMtrlUvKey::Translate, eased));
    material->SetTexUvScale(track.Type, keys.Between(&CMtrlUvKey::Scale, eased));
    material->SetTexUvRotate(track.Type, keys.Between(&CMtrlUvKey::Rotate, eased));
  }
  material->Invalidate();
  return QV_S_OK;
}

Time CMaterialUVControl::GetEndTime() const {
  return GetLatestTrackTime(Tracks, &Track::Keys);
}

std::vector<CMaterialUVControl::CMtrlUvKey>& CMaterialUVControl::GetKeys(ETextureType type) {
  const auto track = std::ranges::find(Tracks, type, &Track::Type);
  return track == Tracks.end() ? Tracks.front().Keys : track->Keys;
}

Result CMaterialUVControl::SetKey(ETextureType type, const CMtrlUvKey& key, float framesPerSecond) {
  InsertKey(GetKeys(type), key, framesPerSecond);
  Modified = true;
  return QV_S_OK;
}

}  // namespace QV
