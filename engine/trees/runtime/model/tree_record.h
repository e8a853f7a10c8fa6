#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "engine/trees/runtime/model/bezier_spline.h"
#include "engine/trees/runtime/model/tree_file_access.h"
#include "engine/trees/runtime/model/vector.h"

// How a section of a model is described.
//
// A settings record names its frame and lists its fields once, in the order of writing. Reading and writing
// run the same list:
//
//   struct SFloorInfo {
//     static constexpr SSylSection SECTION{27000, 27001, SylEnd::Anywhere, "malformed floor info"};
//     void Transfer(CTreeRecord& record) {
//       record.Value(27002, m_bFloor);
//       record.Value(27003, m_fFloorHeight);
//     }
//     ...
//   };
//   record.Section(m_sFloorInfo);  // reads or writes 27000 ... 27001
//
// Fields are found by their token, so a model may hold them in any order, repeat them or leave them out; only
// a section that ends InOrder must hold what the list says, as the list says it. Value answers true when it
// has just read: a fix-up of a read value hangs on that. What follows a token is read and written by Plain,
// by an Ordered list or by a nested Section.

namespace Sylvrane {

enum class SylEnd : uint8_t {
  AfterField,  // the section holds a field at least: a closing token in first place is an unknown field
  Anywhere,    // the section may be empty
  NotFirst,    // a closing token in first place is passed over, and reading goes on to the next
  InOrder,     // after every field of the list
  WithData,    // no closing token: the first unknown field or the end of the data ends the section quietly
};

struct SSylSection {
  int32_t m_nBegin;  // 0: no opening token
  int32_t m_nEnd;
  SylEnd m_eEnd;
  // Thrown for an unknown field, which takes the place of a "%d". Without a text it is passed over.
  const char* m_szMalformed;
  // Thrown when the data ends after a field.
  const char* m_szPremature = nullptr;
};

enum class SylNegative : uint8_t { Fails, IsNone };

// Reads or writes the sections of a model.
class CTreeRecord {
 public:
  static CTreeRecord Reader(CTreeFileAccess& cFile) { return {cFile, true}; }
  static CTreeRecord Writer(CTreeFileAccess& cFile) { return {cFile, false}; }

  bool Reading() const { return m_bReading; }
  CTreeFileAccess& File() { return m_cFile; }

  // A token alone. True when it is the turn of what belongs to it, in either direction.
  bool Token(int32_t nToken);

  // A token that is written for other readers and not tested on reading.
  void Mark(int32_t nToken);

  // A token and its value. True when the value was just read.
  template <class T>
  bool Value(int32_t nToken, T& value) {
    if (!Token(nToken)) return false;
    Plain(value);
    return m_bReading;
  }

  // A field that nothing keeps: written as given, dropped on reading.
  template <class T>
  void Unused(int32_t nToken, T written) {
    Value(nToken, written);
  }

  // A file name, kept without its folders.
  void FileName(int32_t nToken, std::string& strName);

  // An int in a field of 8 bytes.
  void PaddedInt(int32_t nToken, uint32_t& n);

  // One field for each element: reading appends one.
  template <class T>
  void Values(int32_t nToken, std::vector<T>& vItems);

  // A section among other fields, or next in an ordered list. True when it was its turn.
  template <std::invocable Fields>
  bool Section(const SSylSection& sSection, Fields&& fields);
  template <class T>
  bool Section(T& item) {
    return Section(T::SECTION, [&] { item.Transfer(*this); });
  }

  // One section for each element: reading appends one, if it can be read to its end.
  template <class T>
  void Sections(std::vector<T>& vItems);

  // A section that not every model has: written when there is an item, and read into a new one.
  template <class T>
  bool Section(std::optional<T>& oItem);

  // Fields that all follow now, one after another. A wrong token throws the text.
  template <std::invocable Fields>
  void Ordered(const char* szMalformed, Fields&& fields);

  // The number of elements that follow, with nBytesEach bytes each at the least; fails when the data can't
  // hold them. nCount is the number to write.
  size_t Count(size_t nCount, size_t nBytesEach, SylNegative eNegative = SylNegative::Fails);

  // A number of levels. Each takes memory of its own, whether or not the data holds anything for it.
  static constexpr int32_t MAX_LEVELS = 256;
  void LevelCount(int32_t& nLevels);

