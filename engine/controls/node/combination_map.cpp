#include "engine/controls/node/combination_map.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "engine/controls/work.h"

namespace QV {

ChannelCombination::ChannelCombination(std::vector<SpriteAngle> given)
    : pairs(std::move(given)), bySprite(pairs) {
  std::ranges::stable_sort(bySprite, {}, &SpriteAngle::SpriteID);
}

void ChannelCombination::Transfer(Record& record) {
  record.Array(pairs);
  if (record.Reading()) *this = ChannelCombination(std::move(pairs));
}

void CLayerDataMap::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  TransferCombinations(record, Entries);
}

void CLayerDataMap::ForEachPart(Parts& parts) {
  CBase::ForEachPart(parts);
  CountValues(parts, GetLongestSize(std::views::values(Entries)));
}

void CPatchDataMap::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  TransferCombinations(record, Entries);
}

}  // namespace QV
