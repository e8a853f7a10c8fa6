#include "engine/controls/deform/ffd_data_clip_control.h"

#include "engine/core/record.h"

namespace QV {

void CFFDDataClipControl::TransferFields(Record& record) {
  TransferClips(record);
}

Result CFFDDataClipControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (!Object) return QV_E_INVALIDARG;
  const Time local = MapRepeatTime(time);
  const CClipKey* clip = FollowClip(local);
  const CFFDDataControl* source = clip ? GetSource(*clip) : nullptr;
  if (!source) {
    CurrentPoints.clear();
    return QV_S_FALSE;
  }
  if (const Result result = ApplyClip(*clip, local); result.Failed()) return result;
  CurrentPoints = source->CurrentPoints;
  return QV_S_OK;
}

}  // namespace QV
