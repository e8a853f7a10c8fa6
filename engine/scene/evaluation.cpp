#include "engine/scene/evaluation.h"

#include <algorithm>
#include <new>
#include <ranges>
#include <set>
#include <utility>

#include "engine/scene/nodes/sel_node.h"

namespace QV {
namespace {

// Those first on which others depend.
template <typename Object>
Result SortByDepth(std::vector<Object*>& objects, Time time,
                   Result (Object::*getDepth)(Time, DepthCounter&)) {
  for (Object* object : objects) object->Dirty = true;
  std::vector<std::pair<int32_t, Object*>> order;
  for (Object* object : objects) {
    DepthCounter depth;
    if (const Result result = (object->*getDepth)(time, depth); result.Failed()) return result;
    order.emplace_back(depth, object);
  }
  std::ranges::stable_sort(order, {}, &std::pair<int32_t, Object*>::first);
  std::ranges::copy(std::views::values(order), objects.begin());
  return QV_S_OK;
}

}  // namespace

// What a selector shows can lead to further selectors, on many ways and back to itself: they take their turns
// here, each one once.
class SceneOrder::Selections {
 public:
  Selections(Time time, const CSelNode* asking) : time(time), asking(asking) {}

  Result Apply(CTamor& object) {
    Result result = Take({&object});
    while (result.Ok() && !steps.empty()) {
      const Step step = steps.back();
      steps.pop_back();
      result = Take(step);
    }
    return result;
  }

 private:
  // An object's data, or the bound of what a selector shows.
  struct Step {
    CTamor* object;
    CSpatial* shown = nullptr;
  };

  Result Take(const Step& step) {
    auto* selector = dynamic_cast<CSelNode*>(step.object);
    if (!selector) return step.object->ApplyControls(time);
    if (!step.shown) return selector != asking && met.insert(selector).second ? Show(*selector) : QV_S_OK;
    const Result result = step.shown->ComputeBoundingBox();
    if (result.Ok()) selector->WorldBound = step.shown->WorldBound;
    return result;
  }

  Result Show(CSelNode& selector) {
    CSpatial* shown = nullptr;
    if (const Result result = selector.ChooseChild(time, shown); result.Failed() || !shown) return result;
    SceneOrder order;
    if (const Result result = order.Find(*shown, time); result.Failed()) return result;
    steps.push_back({&selector, shown});
    for (CTamor* object : std::views::reverse(order.dataControlled)) steps.push_back({object});
    return order.UpdateTransforms(time);
  }

  Time time;
  const CSelNode* asking;
  std::vector<Step> steps;  // still to do, last first
  std::set<const CSelNode*> met;
};

Result SceneOrder::Find(CSpatial& newRoot, Time time) try {
  root = nullptr;
  placed.clear();
  dataControlled.clear();
  Result result = newRoot.CollectObjects(placed);
  if (result.Ok()) result = SortByDepth(placed, time, &CSpatial::GetDataUpdateDepthWithParent);
  if (result.Ok()) result = newRoot.CollectDataControlledObjects(dataControlled);
  if (result.Ok()) result = SortByDepth(dataControlled, time, &CTamor::GetDataUpdateDepth);
  if (result.Ok()) root = &newRoot;
  return result;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result SceneOrder::UpdateTransforms(Time time) const {
  for (CSpatial* object : placed) {
    if (const Result result = object->UpdateControls(time); result.Failed()) return result;
  }
  return QV_S_OK;
}

Result SceneOrder::Evaluate(Time time, const CSelNode* asking) const try {
  if (!root) return QV_E_INVALIDARG;
  if (const Result result = UpdateTransforms(time); result.Failed()) return result;
  Selections selections(time, asking);
  for (CTamor* object : dataControlled) {
    if (const Result result = selections.Apply(*object); result.Failed()) return result;
  }
  const Result result = root->ComputeBoundingBox();
  return result.Failed() ? result : QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result EvaluateScene(CSpatial& root, Time time, const CSelNode* asking) {
  SceneOrder order;
  const Result result = order.Find(root, time);
  return result.Failed() ? result : order.Evaluate(time, asking);
}

}  // namespace QV
