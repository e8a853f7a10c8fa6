#include "engine/audio/audio_instance.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CAudioInstance::TransferFields(Record& record) {
  for (Time* time : {&StartTime, &BeginTime, &EndTime, &IntroTime, &FadeTime}) record.TimeValue(*time, 2, 4);
  record.Value(Volume);
  record.Value(Pitch);
  record.Value(Speed);
  record.Link(PlayedObject, record.Since(2, 2));
  if (record.Since(2, 1)) record.Value(VolumeChannel);
  if (!record.Since(2, 3)) return;
  record.TimeValue(DelayTime, 2, 4);
  record.TimeValue(PaddingTime, 2, 4);
  record.Value(LoopCount);
}

void CAudioInstance::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(PlayedObject, Parts::SharedByCopy);
}

void CAudioInstance::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"VolumeChannel", &VolumeChannel);
  visitor.Member(u"StartTime", &StartTime);
  visitor.Member(u"DelayTime", &DelayTime);
  visitor.Member(u"BeginTime", &BeginTime);
  visitor.Member(u"EndTime", &EndTime);
  visitor.Member(u"PaddingTime", &PaddingTime);
  visitor.Member(u"IntroTime", &IntroTime);
  visitor.Member(u"FadeTime", &FadeTime);
  visitor.Member(u"Speed", &Speed);
  visitor.Member(u"Volume", &Volume);
  visitor.Member(u"Pitch", &Pitch);
  visitor.Member(u"LoopCount", &LoopCount);
}

void CAudioInstance::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.Enter(PlayedObject);
}

}  // namespace QV
