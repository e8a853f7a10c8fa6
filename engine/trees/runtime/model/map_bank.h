#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/trees/runtime/model/frond_info.h"
#include "engine/trees/runtime/model/leaf_info.h"

namespace Sylvrane {

// The files of the seven texture layers of one part of a tree.
struct SMapCollection {
  void Transfer(CTreeRecord& record);

  std::array<std::string, 7> m_astrMaps;
};

// The texture files of a model, part by part, for whoever draws the tree.
struct CMapBank {
  static constexpr SSylSection SECTION{60000, 60001, SylEnd::Anywhere, "malformed map bank"};
  void Transfer(CTreeRecord& record);

  // Takes the place of the section in a model without one: names the first layer of each part.
  void FillDefaults(std::string_view strBranchMap, std::span<const SSylLeafTexture> sLeafTextures,
                    std::span<const SFrondTexture> sFrondTextures, std::string_view strEmbeddedMap,
                    std::string_view strShadowMap);

  SMapCollection m_sBranchMaps;
  std::vector<SMapCollection> m_vLeafMaps;   // one for each leaf texture
  std::vector<SMapCollection> m_vFrondMaps;  // one for each frond texture
  SMapCollection m_sEmbeddedMaps;            // the composite of all textures
  SMapCollection m_sExtraMaps;
  std::string m_strShadowMap;
};

}  // namespace Sylvrane
