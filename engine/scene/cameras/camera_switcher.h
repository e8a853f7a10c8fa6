#pragma once

#include "engine/scene/cameras/camera.h"

namespace QV {

enum class ECameraMode : int32_t {
  CM_Browse,  // SelectedCamera views the scene
  CM_Switch   // UpdatedCamera does, which a CCameraSwitcherControl picks by time
};

// Says which camera views the scene.
class CCameraSwitcher : public Stored<CCameraSwitcher, CTamor, "CCameraSwitcher", 1, 5> {
 public:
  ECameraMode Mode = ECameraMode::CM_Browse;
  CPointer<CBase> OwnCamera;  // not part of the scene
  CLink<CCamera> SelectedCamera;
  CLink<CCamera> UpdatedCamera;
  CLink<CCamera> FollowCamera;
  Personal<CLink<CCamera>> PipviewCamera;
  CPointer<CBase> SubObject;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return SelectedCamera || FollowCamera || CTamor::HasContent(); }

  // In browse mode with the camera that it shows and that nothing else evaluates.
  void ListDataControlled(DataCollector& collector) override;

 protected:
  void ForgetControls() override { UpdatedCamera = nullptr; }

 private:
  void TransferWithKeys(Record& record);
};

}  // namespace QV
