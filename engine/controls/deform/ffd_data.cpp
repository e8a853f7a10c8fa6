#include "engine/controls/deform/ffd_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CFFDData::TransferFields(Record& record) {
  record.Value(Bounding);
  record.Value(LatticeWidth);
  record.Value(LatticeHeight);
  if (record.Since(1, 1)) record.Array(StoredPoints);
}

void CFFDData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"Bounding", &Bounding);
  visitor.Member(u"Lattice Width", &LatticeWidth);
  visitor.Member(u"Lattice Height", &LatticeHeight);
}

// The first chain alone, Active or not.
Result CFFDData::ApplyControls(Time time) {
  NoteDataControls();
  if (StoredPoints.empty()) return QV_S_FALSE;
  for (CControl* control = Controls; control; control = control->NextControl) {
    if (const Result result = control->ApplyControls(time); result.Failed()) return result;
    if (const Result result = control->ApplyData(); result.Failed()) return result;
  }
  return QV_S_FALSE;
}

}  // namespace QV
