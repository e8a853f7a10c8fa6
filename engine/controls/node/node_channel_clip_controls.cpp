#include "engine/controls/node/node_channel_clip_controls.h"

#include "engine/core/record.h"

namespace QV {

void CNodeLayerChannelClipControl::TransferFields(Record& record) {
  TransferClips(record);
}

void CNodePatchChannelClipControl::TransferFields(Record& record) {
  TransferClips(record);
}

}  // namespace QV
