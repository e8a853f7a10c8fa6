#pragma once

#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

// Finds bones again among the nodes below another root, by their names.
class BoneFinder {
 public:
  explicit BoneFinder(CBase& root) : root(&root) {}

  // The link becomes null where no node has the name.
  void FindAgain(CLink<CBase>& bone);

 private:
  CBase* root;  // null once its nodes are listed
  std::unordered_map<std::u16string_view, CBase*> nodes;
};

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

  void FindAgain(BoneFinder& finder) {
    for (Entry& entry : entries) finder.FindAgain(entry.Bone);
    DropRepeated();
  }

 private:
  std::vector<Entry> entries;
};

}  // namespace QV
