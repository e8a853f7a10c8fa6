/*
 * Lets tests state a model as a list of tokens and values and turn objects into bytes and back.
 * The read helpers turn a file error into text, and the write helpers return the bytes, so both
 * can be compared directly.
 */
#pragma once

#include <concepts>
#include <cstddef>
#include <initializer_list>
#include <string>
#include <vector>

#include "engine/trees/runtime/model/errors.h"
#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

using Bytes = std::vector<std::byte>;

// Tokens and values as a model stores them.
template <class... Values>
Bytes Stream(Values... values) {
  CTreeFileAccess cFile;
  auto record = CTreeRecord::Writer(cFile);
  (record.Plain(values), ...);
  return cFile.TakeWritten();
}

inline Bytes Join(std::initializer_list<Bytes> lParts) {
  Bytes vAll;
  for (const Bytes& vPart : lParts) vAll.insert(vAll.end(), vPart.begin(), vPart.end());
  return vAll;
}

// The error's text, or none when the bytes were read to their end.
template <std::invocable<CTreeRecord&> Fields>
std::string ReadFields(const Bytes& vBytes, Fields&& fields) {
  CTreeFileAccess cFile(vBytes);
  try {
    auto record = CTreeRecord::Reader(cFile);
    fields(record);
  } catch (const SylFileError& error) {
    // Only file errors become text; any other exception still reaches the test.
    return error.m_strText;
  }
  // A section that ends too early would otherwise pass as a good one.
  return cFile.BytesLeft() == 0 ? "" : "bytes left";
}

template <class T>
std::string Read(T& item, const Bytes& vBytes) {
  return ReadFields(vBytes, [&](CTreeRecord& record) { record.Section(item); });
}

template <std::invocable<CTreeRecord&> Fields>
Bytes WriteFields(Fields&& fields) {
  CTreeFileAccess cFile;
  auto record = CTreeRecord::Writer(cFile);
  fields(record);
  return cFile.TakeWritten();
}

// The item is taken by value because its Transfer method is not const; this also admits
// temporaries.
template <class T>
Bytes Write(T item) {
  return WriteFields([&](CTreeRecord& record) { record.Section(item); });
}

}  // namespace Sylvrane
