#include "engine/controls/transform/rts_offset_control.h"

#include "engine/controls/transform/euler_angles.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSOffsetControl::Transfer(Record& record) {
  CRTSControl::Transfer(record);
  record.Level(Info);
  record.Value(RotateOffset);
}

void CRTSOffsetControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CRTSOffsetControl Member");
  visitor.Member(u"Rotate Offset", &RotateOffset);
  visitor.Close();
  CRTSControl::DescribeMembers(visitor);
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
