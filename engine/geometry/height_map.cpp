#include "engine/geometry/height_map.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr size_t SIDE = HeightGrid::SIDE;
constexpr size_t PATCH_CELLS = (SIDE - 1) / CHeightMap::PATCHES;

// The bound of one patch; neighbours share the samples at their edges.
CBound BoundPatch(const HeightGrid& grid, size_t column, size_t row) {
  float low = std::numeric_limits<float>::max(), high = std::numeric_limits<float>::lowest();
  for (size_t r = row; r <= row + PATCH_CELLS; ++r) {
    const float* heights = grid.Heights + r * SIDE + column;
    for (size_t c = 0; c <= PATCH_CELLS; ++c) {
      low = std::min(low, heights[c]);
      high = std::max(high, heights[c]);
    }
  }
  const auto corner = [&](size_t c, size_t r, float height) {
    return grid.Origin + CVector3<float>{HeightGrid::SPACING * static_cast<float>(c),
                                         HeightGrid::SPACING * static_cast<float>(r), height};
  };
  CBound bound;
  bound.SetFromMinMax(corner(column, row, low), corner(column + PATCH_CELLS, row + PATCH_CELLS, high));
  return bound;
}

// An item for each triangle, numbered in steps.
void DescribeTriangles(CMemberVisitor& visitor, CBuffer<uint32_t>& indices, size_t triangles, uint32_t step) {
  for (uint32_t i = 0; i < std::min(triangles, indices.size() / 3); ++i) {
    visitor.OpenElement(i * step);
    visitor.Member(u"Index 0", &indices[3 * i]);
    visitor.Member(u"Index 1", &indices[3 * i + 1]);
    visitor.Member(u"Index 2", &indices[3 * i + 2]);
    visitor.Close();
  }
}

}  // namespace

void CHeightMap::TransferFields(Record& record) {
  record.Value(HeightScale);
  record.Value(MapOffset);
  if (record.Since(1, 2)) record.Array(RawHeights);
  record.Array(HeightData);
  if (record.Reading() && !record.Since(1, 2)) {
    RawHeights = HeightData;
    const float factor = HeightScale == 0 ? 1 : 1 / HeightScale;
    for (float& height : RawHeights) height *= factor;
  }
  record.Array(Normals);
  record.Array(TriIndex);
  record.Value(HeightMin);
  record.Value(HeightMax);
  record.Value(Active);
  record.Value(ReceiveShadow);
  record.Value(CastShadow);
  record.Value(RenderState);
  record.Links(ChildObjects);
  record.Link(ExtraObject);
  if (record.Since(1, 1)) record.Value(Hide);
  if (record.Since(1, 2)) record.Value(SmoothLevel);
  if (record.Reading()) static_cast<void>(UpdatePatchBounds());
}

void CHeightMap::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(ChildObjects);
  parts.Own(ExtraObject);
}

void CHeightMap::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array stateNames{u"RS_WireFrame", u"RS_GouraudShading", u"RS_Normal", u"RS_Quantity"};
  visitor.Member(u"Height Scale", &HeightScale);
  visitor.Member(u"Map Offset", &MapOffset);
  visitor.Member(u"Smooth Level", &SmoothLevel);
  visitor.Open(u"Height Data");
  for (uint32_t i = 0; i < HeightData.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"Data", &HeightData[i]);
    if (i < Normals.size()) visitor.Member(u"Normal", &Normals[i]);
    visitor.Close();
  }
  visitor.Close();
  visitor.Open(u"Tri Index Buff");
  DescribeTriangles(visitor, TriIndex, TriIndex.size() / 3, 3);
  visitor.Close();
  visitor.Member(u"Height Buffer.Min", &HeightMin);
  visitor.Member(u"Height Buffer.Max", &HeightMax);
  visitor.Member(u"Active", &Active);
  visitor.Member(u"Receive Shadow", &ReceiveShadow);
  visitor.Member(u"Cast Shadow", &CastShadow);
  visitor.Member(u"Hide", &Hide);
  visitor.EnumMember(u"Render State", RenderState, stateNames);
  visitor.Open(u"Lod Tri Index Buff");
  visitor.Member(u"Quantity", &LodQuantity);
  DescribeTriangles(visitor, LodTriIndex, LodQuantity, 1);
  visitor.Close();
  visitor.Open(u"Patch Bound");
  for (uint32_t i = 0; i < PatchBound.size(); ++i) {
    const std::u16string place = NumberToWideString(i % PATCHES) + u", " + NumberToWideString(i / PATCHES);
    visitor.Member(u"(" + place + u")", &PatchBound[i]);
  }
  visitor.Close();
  visitor.Member(u"World Bound", &WorldBound);
}

Result CHeightMap::UpdatePatchBounds() {
  const std::optional<HeightGrid> grid = GetGrid();
  if (!grid) return QV_S_FALSE;
  WorldBound.SetEmpty();
  for (size_t i = 0; i < PatchBound.size(); ++i) {
    PatchBound[i] = BoundPatch(*grid, i % PATCHES * PATCH_CELLS, i / PATCHES * PATCH_CELLS);
    WorldBound.Merge(PatchBound[i]);
  }
  return QV_S_OK;
}

// A triangle that touches the falling diagonal of its cell spans just one row of samples, the other kind one
// sample more. The first one speaks for all.
std::optional<HeightGrid> CHeightMap::GetGrid() const {
  if (HeightData.size() != SIDE * SIDE) return std::nullopt;
  bool falls = false;
  if (TriIndex.size() >= 3) {
    const auto [first, last] = std::minmax({TriIndex[0], TriIndex[1], TriIndex[2]});
    falls = last - first == SIDE;
  }
  return HeightGrid{HeightData.data(), MapOffset, falls};
}

bool CHeightMap::QueryHeight(float x, float y, float& z, CVector3<float>& normal) const {
  const std::optional<HeightGrid> grid = GetGrid();
  const auto ground = grid ? grid->At(x, y) : std::nullopt;
  if (!ground) return false;
  z = ground->Height;
  normal = ground->Normal();
  return true;
}

}  // namespace QV
