/*
 * Carries ready-made leaves to and from a model as a section of levels, each with its own list of
 * leaves. The number of levels comes first and fixes the size of the outer list, which the level
 * sections then fill in order. Values with one entry for each corner keep just the first.
 */
#include "engine/trees/runtime/model/leaf_record.h"

#include <algorithm>

#include "engine/trees/runtime/model/errors.h"

namespace Sylvrane {

void SylLeafLodRecord::Transfer(CTreeRecord& record) {
  record.PaddedInt(7006, m_aulColors[0]);
  record.Value(7007, m_ucGroupIndex);
  record.Value(7008, m_ucDimming);
  record.Value(7010, m_acNormals[0]);
  // Goes through a byte, so indices up to 255 fit, which is textures 0 to 127 with their mirror
  // images.
  if (auto ucMap = static_cast<uint8_t>(m_ucMapIndex); record.Value(7011, ucMap)) m_ucMapIndex = ucMap;
  // The clamp keeps the product within a byte. The fraction is cut off: 0.5 gives 127, which reads
  // back as about 0.498.
  auto ucWeight = static_cast<uint8_t>(Clamp01(m_afWindWeights[0]) * 255.0f);
  if (record.Value(7012, ucWeight)) m_afWindWeights[0] = static_cast<float>(ucWeight) / 255.0f;
  record.Value(7013, m_anWindGroups[0]);
  record.Value(7015, m_cPosition);
  record.Unused(7016, 0);
}

bool TransferLeafLods(CTreeRecord& record, SylLeafLods& vLeafLods) {
  static constexpr const char* MALFORMED = "malformed leaf lod data";
  static constexpr SSylSection LEVELS{0, 7001, SylEnd::Anywhere, MALFORMED};
  static constexpr SSylSection LEVEL{7002, 7003, SylEnd::Anywhere, MALFORMED};
  if (!record.Token(7000)) return false;
  record.Ordered(MALFORMED, [&] {
    auto nLevels = static_cast<int32_t>(vLeafLods.size());
    record.LevelCount(nLevels);
    if (record.Reading()) vLeafLods = SylLeafLods(nLevels);
    const auto Level = [&](std::vector<SylLeafLodRecord>& vLeaves) {
      record.Section(LEVEL, [&] { record.Sections(vLeaves); });
    };
    size_t nNext = 0;
    record.Section(LEVELS, [&] {
      // Writing handles all levels in a single run, while reading takes one level with each run.
      // Levels that the model announces but doesn't bring stay empty.
      if (!record.Reading()) return void(std::ranges::for_each(vLeafLods, Level));
      if (nNext == vLeafLods.size()) throw SylFileError("too many leaf lod levels");
      Level(vLeafLods[nNext++]);
    });
  });
  return true;
}

}  // namespace Sylvrane
