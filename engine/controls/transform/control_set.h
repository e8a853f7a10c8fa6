#pragma once

#include <cstddef>
#include <utility>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/parts.h"

namespace QV {

// Controls that are simulated together, with what they share. Each of them holds the set; the set only knows
// them, and one that is destroyed is no member any more.
template <typename T>
class CControlSet : public CTamor, private CBaseListener {
 public:
  std::vector<CLink<T>> Members;

  CControlSet() = default;
  CControlSet(const CControlSet& other) : CTamor(other), Members(other.Members) { WatchMembers(); }
  CControlSet& operator=(const CControlSet& other) {
    CTamor::operator=(other);
    Members = other.Members;
    WatchMembers();
    return *this;
  }
  ~CControlSet() override { StopWatching(); }

  void AddMember(T* control) {
    Members.emplace_back(control);
    Watch(control);
    Modified = true;
  }
  void RemoveMember(const T* control) {
    std::erase(Members, control);
    Modified = changed = true;
  }

  void ForEachPart(Parts& parts) override {
    CTamor::ForEachPart(parts);
    parts.Refer(Members);
  }
  bool HasContent() override { return !Members.empty() || CTamor::HasContent(); }

  Result ResolveReferences(const CLoadContext& context) override {
    WatchMembers();
    return CTamor::ResolveReferences(context);
  }

 protected:
  // Whether the members are others than at the last call.
  bool TakeChange() { return std::exchange(changed, false); }

  Result RemapReferences(const PointerMap& map) override {
    const Result result = CTamor::RemapReferences(map);
    WatchMembers();
    return result;
  }

 private:
  void WatchMembers() {
    StopWatching();
    for (const CLink<T>& member : Members) Watch(member.Object());
  }
  void Watch(CBase* object) {
    changed = true;
    if (!object) return;
    watched.emplace_back(object);
    object->AddListener(this);
  }
  void StopWatching() {
    for (const CLink<CBase>& object : watched) object->RemoveListener(this);
    watched.clear();
  }

  void OnDestroyed(CBase* object) override {
    EraseLast(watched, object);
    EraseLast(Members, object);
    Modified = changed = true;
  }

  // What is destroyed together goes in about the reverse order: this finds it at once.
  template <typename U>
  static void EraseLast(std::vector<CLink<U>>& list, const CBase* object) {
    for (size_t index = list.size(); index-- > 0;) {
      if (list[index].Object() == object)
        return void(list.erase(list.begin() + static_cast<std::ptrdiff_t>(index)));
    }
  }

  std::vector<CLink<CBase>> watched;
  bool changed = true;
};

}  // namespace QV
