#include "engine/scene/evaluation.h"

#include <algorithm>
#include <new>
#include <ranges>
#include <utility>

#include "engine/scene/nodes/sel_node.h"

namespace QV {
namespace {

// Each once, and those first on which others depend. A hidden object that one of them follows joins them.
template <typename Object>
Result SortByDepth(std::vector<Object*>& objects, Time time, WokenObjects& woken,
                   Result (Object::*getDepth)(Time, DepthCounter&)) {
  for (Object* object : objects) object->Dirty = false;
  std::erase_if(objects, [](Object* object) { return std::exchange(object->Dirty, true); });
  std::vector<std::pair<int32_t, Object*>> order;
  const auto known = std::ssize(woken.InOrder);
  for (Object* object : objects) {
    DepthCounter depth(woken);
    if (const Result result = (object->*getDepth)(time, depth); result.Failed()) return result;
    order.emplace_back(depth, object);
  }
  for (CSpatial* object : std::views::drop(woken.InOrder, known)) order.emplace_back(object->Depth, object);
  std::ranges::stable_sort(order, {}, &std::pair<int32_t, Object*>::first);
  objects.resize(order.size());
  std::ranges::copy(std::views::values(order), objects.begin());
  return QV_S_OK;
}

}  // namespace

Result SceneOrder::Find(CSpatial& newRoot, Time time) try {
  root = &newRoot;
  Result failure = QV_S_OK;  // of a selector's controls, which the next frame runs again
  return Arrange(time, 0, failure);
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

// With the first choices as they stand; the others are made here.
Result SceneOrder::Arrange(Time time, size_t chosen, Result& failure) {
  isArranged = false;
  const std::vector<Choice> old = std::exchange(choices, {});
  std::set<CTamor*> known;
  placed.clear();
  dataControlled.clear();
  Result result = Add(*root, known);
  for (size_t i = 0; i < choices.size() && result.Ok(); ++i) {
    if (i < chosen) choices[i] = old[i];
    else Choose(choices[i], time, failure);
    if (choices[i].shown) result = Add(*choices[i].shown, known);
  }
  WokenObjects woken;
  for (const CSpatial* object : placed) {
    if (!object->Active) woken.Known.insert(object);
  }
  if (result.Ok()) result = SortByDepth(placed, time, woken, &CSpatial::GetDataUpdateDepthWithParent);
  if (result.Ok()) result = SortByDepth(dataControlled, time, woken, &CTamor::GetDataUpdateDepth);
  isArranged = result.Ok();
  return result;
}

// Choosing takes the time alone, so it comes first.
void SceneOrder::Choose(Choice& choice, Time time, Result& failure) {
  failure.Note(choice.selector->ApplyOwnControls(time));
  choice.shown = choice.selector->ActivateChild();
}

Result SceneOrder::Add(CSpatial& top, std::set<CTamor*>& known) {
  const auto first = std::ssize(dataControlled);
  Result result = top.CollectObjects(placed);
  if (result.Ok()) result = top.CollectDataControlledObjects(dataControlled, known);
  for (CTamor* object : std::views::drop(dataControlled, first)) {
    auto* selector = dynamic_cast<CSelNode*>(object);
    if (selector && selector != asking) choices.push_back({selector});
  }
  return result;
}

Result SceneOrder::Evaluate(Time time) try {
  if (!root) return QV_E_INVALIDARG;
  Result failure = QV_S_OK;
  size_t chosen = 0;
  for (; isArranged && chosen < choices.size(); ++chosen) {
    const CSpatial* shown = choices[chosen].shown;
    Choose(choices[chosen], time, failure);
    isArranged = choices[chosen].shown == shown;
  }
  if (!isArranged) {
    if (const Result result = Arrange(time, chosen, failure); result.Failed()) return result;
  }

  for (CSpatial* object : placed) failure.Note(object->UpdateControls(time));
  for (CTamor* object : dataControlled) failure.Note(ApplyData(*object, time));
  for (const Choice& choice : std::views::reverse(choices)) {
    if (!choice.selector->Parent) failure.Note(choice.selector->ComputeBoundingBox());
  }
  failure.Note(root->ComputeBoundingBox());
  return failure;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

// A selector has run its controls already, but what one of them reads may have changed since.
Result SceneOrder::ApplyData(CTamor& object, Time time) {
  auto* selector = dynamic_cast<CSelNode*>(&object);
  if (!selector) return object.ApplyControls(time);
  return selector != asking && selector->DataUpdateDepth > 0 ? selector->ApplyOwnControls(time) : QV_S_OK;
}

Result EvaluateScene(CSpatial& root, Time time, const CSelNode* asking) {
  return SceneOrder(root, asking).Evaluate(time);
}

}  // namespace QV
