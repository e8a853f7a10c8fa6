#pragma once

#include <array>
#include <cstdint>

#include "engine/trees/runtime/model/leaf_record.h"
#include "engine/trees/runtime/model/tree_record.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

enum TreeLightingMethod : int32_t {
  TLM_DYNAMIC = 0,  // vertices carry their normals, for the caller to light; so does any value but 1
  TLM_STATIC = 1,   // vertices carry their colours
};

// Colours are red, green and blue from 0 to 1.
struct SSylMaterial {
  void Transfer(CTreeRecord& record);

  SylVec3 m_cDiffuse;
  SylVec3 m_cAmbient;
  SylVec3 m_cSpecular;  // only kept
  SylVec3 m_cEmissive;
  float m_fShininess = 0.0f;  // only kept
};

struct SSylLight {
  bool m_bEnabled = false;
  bool m_bPositional = true;
  SylVec3 m_cPosition;  // or the direction towards a light that is not positional
  SylVec3 m_cDiffuse{1.0f, 1.0f, 1.0f};
  SylVec3 m_cAmbient;
  float m_fConstantAttenuation = 1.0f;
  float m_fLinearAttenuation = 0.0f;
  float m_fQuadraticAttenuation = 0.0f;
};

// How a tree is lit, and the colours that static lighting gives its vertices. No light is on unless the
// caller turns it on: until then, static lighting makes vertices black.
class CLightingEngine {
 public:
  static constexpr SSylSection SECTION{8000, 8001, SylEnd::AfterField, "malformed lighting information"};
  void Transfer(CTreeRecord& record);

  // A packed colour.
  uint32_t ComputeVertexLighting(const SSylMaterial& sMaterial, const SylVec3& cNormal,
                                 const SylVec3& cPosition) const;
  // Lights the corner colours of all placed leaves, if the leaves are lit statically.
  void ComputeLeafLighting(const SylVec3& cTreeCenter, SylLeafLods& vLeafLods) const;

  int32_t m_nBranchLightingMethod = TLM_DYNAMIC;
  int32_t m_nLeafLightingMethod = TLM_DYNAMIC;
  int32_t m_nFrondLightingMethod = TLM_DYNAMIC;
  SSylMaterial m_sBranchMaterial{{0.8f, 0.8f, 0.8f}, {0.2f, 0.2f, 0.2f}, {}, {}};
  SSylMaterial m_sLeafMaterial{{1.0f, 1.0f, 1.0f}, {0.5f, 0.5f, 0.5f}, {}, {}};
  SSylMaterial m_sFrondMaterial{{1.0f, 1.0f, 1.0f}, {0.5f, 0.5f, 0.5f}, {}, {}};
  float m_fLeafLightingAdjustment = 0.5f;  // the light that reaches a leaf's dark side
  int32_t m_nLeafLightingFlags = 0;  // 1: light the leaves; 2: darken those that face away from the light
  std::array<SSylLight, 8> m_asLights;

 private:
  void LightLeaf(SylLeafLodRecord& sLeaf, const SylVec3& cTreeCenter) const;
};

// The colour of a leaf's corner, and the packed one that a leaf with this dimming (255: none) gets from it.
SylVec3 SylUnpackLeafColor(uint32_t ulColor);
uint32_t SylScaleClampColor(const SylVec3& cColor, uint8_t ucDimming);

}  // namespace Sylvrane
