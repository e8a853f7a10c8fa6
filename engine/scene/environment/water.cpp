#include "engine/scene/environment/water.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CWater::TransferFields(Record& record) {
  record.Link(SubObject, record.Since(2, 2));
  record.Value(WaterColor);
  record.Value(FogEnable);
  record.Value(FogColor);
  record.Value(FogDistance);
  record.Value(RefractRate);
  record.Value(ReflectUnder);
  record.Value(RefractUnder);
  record.Value(ReflectAbove);
  record.Value(RefractAbove);
  record.Value(ReflectShift);
  record.Value(RefractShift);
  record.Value(ReflectBlurness);
  if (record.Since(2, 1)) record.Value(RefractBlurness);
  record.Value(BlurReflect);
  record.Value(BlurRefract);
  if (record.Since(2, 3)) record.Value(Softness);
}

void CWater::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(SubObject);
}

void CWater::DescribeFields(CMemberVisitor& visitor) {
  visitor.ColorMember(u"WaterColor", WaterColor);
  visitor.Member(u"Softness", &Softness);
  visitor.Member(u"FogEnable", &FogEnable);
  visitor.ColorMember(u"FogColor", FogColor);
  visitor.Member(u"FogDistance", &FogDistance);
  visitor.Member(u"RefractRate", &RefractRate);
  visitor.Member(u"RefractUnder", &RefractUnder);
  visitor.Member(u"RefractAbove", &RefractAbove);
  visitor.Member(u"RefractShift", &RefractShift);
  visitor.Member(u"RefractBlurness", &RefractBlurness);
  visitor.Member(u"BlurRefract", &BlurRefract);
  visitor.Member(u"ReflectUnder", &ReflectUnder);
  visitor.Member(u"ReflectAbove", &ReflectAbove);
  visitor.Member(u"ReflectShift", &ReflectShift);
  visitor.Member(u"ReflectBlurness", &ReflectBlurness);
  visitor.Member(u"BlurReflect", &BlurReflect);
}

}  // namespace QV
