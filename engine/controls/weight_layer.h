#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/layer.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

// Keyed values of their own for each channel of a list control.
template <typename Key>
using KeyTracks = std::vector<std::vector<Key>>;

template <typename Key>
void TransferTracks(Record& record, KeyTracks<Key>& tracks) {
  record.List(tracks, 4, [&record](std::vector<Key>& track) { record.Keys(track); });
}

template <typename Key>
void DescribeTracks(CMemberVisitor& visitor, KeyTracks<Key>& tracks) {
  for (uint32_t index = 0; index < tracks.size(); ++index) {
    visitor.OpenElement(index);
    DescribeKeys(visitor, tracks[index]);
    visitor.Close();
  }
}

// A key that is nothing but a weight. Each control has a class of its own.
template <FixedString Control, int InitialWeight = 1>
struct CChannelWeightKey
    : StoredKey<CChannelWeightKey<Control, InitialWeight>, CTransitionKey, Control, "CWeightKey"> {
  float Weight = InitialWeight;

  static void ForEachField(auto visit) { visit(u"Weight", &CChannelWeightKey::Weight); }
};

// A list control that blends its channels by weights that are keyed for each channel. The tracks are stored
// behind the channels with TransferTracks.
template <typename T, typename Key>
class CWeightLayer : public CLayer<T> {
 public:
  KeyTracks<Key> ChannelWeights;
  int32_t SharedLastIndex = 0;  // where the last search ended, in whichever track

 protected:
  KeysAround<Key> FindWeight(size_t channel, Time time) {
    if (channel >= ChannelWeights.size()) return {};
    return FindKeysAround(time, ChannelWeights[channel], SharedLastIndex);
  }

  void ForEachChannelValue(const ChannelValues& values) override { values.Keep(ChannelWeights); }
};

}  // namespace QV
