#include "engine/data/talk/talk_template.h"

#include <utility>

#include "engine/core/math/angle.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// The oldest templates have their angles in radians, and from another zero. The unit is now 128 degrees.
CVector3<float> FromOldAngles(const CVector3<float>& angles) {
  return {(angles.x * RAD_TO_DEG - 90.228f) / 128, (angles.y * RAD_TO_DEG + 90.604f) / 128,
          (angles.z * RAD_TO_DEG + 89.9f) / 128};
}

}  // namespace

void CTalkTemplate::TransferFields(Record& record) {
  record.Array(MorphWeight);
  record.Value(Head);
  record.Value(Jaw);
  if (record.Since(1, 1)) record.Value(JawMove);
  if (record.Since(1, 2)) record.Array(CustomWeight);

  if (record.Reading() && !record.Since(1, 1)) {
    Head = FromOldAngles(Head);
    Jaw = FromOldAngles(Jaw);
    std::swap(Jaw.y, Jaw.z);
  }
}

void CTalkTemplate::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"MorphWeight", &MorphWeight);
  visitor.Member(u"CustomWeight", &CustomWeight);
  visitor.Member(u"Head", &Head);
  visitor.Member(u"Jaw", &Jaw);
  visitor.Member(u"JawMove", &JawMove);
}

void CTalkTemplateCollection::TransferFields(Record& record) {
  record.Links(Templates, record.Since(1, 1));
}

void CTalkTemplateCollection::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Own(Templates, Parts::SharedByCopy | Parts::Unresolved);
}

}  // namespace QV
