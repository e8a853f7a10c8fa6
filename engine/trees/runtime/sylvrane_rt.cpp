/*
 * Reads and writes a tree's model, computes its geometry once and lends that geometry to the
 * caller. Loading and saving run the same transfer code over a record that either reads or writes,
 * so the order of the calls there is the order of the data. Compute settles leaf sizes and the
 * seed, then grows branches, fronds and leaves, moves them, and measures the box and the shadow
 * from the result. GetGeometry afterwards bends what it hands out and fills in pointers to it.
 * Exceptions inside the guarded calls end as a text in m_strCurrentError.
 */
#include "engine/trees/runtime/sylvrane_rt.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <new>
#include <utility>

namespace Sylvrane {

CSylvraneRT::CSylvraneRT(bool bTextureFlip, int32_t nNumWindMatrices)
    : m_bTextureFlip(bTextureFlip), m_cWindMatrices(nNumWindMatrices) {
  // The count comes from the matrices themselves and not from the argument, so the range matches
  // what they hold.
  m_cWindEngine.SetMatrixRange(0, m_cWindMatrices.m_nNumMatrices);
}

template <class Body>
bool CSylvraneRT::Guard(const char* szCall, Body&& body) {
  // Reset at the start, so the flag speaks of the latest guarded call. When Clone calls SaveTree,
  // the inner failure still shows afterwards, because the outer guard doesn't touch the flag again
  // on success. An old error text stays after a success.
  m_bLackedMemory = false;
  try {
    body();
    return true;
  } catch (const std::exception& error) {
    m_bLackedMemory = dynamic_cast<const std::bad_alloc*>(&error) != nullptr;
    m_strCurrentError = std::string(szCall) + " - failed [" + error.what() + "]";
  } catch (...) {
    m_strCurrentError = std::string(szCall) + " - threw an unknown system exception";
  }
  return false;
}

bool CSylvraneRT::LoadTree(std::span<const std::byte> sModel) {
  return Guard("CSylvraneRT::LoadTree(Memory block)", [&] {
    CTreeFileAccess cFile(sModel);
    auto record = CTreeRecord::Reader(cFile);
    // The head has to come first, since the body works on the branch levels that the head has
    // read. Nothing is rolled back when a later part fails.
    m_cEngine.TransferHead(record);
    TransferBody(record);
  });
}

std::vector<std::byte> CSylvraneRT::SaveTree() {
  std::vector<std::byte> vModel;
  Guard("CSylvraneRT::SaveTree", [&] {
    CTreeFileAccess cFile;
    auto record = CTreeRecord::Writer(cFile);
    m_cEngine.TransferHead(record);
    TransferBody(record);
    // Taken as the last step, so a failure anywhere before it leaves the result empty.
    vModel = cFile.TakeWritten();
  });
  return vModel;
}

std::unique_ptr<CSylvraneRT> CSylvraneRT::Clone() {
  std::unique_ptr<CSylvraneRT> pClone;
  Guard("CSylvraneRT::Clone", [&] {
    const std::vector<std::byte> vModel = SaveTree();
    // SaveTree has a guard of its own and has already left its text, so returning quietly keeps
    // the real cause.
    if (vModel.empty()) return;
    pClone = std::make_unique<CSylvraneRT>(m_bTextureFlip, m_cWindMatrices.m_nNumMatrices);
    if (pClone->LoadTree(vModel)) return;
    // The text has to be fetched before the reset, which destroys the new tree together with its
    // error.
    m_strCurrentError = pClone->m_strCurrentError;
    pClone.reset();
  });
  return pClone;
}

void CSylvraneRT::TransferBody(CTreeRecord& record) {
  // Both flags live outside the section's body because FillDefaults needs them once the section
  // has ended. They record whether the model brought its own data, and matter just for reading.
  bool bMapBank = false;
  bool bTexCoordControls = false;
  CTreeEngine& e = m_cEngine;
  record.Section({0, 0, SylEnd::WithData, nullptr}, [&] {
    record.Section(m_cLightingEngine);
    record.Section(e.m_sLodInfo);
    record.Section(e.m_sWindLevelInfo);
    record.Section(m_oEmbeddedTexCoords);
    record.Section(m_oCollisionInfo);
    record.Section(m_cFrondEngine.m_sInfo);
    TransferTextureControls(record, e.m_vBranchInfos);
    TransferFlareInfo(record, e.m_vBranchInfos);
    record.Value(16013, e.m_sTreeInfo.m_nSrandSeed);
    record.Value(16014, e.m_sLodInfo.m_fTransition);
    record.Section(m_oProjectedShadow);
    TransferUserData(record, m_strUserData);
    // Whether these coordinates exist was settled by their section further up, so this call can't
    // move ahead of it.
    if (m_oEmbeddedTexCoords) m_oEmbeddedTexCoords->TransferControls(record);
    record.Value(21000, m_cWindEngine.m_fLeafAngleScaleX);
    record.Value(21001, m_cWindEngine.m_fLeafAngleScaleZ);
    record.Value(22000, e.m_bWindTaper);
    TransferLightSeamReduction(record, e.m_vBranchInfos);
    record.Section(m_oLeafPlacementInfo);
    record.Section(m_cFrondEngine.m_sSupplementalInfo);
    TransferSupplementalBranchInfo(record, e.m_vBranchInfos);
    record.Section(e.m_sFloorInfo);
    e.m_sLeafInfo.TransferNormalSmoothing(record);
    record.Section(e.m_sClusterInfo);
    record.Section(m_sShaderInfo);
    record.Section(e.m_cRootSupport);
    bTexCoordControls |= TransferTexCoordControls(record, e.m_vBranchInfos, e.m_cRootSupport.m_sBranchInfo);
    bMapBank |= record.Section(m_sMapBank);
    TransferMeshes(record, e.m_vMeshes);
    e.m_sLeafInfo.TransferLeafMeshes(record);
    if (m_oCollisionInfo) m_oCollisionInfo->TransferSupplement(record);
    record.Section(e.m_sGlobalInfo);
    record.Section(m_sGeometryInfo);
  });
  // Defaults are filled in after the whole body, since they draw on several sections. Writing
  // skips this, so saving fills nothing in.
  if (record.Reading()) FillDefaults(bMapBank, bTexCoordControls);
}

// Completes a model that was just read, which has these sections or not.
void CSylvraneRT::FillDefaults(bool bMapBank, bool bTexCoordControls) {
  m_cEngine.FillDefaultCurves();
  if (!bTexCoordControls) m_cEngine.SyncTexLayers();
  if (!bMapBank) {
    // Without a bank of its own, the model gets one built from the texture names in its other
    // sections. An optional section that is absent contributes an empty name.
    m_sMapBank.FillDefaults(m_cEngine.m_sTreeInfo.m_strText, m_cEngine.m_sLeafInfo.m_vLeafTextures,
                            m_cFrondEngine.m_sInfo.m_vTextures,
                            m_oEmbeddedTexCoords ? m_oEmbeddedTexCoords->m_strFilename : "",
                            m_oProjectedShadow ? m_oProjectedShadow->m_strShadowMap : "");
  }
  SSylLodInfo& sLodInfo = m_cEngine.m_sLodInfo;
  // Compute returns ready-made leaf levels unchanged, so the count has to agree with them,
  // whatever the level information says.
  if (m_cEngine.m_bLeafLodsLoaded) {
    sLodInfo.m_nNumLeafLodLevels = static_cast<int32_t>(m_cEngine.m_vLeafLods.size());
  }
  // Mode 2 doesn't outlive the load. It becomes mode 1 with a transition of 0.5, which replaces
  // the value read as 16014.
  if (sLodInfo.m_nMode == 2) {
    sLodInfo.m_nMode = 1;
    sLodInfo.m_fTransition = 0.5f;
  }
  // The geometry information is the last section of the body, so this copy can't be made while the
  // body is still being read.
  m_cFrondEngine.m_bSupplementalRead = m_sGeometryInfo.m_bFullFronds;
}

void CSylvraneRT::SetTreeSize(float fSize, float fVariance) {
  // A size that isn't a number fails this comparison too. On failure both size and variance keep
  // their values.
  if (fSize > 0.0f) {
    m_cEngine.m_sTreeInfo.m_fSize = fSize;
    m_cEngine.m_sTreeInfo.m_fSizeVariance = fVariance;
  } else {
    m_strCurrentError = "SetTreeSize() is only valid for size values greater than 0.0";
  }
}

void CSylvraneRT::SetMethod(const char* szCall, int32_t& nSetting, int32_t nMethod) {
  // Tests that Compute was called, not that it succeeded, so a failed Compute locks the methods as
  // well.
  if (m_bComputeCalled) {
    m_strCurrentError = std::string(szCall) + "() has no effect after Compute() has been called";
  } else {
    nSetting = nMethod;
  }
}

void CSylvraneRT::SetBranchLightingMethod(int32_t nMethod) {
  SetMethod("SetBranchLightingMethod", m_cLightingEngine.m_nBranchLightingMethod, nMethod);
}

void CSylvraneRT::SetLeafLightingMethod(int32_t nMethod) {
  SetMethod("SetLeafLightingMethod", m_cLightingEngine.m_nLeafLightingMethod, nMethod);
}

void CSylvraneRT::SetFrondLightingMethod(int32_t nMethod) {
  SetMethod("SetFrondLightingMethod", m_cLightingEngine.m_nFrondLightingMethod, nMethod);
}

// The wind methods are kept in the geometry of each part, while the three lighting methods share
// the lighting engine.
void CSylvraneRT::SetBranchWindMethod(int32_t nMethod) {
  SetMethod("SetBranchWindMethod", m_cBranchGeometry.m_sWind.m_nMethod, nMethod);
}

void CSylvraneRT::SetLeafWindMethod(int32_t nMethod) {
  SetMethod("SetLeafWindMethod", m_cLeafGeometry.m_nWindMethod, nMethod);
}

void CSylvraneRT::SetFrondWindMethod(int32_t nMethod) {
  SetMethod("SetFrondWindMethod", m_cFrondGeometry.m_sWind.m_nMethod, nMethod);
}

// Writes the chosen seed back into the model. After SettleModel(0) has picked a seed, Compute
// should be given 1 to grow that same tree, because another 0 asks for a new seed. Sizing the
// leaves twice does no harm, as it starts from their relative sizes.
int32_t CSylvraneRT::SettleModel(int32_t nSeed) {
  m_cEngine.SizeLeaves();
  int32_t& nModelSeed = m_cEngine.m_sTreeInfo.m_nSeed;
  nModelSeed = ChooseSeed(nSeed, nModelSeed);
  return nModelSeed;
}

bool CSylvraneRT::Compute(const SylMatrix* pTransform, int32_t nSeed, bool bCompositeStrips,
                          CWorkBudget* pBudget) {
  // The flag is set before the work starts, so a failed first attempt counts too. Later calls
  // change no geometry and repeat the first result.
  if (std::exchange(m_bComputeCalled, true)) {
    m_strCurrentError = "Compute() called more than once for single tree model (ignored)";
    return m_bComputed;
  }
  SComputeContext sContext(SettleModel(nSeed), m_cEngine.m_sTreeInfo.m_nSrandSeed);
  if (pBudget) sContext.m_cBudget = *pBudget;
  m_bComputed =
      Guard("CSylvraneRT::Compute", [&] { ComputeGeometry(pTransform, bCompositeStrips, sContext); });
  // Copied back after a failure as well, so the caller sees what was spent up to that point.
  if (pBudget) *pBudget = sContext.m_cBudget;
  return m_bComputed;
}

void CSylvraneRT::ComputeGeometry(const SylMatrix* pTransform, bool bCompositeStrips,
                                  SComputeContext& sContext) {
  // Growing the branches hands fronds to the frond engine, so the context needs these pointers
  // before the engine computes, and the fronds can be computed only afterwards.
  sContext.m_sBranches.m_pFrondEngine = &m_cFrondEngine;
  sContext.m_sBranches.m_pLightingEngine = &m_cLightingEngine;
  SylLeafLods vLeafLods = m_cEngine.Compute(m_cBranchGeometry, sContext);
  m_cFrondEngine.Compute(m_cFrondGeometry, m_cLightingEngine, sContext);

  // The box is still that of a new tree.
  m_cLightingEngine.ComputeLeafLighting(m_cBoundingBox.Center(), vLeafLods);
  m_cWindEngine.SetStrengthFromModel(m_cEngine.m_sWindInfo);
  m_cLeafGeometry.m_bStaticLighting = m_cLightingEngine.m_nLeafLightingMethod == TLM_STATIC;
  m_cLeafGeometry.Init(vLeafLods, m_cEngine.m_sLeafInfo, m_cEngine.m_vMeshes,
                       m_cEngine.m_sLodInfo.m_fLeafSizeStep, sContext);

  if (m_oEmbeddedTexCoords) {
    const auto& vLeafTexCoords = m_oEmbeddedTexCoords->m_vLeafTexCoords;
    for (size_t i = 0; i < vLeafTexCoords.size(); ++i) m_cLeafGeometry.InitTexCoords(i, vLeafTexCoords[i]);
    m_cFrondGeometry.MapFrondTexCoords(m_oEmbeddedTexCoords->m_vFrondTexCoords);
  }
  if (bCompositeStrips) {
    m_cBranchGeometry.CombineStrips(false);
    m_cFrondGeometry.CombineStrips(false);
  }
  // Moving comes before measuring: the box is taken from the moved geometry, and the shadow
  // coordinates are taken from that new box.
  if (pTransform) Transform(*pTransform);
  ComputeBoundingBox();
  if (m_oProjectedShadow) ComputeShadowTexCoords();
}

void CSylvraneRT::Transform(const SylMatrix& cMatrix) {
  m_cBranchGeometry.Transform(cMatrix);
  m_cLeafGeometry.Transform(cMatrix);
  m_cFrondGeometry.Transform(cMatrix);
  // The collision shapes move along, so they stay in the same space as the geometry.
  if (m_oCollisionInfo) m_oCollisionInfo->Transform(cMatrix);
}

// The box stays as it is while there is nothing to put into it.
void CSylvraneRT::ComputeBoundingBox() {
  const SylRegion cBox = m_cBranchGeometry.ComputeExtents()
                             .Union(m_cLeafGeometry.ComputeExtents())
                             .Union(m_cFrondGeometry.ComputeExtents());
  // Tested before the finite check, so a tree without geometry keeps its box and isn't judged by
  // that check.
  if (cBox == SylRegion()) return;
  // Compute's guard catches this, so the call answers false with this text.
  if (!cBox.IsFinite()) throw SylRuntimeError("tree has no bounds");
  m_cBoundingBox = cBox;
}

void CSylvraneRT::ComputeShadowTexCoords() {
  const SylVec3 cDiagonal = m_cBoundingBox.m_cMax - m_cBoundingBox.m_cMin;
  // Half the diagonal is the radius of the sphere around the box. A box of 2 by 2 by 1 has a
  // diagonal of 3 and a radius of about 1.5. The caller makes sure that there is a shadow.
  const float fRadius = 0.5f * FastSqrt(Dot(cDiagonal, cDiagonal));
  const SylTexCorners* pCorners = m_oEmbeddedTexCoords ? &m_oEmbeddedTexCoords->m_afShadowTexCoords : nullptr;
  for (CIndexedGeometry* pGeometry : {&m_cBranchGeometry, &m_cFrondGeometry}) {
    m_oProjectedShadow->ComputeTexCoords(*pGeometry, m_cBoundingBox.Center(), fRadius, pCorners);
  }
}

// The parts are bits, so 9 asks for branches (1) and the billboard (8). The wind effect is worked
// out anew at each call, so a caller has to ask again after changing the wind matrices.
void CSylvraneRT::GetGeometry(SGeometry& sGeometry, uint32_t nParts) {
  Guard("CSylvraneRT::GetGeometry", [&] {
    if (nParts & Branches) {
      m_cBranchGeometry.ComputeWindEffect();
      sGeometry.m_sBranches = {&m_cBranchGeometry, m_sGeometryInfo.m_fBranchValue};
    }
    if (nParts & Fronds) {
      m_cFrondGeometry.ComputeWindEffect();
      sGeometry.m_sFronds = {&m_cFrondGeometry, m_sGeometryInfo.m_fFrondValue};
    }
    if (nParts & Leaves) {
      for (size_t i = 0; i < m_cLeafGeometry.Levels().size(); ++i) m_cLeafGeometry.ComputeCards(i);
      sGeometry.m_sLeaves = {m_cLeafGeometry.Levels(), m_cWindEngine.m_fLeafAngleScaleX,
                             m_cWindEngine.m_fLeafAngleScaleZ};
    }
    if (nParts & Billboard) sGeometry.m_sBillboard = MakeBillboard();
  });
}

auto CSylvraneRT::MakeBillboard() const -> SGeometry::SBillboardPart {
  const auto& [cMin, cMax] = m_cBoundingBox;
  const double x = std::max(std::abs(cMin.x), std::abs(cMax.x));
  const double y = std::max(std::abs(cMin.y), std::abs(cMax.y));
  SGeometry::SBillboardPart sBillboard;
  // Wide enough for the tree seen from any side around the z axis. With x from -3 to 2 and y from
  // -1 to 4, the farthest values are 3 and 4, the radius is about 5 and the width about 10. The
  // height counts from z = 0, not from the bottom of the box.
  sBillboard.m_fWidth = 2.0f * FastSqrt(static_cast<float>(x * x + y * y));
  sBillboard.m_fHeight = cMax.z;
  sBillboard.m_fValue = m_sGeometryInfo.m_fBillboardValue;
  if (!m_oEmbeddedTexCoords) return sBillboard;

  auto& vTexCoords = sBillboard.m_vTexCoords;
  vTexCoords = m_oEmbeddedTexCoords->m_vBillboardTexCoords;
  // Flips the copy and not the model's own coordinates, so repeated calls don't flip them back. It
  // runs before the last set is split off, so the view from above is flipped too.
  if (m_bTextureFlip) std::ranges::transform(vTexCoords, vTexCoords.begin(), FlipTexCorners);
  // The last set belongs to the view from above, which lies flat at half the height of the box. Of
  // nine sets, eight remain for the sides.
  if (m_oEmbeddedTexCoords->m_bHorizontalBillboard && !vTexCoords.empty()) {
    const float z = m_cBoundingBox.Center().z;
    sBillboard.m_oHorizontal = {
        {{{cMax.x, cMax.y, z}, {cMin.x, cMax.y, z}, {cMin.x, cMin.y, z}, {cMax.x, cMin.y, z}}},
        vTexCoords.back()};
    vTexCoords.pop_back();
  }
  return sBillboard;
}

}  // namespace Sylvrane
