#include "engine/controls/node/node_channel_clip_controls.h"

#include "engine/core/record.h"

namespace QV {

void CNodeLayerChannelClipControl::Transfer(Record& record) {
  CNodeLayerChannelKeyControl::Transfer(record);
  record.Level(Info);
  record.Links(ChannelList);
  record.Keys(Clips);
  if (record.Since(1, 1)) TransferFlags(record);
}

void CNodePatchChannelClipControl::Transfer(Record& record) {
  CNodePatchChannelKeyControl::Transfer(record);
  record.Level(Info);
  record.Links(ChannelList);
  record.Keys(Clips);
  if (record.Since(1, 1)) TransferFlags(record);
}

}  // namespace QV
