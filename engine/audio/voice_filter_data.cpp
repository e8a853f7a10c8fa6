#include "engine/audio/voice_filter_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CQVVoiceFilterData::TransferFields(Record& record) {
  record.Link(OwnedObject);
  record.Value(PitchScale);
  record.Value(UsingPitch);
  record.Value(HeadSize);
  record.Value(UsingHeadSize);
  record.Value(Robot);
  record.Value(UsingRobot);
  record.Value(Echo);
  record.Value(UsingEcho);
}

void CQVVoiceFilterData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Own(OwnedObject, Parts::SharedByCopy | Parts::Unresolved);
}

void CQVVoiceFilterData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CQVVoiceFilterData Members");
  visitor.Member(u"Pitch Scale", &PitchScale);
  visitor.Member(u"Using Picth", &UsingPitch);  // hosts know it by this spelling
  visitor.Member(u"Head Size", &HeadSize);
  visitor.Member(u"Using Head Size", &UsingHeadSize);
  visitor.Member(u"Robot", &Robot);
  visitor.Member(u"Using Robot", &UsingRobot);
  visitor.Member(u"Echo", &Echo);
  visitor.Member(u"Using Echo", &UsingEcho);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

}  // namespace QV
