#include "engine/core/spatial/geometry.h"

#include <algorithm>
#include <new>

#include "engine/core/animation/data_collector.h"
#include "engine/core/loader.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CGeometry::TransferFields(Record& record) {
  if (!record.Since(2, 2)) TransferInlineData(record);
  record.Link(GeometryData, record.Since(2, 1));
  if (record.Since(2, 3)) {
    record.Links(GeometryDataList);
  } else if (record.Since(2, 2)) {
    GeometryDataList.resize(1);
    record.Link(GeometryDataList[0]);
  }
  record.Value(IsBone);
  if (!record.Since(2, 4)) return;
  record.Value(UpdateDynamicWorldBoundFromVertex);
  record.List(TransformBy, 16, [&](FollowingBox& following) {
    record.Link(following.Box);
    record.Link(following.TransformBy);
  });
  if (!record.Since(2, 5)) return;
  for (WorldVertices* vertices : {&WorldXYZ, &WorldNormal}) {
    const size_t count = record.Count(vertices->size(), 0);
    if (record.Reading()) vertices->Defer(count, false);  // until the data is known
  }
}

// Up to version 2.01 a geometry had the vertices of its only level of detail inside itself.
void CGeometry::TransferInlineData(Record& record) {
  if (record.Reading()) GeometryDataList.assign(1, MakeInlineData());
  CGeometryData none;
  CGeometryData& data = GeometryDataList.empty() || !GeometryDataList[0] ? none : *GeometryDataList[0];
  data.TransferVertices(record);
}

void CGeometry::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(GeometryData);
  parts.Own(GeometryDataList);
  parts.Each(TransformBy, [&](FollowingBox& following) {
    parts.Own(following.Box);
    parts.Refer(following.TransformBy);
  });
}

void CGeometry::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"WorldXYZ", WorldXYZ.Described());
  visitor.Member(u"WorldNormal", WorldNormal.Described());
  visitor.Member(u"IsBone", &IsBone);
  visitor.Member(u"UpdateDynamicWorldBoundFromVertex", &UpdateDynamicWorldBoundFromVertex);
  visitor.Member(u"NormalUpdated", &NormalUpdated);
  visitor.Member(u"WorldXYZUpdated", &WorldXYZUpdated);
  visitor.Member(u"ReCaculateNormal", &ReCaculateNormal);
  visitor.Member(u"IsDynamic", &IsDynamic);
  visitor.Open(u"Dynamic Bounding Box");
  for (uint32_t i = 0; i < TransformBy.size(); ++i) {
    visitor.OpenElement(i);
    visitor.ObjectMember(u"Transform By", TransformBy[i].TransformBy);
    visitor.Close();
  }
  visitor.Close();
}

// Before version 2.05 the sizes of the world vertices weren't stored.
Result CGeometry::ResolveReferences(const CLoadContext& context) {
  const CGeometryData* data = GeometryDataList.empty() ? nullptr : GeometryDataList[0].Get();
  if (data && context.StoredVersion(Info) < 205) {
    WorldXYZ.Defer(data->XYZ.size());
    WorldNormal.Defer(data->Normal.size());
  }
  for (WorldVertices* vertices : {&WorldXYZ, &WorldNormal})
    vertices->Defer(vertices->size(), Grants(context, vertices->size(), sizeof(CVector3<float>)));
  return CSpatial::ResolveReferences(context);
}

bool CGeometry::Grants(const CLoadContext& context, size_t count, size_t bytesEach) const {
  const auto hasAsMany = [count](const CGeometryData* data) {
    return data && std::max(data->XYZ.size(), data->Normal.size()) >= count;
  };
  return std::ranges::any_of(GeometryDataList, hasAsMany) || context.Allowance().Claim(count * bytesEach);
}

Result CGeometry::ResolveOwnNames(NameFinder& finder) {
  for (FollowingBox& following : TransformBy) finder.FindAgain(following.TransformBy);
  return QV_S_OK;
}

Result CGeometry::UpdateControls(Time time) {
  IsDynamic = false;
  return CSpatial::UpdateControls(time);
}

