/*
 * Puts rings of vertices around the cross-sections of a branch, with texture coordinates, wind
 * data and either normals or lit colors. InitFlares draws the flares once for a branch, BuildRing
 * then runs for each cross-section from base to tip, and ComputeNormals comes last because it
 * reads the positions of all rings. The rings lie one after another in the geometry, so nothing
 * else may add vertices between the first ring of a branch and its normals.
 */
#include "engine/trees/runtime/geometry/branch_surface.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "engine/trees/runtime/geometry/lighting_engine.h"

namespace Sylvrane {
namespace {

constexpr uint64_t FLARE_COST = 8;  // at each vertex

using Ring = std::span<const SylVec3>;

// The normal of vertex i of a ring, from the vertices around it. At the ends of a branch a ring is missing.
SylVec3 NormalAt(const Ring& sBelow, const Ring& sRing, const Ring& sAbove, size_t i) {
  const size_t nSides = sRing.size() - 1;
  const float fAround = static_cast<float>(i) / static_cast<float>(nSides);
  const auto Beside = [&](const Ring& s) {
    // The other ring may have another number of sides, so the vertex is matched by its share of
    // the way around: vertex 3 of 8 sides gives 0.375 * 5 = 1.875 in a ring of 5 sides, so vertex
    // 1. A missing ring is replaced by the vertex itself.
    return s.empty() ? sRing[i] : s[static_cast<size_t>(static_cast<float>(s.size() - 1) * fAround)];
  };
  // The last vertex repeats the first. Both step over their twin and get the same neighbours, so
  // no seam shows in the normals.
  const SylVec3 cAround = sRing[i == nSides ? 1 : i + 1] - sRing[i == 0 ? nSides - 1 : i - 1];
  return Cross(Normalize(cAround), Normalize(Beside(sAbove) - Beside(sBelow)));
}

}  // namespace

std::vector<SBranchFlare> InitFlares(const SSylBranchInfo& sInfo, SylFlareRandom& cRandom,
                                     CWorkBudget& cBudget) {
  if (sInfo.m_nNumFlares <= 0) return {};
  cBudget.Spend(sInfo.m_nNumFlares);
  const auto Random = [&] { return static_cast<float>(cRandom.Next()) / SylFlareRandom::MAX; };
  const auto Vary = [&](float f, float fVariance) { return f - fVariance + Random() * 2.0f * fVariance; };

  std::vector<SBranchFlare> vFlares(sInfo.m_nNumFlares);
  const float fFirstAngle = c_fTwoPi * Random();
  const float fSpacing = c_fTwoPi / static_cast<float>(sInfo.m_nNumFlares);
  const float fFixed = sInfo.m_fFlareSpacing * fSpacing;
  for (size_t i = 0; i < vFlares.size(); ++i) {
    SBranchFlare& s = vFlares[i];
    // With 4 flares, a spacing share of 0.5 and a random number of 0.5, the step is 45 + 0.5 * 45
    // = 67.5 degrees, which puts flare 2 at 135 degrees past the first angle. For shares from 0 to
    // 1 the sum stays below two full turns, so taking off one is enough.
    s.m_fAngle = fFirstAngle + static_cast<float>(i) * (fFixed + Random() * (fSpacing - fFixed));
    if (s.m_fAngle > c_fTwoPi) s.m_fAngle -= c_fTwoPi;
    s.m_fWidth = Vary(sInfo.m_fFlareWidth, sInfo.m_fFlareWidthVariance) / DEGREES_PER_RADIAN;
    s.m_fLength = Vary(sInfo.m_fFlareLength, sInfo.m_fFlareLengthVariance);
    s.m_fRadiusScale = Vary(sInfo.m_fFlareRadius, sInfo.m_fFlareRadiusVariance);
  }
  return vFlares;
}

float CBranchSurface::FlareFactor(float fAngle, float t) const {
  float fFactor = 1.0f;
  for (const SBranchFlare& s : m_vFlares) {
    float fApart = std::abs(fAngle - s.m_fAngle);
    // The shorter way around counts: 350 and 10 degrees are 20 apart.
    if (fApart > c_fTwoPi / 2.0f) fApart = std::abs(c_fTwoPi - fApart);
    // This also keeps widths and lengths of 0 or less away from the divisions below.
    if (fApart >= s.m_fWidth || t >= s.m_fLength) continue;
    fFactor += s.m_fRadiusScale *
               std::pow(1.0f - fApart / s.m_fWidth, m_sShape.m_sInfo.m_fFlareAngularExponent) *
               std::pow((s.m_fLength - t) / s.m_fLength, m_sShape.m_sInfo.m_fFlareLengthExponent);
  }
  return fFactor;
}

SylVec2 CBranchSurface::ComputeRingTexCoord(const SBranchTexLayer& sLayer, float fAround, float t) const {
  // The radius at the base sets the repeats for the whole branch, so the texture doesn't slide
  // sideways where the branch gets thinner.
  const float fURepeat = sLayer.m_fUScale * (sLayer.m_bUAbsolute ? 1.0f : m_sShape.m_fBaseRadius * c_fTwoPi);
  const float fVRepeat =
      sLayer.m_fVScale * (sLayer.m_bVAbsolute ? 1.0f : m_sShape.m_fLength / m_sShape.m_fTreeSize);

  float u = fAround * fURepeat + sLayer.m_fUOffset + m_sShape.m_fTwistSign * sLayer.m_fTwist * t;
  if (sLayer.m_bUSector) {
    const float fWidth = fURepeat != 0.0f ? 360.0f / fURepeat : 0.0f;
    float fStart = std::fmod(std::max(sLayer.m_fUOffset * 90.0f, 0.0f), 360.0f);
    if (fStart + fWidth > 360.0f) fStart = 360.0f - fWidth;
    // With 4 repeats the sector is 90 degrees wide, and an offset of 1 starts it at 90. A vertex
    // at 135 degrees then gets the middle of the u range; those before the sector get its start,
    // those after it its end.
    const float fInSector = Clamp01((360.0f * fAround - fStart) / fWidth);
    u = sLayer.m_fUStart + (sLayer.m_fUEnd - sLayer.m_fUStart) * fInSector;
  }

  float v = (t + (sLayer.m_bRandomVOffset ? m_sShape.m_fVOffset : 0.0f)) * fVRepeat - sLayer.m_fVOffset;
  if (sLayer.m_bVClamp) v = sLayer.m_fVStart + (sLayer.m_fVEnd - sLayer.m_fVStart) * Clamp01(v);
  return {u, v};
}

void CBranchSurface::BuildRing(const SBranchVertex& sVertex, float t) {
  const SSylBranchInfo& sInfo = m_sShape.m_sInfo;
  const float fRadius = sVertex.m_fRadius;
  const float fMaxRadius = m_sShape.m_fMaxRadius;
  const float fRough =
      fMaxRadius != 0.0f ? fRadius / fMaxRadius * m_sShape.m_fTreeSize * sInfo.m_cRoughnessProfile.Evaluate(t)
                         : 0.0f;
  const float fWaves = sInfo.m_fRoughness * fRough * std::sin(sInfo.m_fRoughnessLengthFrequency * t) *
                       std::sin(sInfo.m_fRoughnessRadialFrequency * t);
  const auto RadiusAt = [&](float fAngle) {
    const float fWavy = fRadius + fWaves * std::cos(sInfo.m_fRoughnessRadialFrequency * fAngle);
    const float fNoise = (m_sContext.m_cTable.Next(m_sContext.m_nRoughnessCounter) - 0.5f) * 2.0f;
    // The cap holds for the waves only; noise and flares may go beyond it.
    return (std::min(fWavy, fMaxRadius) + fNoise * sInfo.m_fRoughnessNoise * fRough) * FlareFactor(fAngle, t);
  };

  const int32_t nSides = sVertex.m_nRingSides;
  m_sContext.m_cBudget.Spend(size_t(nSides) + 1, CWorkBudget::ITEM_COST + FLARE_COST * m_vFlares.size());
  SylVec3 cFirst;
  for (int32_t i = 0; i <= nSides; ++i) {
    const float fAround = static_cast<float>(i) / static_cast<float>(nSides);
    for (size_t n = 0; n < sInfo.m_asTexLayers.size(); ++n) {
      m_cGeometry.AddTexCoord(n, ComputeRingTexCoord(sInfo.m_asTexLayers[n], fAround, t));
    }

    const float fAngle = c_fTwoPi * fAround;
    const auto& [_, y, z] = sVertex.m_cFrame.m_acRows;
    const SylVec3 cOutward = y * std::cos(fAngle) + z * std::sin(fAngle);
    const SylVec3 cAlongRing = z * std::cos(fAngle) - y * std::sin(fAngle);
    if (!IsLit()) {
      m_cGeometry.m_vBinormals.push_back(cAlongRing);
      m_cGeometry.m_vTangents.push_back(Cross(cOutward, cAlongRing));
    }

    // The last vertex closes the ring.
    const SylVec3 cPosition = i < nSides ? sVertex.m_cPosition + cOutward * RadiusAt(fAngle) : cFirst;
    // Another call of RadiusAt would take new noise and leave a gap, so the last vertex reuses
    // this position. It is still a vertex of its own, as its texture coordinates differ.
    if (i == 0) cFirst = cPosition;
    m_cGeometry.AddVertex(cPosition, sVertex.m_afWindWeights, m_sShape.m_anWindMatrices);
  }
}

void CBranchSurface::ComputeNormals(const CBranch& cBranch, float fJointBlend) {
  const auto& vVertices = cBranch.m_vVertices;
  Ring sRest = Ring(m_cGeometry.m_vPositions).subspan(cBranch.m_nFirstVertex);
  const auto NextRing = [&](size_t i) {
    // Hands out the rings in order, and an empty one past the tip. The spans point into
    // m_vPositions, so no position may be added until the loop below is done.
    const Ring sRing = sRest.first(i < vVertices.size() ? vVertices[i].m_nRingSides + 1 : 0);
    sRest = sRest.subspan(sRing.size());
    return sRing;
  };

  Ring sBelow;
  Ring sRing = NextRing(0);
  for (size_t i = 0; i < vVertices.size(); ++i) {
    const Ring sAbove = NextRing(i + 1);
    const float fPlace = static_cast<float>(i) / static_cast<float>(vVertices.size() - 1);
    // Before the profile scales it, the blend grows from fJointBlend at the base to 1 at the tip:
    // 0.2 gives 0.2 + 0.8 * 0.5 = 0.6 at a place of 0.25. A blend of 0 leaves the direction of the
    // branch as the normal.
    const float fBlend = m_sShape.m_sInfo.m_cJointBlendProfile.Evaluate(fPlace) *
                         (fJointBlend + (1.0f - fJointBlend) * std::sqrt(fPlace));
    const SylVec3& cDirection = vVertices[i].Direction();
    for (size_t j = 0; j < sRing.size(); ++j) {
      SylVec3 cNormal = NormalAt(sBelow, sRing, sAbove, j);
      if (cNormal == SylVec3()) cNormal = cDirection;
      AddNormal(Normalize(cDirection + (cNormal - cDirection) * fBlend), sRing[j]);
    }
    sBelow = std::exchange(sRing, sAbove);
  }
}

bool CBranchSurface::IsLit() const {
  return m_cLighting.m_nBranchLightingMethod == TLM_STATIC;
}

void CBranchSurface::AddNormal(const SylVec3& cNormal, const SylVec3& cPosition) {
  // A lit branch stores a color for each vertex in place of the normal; by the same test BuildRing
  // leaves out its binormals and tangents.
  if (IsLit()) {
    m_cGeometry.m_vColors.push_back(
        m_cLighting.ComputeVertexLighting(m_cLighting.m_sBranchMaterial, cNormal, cPosition));
  } else {
    m_cGeometry.m_vNormals.push_back(cNormal);
  }
}

}  // namespace Sylvrane
