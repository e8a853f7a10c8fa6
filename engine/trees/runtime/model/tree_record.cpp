/*
 * Matches the tokens of the data with the fields that a section's list offers. NextField reads one
 * token into m_sList, the list runs, and the field with that token takes it; FieldKnown then
 * judges a token left over. In an ordered list, Token reads and compares the next token itself,
 * and in writing it just puts one out.
 */
#include "engine/trees/runtime/model/tree_record.h"

#include "engine/trees/runtime/model/errors.h"

namespace Sylvrane {

void CTreeRecord::Fail(int32_t nToken) const {
  std::string strText = m_sList.m_szMalformed ? m_sList.m_szMalformed : "malformed Sylvrane SYT file";
  if (const auto nPlace = strText.find("%d"); nPlace != strText.npos) {
    strText.replace(nPlace, 2, std::to_string(nToken));
  }
  throw SylFileError(strText);
}

bool CTreeRecord::Token(int32_t nToken) {
  if (!m_bReading) {
    m_cFile.SaveInt(nToken);
    return true;
  }
  if (m_sList.m_bOrdered) {
    const int32_t nRead = m_cFile.ParseInt();
    if (nRead != nToken) Fail(nRead);
    return true;
  }
  if (m_sList.m_nToken != nToken) return false;
  m_sList.m_nToken.reset();
  return true;
}

// Takes the next token; false when it ends the section.
bool CTreeRecord::NextField(const SSylSection& sSection, bool bFirst) {
  if (m_cFile.BytesLeft() == 0) {
    if (sSection.m_eEnd == SylEnd::WithData) return false;
    // With no field read yet, or no text for this case, ParseInt below throws the general error.
    if (!bFirst && sSection.m_szPremature) throw SylFileError(sSection.m_szPremature);
  }
  const int32_t nToken = m_cFile.ParseInt();
  m_sList.m_nToken = nToken;
  const bool bMayEnd = sSection.m_eEnd == SylEnd::Anywhere || !bFirst;
  return sSection.m_eEnd == SylEnd::WithData || nToken != sSection.m_nEnd || !bMayEnd;
}

// Looks at the token that no field has taken; false when it ends the section.
bool CTreeRecord::FieldKnown(const SSylSection& sSection, bool bFirst) const {
  if (!m_sList.m_nToken) return true;
  if (sSection.m_eEnd == SylEnd::WithData) return false;
  // Only NotFirst forgives a closing token in first place; under AfterField it fails here if the
  // section has a text.
  const bool bPassedOver =
      bFirst && sSection.m_eEnd == SylEnd::NotFirst && m_sList.m_nToken == sSection.m_nEnd;
  if (!bPassedOver && sSection.m_szMalformed) Fail(*m_sList.m_nToken);
  return true;
}

void CTreeRecord::FileName(int32_t nToken, std::string& strName) {
  // Without a folder, find_last_of gives npos, and npos + 1 is 0, so nothing is erased;
  // "bark/oak.tga" becomes "oak.tga".
  if (Value(nToken, strName)) strName.erase(0, strName.find_last_of("/\\") + 1);
}

void CTreeRecord::Mark(int32_t nToken) {
  int32_t n = nToken;
  Plain(n);
}

void CTreeRecord::PaddedInt(int32_t nToken, uint32_t& n) {
  if (!Token(nToken)) return;
  m_bReading ? void(n = m_cFile.ParseInt64()) : m_cFile.SaveInt64(n);
}

void CTreeRecord::LevelCount(int32_t& nLevels) {
  Plain(nLevels);
  if (m_bReading && (nLevels < 0 || nLevels > MAX_LEVELS)) Fail(nLevels);
}

size_t CTreeRecord::Count(size_t nCount, size_t nBytesEach, SylNegative eNegative) {
  auto n = static_cast<int32_t>(nCount);
  Plain(n);
  if (!m_bReading) return nCount;
  if (n < 0 && eNegative == SylNegative::IsNone) return 0;
  // Dividing the bytes left avoids an overflowing product: 100 bytes hold at most 3 elements of
  // 32, so a count of 4 fails.
  if (n < 0 || static_cast<size_t>(n) > m_cFile.BytesLeft() / nBytesEach) Fail(n);
  return static_cast<size_t>(n);
}

}  // namespace Sylvrane
