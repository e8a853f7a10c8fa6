#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/trees/runtime/geometry/compute_context.h"
#include "engine/trees/runtime/geometry/indexed_geometry.h"
#include "engine/trees/runtime/model/leaf_record.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// Where a branch or a leaf starts, and what it takes over from its parent there. A trunk has no parent and
// says all of this itself.
struct SBranchStart {
  // The frame, turned about the direction.
  SylFrame RolledFrame(float fDegrees) const;

  int32_t m_nSeed = 1;  // from which the seeds of its children follow
  int32_t m_nLevel = 0;
  SylVec3 m_cPosition{};
  float m_fPercent = 0.0f;  // place within the part of the parent that bears children, from 0 to 1
  SylFrame m_cFrame{};
  SylVec3 m_cDirection{0.0f, 0.0f, 1.0f};
  std::array<float, 2> m_afWindWeights{1.0f, 1.0f};
  std::array<int32_t, 2> m_anWindMatrices{};
  float m_fParentRadius = -1.0f;  // bounds its own; -1: nothing does
  bool m_bRootSupport = false;
};

// One cross-section of a branch.
struct SBranchVertex {
  const SylVec3& Direction() const { return m_cFrame.m_acRows[0]; }

  SylVec3 m_cPosition;
  SylFrame m_cFrame;  // the first row runs along the branch
  float m_fRadius = 0.0f;
  float m_fDistance = 0.0f;                          // from the first cross-section
  std::array<float, 2> m_afWindWeights{1.0f, 1.0f};  // 1 holds it in place
  int32_t m_nKnotChildren = 0;                       // children that sit at its very place
  int32_t m_nRingSides = 0;                          // its ring in the geometry has one vertex more
};

// A branch of the skeleton, with all branches that grow from it.
class CBranch {
 public:
  explicit CBranch(const CBranch* pParent = nullptr) : m_pParent(pParent) {}
  CBranch(const CBranch&) = delete;  // its children point to it
  CBranch& operator=(const CBranch&) = delete;

  // Grows a trunk and all that it bears, by the settings of the context. Branches put the vertices of their
  // surface into the geometry, without strips; fronds go to the frond engine and leaves into the empty list.
  void Compute(const SBranchStart& sStart, float fTreeSize, SComputeContext& sContext,
               CIndexedGeometry& cGeometry, std::vector<SylLeafLodRecord>& vLeaves);

  // Appends this branch and all that grow from it, each before its children.
  void CollectBranches(std::vector<CBranch*>& vBranches);

  // Adds the strip that draws this branch, without its children, to a level of detail.
  void AddToGeometry(size_t nLevel, CIndexedGeometry& cGeometry, CWorkBudget& cBudget) const;

  // Brings m_fArea up to date with the cross-sections.
  void UpdateArea();

  // The branch so many levels up, or the trunk if there are fewer.
  const CBranch& Ancestor(int32_t nLevelsUp) const;

  const CBranch* m_pParent;
  float m_fPercent = 0.0f;  // that it started with
  std::vector<std::unique_ptr<CBranch>> m_vChildren;
  std::vector<SBranchVertex> m_vVertices;
  int32_t m_nNumSides = 0;
  int32_t m_nFirstVertex = -1;  // of its rings in the geometry; -1 if it has none
  float m_fArea = 0.0f;         // a measure of its surface
  float m_fLodKey = 0.0f;       // its rank where levels of detail choose what they draw
};

// The greatest m_fLodKey comes first; branches with equal keys keep their order.
void SylSortPointers(std::span<CBranch*> sBranches);

}  // namespace Sylvrane
