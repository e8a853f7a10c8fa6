#include "engine/controls/node/combination_map.h"

#include <algorithm>
#include <utility>

namespace QV {

ChannelCombination::ChannelCombination(std::vector<SpriteAngle> given)
    : pairs(std::move(given)), bySprite(pairs) {
  std::ranges::stable_sort(bySprite, {}, &SpriteAngle::SpriteID);
}

void CLayerDataMap::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  TransferCombinations(record, Entries);
}

void CPatchDataMap::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  TransferCombinations(record, Entries);
}

}  // namespace QV
