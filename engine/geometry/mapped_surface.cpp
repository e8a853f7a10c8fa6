#include "engine/geometry/mapped_surface.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/parts.h"

namespace QV {

void CMappedSurface::ForEachPart(Parts& parts) {
  CGeometry::ForEachPart(parts);
  parts.Own(UVWMaps, Parts::SharedByCopy);
}

Result CMappedSurface::ApplyControls(Time time) {
  WorldXYZUpdated = false;
  const CGeometryData* data = GeometryDataList.empty() ? nullptr : GeometryDataList[0].Get();
  const bool hasVertices = data && !data->XYZ.empty();
  if (hasVertices) {
    const Result result = WorldXYZ.Set(data->XYZ.size(), data->XYZ.data());
    if (result.Failed()) return result;
  }
  if (const Result result = CGeometry::ApplyControls(time); result.Failed()) return result;
  return hasVertices && !WorldXYZUpdated ? UpdateWorldXYZ() : QV_S_OK;
}

Result CMappedSurface::UpdateWorldXYZ() {
  WorldXYZUpdated = false;
  MoveToWorld();
  return QV_S_OK;
}

void CMappedSurface::ListDataControlled(DataCollector& collector) {
  CGeometry::ListDataControlled(collector);
  collector.Add(*this);
  collector.EnterAll(UVWMaps);
}

}  // namespace QV
