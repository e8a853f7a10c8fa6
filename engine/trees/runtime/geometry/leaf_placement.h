#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/trees/runtime/geometry/branch.h"
#include "engine/trees/runtime/geometry/leaf_spacing.h"
#include "engine/trees/runtime/model/leaf_info.h"

namespace Sylvrane {

// Puts leaves on the branches of one tree while these grow.
class CLeafPlacement {
 public:
  CLeafPlacement(SComputeContext& sContext, float fTreeSize, std::vector<SylLeafLodRecord>& vLeaves);

  // The leaves that follow sit on another branch than those before.
  void StartBranch() { m_nFirstOfBranch = m_vLeaves.size(); }
  // Adds a leaf where a child of the branch would start, if there is room and a texture for it.
  void PlaceLeafChild(const CBranch& cBranch, const SBranchStart& sStart);

 private:
  SylFrame FrameOf(const SSylLeafTexture& sTexture, const SylVec3& cReference, const SylVec3& cDirection);
  SylVec3 ReferenceDirection(const CBranch& cBranch, float fPercent, const SylVec3& cCenter) const;

  void PlaceLeaf(const CBranch& cBranch, const SBranchStart& sStart, const SylVec3& cCenter);
  std::optional<uint32_t> ChooseMap(const CBranch& cBranch, float fPercent);
  bool PassesFlaggedTextureTest(const CBranch& cBranch, float fPercent);
  CLeafSpacing* FindSpacing(float fDistance);
  bool PassesLeafSpacing(const SylVec3& cCenter, const SSylLeafTexture& sTexture);
  uint8_t ComputeDimming(const CBranch& cBranch, float fPercent) const;

  SComputeContext& m_sContext;
  const SSylLeafInfo& m_sInfo;
  float m_fTreeSize;
  std::vector<SylLeafLodRecord>& m_vLeaves;
  size_t m_nFirstOfBranch = 0;
  std::array<std::vector<uint32_t>, 2> m_avMaps;  // of the plain and of the flagged textures
  std::vector<CLeafSpacing> m_vSpacings;          // for each distance that a texture asks for
};

}  // namespace Sylvrane
