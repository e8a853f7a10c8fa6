#include "engine/core/stream.h"

#include <algorithm>
#include <new>

namespace QV {

bool CStream::RemoveFirst(ObjectList& list, const CBase* object) {
  const auto entry = std::ranges::find(list, object, &CPointer<CBase>::Get);
  if (entry == list.end()) return false;
  list.erase(entry);
  return true;
}

Result CStream::RemoveExtendInfoAt(uint32_t index) {
  if (index >= extendInfo.size()) return QV_E_OUTOFRANGE;
  extendInfo.erase(extendInfo.begin() + index);
  return QV_S_OK;
}

bool CStream::IsRoot(const CBase* object) const {
  return std::ranges::find(roots, object, &CPointer<CBase>::Get) != roots.end();
}

Result CStream::AddRoot(CBase* object) try {
  if (!object) return QV_E_INVALIDARG;
  if (IsRoot(object)) return QV_S_FALSE;
  roots.push_back(object);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CStream::SetRoot(uint32_t index, CBase* object) {
  if (!object || index >= roots.size()) return QV_E_INVALIDARG;
  if (IsRoot(object)) return QV_S_FALSE;
  roots[index] = object;
  return QV_S_OK;
}

Result CStream::RemoveRoot(CBase* object) {
  if (!object) return QV_E_INVALIDARG;
  return RemoveFirst(roots, object) ? QV_S_OK : QV_S_FALSE;
}

void CStream::Reset() {
  roots.clear();
  unowned.clear();
  rawObjects = {};
  ownRawObjects.Clear();
}

}  // namespace QV
