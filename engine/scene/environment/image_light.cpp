#include "engine/scene/environment/image_light.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CImageLight::TransferFields(Record& record) {
  record.Link(AttachedObject);
  record.Value(Strength);
  if (record.Since(2, 1)) TransferVideoTrack(record, VideoTrack, record.Since(2, 2));
}

void CImageLight::ForEachPart(Parts& parts) {
  ForEachSpatialPart(parts, Parts::Unresolved);
  parts.Own(AttachedObject, Parts::SharedByCopy | Parts::Unresolved);
  parts.Own(VideoTrack, Parts::SharedByCopy);
}

void CImageLight::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Strength", &Strength);
}

void CImageLight::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.Enter(VideoTrack);
}

}  // namespace QV
