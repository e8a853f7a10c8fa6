#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// Where the pictures of a tree lie in one composite texture: four corners (s, t) for each, as the model
// stores them. A tree with flipped textures negates each t when it uses them.
struct SSylEmbeddedTexCoords {
  using Corners = std::array<float, 8>;

  static constexpr SSylSection SECTION{10000, 10001, SylEnd::AfterField, "malformed texture coord info",
                                       "premature end of file reached parsing texture coordinate info"};
  void Transfer(CTreeRecord& record);

  // The rest is in a later section, which counts only in a model that has the first.
  bool TransferControls(CTreeRecord& record);

  std::vector<Corners> m_vLeafTexCoords;       // one for each leaf texture
  std::vector<Corners> m_vBillboardTexCoords;  // one for each view of the whole tree
  std::vector<Corners> m_vFrondTexCoords;      // one for each frond texture

  std::string m_strFilename;
  bool m_bHorizontalBillboard = false;  // the last billboard is the view from above
  bool m_bTexCoordFlag = false;         // only kept
  Corners m_afShadowTexCoords{1, 1, 0, 1, 0, 0, 1, 0};
};

}  // namespace Sylvrane