// Vertices that nothing has given a place are not worth their memory.
Result CGeometry::ApplyControls(Time time) {
  for (WorldVertices* vertices : {&WorldXYZ, &WorldNormal}) {
    if (vertices->IsRefused()) vertices->Clear();
  }
  return CSpatial::ApplyControls(time);
}

void CGeometry::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.EnterAll(GeometryDataList);
  collector.Enter(GeometryData);
}

Result CGeometry::ComputeBoundingBox() {
  if (!IsDynamic) {
    WorldBound = BoundData();
    return QV_S_OK;
  }
  std::optional<CBoundingBox::CornerPoints> corners;
  if (!UpdateDynamicWorldBoundFromVertex) {
    for (const FollowingBox& following : TransformBy) {
      if (!following.Box || !following.TransformBy) continue;
      const auto moved = CBoundingBox::Transform(following.Box->Corners, following.TransformBy->WorldMatrix);
      corners = corners ? CBoundingBox::MakeAxisAligned(*corners, moved) : moved;
    }
  }
  if (corners) WorldBound.SetFromPoints(*corners);
  else BoundWorldXYZ(WorldBound);
  return QV_S_OK;
}

CBound CGeometry::BoundData() const {
  const bool hasData = !GeometryDataList.empty() && GeometryDataList[0];
  return hasData ? GeometryDataList[0]->Bound.Transformed(WorldMatrix) : CBound();
}

void CGeometry::BoundWorldXYZ(CBound& bound) const {
  if (WorldXYZ.IsDeferred()) bound.SetEmpty();  // all at the origin
  else bound.SetFromPoints(WorldXYZ);
}

Result CGeometry::CollectChildBounds(CBound& bound, bool skipHidden) {
  if (skipHidden && IsHide) return QV_S_FALSE;
  BoundWorldXYZ(bound);
  if (!WorldXYZUpdated) bound.Merge(BoundData());  // no evaluation fills them where no control asks for them
  return QV_S_OK;
}

size_t CGeometry::GetShownLevel() const {
  const size_t level = static_cast<size_t>(std::max(CurrLod, 0));
  return GeometryDataList.empty() ? 0 : std::min(level, GeometryDataList.size() - 1);
}

void CGeometry::MoveToWorld() {
  if (WorldXYZUpdated) return;
  const CMatrix4 world = WorldMatrix;
  for (CVector3<float>& point : WorldXYZ) {  // as Vec3TransformCoord, with all coordinates at once
    auto moved = PlatformMath::MultiplyRow(PlatformMath::Float4{point.x, point.y, point.z, 1}, world.m);
    if (moved[3] != 1) moved /= moved[3];
    point = {moved[0], moved[1], moved[2]};
  }
  WorldXYZUpdated = true;
}

Result CGeometry::SetSingleGeometryData(CGeometryData* data) {
  return SetGeometryDataList({data});
}

Result CGeometry::SetGeometryDataList(const DataList& list) try {
  const auto isRefused = [this](CGeometryData* data) { return !data || Admit(data).Failed(); };
  if (list.empty() || std::ranges::any_of(list, isRefused)) return QV_E_INVALIDARG;
  const auto vertices = [](const CPointer<CGeometryData>& data) { return data->XYZ.size(); };
  if (!std::ranges::is_sorted(list, std::greater(), vertices)) return QV_E_GEOMETRYORDER;
  GeometryDataList = list;
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CGeometry::AddGeometryData(CGeometryData* data) try {
  DataList list = GeometryDataList;
  list.push_back(data);
  return SetGeometryDataList(list);
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CGeometry::ReplaceGeometryData(CGeometryData* old, CGeometryData* data) {
  if (!old || !data) return QV_E_INVALIDARG;
  const auto entry = std::ranges::find(GeometryDataList, old, &CPointer<CGeometryData>::Get);
  if (entry == GeometryDataList.end()) return QV_S_FALSE;
  return SetGeometryDataAt(static_cast<size_t>(entry - GeometryDataList.begin()), data);
}

Result CGeometry::SetGeometryDataAt(size_t index, CGeometryData* data) try {
  if (!data || index >= GeometryDataList.size()) return QV_E_INVALIDARG;
  DataList list = GeometryDataList;
  list[index] = data;
  return SetGeometryDataList(list);
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
