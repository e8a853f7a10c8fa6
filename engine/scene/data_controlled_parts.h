#pragma once

#include <set>
#include <span>

#include "engine/core/tamor.h"

namespace QV {

// CollectDataControlledObjects of those parts that controls can animate.
inline Result CollectDataControlledParts(std::span<const CPointer<CBase>> parts, std::set<CTamor*>& objects) {
  for (const CPointer<CBase>& part : parts) {
    auto* object = dynamic_cast<CTamor*>(part.Get());
    if (!object) continue;
    if (const Result result = object->CollectDataControlledObjects(objects); result.Failed()) return result;
  }
  return QV_S_OK;
}

}  // namespace QV
