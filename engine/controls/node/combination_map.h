#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "engine/core/record.h"
#include "engine/core/stored.h"

namespace QV {

// What one channel of a 2D character shows.
struct SpriteAngle {
  uint32_t SpriteID = 0;
  uint32_t AngleID = 0;

  auto operator<=>(const SpriteAngle&) const = default;
};

struct PatchPair {
  uint32_t First = 0;   // the part
  uint32_t Second = 0;  // its mask

  bool operator==(const PatchPair&) const = default;
};

// What all channels show together. Their order only counts among those with the same sprite.
class ChannelCombination {
 public:
  ChannelCombination() = default;
  explicit ChannelCombination(std::vector<SpriteAngle> given);

  void Transfer(Record& record);

  const std::vector<SpriteAngle>& Pairs() const { return pairs; }  // as they were given

 private:
  friend struct ChannelCombinationLess;

  std::vector<SpriteAngle> pairs;
  std::vector<SpriteAngle> bySprite;
};

struct ChannelCombinationLess {
  bool operator()(const ChannelCombination& a, const ChannelCombination& b) const {
    return a.bySprite < b.bySprite;
  }
};

// What combinations stand for: the relative layers of a selector node, or patches.
template <typename Value>
using CombinationMap = std::map<ChannelCombination, std::vector<Value>, ChannelCombinationLess>;
using CombinationLayerMap = CombinationMap<int32_t>;
using CombinationPatchMap = CombinationMap<PatchPair>;

// QV_S_FALSE, and the values as they were, for a combination that the map lacks.
template <typename Value>
Result FindMapped(const CombinationMap<Value>& map, const ChannelCombination& combination,
                  std::vector<Value>& values) {
  const auto entry = map.find(combination);
  if (entry == map.end()) return QV_S_FALSE;
  values = entry->second;
  return QV_S_OK;
}

// A combination that a file has twice keeps its first values.
template <typename Value>
void TransferCombinations(Record& record, CombinationMap<Value>& map) {
  const auto transfer = [&record](ChannelCombination& combination, std::vector<Value>& values) {
    combination.Transfer(record);
    record.Array(values);
  };
  record.Entries(map, 8, transfer, Record::Repeated::FirstStays);
}

// The maps as objects of their own, which controls can share.
class CLayerDataMap : public Stored<CLayerDataMap, CBase, "CLayerDataMap", 1, 0> {
 public:
  CombinationLayerMap Entries;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
};

class CPatchDataMap : public Stored<CPatchDataMap, CBase, "CPatchDataMap", 1, 0> {
 public:
  CombinationPatchMap Entries;

  void TransferFields(Record& record) override;
};

}  // namespace QV
