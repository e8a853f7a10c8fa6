#include "engine/controls/node/node_clip_controls.h"

#include "engine/scene/nodes/sel_node.h"

namespace QV {

Result CNodePatchClipControl::ApplyControls(Time time) {
  static_cast<void>(CDataClipControl::ApplyControls(time));
  return QV_S_OK;
}

Result CNodeLayerClipControl::ApplyControls(Time time) {
  const Result result = CDataClipControl::ApplyControls(time);
  auto* node = GetTargetAs<CSelNode>();
  if (node && Active && result == QV_S_FALSE) node->RtLayer = node->Layer;
  return QV_S_OK;
}

Result CNodeSelDataClipControl::ApplyControls(Time time) {
  auto* node = Active ? GetTargetAs<CSelNode>() : nullptr;
  if (node) node->OwnSelTime.Restore(node->SelTime);  // the source may not set it
  const Result result = CDataClipControl::ApplyControls(time);
  if (!node) return QV_S_OK;
  if (result == QV_S_FALSE) {
    node->SelNodeNo = 0;
    node->SelTime = TIME_ZERO;
  } else if (const CClipKey* clip = GetLastClip()) {
    node->OwnSelTime.Replace(node->SelTime, AddTimes(node->SelTime, clip->Time));
  }
  return QV_S_OK;
}

}  // namespace QV
