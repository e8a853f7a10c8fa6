#include "engine/trees/runtime/geometry/projected_shadow.h"

namespace Sylvrane {
namespace {

// One axis of the shadow map, as a line through the tree.
struct SShadowAxis {
  SShadowAxis(const SylVec3& cAxis, const SylVec3& cCenter, float fRadius)
      : m_cStart(cCenter - cAxis * fRadius),
        m_cDirection(Normalize(cCenter + cAxis * fRadius - m_cStart)),
        m_fLength(2.0f * fRadius) {}

  // How far along the line a point lies, from 0 to 1 within the tree.
  float Locate(const SylVec3& cPoint) const {
    if (m_fLength == 0.0f) return 0.0f;
    const SylVec3 cNearest = m_cStart + m_cDirection * Dot(m_cDirection, cPoint - m_cStart);
    const SylVec3 cWay = cNearest - m_cStart;
    return FastSqrt(Dot(cWay, cWay)) / m_fLength;
  }

  SylVec3 m_cStart;
  SylVec3 m_cDirection;
  float m_fLength;
};

}  // namespace

void CProjectedShadow::Transfer(CTreeRecord& record) {
  record.Value(18002, m_vAxisU);
  record.Value(18003, m_vAxisV);
  record.Value(18004, m_vAxisW);
  record.FileName(18005, m_strShadowMap);
}

void CProjectedShadow::ComputeTexCoords(CIndexedGeometry& cGeometry, const SylVec3& cCenter, float fRadius,
                                        const SylTexCorners* pCorners) const {
  const SShadowAxis sU(m_vAxisU, cCenter, fRadius);
  const SShadowAxis sV(m_vAxisV, cCenter, fRadius);
  for (const SylVec3& cPosition : cGeometry.m_vPositions) {
    const SylVec2 c{sU.Locate(cPosition), sV.Locate(cPosition)};
    cGeometry.AddTexCoord(TEX_LAYER, pCorners ? MapTexCoord(*pCorners, c) : c);
  }
}

}  // namespace Sylvrane
