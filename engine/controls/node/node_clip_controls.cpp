#include "engine/controls/node/node_clip_controls.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {

void CNodePatchClipControl::Transfer(Record& record) {
  CDataClipControl::Transfer(record);
  record.Level(Info);
}

void CNodePatchClipControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CNodePatchClipControl Member");
  visitor.Close();
  CDataClipControl::DescribeMembers(visitor);
}

Result CNodePatchClipControl::ApplyControls(Time time) {
  static_cast<void>(CDataClipControl::ApplyControls(time));
  return QV_S_OK;
}

void CNodeLayerClipControl::Transfer(Record& record) {
  CDataClipControl::Transfer(record);
  record.Level(Info);
}

void CNodeLayerClipControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CNodeLayerClipControl Member");
  visitor.Close();
  CDataClipControl::DescribeMembers(visitor);
}

Result CNodeLayerClipControl::ApplyControls(Time time) {
  const Result result = CDataClipControl::ApplyControls(time);
  auto* node = GetTargetAs<CSelNode>();
  if (node && Active && result == QV_S_FALSE) node->RtLayer = node->Layer;
  return QV_S_OK;
}

void CNodeSelDataClipControl::Transfer(Record& record) {
  CDataClipControl::Transfer(record);
  record.Level(Info);
}

void CNodeSelDataClipControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CNodeSelDataClipControl Member");
  visitor.Close();
  CDataClipControl::DescribeMembers(visitor);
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
