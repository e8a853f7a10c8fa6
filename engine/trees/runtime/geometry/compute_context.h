#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/trees/runtime/geometry/work_budget.h"
#include "engine/trees/runtime/model/random.h"

namespace Sylvrane {

class CFrondEngine;
class CLightingEngine;
struct CRootSupport;
struct SSylBranchInfo;
struct SSylFloorInfo;
struct SSylLeafInfo;

// Random numbers drawn beforehand, for details that must not move the tree's own sequence on.
class CRandomTable {
 public:
  explicit CRandomTable(SylRandomSource& cRandom) {
    for (float& f : m_afValues) f = cRandom.Range(0.0f, 1.0f);
  }

  // Each kind of detail counts its draws for itself.
  float Next(uint32_t& nCounter) const { return m_afValues[nCounter++ % m_afValues.size()]; }

 private:
  std::array<float, 1000> m_afValues;
};

// The settings that the branches of a tree grow by. All of it belongs to the tree.
struct SBranchSettings {
  const std::vector<SSylBranchInfo>* m_pBranchInfos = nullptr;  // one for each level, the trunk first
  const SSylLeafInfo* m_pLeafInfo = nullptr;
  const CRootSupport* m_pRootSupport = nullptr;
  const SSylFloorInfo* m_pFloorInfo = nullptr;
  CFrondEngine* m_pFrondEngine = nullptr;
  const CLightingEngine* m_pLightingEngine = nullptr;
  bool m_bPlaceLeaves = true;  // the model brought no leaves of its own
  bool m_bWindTaper = false;
  int32_t m_nWindMatrixLevel = 1;
  int32_t m_nClusterLevel = 0;  // the first level whose branches have a surface
};

// What the steps of computing one tree share, passed down to each of them. A new one for each computation
// makes equal seeds give equal trees, whatever was computed before or is being computed beside it.
struct SComputeContext {
  SComputeContext(int32_t nSeed, int32_t nFlareSeed)
      : m_cRandom(nSeed), m_cTable(m_cRandom), m_cFlareRandom(nFlareSeed), m_nNextWindMatrix(nSeed) {
    m_cRandom.SetSeed(nSeed);  // the table has moved it on
  }

  SylRandomSource m_cRandom;
  CRandomTable m_cTable;
  uint32_t m_nRoughnessCounter = 0;
  uint32_t m_nAcceptanceCounter = 0;
  uint32_t m_nLeafRotationCounter = 0;
  SylFlareRandom m_cFlareRandom;
  uint32_t m_nNextWindMatrix;
  CWorkBudget m_cBudget;
  SBranchSettings m_sBranches;
};

}  // namespace Sylvrane
