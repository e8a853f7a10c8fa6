/*
 * Gathers the spines of a tree's fronds and turns them into geometry with levels of detail.
 * AddFrond, AddFrondPoint and FinishFrond run in that order for one frond at a time, because the
 * fronds share a single list of points and a frond is just a range of it. Compute then sorts the
 * fronds so that a level draws the first so many of them, appends their vertices and adds the
 * strips. Random numbers come from the caller's source, so the order of the draws is part of the
 * result.
 */
#include "engine/trees/runtime/geometry/frond_engine.h"

#include <algorithm>
#include <compare>

namespace Sylvrane {
namespace {

// The third vector of a vertex, beside its normal and the one across the frond.
SylVec3 ThirdVector(const SylVec3& cAcross, const SylVec3& cNormal) {
  // For unit vectors a length below 0.1 means that they are within about 6 degrees of parallel,
  // where the direction of the cross product is unreliable. The normal stands in for it then.
  const SylVec3 cThird = Cross(cAcross, cNormal);
  return FastSqrt(Dot(cThird, cThird)) < 0.1f ? cNormal : Normalize(cThird);
}

void AddVertices(const std::vector<SFrondVertex>& vVertices, int32_t nTexture,
                 const CLightingEngine& cLightingEngine, CIndexedGeometry& cGeometry) {
  for (const auto& [cPosition, cTexCoord, cNormal, cAcross, pPoint] : vVertices) {
    cGeometry.AddVertex(cPosition, pPoint->m_afWindWeights, pPoint->m_anWindMatrices);
    cGeometry.AddFrondTexCoord(cTexCoord, nTexture);
    // A vertex gets either a colour or the three vectors, so whichever arrays are in use stay in
    // step with the positions.
    if (cLightingEngine.m_nFrondLightingMethod == TLM_STATIC) {
      cGeometry.m_vColors.push_back(
          cLightingEngine.ComputeVertexLighting(cLightingEngine.m_sFrondMaterial, cNormal, cPosition));
    } else {
      cGeometry.m_vNormals.push_back(cNormal);
      cGeometry.m_vBinormals.push_back(cAcross);
      cGeometry.m_vTangents.push_back(ThirdVector(cAcross, cNormal));
    }
  }
}

}  // namespace

void CFrondEngine::AddFrond() {
  m_vFronds.push_back({.m_nFirstPoint = m_vPoints.size()});
}

void CFrondEngine::FinishFrond(float fScale, SylRandomSource& cRandom) {
  SFrond& sFrond = m_vFronds.back();
  // Counts whatever was added since AddFrond, which is why two fronds must not be filled at the
  // same time.
  sFrond.m_nPointCount = m_vPoints.size() - sFrond.m_nFirstPoint;
  if (sFrond.m_nPointCount < 2) {
    // The stray point has to go as well, or it would stay in the list for no frond. No random
    // number is drawn in this case.
    m_vPoints.resize(sFrond.m_nFirstPoint);
    m_vFronds.pop_back();
    return;
  }

  float fLength = 0.0f;
  const std::span sSpine = Spine(sFrond);
  for (size_t i = 1; i < sSpine.size(); ++i) {
    const SylVec3 cStep = sSpine[i].m_cPosition - sSpine[i - 1].m_cPosition;
    fLength += FastSqrt(Dot(cStep, cStep));
  }
  sFrond.m_fSize = fLength * fScale;
  sFrond.m_fWidth = fLength * 0.5f;
  if (m_sInfo.m_vTextures.empty()) return;

  // The texture is drawn before the angle, whose range depends on it. Swapping draws would change
  // the trees that come from a seed.
  const auto nDrawn = static_cast<size_t>(cRandom.Range(0.0f, 100000.0f));
  sFrond.m_nTexture = static_cast<int32_t>(nDrawn % m_sInfo.m_vTextures.size());
  const SFrondTexture& sTexture = m_sInfo.m_vTextures[sFrond.m_nTexture];
  // The half is there because the width counts to each side: length 10, ratio 0.4 and scale 1 give
  // 2.
  sFrond.m_fWidth = fLength * sTexture.m_fAspectRatio * 0.5f * sTexture.m_fSizeScale;
  sFrond.m_fAngle = cRandom.Range(sTexture.m_fMinAngle, sTexture.m_fMaxAngle);
  // Neighbours turn to opposite sides.
  if (m_vFronds.size() % 2 != 0) sFrond.m_fAngle = -sFrond.m_fAngle;
}

// Puts large fronds first and sorts the others by size blended with chance. The result holds, for
// each level, how many fronds to take from the front of the list.
std::vector<size_t> CFrondEngine::BuildLevelLists(SylRandomSource& cRandom) {
  float fTotal = 0.0f;
  float fLargest = 0.0f;
  for (const SFrond& sFrond : m_vFronds) {
    fTotal += sFrond.m_fSize;
    fLargest = std::max(fLargest, sFrond.m_fSize);
  }

  // The last of the large fronds comes first.
  const auto IsLarge = [fLimit = fLargest * (1.0f - m_sInfo.m_fLodLargeTolerance)](const SFrond& sFrond) {
    return sFrond.m_fSize > fLimit;
  };
  // With a largest size of 10 and a tolerance of 0.2, sizes above 8 are large. The partition keeps
  // the order of the others, and so which of them gets which random number below.
  const auto sOthers = std::ranges::stable_partition(m_vFronds, IsLarge);
  std::reverse(m_vFronds.begin(), sOthers.begin());
  for (SFrond& sFrond : sOthers) {
    const float t = cRandom.Range(0.0f, m_sInfo.m_fLodRandomBlend);
    // At t = 0 the size alone decides; a greater t pulls the priority towards one value shared by
    // all, so that size counts for less.
    sFrond.m_fPriority = (1.0f - t) * sFrond.m_fSize + t * (fLargest * fLargest);
  }
  // An order that holds for what is no number, too.
  std::ranges::stable_sort(
      sOthers, [](float a, float b) { return std::is_gt(std::strong_order(a, b)); }, &SFrond::m_fPriority);

  std::vector<size_t> vDrawn(m_sInfo.m_nNumLodLevels);
  for (size_t nLevel = 0; nLevel < vDrawn.size(); ++nLevel) {
    float fShare = m_sInfo.m_fLodStartFraction;
    if (vDrawn.size() > 1) {
      fShare += (m_sInfo.m_fLodEndFraction - m_sInfo.m_fLodStartFraction) * static_cast<float>(nLevel) /
                static_cast<float>(vDrawn.size() - 1);
    }
    const float fBudget = fShare * fTotal;
    // Without this the loop below would still take one frond, as its sum starts at 0.
    if (fBudget <= 0.0f) continue;
    size_t& n = vDrawn[nLevel];
    // The frond that crosses the budget is still drawn. Sizes 5, 3 and 2 with a budget of 5 give
    // two fronds, since a sum of exactly 5 goes on.
    for (float fSum = 0.0f; fSum <= fBudget && n < m_vFronds.size(); ++n) fSum += m_vFronds[n].m_fSize;
  }
  return vDrawn;
}

// Must agree with what ComputeBlades and ComputeExtrusion append for one spine point. Settings too
// small to make a surface give 0, and Compute then adds no vertices.
int64_t CFrondEngine::CountVerticesPerPoint() const {
  switch (m_sInfo.m_nFrondType) {
    case Blades:
      return 2 * std::max<int64_t>(m_sInfo.m_nNumBlades, 0);
    case Extrusion:
      return m_sInfo.m_nProfileSegments < 2 ? 0 : 2 * int64_t{m_sInfo.m_nProfileSegments} - 1;
    default:
      throw SylFileError("default reached in CFrondEngine::Compute()");
  }
}

void CFrondEngine::Compute(CIndexedGeometry& cGeometry, const CLightingEngine& cLightingEngine,
                           SComputeContext& sContext) {
  const int64_t nPerPoint = CountVerticesPerPoint();
  const std::vector<size_t> vDrawn = BuildLevelLists(sContext.m_cRandom);
  sContext.m_cBudget.Spend(vDrawn.size(), sizeof(SSylStrips) + m_vFronds.size());
  cGeometry.SetNumLevels(vDrawn.size());
  if (vDrawn.empty() || nPerPoint == 0) return;

  // Only fronds that the first level draws get vertices.
  const std::span sFronds = std::span(m_vFronds).first(vDrawn[0]);
  int64_t nVertices = 0;
  for (const SFrond& sFrond : sFronds) nVertices += nPerPoint * static_cast<int64_t>(sFrond.m_nPointCount);
  // The count is checked and paid for before any vertex is built.
  if (nVertices > 65535) throw SylRuntimeError("frond vertices exceed 65535");
  sContext.m_cBudget.Spend(nVertices);

  const bool bBlades = m_sInfo.m_nFrondType == Blades;
  for (SFrond& sFrond : sFronds) {
    // Noted just before the vertices are appended; the strip methods start counting from it.
    sFrond.m_nFirstVertex = static_cast<int32_t>(cGeometry.NumVertices());
    AddVertices(bBlades ? ComputeBlades(sFrond) : ComputeExtrusion(sFrond, sContext.m_cRandom),
                sFrond.m_nTexture, cLightingEngine, cGeometry);
  }
  // Strips follow the vertices because AddStrip writes the fade values of those it names. Levels
  // go upwards so that the last one to draw a vertex has the final say.
  for (size_t nLevel = 0; nLevel < vDrawn.size(); ++nLevel) {
    // Fronds that the first level leaves out have no vertices.
    for (const SFrond& sFrond : sFronds.first(std::min(vDrawn[nLevel], sFronds.size()))) {
      if (bBlades) {
        ComputeBladeStrips(nLevel, sFrond, cGeometry, sContext.m_cBudget);
      } else {
        ComputeExtrusionStrips(nLevel, sFrond, cGeometry, sContext.m_cBudget);
      }
    }
  }
}

}  // namespace Sylvrane
