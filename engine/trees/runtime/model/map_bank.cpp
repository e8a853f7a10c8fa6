/*
 * Carries the texture file names of each part of a tree to and from a model, or derives them from
 * other settings when the model has no such section. Leaf and frond maps are counted lists in the
 * order of their textures, and the other parts have a single collection.
 */
#include "engine/trees/runtime/model/map_bank.h"

namespace Sylvrane {

void SMapCollection::Transfer(CTreeRecord& record) {
  static constexpr SSylSection MAPS{70000, 70001, SylEnd::Anywhere, "malformed map collection"};
  record.Ordered(MAPS.m_szMalformed, [&] {
    record.Section(MAPS, [&] {
      // Layer n has token 70002 + n, so the seven layers take 70002 to 70008.
      for (int32_t n = 0; n < 7; ++n) record.Value(70002 + n, m_astrMaps[n]);
    });
  });
}

void CMapBank::Transfer(CTreeRecord& record) {
  // Shared by leaves and fronds, which differ only in their tokens, error text and target list.
  const auto List = [&](int32_t nToken, int32_t nCountToken, const char* szMalformed,
                        std::vector<SMapCollection>& vMaps) {
    if (!record.Token(nToken)) return;
    record.Ordered(szMalformed, [&] {
      record.Token(nCountToken);
      const size_t nMaps = record.Count(vMaps.size(), 8, SylNegative::IsNone);
      // A second list adds to the first.
      for (size_t n = 0; n < nMaps; ++n) record.Plain(record.Reading() ? vMaps.emplace_back() : vMaps[n]);
    });
  };
  record.Value(60002, m_sBranchMaps);
  List(60003, 60007, "malformed map bank (expected num leaf maps)", m_vLeafMaps);
  List(60004, 60008, "malformed map bank (expected num frond maps)", m_vFrondMaps);
  record.Value(60005, m_sEmbeddedMaps);
  record.Value(60009, m_sExtraMaps);
  record.Value(60006, m_strShadowMap);
}

void CMapBank::FillDefaults(std::string_view strBranchMap, std::span<const SSylLeafTexture> sLeafTextures,
                            std::span<const SFrondTexture> sFrondTextures, std::string_view strEmbeddedMap,
                            std::string_view strShadowMap) {
  m_sBranchMaps.m_astrMaps[0] = strBranchMap;
  // Appends without clearing, so the lists must be empty beforehand for entry n to belong to
  // texture n. The inner braces set layer 0 and leave the other six names empty.
  for (const auto& sTexture : sLeafTextures) m_vLeafMaps.push_back({{sTexture.m_strFilename}});
  for (const auto& sTexture : sFrondTextures) m_vFrondMaps.push_back({{sTexture.m_strFilename}});
  m_sEmbeddedMaps.m_astrMaps[0] = strEmbeddedMap;
  m_strShadowMap = strShadowMap;
}

}  // namespace Sylvrane
