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

void CLayerDataMap::TransferFields(Record& record) {
  TransferCombinations(record, Entries);
}

void CLayerDataMap::ForEachPart(Parts& parts) {
  CBase::ForEachPart(parts);
  CountValues(parts, GetLongestSize(std::views::values(Entries)));
}

void CPatchDataMap::TransferFields(Record& record) {
  TransferCombinations(record, Entries);
}

}  // namespace QV
