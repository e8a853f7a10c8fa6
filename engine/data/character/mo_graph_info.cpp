#include "engine/data/character/mo_graph_info.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMoGraphInfo::CInfoKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Text(GraphName);
  record.Text(MotionName);
  record.Value(MotionValue);
  record.Value(RootTransform);
}

void CMoGraphInfo::TransferFields(Record& record) {
  record.Keys(InfoKeys);
}

void CMoGraphInfo::CInfoKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Graph Name", &GraphName);
  visitor.Member(u"Motion Name", &MotionName);
  visitor.Member(u"Motion Name", &MotionValue);
  visitor.Member(u"Root transform", &RootTransform);
  CTimeKey::DescribeMembers(visitor);  // hosts get the time twice
}

void CMoGraphInfo::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, u"Info Keys", InfoKeys);
}

}  // namespace QV
