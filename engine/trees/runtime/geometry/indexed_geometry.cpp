/*
 * Stores vertices in parallel arrays and joins them by index into strips, one set for each level
 * of detail. The levels must be set, and the vertices added, before AddStrip, which writes into
 * both. Later steps work on the filled arrays: they join strips, move texture coordinates, measure
 * or transform.
 */
#include "engine/trees/runtime/geometry/indexed_geometry.h"

#include <algorithm>
#include <utility>

namespace Sylvrane {

size_t SSylStrips::CountTriangles() const {
  size_t nTriangles = 0;
  // A strip of n indices makes n - 2 triangles, those without area included; shorter ones must not
  // subtract.
  for (const int32_t nLength : m_vLengths) nTriangles += std::max(nLength - 2, 0);
  return nTriangles;
}

void CIndexedGeometry::AddVertex(const SylVec3& cPosition, const std::array<float, 2>& afWindWeights,
                                 const std::array<int32_t, 2>& anWindMatrices) {
  m_vPositions.push_back(cPosition);
  m_vFadeValues.push_back(1.0f);
  m_cWindEngine.AddPoint(m_sWind, cPosition, afWindWeights, anWindMatrices);
}

SylVec2 CIndexedGeometry::Flipped(SylVec2 c) const {
  return m_bTextureFlip ? SylVec2{c.x, -c.y} : c;
}

void CIndexedGeometry::AddTexCoord(size_t nLayer, SylVec2 c) {
  m_avTexCoords[nLayer].push_back(Flipped(c));
}

void CIndexedGeometry::AddFrondTexCoord(SylVec2 c, int32_t nTexture) {
  AddTexCoord(0, c);
  // Kept unflipped and unmapped, so that mapping again starts from the original and not from its
  // own result.
  m_vFrondTexCoords.push_back(c);
  m_vFrondTextures.push_back(nTexture);
}

void CIndexedGeometry::MapFrondTexCoords(std::span<const SylTexCorners> sTextures) {
  for (size_t i = 0; i < m_vFrondTextures.size(); ++i) {
    const auto nTexture = static_cast<size_t>(m_vFrondTextures[i]);
    // A frond texture without a place keeps its coordinates.
    if (nTexture >= sTextures.size()) continue;
    m_avTexCoords[0][i] = Flipped(MapTexCoord(sTextures[nTexture], m_vFrondTexCoords[i]));
  }
}

void CIndexedGeometry::AddStrip(size_t nLevel, std::span<const int32_t> sIndices) {
  if (sIndices.empty()) return;
  auto& [vIndices, vLengths] = m_vLevels[nLevel];
  vIndices.insert(vIndices.end(), sIndices.begin(), sIndices.end());
  vLengths.push_back(static_cast<int32_t>(sIndices.size()));

  const size_t nNext = nLevel + 1;
  // Of four levels, the first sets 0.75, then 0.5 and 0.25, and the last -1.
  const float fFade = nNext == m_vLevels.size()
                          ? -1.0f
                          : 1.0f - static_cast<float>(nNext) / static_cast<float>(m_vLevels.size());
  for (const int32_t nVertex : sIndices) m_vFadeValues[nVertex] = fFade;
}

void CIndexedGeometry::CombineStrips(bool bKeepParity) {
  for (auto& [vIndices, vLengths] : m_vLevels) {
    if (vLengths.empty()) continue;
    std::vector<int32_t> vJoined;
    vJoined.reserve(vIndices.size() + 3 * vLengths.size());
    auto pStrip = vIndices.cbegin();
    for (const int32_t nLength : vLengths) {
      if (!vJoined.empty()) {
        const bool bOdd = vJoined.size() % 2 != 0;
        // Repeated indices join strips through triangles without area. After 0 1 2, keeping parity
        // adds 2 2 3 before the strip 3 4 5, which then starts at place 6; an odd start would turn
        // its triangles over.
        vJoined.insert(vJoined.end(), bKeepParity && bOdd ? 2 : 1, int32_t{vJoined.back()});
        vJoined.push_back(*pStrip);
      }
      vJoined.insert(vJoined.end(), pStrip, pStrip + nLength);
      pStrip += nLength;
    }
    vLengths = {static_cast<int32_t>(vJoined.size())};
    vIndices = std::move(vJoined);
  }
}

SylRegion CIndexedGeometry::ComputeExtents() const {
  SylRegion cRegion;
  if (m_vLevels.empty()) return cRegion;
  for (const int32_t nVertex : m_vLevels[0].m_vIndices) cRegion = cRegion.Grow(m_vPositions[nVertex]);
  return cRegion;
}

void CIndexedGeometry::Transform(const SylMatrix& cMatrix) {
  for (SylVec3& cPosition : m_vPositions) cPosition = cPosition * cMatrix;
  // The wind data must move along with the positions it belongs to.
  m_sWind.Transform(cMatrix);
}

}  // namespace Sylvrane
