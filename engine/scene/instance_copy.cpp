#include "engine/scene/instance_copy.h"

namespace QV {

Result MakeInstanceCopy(const CSpatial& source, CPointer<CSpatial>& copy) {
  PointerMap map;
  CPointer<CBase> clone;
  if (const Result result = source.CloneWithMap(clone, map); result.Failed()) return result;
  if (const Result result = CBase::RemapReferencesInTree(clone, map); result.Failed()) return result;

  ReleaseList clones;  // some of them go when their owners share others
  for (const auto& [original, made] : map) clones.emplace_back(made);
  for (const auto& [original, made] : map) {
    if (auto* spatial = dynamic_cast<CSpatial*>(made))
      spatial->ShareWith(static_cast<const CSpatial&>(*original));
  }
  copy = static_cast<CSpatial*>(clone.Get());
  return QV_S_OK;
}

}  // namespace QV
