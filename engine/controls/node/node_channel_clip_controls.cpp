#include "engine/controls/node/node_channel_clip_controls.h"

#include "engine/core/record.h"

namespace QV {

void CNodeLayerChannelClipControl::Transfer(Record& record) {
  CNodeLayerChannelKeyControl::Transfer(record);
  record.Level(Info);
  TransferClips(record);
}

void CNodePatchChannelClipControl::Transfer(Record& record) {
  CNodePatchChannelKeyControl::Transfer(record);
  record.Level(Info);
  TransferClips(record);
}

}  // namespace QV
