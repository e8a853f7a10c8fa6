#pragma once

#include "engine/controls/deform/connect_data.h"
#include "engine/core/animation/data_control.h"

namespace QV {

// Tells a seam that its mesh is ready to be welded. Both meshes of the seam have such a control, behind those
// that deform them.
class CConnectControl : public Stored<CConnectControl, CDataControl, "CConnectControl", 2, 1> {
 public:
  CPointer<CConnectData> ConnectData;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }

  Result UpdateControls(Time time) override;

  // The seam's second mesh comes after its first.
  Result GetDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  void FinishClone(const CBase& source, const PointerMap& map) override {
    Stored::FinishClone(source, map);
    Modified = true;
  }
};

}  // namespace QV
