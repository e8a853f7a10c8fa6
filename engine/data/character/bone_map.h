#pragma once

#include <algorithm>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/node.h"

namespace QV {

// A value for each of some bones that others own, in the order in which they were stored or inserted. Of
// entries that come to share a bone, or to have none, the first stays.
template <PlainValue T>
class BoneMap {
 public:
  struct Entry {
    CLink<CBase> Bone;
    T Value;

    std::u16string_view Name() const { return Bone ? Bone->Name : std::u16string_view(); }
  };

  auto begin() { return entries.begin(); }
  auto end() { return entries.end(); }
  bool empty() const { return entries.empty(); }

  // Null where the bone has no entry.
  T* Find(const CBase* bone) {
    const auto entry = std::ranges::find_if(entries, IsFor(bone));
    return entry == entries.end() ? nullptr : &entry->Value;
  }
  void Insert(CBase* bone, const T& value) {
    if (!Find(bone)) entries.push_back({bone, value});
  }
  bool Erase(const CBase* bone) { return std::erase_if(entries, IsFor(bone)) != 0; }

  void Transfer(Record& record) {
    record.List(entries, sizeof(ObjectID) + sizeof(T), [&record](Entry& entry) {
      record.Link(entry.Bone);
      record.Value(entry.Value);
    });
  }

  void ForEachPart(Parts& parts) {
    for (Entry& entry : entries) parts.Refer(entry.Bone);
  }

  // For when the links have been led elsewhere.
  void DropRepeated() {
    std::unordered_set<const CBase*> met;
    std::erase_if(entries, [&met](const Entry& entry) { return !met.insert(entry.Bone).second; });
  }

  void DropUncloned(const PointerMap& map) {
    std::erase_if(entries, [&map](const Entry& entry) { return !map.contains(entry.Bone); });
  }

  void FindAgain(NameFinder& finder) {
    for (Entry& entry : entries) finder.FindAgain(entry.Bone, CNode::Info);
    DropRepeated();
  }

 private:
  static auto IsFor(const CBase* bone) {
    return [bone](const Entry& entry) { return entry.Bone.Get() == bone; };
  }

  std::vector<Entry> entries;
};

}  // namespace QV
