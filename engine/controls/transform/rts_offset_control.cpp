#include "engine/controls/transform/rts_offset_control.h"

#include "engine/controls/transform/euler_angles.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSOffsetControl::TransferFields(Record& record) {
  record.Value(RotateOffset);
}

void CRTSOffsetControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Rotate Offset", &RotateOffset);
}

Result CRTSOffsetControl::UpdateControls(Time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  const CSpatial& target = *GetTarget();
  Local = GetStart();
  Local.Rotate = MultiplyQuaternion(Local.Rotate, QuaternionFromEulerAngles(RotateOffset));
  UpdateWorldParts();
  Sticky = StickyRange{target.Sticky.Enable, target.Sticky.Start, target.Sticky.End};
  return QV_S_OK;
}

}  // namespace QV
