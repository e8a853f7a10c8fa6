/*
 * Works out lit colours from a list of lights and a material, for a single vertex or for all
 * leaves of a tree. Shade gives one light's contribution, weakened by Attenuation, and the callers
 * sum it over the enabled lights. Vertex lighting returns a packed colour, while leaf lighting
 * takes each leaf's stored colour as its base and writes the result over it, so a second run would
 * light what is already lit.
 */
#include "engine/trees/runtime/geometry/lighting_engine.h"

#include <algorithm>

namespace Sylvrane {
namespace {

SylVec3 Filter(const SylVec3& a, const SylVec3& b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}

// The light's share of all that reaches a point.
float Attenuation(const SSylLight& sLight, const SylVec3& cPoint) {
  if (!sLight.m_bPositional) return 1.0f;
  const SylVec3 cWay = sLight.m_cPosition - cPoint;
  const float fDistance = FastSqrt(Dot(cWay, cWay));
  const float fDivisor = sLight.m_fConstantAttenuation + sLight.m_fLinearAttenuation * fDistance +
                         sLight.m_fQuadraticAttenuation * fDistance * fDistance;
  // With factors of 1, 0.5 and 0, a light 2 units away keeps 1 / (1 + 0.5 * 2) = 0.5. If all
  // factors are 0, the light doesn't fade.
  return fDivisor != 0.0f ? 1.0f / fDivisor : 1.0f;
}

// How squarely a light meets a surface: 1 from straight ahead, below 0 from behind.
float Incidence(const SSylLight& sLight, const SylVec3& cPoint, const SylVec3& cNormal) {
  // For a light that isn't positional, m_cPosition is the direction towards it.
  return Dot(Normalize(sLight.m_bPositional ? sLight.m_cPosition - cPoint : sLight.m_cPosition), cNormal);
}

SylVec3 Shade(const SSylLight& sLight, const SSylMaterial& sMaterial, const SylVec3& cDiffuse,
              float fIncidence, const SylVec3& cPoint) {
  // Distance weakens the ambient and diffuse parts but not the emissive one. cDiffuse comes apart
  // from the material because leaves bring their own colour.
  return sMaterial.m_cEmissive + (Filter(sLight.m_cAmbient, sMaterial.m_cAmbient) +
                                  Filter(sLight.m_cDiffuse * fIncidence, cDiffuse)) *
                                     Attenuation(sLight, cPoint);
}

// Leaves on the side of the tree that faces away from the light are darker.
void DimByLightDirection(SylLeafLodRecord& sLeaf, const SylVec3& cTreeCenter, const SylVec3& cLight,
                         float fAdjustment) {
  const float fCosine = Dot(Normalize(sLeaf.m_cPosition - cTreeCenter), Normalize(cLight - cTreeCenter));
  // An adjustment of 0.4 gives 1 towards the light, 0.7 at right angles to it and 0.4 on the far
  // side.
  const float fFactor = fAdjustment + (1.0f - fAdjustment) * (std::clamp(fCosine, -1.0f, 1.0f) + 1.0f) / 2.0f;
  for (uint32_t& ulColor : sLeaf.m_aulColors) {
    ulColor = SylScaleClampColor(SylUnpackLeafColor(ulColor) * fFactor, sLeaf.m_ucDimming);
  }
}

}  // namespace

void SSylMaterial::Transfer(CTreeRecord& record) {
  // These fields are passed without numbers, so their order alone tells them apart.
  record.Plain(m_cDiffuse);
  record.Plain(m_cAmbient);
  record.Plain(m_cSpecular);
  record.Plain(m_cEmissive);
  record.Plain(m_fShininess);
}

void CLightingEngine::Transfer(CTreeRecord& record) {
  record.Value(8002, m_nBranchLightingMethod);
  record.Value(8003, m_sBranchMaterial);
  record.Value(8004, m_nLeafLightingMethod);
  record.Value(8005, m_sLeafMaterial);
  record.Value(8006, m_fLeafLightingAdjustment);
  record.Value(8007, m_nLeafLightingFlags);
  record.Value(8008, m_nFrondLightingMethod);
  record.Value(8009, m_sFrondMaterial);
}

uint32_t CLightingEngine::ComputeVertexLighting(const SSylMaterial& sMaterial, const SylVec3& cNormal,
                                                const SylVec3& cPosition) const {
  SylVec3 cSum;
  for (const SSylLight& sLight : m_asLights) {
    if (!sLight.m_bEnabled) continue;
    // A light from behind still adds its ambient part.
    const float fIncidence = std::max(Incidence(sLight, cPosition, cNormal), 0.0f);
    cSum = cSum + Shade(sLight, sMaterial, sMaterial.m_cDiffuse, fIncidence, cPosition);
  }
  return PackColor(cSum.x, cSum.y, cSum.z);
}

void CLightingEngine::ComputeLeafLighting(const SylVec3& cTreeCenter, SylLeafLods& vLeafLods) const {
  if (m_nLeafLightingMethod != TLM_STATIC) return;
  for (auto& vLeaves : vLeafLods) {
    for (SylLeafLodRecord& sLeaf : vLeaves) LightLeaf(sLeaf, cTreeCenter);
  }
}

void CLightingEngine::LightLeaf(SylLeafLodRecord& sLeaf, const SylVec3& cTreeCenter) const {
  const bool bLight = (m_nLeafLightingFlags & 1) != 0;
  const bool bDimByDirection = (m_nLeafLightingFlags & 2) != 0;
  SylVec3 cBrightest;  // for the last corner
  for (size_t i = 0; i < sLeaf.m_aulColors.size(); ++i) {
    const SylVec3 cBase = SylUnpackLeafColor(sLeaf.m_aulColors[i]);
    SylVec3 cSum;
    float fBest = -1.0f;
    for (const SSylLight& sLight : m_asLights) {
      if (!sLight.m_bEnabled) continue;
      const float fIncidence = Incidence(sLight, sLeaf.m_cPosition, sLeaf.m_acNormals[i]);
      // Starting from -1 and letting equals through means that even a light from straight behind
      // can be picked; among equals the last one wins.
      if (fBest <= fIncidence) {
        cBrightest = sLight.m_cPosition;
        fBest = fIncidence;
      }
      // The adjustment is the least share of diffuse light: 0.25 with an incidence of 0.5 gives
      // 0.625, and from behind 0.25 remains.
      const float fLit =
          m_fLeafLightingAdjustment + (1.0f - m_fLeafLightingAdjustment) * std::max(fIncidence, 0.0f);
      cSum = cSum + Shade(sLight, m_sLeafMaterial, cBase, fLit, sLeaf.m_cPosition);
    }
    // However much light there is, it doesn't make up for the dimming.
    const SylVec3 cLit{Clamp01(cSum.x), Clamp01(cSum.y), Clamp01(cSum.z)};
    // The loop runs without this flag too, as dimming by direction needs cBrightest.
    if (bLight) sLeaf.m_aulColors[i] = SylScaleClampColor(cLit, sLeaf.m_ucDimming);
  }
  if (bDimByDirection) DimByLightDirection(sLeaf, cTreeCenter, cBrightest, m_fLeafLightingAdjustment);
}

SylVec3 SylUnpackLeafColor(uint32_t ulColor) {
  // The top byte is not read, so what it held is lost once the colour is packed again.
  const auto Channel = [ulColor](int nShift) { return static_cast<float>(ulColor >> nShift & 255) / 255.0f; };
  return {Channel(0), Channel(8), Channel(16)};
}

uint32_t SylScaleClampColor(const SylVec3& cColor, uint8_t ucDimming) {
  const SylVec3 c = cColor * (static_cast<float>(ucDimming) / 255.0f);
  return PackColor(c.x, c.y, c.z);
}

}  // namespace Sylvrane
