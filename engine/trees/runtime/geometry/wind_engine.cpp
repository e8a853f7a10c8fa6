/*
 * Sways the vertices and leaves of one tree. Unless the method is TWM_NONE, AddPoint stores each
 * point's weights and matrix indices, and under TWM_RUNTIME its place at rest as well; Bend
 * combines these with the matrices as they stand when it is called. SetMatrixRange has to come
 * before AddPoint, which works the range into the indices. Leaves take another path:
 * SetStrengthFromModel sets the amplitude that LeafAngles turns into rocking for OrientLeafCard
 * and RockLeaf.
 */
#include "engine/trees/runtime/geometry/wind_engine.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace Sylvrane {
namespace {

constexpr std::array<float, 30> c_afLeafAngleOffsets{6,  -10, 16, -8, 2,  -18, -14, 0,   -4, 10,
                                                     -6, 8,   4,  -2, 14, -12, 14,  -16, 4,  -18,
                                                     13, 9,   17, -9, 3,  -7,  -15, 7,   -5, 15};

constexpr SylVec3 AXIS_X{1.0f, 0.0f, 0.0f};

// Moves a point towards where a matrix takes it. Four equal lanes and known alignments make the compiler work
// on all of them at once, which is twice as fast.
inline void Follow(const float* pFrom, const SylMatrix& cMatrix, float fWeight, float* pTo) {
  // This is a promise, not a check: an address that is no multiple of 16 is undefined behaviour.
  // SPlace and afFirst are aligned for it.
  const float* p = std::assume_aligned<16>(pFrom);
  const float* m = std::assume_aligned<16>(cMatrix.m.data());
  for (size_t k = 0; k < 4; ++k) {
    // Goes the weighted share of the way to the point's image: x = 2 with an image at 6 and a
    // weight of 0.25 gives 3. The translation sits in m[12] to m[14].
    pTo[k] = p[k] + (p[0] * m[k] + p[1] * m[4 + k] + p[2] * m[8 + k] + m[12 + k] - p[k]) * fWeight;
  }
}

}  // namespace

CWindMatrices::CWindMatrices(int32_t nNumMatrices) : m_nNumMatrices(std::clamp(nNumMatrices, 1, MOST)) {}

void SSylWindPoints::Transform(const SylMatrix& cMatrix) {
  for (auto& [af] : m_vRest) {
    const auto [x, y, z] = SylVec3{af[0], af[1], af[2]} * cMatrix;
    af = {x, y, z};
  }
}

void CWindEngine::SetMatrixRange(int32_t nFirst, int32_t nCount) {
  m_nFirstMatrix = static_cast<uint8_t>(nFirst);
  // AddPoint takes a remainder by this count, so it can't be 0.
  m_nNumMatrices = std::max(nCount, 1);
}

void CWindEngine::SetStrengthFromModel(const SSylGeneralWindInfo& sInfo) {
  m_fRockX = sInfo.m_vWindRocking.x;
  m_fRockRate = 8.0f * sInfo.m_fWindStrength * sInfo.m_vWindRocking.y;
  m_fRockAmplitude = 180.0f * sInfo.m_fWindStrength * sInfo.m_vWindRocking.x;
}

void CWindEngine::AddPoint(SSylWindPoints& sWind, const SylVec3& cPosition,
                           const std::array<float, 2>& afWeights,
                           const std::array<int32_t, 2>& anMatrices) const {
  if (sWind.m_nMethod == TWM_NONE) return;
  if (sWind.m_nMethod == TWM_RUNTIME) sWind.m_vRest.push_back({{cPosition.x, cPosition.y, cPosition.z}});
  for (size_t i = 0; i < 2; ++i) {
    // Only the low 8 bits count, folded into the range: with first 4 and count 4, -1 becomes 255,
    // then 3, then index 7.
    const int32_t nMatrix = static_cast<uint8_t>(anMatrices[i]) % m_nNumMatrices;
    sWind.m_avWeights[i].push_back(Clamp01(1.0f - afWeights[i]));
    sWind.m_avMatrices[i].push_back(static_cast<uint8_t>(nMatrix + m_nFirstMatrix));
  }
}

void CWindEngine::Bend(const SSylWindPoints& sWind, std::span<SylVec3> sPoints) const {
  const SylMatrix* pMatrices = m_cMatrices.m_acMatrices.data();
  const auto* pRest = sWind.m_vRest.data();
  const float* pWeights1 = sWind.m_avWeights[0].data();
  const float* pWeights2 = sWind.m_avWeights[1].data();
  const uint8_t* pMatrices1 = sWind.m_avMatrices[0].data();
  const uint8_t* pMatrices2 = sWind.m_avMatrices[1].data();
  const size_t nPoints = std::min(sWind.m_vRest.size(), sPoints.size());
  for (size_t i = 0; i < nPoints; ++i) {
    alignas(16) float afFirst[4], afBoth[4];
    // Starting from rest on each call keeps the movement from adding up. The second matrix works
    // on the result of the first, so their order matters.
    Follow(pRest[i].m_af.data(), pMatrices[pMatrices1[i]], pWeights1[i], afFirst);
    Follow(afFirst, pMatrices[pMatrices2[i]], pWeights2[i], afBoth);
    sPoints[i] = {afBoth[0], afBoth[1], afBoth[2]};
  }
}

float CWindEngine::LeafAngleA(size_t nCard) {
  return c_afLeafAngleOffsets[nCard % c_afLeafAngleOffsets.size()];
}

float CWindEngine::LeafAngleB(size_t nCard) {
  // Reads the table from its end: card 0 takes 15 here but 6 in LeafAngleA.
  return c_afLeafAngleOffsets[c_afLeafAngleOffsets.size() - 1 - nCard % c_afLeafAngleOffsets.size()];
}

auto CWindEngine::LeafAngles(size_t nCard, float fPhase) const -> SLeafAngles {
  if (!m_vLeafAngles.empty()) {
    // Without the wind option, listed angles give no rocking at all, while the formula below still
    // leaves a trace.
    if (!m_bWindOption) return {};
    const auto& [fX, fZ] = m_vLeafAngles[nCard % m_vLeafAngles.size()];
    return {fX * m_fLeafAngleScaleX, fZ * m_fLeafAngleScaleZ};
  }
  const float fAmplitude = m_bWindOption ? m_fRockAmplitude : 0.15f * m_fRockX;
  // Maps the sine onto plus or minus the amplitude: phase 0 gives 0, a quarter turn the full
  // angle.
  return {-fAmplitude + 2.0f * fAmplitude * ((std::sin(fPhase) + 1.0f) / 2.0f), 0.0f};
}

SylFrame CWindEngine::OrientLeafCard(float fAngleA, float fAngleB, size_t nCard, float fPhase) const {
  const auto [fX, fZ] = LeafAngles(nCard, fPhase);
  const SylFrame cTurned = SylFrame::Rotation(AXIS_Y, fAngleB + LeafAngleB(nCard)) *
                           SylFrame::Rotation(AXIS_Z, fAngleA + LeafAngleA(nCard));
  return SylFrame::Rotation(AXIS_X, fX) * (SylFrame::Rotation(AXIS_Z, fZ) * cTurned);
}

SylFrame CWindEngine::RockLeaf(size_t nCard, float fPhase) const {
  return SylFrame::Rotation(AXIS_X, LeafAngles(nCard, fPhase).m_fX);
}

}  // namespace Sylvrane
