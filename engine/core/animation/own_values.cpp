#include "engine/core/animation/own_values.h"

#include "engine/core/animation/control.h"

namespace QV {
namespace {

// In a damaged file, a control can be part of any number of others.
const CControl* FindInChain(const CControl* control, const CControl* chain, size_t& steps) {
  if (!control || steps == 0) return nullptr;
  --steps;
  for (const CControl* link = chain; link; link = link->NextControl) {
    if (link == control) return link;
  }
  for (const CControl* parent : control->ParentObject) {
    if (const CControl* found = FindInChain(parent, chain, steps)) return found;
  }
  return nullptr;
}

}  // namespace

const CControl* OwnValues::FindPlayer(const CControl* writer, const CTamor& object) {
  for (const CControl* chain : {object.Controls.Get(), object.SecondControls.Get()}) {
    size_t steps = CControl::MOST_PARENTS;
    const CControl* found = FindInChain(writer, chain, steps);
    if (found && found->Object == &object) return found;
  }
  return nullptr;
}

bool OwnValues::IsOn(const CControl& control) {
  return control.Active;
}

void OwnValues::RemapWriter(CLink<CControl>& writer, const PointerMap& map) {
  const auto copy = map.find(writer);
  writer = copy == map.end() ? nullptr : static_cast<CControl*>(copy->second);
}

OwnValueList::OwnValueList(const OwnValueList& other) {
  for (const auto& values : other.list) list.push_back(values->Copy());
}

void OwnValueList::BeginFrame(CTamor& object, bool isEarlier) {
  for (const auto& values : list) {
    if (isEarlier || values->isDue || values->hasBase) values->Return(object, isEarlier);
  }
}

void OwnValueList::Put(CTamor& object, bool own) {
  for (const auto& values : list) values->Put(object, own);
}

void OwnValueList::Remap(CTamor& clone, const PointerMap& map) {
  for (const auto& values : list) values->Remap(clone, map);
}

}  // namespace QV
