#pragma once

#include <vector>

#include "engine/trees/runtime/geometry/compute_context.h"
#include "engine/trees/runtime/geometry/indexed_geometry.h"
#include "engine/trees/runtime/model/branch_info.h"
#include "engine/trees/runtime/model/floor_info.h"
#include "engine/trees/runtime/model/leaf_info.h"
#include "engine/trees/runtime/model/leaf_record.h"
#include "engine/trees/runtime/model/lod_info.h"
#include "engine/trees/runtime/model/mesh.h"
#include "engine/trees/runtime/model/root_support.h"
#include "engine/trees/runtime/model/tree_info.h"
#include "engine/trees/runtime/model/tree_settings.h"
#include "engine/trees/runtime/model/wind_info.h"

namespace Sylvrane {

class CBranch;

// Holds the settings of a tree's branches and leaves, and grows them.
class CTreeEngine {
 public:
  // The first part of a model: what every model has, and the leaves of those that bring them ready-made.
  void TransferHead(CTreeRecord& record);

  // What a model left out.
  void FillDefaultCurves();
  void SyncTexLayers();

  // The leaf textures take their size from the tree's.
  void SizeLeaves();

  // Puts the branches with the strips of each level of detail into the geometry, hands the fronds to the
  // frond engine of the context, and answers the leaves of each level.
  SylLeafLods Compute(CIndexedGeometry& cBranchGeometry, SComputeContext& sContext);

  SSylTreeInfo m_sTreeInfo;
  std::vector<SSylBranchInfo> m_vBranchInfos;  // one for each branch level, the trunk first
  SSylLeafInfo m_sLeafInfo;
  SSylGeneralWindInfo m_sWindInfo;
  SSylLodInfo m_sLodInfo;
  SSylWindLevelInfo m_sWindLevelInfo;
  bool m_bWindTaper = false;  // the wind moves twigs less than what they grow from
  SSylFloorInfo m_sFloorInfo;
  SSylClusterInfo m_sClusterInfo;
  CRootSupport m_cRootSupport;
  std::vector<SylMesh> m_vMeshes;
  SSylGlobalInfo m_sGlobalInfo;

  bool m_bLeafLodsLoaded = false;  // the model brought these, and no others are made
  SylLeafLods m_vLeafLods;

 private:
  void ComputeBranchLods(CBranch& cTrunk, CIndexedGeometry& cGeometry, SComputeContext& sContext) const;
  SylLeafLods ComputeLeafLods(std::vector<SylLeafLodRecord> vLeaves, SComputeContext& sContext) const;
};

}  // namespace Sylvrane
