#include "engine/controls/node/node_patch_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CNodePatchKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Array(Pairs);
}

void CNodePatchKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  for (PatchPair& pair : Pairs) {
    visitor.Member(u"Part", &pair.First);
    visitor.Member(u"Mask", &pair.Second);
  }
}

void CNodePatchControl::TransferFields(Record& record) {
  record.Keys(Keys);
}

void CNodePatchControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CNodePatchControl Member", u"LastIndex", LastIndex, Keys);
  CDataControl::DescribeMembers(visitor);
}

Result CNodePatchControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  FollowKey(ScaleTime(time));
  return QV_S_OK;
}

int CNodePatchControl::QueryLatestEvent(Time time, Activity& best) const {
  const int answer = QueryLatestKey(ScaleTime(time), best);
  if (answer != 0) best.Start = best.End = UnscaleTime(best.Start);
  return answer;
}

}  // namespace QV
