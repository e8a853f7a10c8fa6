/*
 * Carries leaf textures, placement, shading and leaf meshes to and from a model, and sets up the
 * tables that leaf cards start from. The general section creates the list of textures. The mesh
 * section comes with its own tokens and is matched to that list by position alone, so the textures
 * must be there first.
 */
#include "engine/trees/runtime/model/leaf_info.h"

namespace Sylvrane {

void SSylLeafTexture::Transfer(CTreeRecord& record) {
  record.Value(4000, m_bValue4000);
  record.Value(4001, m_vValue4001);
  record.Value(4002, m_fBlend);
  record.FileName(4003, m_strFilename);
  record.Value(4004, m_vOrigin);
  record.Value(4005, m_vRelativeSize);
  record.Value(4006, m_vDimensions);
  // Height over width of the card, such as 0.3 / 0.2 = 1.5. It is derived for the model and not
  // stored when read; a width of zero gives 1 instead of a division by zero.
  record.Unused(4007, m_vRelativeSize.x > 0.0f ? m_vRelativeSize.y / m_vRelativeSize.x : 1.0f);
}

bool SSylLeafTexture::TransferMesh(CTreeRecord& record) {
  static constexpr SSylSection MESH{7000, 7001, SylEnd::AfterField, "malformed leaf mesh info"};
  return record.Section(MESH, [&] {
    record.Value(72001, m_bUseMesh);
    // Accepted when reading, but left out when writing.
    if (record.Reading()) record.Unused(72002, 0);
    record.Value(72003, m_nMeshIndex);
    record.Value(72005, m_fMeshDirectionBlend);
    record.Value(72006, m_fMeshRandomRotation);
  });
}

void SSylLeafInfo::Transfer(CTreeRecord& record) {
  record.Value(3000, m_fPlacementThreshold);
  // The dimming depth follows the placement depth until token 28004 in the smoothing section gives
  // it a value of its own, so that section must be read after this one.
  if (record.Value(3001, m_nPlacementDepth)) m_nDimmingDepth = m_nPlacementDepth;
  record.Value(3002, m_fPlacementProbability);
  record.Unused(3003, false);
  record.Unused(3004, -1.0f);
  record.Value(3009, m_bDimming);
  record.Value(3010, m_fDimmingScale);
  record.Unused(3005, -1.0f);
  record.Unused(3006, false);
  record.Value(3007, m_fLeafLodRadiusScale);
  record.Value(3008, m_nLeafSpacingMode);
  if (!record.Token(1009)) return;
  record.Mark(1006);
  const size_t nTextures = record.Count(m_vLeafTextures.size(), 8);
  if (record.Reading()) m_vLeafTextures = std::vector<SSylLeafTexture>(nTextures);
  for (SSylLeafTexture& sTexture : m_vLeafTextures) {
    record.Mark(1007);
    record.Section(sTexture);
  }
  record.Mark(1010);
}

bool SSylLeafInfo::TransferNormalSmoothing(CTreeRecord& record) {
  static constexpr SSylSection SMOOTHING{28000, 28001, SylEnd::Anywhere,
                                         "malformed leaf normal smoothing info"};
  return record.Section(SMOOTHING, [&] {
    record.Value(28002, m_bPlacementFlag);
    record.Value(28003, m_fPlacementValue);
    record.Value(28004, m_nDimmingDepth);
  });
}

bool SSylLeafInfo::TransferLeafMeshes(CTreeRecord& record) {
  static constexpr SSylSection MESHES{72000, 72004, SylEnd::Anywhere, nullptr};
  // Outlives the single runs of the body, since reading takes one texture with each run. Runs
  // beyond the last texture go into a throwaway object.
  size_t nToken = 0;
  return record.Section(MESHES, [&] {
    if (!record.Reading()) {
      for (SSylLeafTexture& sTexture : m_vLeafTextures) sTexture.TransferMesh(record);
      return;
    }
    // Every token here stands for a leaf texture, even an unknown one.
    SSylLeafTexture sNone;
    (nToken < m_vLeafTextures.size() ? m_vLeafTextures[nToken] : sNone).TransferMesh(record);
    ++nToken;
  });
}

void SSylLeafPlacementInfo::Transfer(CTreeRecord& record) {
  record.Value(24002, m_fLeafPlacementValue);
  record.Value(24003, m_nLeafPlacementValue);
}

SSylLeafTables::SSylLeafTables(size_t nTextures, bool bTextureFlip, SylRandomSource& cRandom) {
  // These draws advance the shared random source, so changing their number or place changes what
  // later users of the same source get.
  for (float& f : m_afTimeOffsets) f = cRandom.Range(0.0f, 10000.0f);
  const float s = bTextureFlip ? -1.0f : 1.0f;
  // Two entries for each texture, in step with the map index of a leaf: texture 2 has entries 4
  // and 5.
  m_vTexCoords.assign(2 * nTextures, {0, s, s, s, s, 0, 0, 0});
}

}  // namespace Sylvrane
