/*
 * Lists the fields of a few small sections once, for both reading and writing.
 */
#include "engine/trees/runtime/model/tree_settings.h"

namespace Sylvrane {

void SSylGeometryInfo::Transfer(CTreeRecord& record) {
  record.Value(75002, m_fBranchValue);
  record.Value(75003, m_fFrondValue);
  record.Value(75004, m_bFullFronds);
  record.Value(75005, m_fBillboardValue);
}

void SSylShaderInfo::Transfer(CTreeRecord& record) {
  for (int32_t n = 0; n < 6; ++n) record.Value(30002 + n, m_afValues[n]);
  // The last two change places: 30008 belongs to index 7 and 30009 to index 6.
  record.Value(30008, m_afValues[7]);
  record.Value(30009, m_afValues[6]);
}

bool TransferUserData(CTreeRecord& record, std::string& strUserData) {
  static constexpr SSylSection USER_DATA{19000, 19001, SylEnd::NotFirst, nullptr};
  // When reading, an empty text says nothing about the data, so the section is still tried.
  if (!record.Reading() && strUserData.empty()) return false;
  return record.Section(USER_DATA, [&] { record.Value(19002, strUserData); });
}

}  // namespace Sylvrane
