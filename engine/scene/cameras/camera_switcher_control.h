#pragma once

#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/animation/stored_key.h"
#include "engine/scene/cameras/camera.h"

namespace QV {

// Gives a camera switcher, its target, the camera of the last key at or before a time.
class CCameraSwitcherControl
    : public Stored<CCameraSwitcherControl, CDataControl, "CCameraSwitcherControl", 1, 0> {
 public:
  struct CCameraKey : StoredKey<CCameraKey, CTimeKey, "CCameraSwitcherControl", "CCameraKey"> {
    CLink<CCamera> Camera;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CCameraKey> Keys;  // in the order of their times
  Personal<CLink<CCamera>> UpdateCamera;
  Personal<uint32_t> LastIndex;  // where the last search ended

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Keys.empty() || CDataControl::HasContent(); }

  // Puts the key on the nearest frame, in place of one that stands there.
  void SetKey(CCameraKey key, float framesPerSecond);
  Result SetKeyCamera(size_t index, CCamera* camera);

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

}  // namespace QV
