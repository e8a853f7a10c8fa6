#include "engine/controls/material/material_control.h"

#include <algorithm>
#include <string_view>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// A group with an element for each time at which all the lists have a value.
template <typename Describe, typename... Lists>
void DescribeRows(CMemberVisitor& visitor, std::u16string_view heading, std::vector<float>& times,
                  Describe describe, const Lists&... lists) {
  visitor.Open(heading);
  const size_t count = std::min({times.size(), lists.size()...});
  for (uint32_t i = 0; i < count; ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"Time", &times[i]);
    describe(i);
    visitor.Close();
  }
  visitor.Close();
}

}  // namespace

void CMaterialControl::TransferFields(Record& record) {
  record.Array(LightTimes);
  for (auto* colors : {&Ambient, &Diffuse, &Specular}) record.Array(*colors);
  for (auto* values : {&Shininess, &ShineStrength, &SelfIllum}) record.Array(*values);
  record.Array(SelfTimes);
  for (auto* values : {&Opacity, &Opfall, &SoftThresh}) record.Array(*values);
  record.Array(TextureTimes);
  record.Array(Weights);
  for (size_t channel = 0; channel < UV_COUNT; ++channel) {
    if (!record.Since(2, channel == UV_SPECULAR ? 3 : 2)) continue;
    record.Array(UvTracks[channel].Times);
    record.Array(UvTracks[channel].Data);
  }
  if (record.Reading()) ConvertOldValues(record);
}

void CMaterialControl::ConvertOldValues(const Record& record) {
  if (record.Since(2, 4)) return;
  for (UvTrack& track : UvTracks) std::ranges::transform(track.Data, track.Data.begin(), &CUvData::FromTiles);
  if (record.Since(2, 1)) return;
  for (auto* times : {&LightTimes, &SelfTimes, &TextureTimes}) {
    for (float& time : *times) time -= Weight;  // it held the control's start
  }
}

void CMaterialControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array indexNames{u"DiffuseLastIndex", u"SpecularLastIndex", u"OpacityLastIndex",
                                         u"BumpLastIndex",    u"GlowLastIndex",     u"ReflectLastIndex"};
  DescribeValueLists(visitor);
  DescribeUvTracks(visitor);
  visitor.Member(u"LightLastIndex", &LightLastIndex);
  visitor.Member(u"SelfLastIndex", &SelfLastIndex);
  visitor.Member(u"TextLastIndex", &TextLastIndex);
  for (size_t channel = 0; channel < UV_COUNT; ++channel)
    visitor.Member(indexNames[channel], &UvTracks[channel].LastIndex);
}

void CMaterialControl::DescribeValueLists(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"TT_Ambient",    u"TT_Diffuse",      u"TT_Specular",
                                        u"TT_Shininess",  u"TT_Glow",         u"TT_Displacement",
                                        u"TT_Opacity",    u"TT_DiffuseBlend", u"TT_Bump",
                                        u"TT_Reflection", u"TT_Refraction",   u"TT_Cube"};
  const auto light = [&](size_t i) {
    visitor.ColorMember(u"Ambient", Ambient[i]);
    visitor.ColorMember(u"Diffuse", Diffuse[i]);
    visitor.ColorMember(u"Specular", Specular[i]);
    visitor.Member(u"Shininess", &Shininess[i]);
    visitor.Member(u"ShineStrength", &ShineStrength[i]);
    visitor.Member(u"SelfIllum", &SelfIllum[i]);
  };
  const auto self = [&](size_t i) {
    visitor.Member(u"Opacity", &Opacity[i]);
    visitor.Member(u"Opfall", &Opfall[i]);
    visitor.Member(u"SoftThresh", &SoftThresh[i]);
  };
  const auto texture = [&](size_t i) {
    visitor.Open(u"Weights");
    for (size_t type = 0; type < typeNames.size(); ++type) visitor.Member(typeNames[type], &Weights[i][type]);
    visitor.Close();
  };
  DescribeRows(visitor, u"Light Data", LightTimes, light, Ambient, Diffuse, Specular, Shininess,
               ShineStrength, SelfIllum);
  DescribeRows(visitor, u"Self Data", SelfTimes, self, Opacity, Opfall, SoftThresh);
  DescribeRows(visitor, u"Texture Data", TextureTimes, texture, Weights);
}

void CMaterialControl::DescribeUvTracks(CMemberVisitor& visitor) {
  static constexpr std::array names{u"Diffuse", u"Specular", u"Opacity", u"Bump", u"Glow", u"Reflect"};
  visitor.Open(u"Material UV Keys");
  for (size_t channel = 0; channel < UV_COUNT; ++channel) {
    UvTrack& track = UvTracks[channel];
    const auto data = [&](size_t i) {
      visitor.Member(u"UV Data.Offest", &track.Data[i].Offset);
      visitor.Member(u"UV Data.Tiling", &track.Data[i].Tiling);
    };
    DescribeRows(visitor, names[channel], track.Times, data, track.Data);
  }
  visitor.Close();
}

}  // namespace QV
