/*
 * Carries the frond settings, their list of textures and the supplemental choice between two kinds
 * to and from a model. Scalars go by token, while the textures are a counted list of nested
 * sections.
 */
#include "engine/trees/runtime/model/frond_info.h"

namespace Sylvrane {

void SFrondTexture::Transfer(CTreeRecord& record) {
  record.FileName(14002, m_strFilename);
  record.Value(14003, m_fAspectRatio);
  record.Value(14004, m_fSizeScale);
  record.Value(14005, m_fMinAngle);
  record.Value(14006, m_fMaxAngle);
}

void SSylFrondInfo::Transfer(CTreeRecord& record) {
  record.Value(13002, m_nFrondLevel);
  record.Value(13003, m_nFrondType);
  record.Value(13004, m_nNumBlades);
  record.Value(13005, m_cProfile);
  record.Value(13006, m_nProfileSegments);
  record.Value(13007, m_bEnabled);
  if (record.Token(13009)) record.LevelCount(m_nNumLodLevels);
  record.Value(13010, m_fLodStartFraction);
  record.Value(13011, m_fLodEndFraction);
  record.Value(13012, m_fLodRandomBlend);
  record.Value(13013, m_fLodLargeTolerance);
  record.Value(14007, m_nLodMinLengthSegments);
  record.Value(14008, m_nLodMinProfileSegments);
  // The texture list has to stay last, because everything after this return is skipped when its
  // token isn't there.
  if (!record.Token(13008)) return;
  const size_t nTextures = record.Count(m_vTextures.size(), 16, SylNegative::IsNone);
  // Reading replaces the whole list with defaults, which the loop then fills in place. When
  // writing, the same loop goes over the existing textures.
  if (record.Reading()) m_vTextures = std::vector<SFrondTexture>(nTextures);
  for (SFrondTexture& sTexture : m_vTextures) {
    record.Mark(14000);
    record.Section(sTexture);
  }
}

void SSylSupplementalFrondInfo::Transfer(CTreeRecord& record) {
  record.Value(25003, m_nSupplementalDepth);
  record.Value(25002, m_fSupplementalThreshold);
  record.Value(25004, m_nSupplementalTypeA);
  record.Value(25005, m_nSupplementalTypeB);
  record.Value(25006, m_nSupplementalSegments);
  record.Value(25007, m_bSupplementalFlag);
}

}  // namespace Sylvrane