  // Values without a token: numbers, texts, curves, records with a Transfer, and arrays of them.
  void Plain(bool& b) { m_bReading ? void(b = m_cFile.ParseBool()) : m_cFile.SaveBool(b); }
  void Plain(uint8_t& n) { m_bReading ? void(n = m_cFile.ParseByte()) : m_cFile.SaveByte(n); }
  void Plain(int32_t& n) { m_bReading ? void(n = m_cFile.ParseInt()) : m_cFile.SaveInt(n); }
  void Plain(uint32_t& n) { m_bReading ? void(n = m_cFile.ParseInt()) : m_cFile.SaveInt(n); }
  void Plain(float& f) { m_bReading ? void(f = m_cFile.ParseFloat()) : m_cFile.SaveFloat(f); }
  void Plain(SylVec2& v) {
    Plain(v.x);
    Plain(v.y);
  }
  void Plain(SylVec3& v) { m_bReading ? void(v = m_cFile.ParseVector()) : m_cFile.SaveVector(v); }
  void Plain(std::string& str) { m_bReading ? void(str = m_cFile.ParseString()) : m_cFile.SaveString(str); }
  void Plain(stBezierSpline& cCurve) {
    m_bReading ? cCurve.Parse(m_cFile.ParseString()) : m_cFile.SaveString(cCurve.Save());
  }
  template <class T>
  void Plain(T& value) {
    if constexpr (std::ranges::range<T>) {
      for (auto& item : value) Plain(item);
    } else {
      value.Transfer(*this);
    }
  }

  // Refuses the model, with the text of the list that is being read.
  [[noreturn]] void Fail(int32_t nToken) const;

 private:
  // The list that is being read: the one token whose turn it is, or all of them in order.
  struct SList {
    const char* m_szMalformed;
    std::optional<int32_t> m_nToken;  // empty once a field has taken it
    bool m_bOrdered;
  };

  CTreeRecord(CTreeFileAccess& cFile, bool bReading) : m_cFile(cFile), m_bReading(bReading) {}

  bool NextField(const SSylSection& sSection, bool bFirst);
  bool FieldKnown(const SSylSection& sSection, bool bFirst) const;

  CTreeFileAccess& m_cFile;
  bool m_bReading;
  SList m_sList{"malformed Sylvrane SYT file", {}, true};
};

template <class T>
void CTreeRecord::Values(int32_t nToken, std::vector<T>& vItems) {
  if (!m_bReading) {
    for (T& item : vItems) Value(nToken, item);
  } else if (T item{}; Value(nToken, item)) {
    vItems.push_back(std::move(item));
  }
}

template <class T>
void CTreeRecord::Sections(std::vector<T>& vItems) {
  if (!m_bReading) {
    for (T& item : vItems) Section(item);
  } else if (T item{}; Section(item)) {
    vItems.push_back(std::move(item));
  }
}

template <class T>
bool CTreeRecord::Section(std::optional<T>& oItem) {
  if (!m_bReading) return oItem && Section(*oItem);
  T item{};
  if (!Section(item)) return false;
  oItem = std::move(item);
  return true;
}

template <std::invocable Fields>
void CTreeRecord::Ordered(const char* szMalformed, Fields&& fields) {
  const SList sOuter = std::exchange(m_sList, {szMalformed, {}, true});
  fields();
  m_sList = sOuter;
}

template <std::invocable Fields>
bool CTreeRecord::Section(const SSylSection& sSection, Fields&& fields) {
  if (sSection.m_nBegin != 0 && !Token(sSection.m_nBegin)) return false;
  if (!m_bReading || sSection.m_eEnd == SylEnd::InOrder) {
    Ordered(sSection.m_szMalformed, [&] {
      fields();
      if (sSection.m_nEnd != 0) Token(sSection.m_nEnd);
    });
    return true;
  }
  const SList sOuter = std::exchange(m_sList, {sSection.m_szMalformed, {}, false});
  for (bool bFirst = true; NextField(sSection, bFirst); bFirst = false) {
    fields();
    if (!FieldKnown(sSection, bFirst)) break;
  }
  m_sList = sOuter;
  return true;
}

}  // namespace Sylvrane
