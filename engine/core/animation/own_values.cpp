#include "engine/core/animation/own_values.h"

namespace QV {

OwnValueList::OwnValueList(const OwnValueList& other) {
  for (const auto& values : other.list) list.push_back(values->Copy());
}

void OwnValueList::BeginFrame(CTamor& object, bool isEarlier) {
  for (const auto& values : list) {
    if (isEarlier || values->hasBase) values->Return(object, isEarlier);
  }
}

void OwnValueList::Put(CTamor& object, bool own) {
  for (const auto& values : list) values->Put(object, own);
}

}  // namespace QV
