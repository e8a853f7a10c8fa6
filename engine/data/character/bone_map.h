#pragma once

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

  void Insert(CBase* bone, const T& value) {
    for (const Entry& entry : entries) {
      if (entry.Bone.Get() == bone) return;
    }
    entries.push_back({bone, value});
  }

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
  std::vector<Entry> entries;
};

}  // namespace QV
