/*
 * Reads or writes tables of texture corners, and the file name and flags that go with them.
 * Writing puts the name and flags into the controls section alone, while reading accepts them in
 * either section.
 */
#include "engine/trees/runtime/model/tex_coord_info.h"

namespace Sylvrane {

void SSylEmbeddedTexCoords::Transfer(CTreeRecord& record) {
  const auto Table = [&](int32_t nToken, std::vector<Corners>& vTable) {
    if (!record.Token(nToken)) return;
    // The size must be set first, as Plain reads just as many entries as the table holds; a
    // negative count empties it.
    vTable.resize(record.Count(vTable.size(), sizeof(Corners), SylNegative::IsNone));
    record.Plain(vTable);
  };
  Table(10002, m_vLeafTexCoords);
  Table(10003, m_vBillboardTexCoords);
  Table(10004, m_vFrondTexCoords);
  if (!record.Reading()) return;  // the rest is written with the controls
  record.FileName(10005, m_strFilename);
  record.Value(10006, m_bTexCoordFlag);
  record.Value(10007, m_bHorizontalBillboard);
}

bool SSylEmbeddedTexCoords::TransferControls(CTreeRecord& record) {
  static constexpr SSylSection CONTROLS{20000, 20001, SylEnd::AfterField, SECTION.m_szMalformed,
                                        SECTION.m_szPremature};
  return record.Section(CONTROLS, [&] {
    record.FileName(20002, m_strFilename);
    record.Value(20003, m_bHorizontalBillboard);
    record.Value(20004, m_bTexCoordFlag);
    record.Value(20005, m_afShadowTexCoords);
  });
}

}  // namespace Sylvrane
