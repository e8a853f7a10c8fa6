#pragma once

#include "engine/controls/data/data_clip_control.h"

// Clips of the controls of a selector node. Evaluating them answers QV_S_OK, whatever their sources say.
namespace QV {

// Clips of patch controls.
class CNodePatchClipControl
    : public Stored<CNodePatchClipControl, CDataClipControl, "CNodePatchClipControl", 1, 0> {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor&) override {}
  Result ApplyControls(Time time) override;
};

// Without clips the node is in its own layer.
class CNodeLayerClipControl
    : public Stored<CNodeLayerClipControl, CDataClipControl, "CNodeLayerClipControl", 1, 0> {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor&) override {}
  Result ApplyControls(Time time) override;
};

// The node's SelTime is moved by the Time of the clip. Without clips the node shows child 0.
class CNodeSelDataClipControl
    : public Stored<CNodeSelDataClipControl, CDataClipControl, "CNodeSelDataClipControl", 1, 0> {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor&) override {}
  Result ApplyControls(Time time) override;
};

}  // namespace QV
