#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/trees/runtime/geometry/compute_context.h"
#include "engine/trees/runtime/geometry/indexed_geometry.h"
#include "engine/trees/runtime/geometry/lighting_engine.h"
#include "engine/trees/runtime/model/frond_info.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

struct SFrondPoint {
  SylVec3 m_cPosition;
  SylFrame m_cFrame;  // the first row runs along the spine, the others across it
  std::array<float, 2> m_afWindWeights{};
  std::array<int32_t, 2> m_anWindMatrices{};
};

// A frond on its spine, which is a part of the engine's list of points.
struct SFrond {
  size_t m_nFirstPoint = 0;
  size_t m_nPointCount = 0;
  float m_fWidth = 0.0f;  // to each side of the spine
  float m_fAngle = 0.0f;  // about the spine, in degrees
  int32_t m_nTexture = 0;
  float m_fSize = 0.0f;  // its weight in the choice of what a level of detail draws
  float m_fPriority = 0.0f;
  int32_t m_nFirstVertex = 0;
};

// A vertex before the light falls on it.
struct SFrondVertex {
  SylVec3 m_cPosition;
  SylVec2 m_cTexCoord;
  SylVec3 m_cNormal;
  SylVec3 m_cAcross;
  const SFrondPoint* m_pPoint;  // it sways with this point of the spine
};

// Makes the fronds of a tree: branches that are drawn as flat blades, or as a profile that follows the
// branch. Growing branches ask whether they are fronds and add them with their spines; Compute then turns all
// of them into geometry.
class CFrondEngine {
 public:
  bool IsEnabled() const { return m_sInfo.m_bEnabled; }
  // The first branch level that can be fronds.
  int32_t GetFrondCount() const { return m_sInfo.m_nFrondLevel; }
  // How a branch from that level on chooses its kind.
  const SSylSupplementalFrondInfo& GetSupplementalRule() const { return m_sSupplementalInfo; }
  // The cross-sections of a frond, if the rule's m_bSupplementalFlag is set.
  int32_t GetSupplementalPointCount() const {
    return TruncateToInt(m_sSupplementalInfo.m_nSupplementalSegments + 1.0);
  }

  // Begins a frond; then come the points of its spine from the base to the tip, and FinishFrond. The greater
  // the scale, the longer the frond stays as detail is lost. A single point makes no frond.
  void AddFrond();
  void AddFrondPoint(const SFrondPoint& sPoint) { m_vPoints.push_back(sPoint); }
  void FinishFrond(float fScale, SylRandomSource& cRandom);

  // Fills the geometry with the vertices of all fronds and the strips of each level of detail.
  void Compute(CIndexedGeometry& cGeometry, const CLightingEngine& cLightingEngine,
               SComputeContext& sContext);

  SSylFrondInfo m_sInfo;
  SSylSupplementalFrondInfo m_sSupplementalInfo;
  bool m_bSupplementalRead = false;  // fronds with a profile keep their full detail at every level

 private:
  enum EType : int32_t { Blades, Extrusion };

  std::span<const SFrondPoint> Spine(const SFrond& sFrond) const {
    return std::span(m_vPoints).subspan(sFrond.m_nFirstPoint, sFrond.m_nPointCount);
  }
  // Brings the fronds into the order in which levels of detail draw them, and answers how many each draws.
  std::vector<size_t> BuildLevelLists(SylRandomSource& cRandom);
  int64_t CountVerticesPerPoint() const;

  // The vertices of one frond, and what a level draws of them.
  std::vector<SFrondVertex> ComputeBlades(const SFrond& sFrond) const;
  void ComputeBladeStrips(size_t nLevel, const SFrond& sFrond, CIndexedGeometry& cGeometry,
                          CWorkBudget& cBudget) const;
  std::vector<SFrondVertex> ComputeExtrusion(const SFrond& sFrond, SylRandomSource& cRandom) const;
  void ComputeExtrusionStrips(size_t nLevel, const SFrond& sFrond, CIndexedGeometry& cGeometry,
                              CWorkBudget& cBudget) const;

  std::vector<SFrondPoint> m_vPoints;
  std::vector<SFrond> m_vFronds;
};

}  // namespace Sylvrane
