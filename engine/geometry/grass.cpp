#include "engine/geometry/grass.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

void DescribeBlade(CMemberVisitor& visitor, GrassBlade& blade) {
  visitor.Member(u"Pos", &blade.Pos);
  visitor.Member(u"Normal", &blade.Normal);
  visitor.Member(u"Width", &blade.Width);
  visitor.Member(u"Height", &blade.Height);
  visitor.Member(u"Throw", &blade.Throw);
  visitor.ColorMember(u"BottomColor", blade.BottomColor);
  visitor.ColorMember(u"TopColor", blade.TopColor);
}

void DescribeRegion(CMemberVisitor& visitor, GrassRegion& region) {
  visitor.Member(u"Center", &region.Center);
  visitor.Member(u"Min", &region.Min);
  visitor.Member(u"Max", &region.Max);
  visitor.Member(u"CullingRadius", &region.CullingRadius);
  visitor.Open(u"Blade");
  for (uint32_t i = 0; i < region.Blades.size(); ++i) {
    visitor.OpenElement(i);
    DescribeBlade(visitor, region.Blades[i]);
    visitor.Close();
  }
  visitor.Close();
}

}  // namespace

// The spatial level isn't stored.
void CGrass::Transfer(Record& record) {
  CTamor::Transfer(record);
  record.Level(Info);
  record.Value(LodFarDistance);
  record.Value(LodTransitionLength);
  record.Value(WindDir);
  record.Value(WindPeriod);
  record.Value(WindAmplitude);
  record.Value(WindFrequency);
  record.Value(NumRegionCols);
  record.Value(NumRegionRows);
  record.List(Regions, 44, [&](GrassRegion& region) {
    record.Value(region.Center);
    record.Value(region.Min);
    record.Value(region.Max);
    record.Value(region.CullingRadius);
    record.Array(region.Blades);
  });
  record.Value(GrassBound);
  record.Link(AttachedObject1, record.Since(2, 1));
  record.Link(AttachedObject2, record.Since(2, 1));
}

void CGrass::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(AttachedObject1, Parts::SharedByCopy | Parts::Unresolved);
  parts.Own(AttachedObject2, Parts::SharedByCopy | Parts::Unresolved);
}

void CGrass::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LodFarDistance", &LodFarDistance);
  visitor.Member(u"LodTransitionLength", &LodTransitionLength);
  visitor.Member(u"WindDir", &WindDir);
  visitor.Member(u"WindPeriod", &WindPeriod);
  visitor.Member(u"WindAmplitude", &WindAmplitude);
  visitor.Member(u"WindFrequency", &WindFrequency);
  visitor.Member(u"NumRegionCols", &NumRegionCols);
  visitor.Member(u"NumRegionRows", &NumRegionRows);
  visitor.Member(u"GrassBound", &GrassBound);
  visitor.Open(u"Region");
  for (uint32_t i = 0; i < Regions.size(); ++i) {
    visitor.OpenElement(i);
    DescribeRegion(visitor, Regions[i]);
    visitor.Close();
  }
  visitor.Close();
}

Result CGrass::ComputeBoundingBox() {
  WorldBound.SetFromMinMax(GrassBound.Minimum, GrassBound.Maximum);
  return QV_S_FALSE;
}

}  // namespace QV
