#pragma once

#include <array>
#include <limits>
#include <optional>
#include <vector>

#include "engine/core/buffer.h"
#include "engine/core/spatial/spatial.h"
#include "engine/geometry/height_grid.h"
#include "engine/geometry/terrain_height_provider.h"

namespace QV {

// The height field of a terrain, with bounds of its patches. After a change of the heights or the offset, and
// for a copy, call UpdatePatchBounds.
class CHeightMap : public Stored<CHeightMap, CTamor, "CHeightMap", 1, 2>, public CTerrainHeightProvider {
 public:
  static constexpr size_t PATCHES = 8;  // along each side
  using PatchBounds = std::array<CBound, PATCHES * PATCHES>;

  float HeightScale = 1;      // from RawHeights to HeightData
  CVector3<float> MapOffset;  // of the first sample in the world
  float SmoothLevel = 0;
  CBuffer<float> RawHeights;
  CBuffer<float> HeightData;  // the samples of a HeightGrid
  CBuffer<CVector3<float>> Normals;
  CBuffer<uint32_t> TriIndex;  // three samples for each triangle
  float HeightMin = std::numeric_limits<float>::max();
  float HeightMax = std::numeric_limits<float>::lowest();
  std::vector<CPointer<CBase>> ChildObjects;
  CPointer<CBase> ExtraObject;
  bool Active = true;
  bool ReceiveShadow = true;
  bool CastShadow = true;
  bool Hide = false;
  ERenderState RenderState = ERenderState::RS_Normal;
  Unassigned<CBuffer<uint32_t>> LodTriIndex;  // what a host draws from afar
  Unassigned<uint32_t> LodQuantity = 0;
  Personal<PatchBounds> PatchBound;  // row by row
  Personal<CBound> WorldBound;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // Changes nothing and answers QV_S_FALSE when the heights don't make a grid.
  Result UpdatePatchBounds();

  // The ground as the map's triangles have it; none when the heights don't make a grid.
  std::optional<HeightGrid> GetGrid() const;
  bool QueryHeight(float x, float y, float& z, CVector3<float>& normal) const override;
};

}  // namespace QV
