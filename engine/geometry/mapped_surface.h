#pragma once

#include <vector>

#include "engine/core/spatial/geometry.h"

namespace QV {

// What billboards and mirrors have in common: texture coordinates, and vertices that follow the object in the
// world unless a control has moved them.
class CMappedSurface : public CGeometry {
 public:
  std::vector<CPointer<CBase>> UVWMaps;

  void ForEachPart(Parts& parts) override;

  Result ApplyControls(Time time) override;
  virtual Result UpdateWorldXYZ();
  void ListDataControlled(DataCollector& collector) override;
};

}  // namespace QV
