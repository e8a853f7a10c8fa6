#pragma once

#include "engine/controls/data/cut_clip.h"
#include "engine/controls/node/node_channel_key_controls.h"

namespace QV {

// Plays channel key controls as clips; its own channels are only stored. A source that is added gets its map.
template <typename T>
class CChannelClip : public CCutClip<T> {
 public:
  Result AddSource(T* control, bool isStatic) override {
    if (const Result result = CClip<T>::AddSource(control, isStatic); result.Failed()) return result;
    return control->SetDataMap(this->DataMap);
  }

  void DescribeMembers(CMemberVisitor& visitor) override {
    visitor.Open(u"CNodeLayerChannelClipControl Member");  // for patches too
    visitor.Close();
    CClip<T>::DescribeMembers(visitor);
  }
};

// Clips of the controls that give a selector node its relative layers.
class CNodeLayerChannelClipControl
    : public Stored<CNodeLayerChannelClipControl, CChannelClip<CNodeLayerChannelKeyControl>,
                    "CNodeLayerChannelClipControl", 1, 1> {
 public:
  void TransferFields(Record& record) override;
};

// Clips of the controls that look up patches.
class CNodePatchChannelClipControl
    : public Stored<CNodePatchChannelClipControl, CChannelClip<CNodePatchChannelKeyControl>,
                    "CNodePatchChannelClipControl", 1, 1> {
 public:
  void TransferFields(Record& record) override;

  // That of its own channels, whatever clips it has.
  Time GetEndTime() const override { return CNodePatchChannelKeyControl::GetEndTime(); }
};

}  // namespace QV
