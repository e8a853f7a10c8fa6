#pragma once

#include <vector>

#include "engine/core/deferred.h"
#include "engine/core/spatial/bounding_box.h"
#include "engine/core/spatial/geometry_data.h"
#include "engine/core/spatial/spatial.h"

namespace QV {

// The base of what can be rendered. It has one geometry data for each level of detail, none with more
// vertices than the one before, and the vertices in the world that deforming controls work on.
class CGeometry : public Stored<CGeometry, CSpatial, "CGeometry", 2, 5> {
 public:
  // A box that follows another object: such boxes make up the bound of a deformed geometry.
  struct FollowingBox {
    CPointer<CBoundingBox> Box;
    CLink<CSpatial> TransformBy;
  };
  using DataList = std::vector<CPointer<CGeometryData>>;
  using WorldVertices = Deferred<CBuffer<CVector3<float>>>;

  // Only where data controls act on them: else they are those of the data, times WorldMatrix.
  WorldVertices WorldXYZ;
  WorldVertices WorldNormal;
  CPointer<CTamor> GeometryData;  // of any class in files from before there was geometry data
  DataList GeometryDataList;
  bool IsBone = false;
  std::vector<FollowingBox> TransformBy;
  bool UpdateDynamicWorldBoundFromVertex = false;  // even where boxes follow
  bool NormalUpdated = false;                      // the control that ran last left the normals,
  bool WorldXYZUpdated = false;                    // or the positions, as they are to be in the world
  bool ReCaculateNormal = true;
  bool IsDynamic = false;   // set by deforming controls
  bool IsMirrored = false;  // whether the way into the world turns the vertices inside out

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;

  Result UpdateControls(Time time) override;
  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;
  int32_t GetMinimumUpdateDepth() const override { return 0x100000; }  // after all that is no geometry
  Result ComputeBoundingBox() override;
  Result CollectChildBounds(CBound& bound, bool skipHidden) override;

  // CurrLod, or the coarsest level of detail that there is.
  size_t GetShownLevel() const;

  Result SetGeometryData(CGeometryData* data) {  // the old link alone: a mesh takes AddGeometryData
    return SetPart(GeometryData, data);
  }
  Result ResizeWorldXYZ(size_t count) { return WorldXYZ.Set(count); }

  // Takes WorldXYZ from the geometry's own space into the world, unless WorldXYZUpdated says that it is
  // there.
  void MoveToWorld();

  // Changes of the levels of detail answer QV_E_GEOMETRYORDER where one would have more vertices than the one
  // before it.
  Result SetSingleGeometryData(CGeometryData* data);
  Result SetGeometryDataList(const DataList& list);
  Result AddGeometryData(CGeometryData* data);
  Result ReplaceGeometryData(CGeometryData* old, CGeometryData* data);
  Result SetGeometryDataAt(size_t index, CGeometryData* data);

 protected:
  virtual CPointer<CGeometryData> MakeInlineData() const { return MakeObject<CGeometryData>(); }
  Result ResolveOwnNames(NameFinder& finder) override;

  // Whether a load grants a stored number of vertices: always where some data of the geometry has as many.
  bool Grants(const CLoadContext& context, size_t count, size_t bytesEach) const;

 private:
  void TransferInlineData(Record& record);
  CBound BoundData() const;  // at rest, in the world
  void BoundWorldXYZ(CBound& bound) const;
};

}  // namespace QV
