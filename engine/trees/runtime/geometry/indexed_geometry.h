#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/trees/runtime/geometry/wind_engine.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// Where a picture lies in a texture that holds several: the coordinates (s, t) of its corners, from the one
// at (1, 1) over (0, 1) and (0, 0) to (1, 0).
using SylTexCorners = std::array<float, 8>;

inline SylTexCorners FlipTexCorners(const SylTexCorners& c) {
  return {c[0], -c[1], c[2], -c[3], c[4], -c[5], c[6], -c[7]};
}

inline SylVec2 MapTexCoord(const SylTexCorners& c, SylVec2 cInPicture) {
  return {c[2] + (c[0] - c[2]) * cInPicture.x, c[5] + (c[1] - c[5]) * cInPicture.y};
}

// The triangles of one level of detail: strips of vertex indices, one after another.
struct SSylStrips {
  std::vector<int32_t> m_vIndices;
  std::vector<int32_t> m_vLengths;

  size_t CountTriangles() const;
};

// The vertices of a tree's branches or fronds, and the strips that join them at each level of detail. All
// levels share the vertices, and entry i of each array that is in use belongs to vertex i. Builders append to
// the arrays, through the operations below where these do more than that.
class CIndexedGeometry {
 public:
  static constexpr size_t NUM_TEX_LAYERS = 8;

  // The wind engine outlives the geometry. A texture flip stores second texture coordinates negated.
  CIndexedGeometry(const CWindEngine& cWindEngine, bool bTextureFlip)
      : m_cWindEngine(cWindEngine), m_bTextureFlip(bTextureFlip) {}

  size_t NumVertices() const { return m_vPositions.size(); }
  // With the wind weights and matrices that the vertex brings, even if the wind leaves it alone.
  void AddVertex(const SylVec3& cPosition, const std::array<float, 2>& afWindWeights,
                 const std::array<int32_t, 2>& anWindMatrices);
  void AddTexCoord(size_t nLayer, SylVec2 c);

  // The vertices of a frond have one layer, in which each keeps the number of its frond texture.
  void AddFrondTexCoord(SylVec2 c, int32_t nTexture);
  // Moves the fronds' coordinates to where each frond texture lies in the common texture.
  void MapFrondTexCoords(std::span<const SylTexCorners> sTextures);

  void SetNumLevels(size_t nNumLevels) { m_vLevels.assign(nNumLevels, {}); }
  // The last level that draws a vertex also sets the value at which it fades.
  void AddStrip(size_t nLevel, std::span<const int32_t> sIndices);
  // Joins the strips of each level into one. Keeping the parity keeps the front of every triangle in front.
  void CombineStrips(bool bKeepParity);

  // The box around the vertices that the first level draws.
  SylRegion ComputeExtents() const;
  void Transform(const SylMatrix& cMatrix);

  // Bends the vertices by the present wind matrices, where the wind method is TWM_RUNTIME.
  void ComputeWindEffect() { m_cWindEngine.Bend(m_sWind, m_vPositions); }

  std::vector<SSylStrips> m_vLevels;
  std::vector<SylVec3> m_vPositions;
  std::vector<float> m_vFadeValues;
  std::vector<uint32_t> m_vColors;  // with static lighting, in place of the three vectors
  std::vector<SylVec3> m_vNormals;
  std::vector<SylVec3> m_vBinormals;
  std::vector<SylVec3> m_vTangents;
  std::array<std::vector<SylVec2>, NUM_TEX_LAYERS> m_avTexCoords;
  SSylWindPoints m_sWind;  // with the wind method of this part of the tree

 private:
  SylVec2 Flipped(SylVec2 c) const;

  const CWindEngine& m_cWindEngine;
  bool m_bTextureFlip;
  std::vector<SylVec2> m_vFrondTexCoords;  // within the frond texture
  std::vector<int32_t> m_vFrondTextures;
};

}  // namespace Sylvrane
