#include "engine/scene/environment/light.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/world_direction.h"

namespace QV {

void CLight::TransferFields(Record& record) {
  record.Value(Rgb);
  if (!record.Since(2, 0)) record.Skip<float>();
  if (record.Since(2, 1)) record.Value(Multiplier);
  record.Value(CastShadow);
}

void CLight::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"CastShadow", &CastShadow);
  visitor.ColorMember(u"Rgb", Rgb);
  visitor.Member(u"Multiplier", &Multiplier);
}

Result CLight::ApplyControls(Time time) {
  const Result result = CSpatial::ApplyControls(time);
  if (result.Ok()) UpdateWorldValues();
  return result;
}

void CLight::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.Add(*this);
}

Result CLight::ComputeBoundingBox() {
  WorldBound.Centre = WorldMatrix.Translation();
  return QV_S_OK;
}

void CDirectionalLight::TransferFields(Record& record) {
  record.Value(Direction);
}

void CDirectionalLight::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Direction", &Direction);
  visitor.Member(u"WorldDirection", &WorldDirection);
}

void CDirectionalLight::UpdateWorldValues() {
  WorldDirection = DirectionToWorld(Direction, WorldMatrix);
}

void CPointLight::TransferFields(Record& record) {
  record.Value(Location);
  if (!record.Since(2, 0)) return;
  record.Value(Range);
  record.Value(Attenuation0);
  record.Value(Attenuation1);
  record.Value(Attenuation2);
}

void CPointLight::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Location", &Location);
  visitor.Member(u"WorldLocation", &WorldLocation);
  visitor.Member(u"Range", &Range);
  visitor.Member(u"Attenuation0", &Attenuation0);
  visitor.Member(u"Attenuation1", &Attenuation1);
  visitor.Member(u"Attenuation2", &Attenuation2);
}

void CPointLight::UpdateWorldValues() {
  WorldLocation = Vec3TransformCoord(Location, WorldMatrix);
}

void CSpotLight::TransferFields(Record& record) {
  record.Value(Location);
  record.Value(Direction);
  record.Value(Range);
  record.Value(Falloff);
  record.Value(Attenuation0);
  record.Value(Attenuation1);
  record.Value(Attenuation2);
  record.Value(Theta);
  record.Value(Phi);
}

void CSpotLight::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Location", &Location);
  visitor.Member(u"WorldLocation", &WorldLocation);
  visitor.Member(u"Direction", &Direction);
  visitor.Member(u"WorldDirection", &WorldDirection);
  visitor.Member(u"Range", &Range);
  visitor.Member(u"Falloff", &Falloff);
  visitor.Member(u"Attenuation0", &Attenuation0);
  visitor.Member(u"Attenuation1", &Attenuation1);
  visitor.Member(u"Attenuation2", &Attenuation2);
  visitor.Member(u"Theta", &Theta);
  visitor.Member(u"Phi", &Phi);
}

void CSpotLight::UpdateWorldValues() {
  WorldLocation = Vec3TransformCoord(Location, WorldMatrix);
  WorldDirection = DirectionToWorld(Direction, WorldMatrix);
}

}  // namespace QV
