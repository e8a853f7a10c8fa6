#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/trees/runtime/geometry/frond_engine.h"
#include "engine/trees/runtime/geometry/indexed_geometry.h"
#include "engine/trees/runtime/geometry/leaf_geometry.h"
#include "engine/trees/runtime/geometry/lighting_engine.h"
#include "engine/trees/runtime/geometry/projected_shadow.h"
#include "engine/trees/runtime/geometry/wind_engine.h"
#include "engine/trees/runtime/model/collision_info.h"
#include "engine/trees/runtime/model/map_bank.h"
#include "engine/trees/runtime/model/tex_coord_info.h"
#include "engine/trees/runtime/model/tree_settings.h"
#include "engine/trees/runtime/tree_engine.h"

namespace Sylvrane {

// A tree: load its model, choose how it is lit and how it follows the wind, compute it once, and take its
// geometry. No call throws: one that fails says so by its result, if it has one, and leaves a text.
class CSylvraneRT {
 public:
  // Flipped textures have their second coordinate negated.
  explicit CSylvraneRT(bool bTextureFlip = false, int32_t nNumWindMatrices = 4);
  CSylvraneRT(const CSylvraneRT&) = delete;  // its parts refer to each other
  CSylvraneRT& operator=(const CSylvraneRT&) = delete;

  bool LoadTree(std::span<const std::byte> sModel);
  // The model as it is now; nothing if it can't be written.
  std::vector<std::byte> SaveTree();
  // A new tree with the same model, yet to be computed; null if there can't be one.
  std::unique_ptr<CSylvraneRT> Clone();

  // Takes hold when the tree is computed, and is saved with the model. The variance goes both ways.
  void SetTreeSize(float fSize, float fVariance);

  // To be called between LoadTree and Compute, with a TreeLightingMethod or a TreeWindMethod.
  void SetBranchLightingMethod(int32_t nMethod);
  void SetLeafLightingMethod(int32_t nMethod);
  void SetFrondLightingMethod(int32_t nMethod);
  void SetBranchWindMethod(int32_t nMethod);
  void SetLeafWindMethod(int32_t nMethod);
  void SetFrondWindMethod(int32_t nMethod);

  // Whether leaves rock by the strength that the model gives, or only by a trace.
  void SetWindOption(bool bWindOption) { m_cWindEngine.m_bWindOption = bWindOption; }
  // To be changed at any time.
  CWindMatrices& WindMatrices() { return m_cWindMatrices; }

  // The seed 1 keeps that of the model, and 0 asks for a new one. Composite strips join all strips of a level
  // of detail into one. A budget says what it may cost, and afterwards what it did; it never changes the
  // tree.
  bool Compute(const SylMatrix* pTransform, int32_t nSeed, bool bCompositeStrips,
               CWorkBudget* pBudget = nullptr);
  // Only the first step of Compute, after which the model is saved as that of the computed tree. Answers the
  // seed that the model has then.
  int32_t SettleModel(int32_t nSeed);

  const SylRegion& GetBoundingBox() const { return m_cBoundingBox; }
  int32_t GetNumBranchLodLevels() const { return m_cEngine.m_sLodInfo.m_nNumBranchLodLevels; }
  // 0 before Compute.
  int32_t GetNumFrondLodLevels() const { return static_cast<int32_t>(m_cFrondGeometry.m_vLevels.size()); }

  // What to draw. It points into the tree, which must outlive it.
  struct SGeometry {
    struct SStripSet {
      const CIndexedGeometry* m_pGeometry = nullptr;
      float m_fPartValue = 0.0f;  // from the model, like the other values here
    };
    struct SLeaves {
      std::span<const CLeafGeometry::SLodGeometry> m_sLevels;
      float m_fAngleScaleX = 1.0f;
      float m_fAngleScaleZ = 1.0f;
    };
    // Pictures that stand for the whole tree.
    struct SBillboardPart {
      float m_fWidth = 0.0f;
      float m_fHeight = 0.0f;
      float m_fValue = 0.0f;
      std::vector<SylTexCorners> m_vTexCoords;  // one for each view from the side

      struct SHorizontal {
        std::array<SylVec3, 4> m_acCorners;
        SylTexCorners m_afTexCoords;
      };
      std::optional<SHorizontal> m_oHorizontal;  // the view from above, if there is one
    };

    SStripSet m_sBranches;
    SStripSet m_sFronds;
    SLeaves m_sLeaves;
    SBillboardPart m_sBillboard;
  };

  // Any number of these together.
  enum EPart : uint32_t { Branches = 1, Fronds = 2, Leaves = 4, Billboard = 8 };

  // Fills the parts that are asked for, and leaves the others as they are. What the runtime bends stands
  // where the wind matrices take it now.
  void GetGeometry(SGeometry& sGeometry, uint32_t nParts);

  // Of the last failure.
  const std::string& GetCurrentError() const { return m_strCurrentError; }
  // Whether the last call that has a result failed for want of memory.
  bool LackedMemory() const { return m_bLackedMemory; }

 private:
  template <class Body>
  bool Guard(const char* szCall, Body&& body);
  void SetMethod(const char* szCall, int32_t& nSetting, int32_t nMethod);

  void TransferBody(CTreeRecord& record);
  void FillDefaults(bool bMapBank, bool bTexCoordControls);

  void ComputeGeometry(const SylMatrix* pTransform, bool bCompositeStrips, SComputeContext& sContext);
  void Transform(const SylMatrix& cMatrix);
  void ComputeBoundingBox();
  void ComputeShadowTexCoords();
  SGeometry::SBillboardPart MakeBillboard() const;

  bool m_bTextureFlip;
  CWindMatrices m_cWindMatrices;
  CWindEngine m_cWindEngine{m_cWindMatrices};
  CIndexedGeometry m_cBranchGeometry{m_cWindEngine, m_bTextureFlip};
  CIndexedGeometry m_cFrondGeometry{m_cWindEngine, m_bTextureFlip};
  CTreeEngine m_cEngine;
  CFrondEngine m_cFrondEngine;
  CLightingEngine m_cLightingEngine;
  CLeafGeometry m_cLeafGeometry{m_cWindEngine, m_bTextureFlip};

  std::optional<SSylEmbeddedTexCoords> m_oEmbeddedTexCoords;
  std::optional<SSylCollisionInfo> m_oCollisionInfo;
  std::optional<CProjectedShadow> m_oProjectedShadow;
  std::optional<SSylLeafPlacementInfo> m_oLeafPlacementInfo;
  std::string m_strUserData;
  SSylShaderInfo m_sShaderInfo;
  CMapBank m_sMapBank;
  SSylGeometryInfo m_sGeometryInfo;

  bool m_bComputeCalled = false;
  bool m_bComputed = false;
  bool m_bLackedMemory = false;
  SylRegion m_cBoundingBox{{0.0f, 0.0f, 0.0f}, {1.0f, 1.0f, 1.0f}};
  std::string m_strCurrentError;
};

}  // namespace Sylvrane
