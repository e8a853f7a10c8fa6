#pragma once

#include <array>
#include <cstdint>
#include <utility>
#include <vector>

#include "engine/trees/runtime/geometry/branch.h"
#include "engine/trees/runtime/model/branch_info.h"

namespace Sylvrane {

// What the surface of a branch must know of it.
struct SSurfaceShape {
  const SSylBranchInfo& m_sInfo;
  float m_fTreeSize;
  float m_fLength;
  float m_fBaseRadius;  // of the first cross-section
  float m_fMaxRadius;
  float m_fVOffset;  // for the texture layers that ask for a random one
  float m_fTwistSign;
  std::array<int32_t, 2> m_anWindMatrices;
};

// A bulge at the base of a branch.
struct SBranchFlare {
  float m_fAngle;  // around the branch; all angles are radians
  float m_fWidth;  // to each side
  float m_fLength;
  float m_fRadiusScale;
};

// The flares that a branch of this level gets.
std::vector<SBranchFlare> InitFlares(const SSylBranchInfo& sInfo, SylFlareRandom& cRandom,
                                     CWorkBudget& cBudget);

// Puts a ring of vertices around each cross-section of a branch.
class CBranchSurface {
 public:
  CBranchSurface(const SSurfaceShape& sShape, std::vector<SBranchFlare> vFlares, SComputeContext& sContext,
                 CIndexedGeometry& cGeometry)
      : m_sShape(sShape),
        m_vFlares(std::move(vFlares)),
        m_sContext(sContext),
        m_cLighting(*sContext.m_sBranches.m_pLightingEngine),
        m_cGeometry(cGeometry) {}

  // t is the cross-section's place on the branch, from 0 to 1.
  void BuildRing(const SBranchVertex& sVertex, float t);

  // Gives the vertices their normals, or their colours, once all rings are there.
  void ComputeNormals(const CBranch& cBranch, float fJointBlend);

 private:
  SylVec2 ComputeRingTexCoord(const SBranchTexLayer& sLayer, float fAround, float t) const;
  float FlareFactor(float fAngle, float t) const;
  bool IsLit() const;
  void AddNormal(const SylVec3& cNormal, const SylVec3& cPosition);

  SSurfaceShape m_sShape;
  std::vector<SBranchFlare> m_vFlares;
  SComputeContext& m_sContext;
  const CLightingEngine& m_cLighting;
  CIndexedGeometry& m_cGeometry;
};

}  // namespace Sylvrane
