#include "engine/core/spatial/uvw_map.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Old files have indices below zero, which lead nowhere.
void ClearNegative(CBuffer<uint32_t>& indices) {
  for (uint32_t& index : indices) {
    if (static_cast<int32_t>(index) < 0) index = 0;
  }
}

// A number of elements, each of `size` values, and a flag that says whether they follow; else they are zeros.
template <typename T>
void TransferCounted(Record& record, CBuffer<T>& buffer, size_t size) {
  const size_t values = record.Count(buffer.size() / size, 0) * size;
  int32_t present = !buffer.empty();
  record.Value(present);
  if (present && values) record.Elements(buffer, values);
  else if (values && record.MayAllocate(values * sizeof(T))) record.Check(buffer.Set(values));
}

}  // namespace

void CUvwMapData::TransferFields(Record& record) {
  if (const size_t count = record.Count(UVWTriIndex.size(), sizeof(uint32_t))) {
    const size_t broken = record.Reading() ? count % 3 : 0;
    record.Elements(UVWTriIndex, count - broken);
    record.Skip<uint32_t>(broken);
  }
  record.Array(VertexUVWMap);
  if (record.Reading() && !record.Since(1, 1)) {
    ClearNegative(UVWTriIndex);
    ClearNegative(VertexUVWMap);
  }
}

void CUvwMapData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"VertexUVWMap", &VertexUVWMap);
  visitor.Member(u"UVWTriIndex", &UVWTriIndex);
}

void CUvwMap::TransferFields(Record& record) {
  if (!record.Since(2, 1)) return TransferInline(record);
  record.Array(StoredUVW(record));
  record.Link(UvwMapData);
}

CBuffer<CVector3<float>>& CUvwMap::StoredUVW(const Record& record) {
  return record.Reading() ? UVW : OwnUVW.Of(UVW);
}

// Up to version 2.00 the indices stood in the map itself.
void CUvwMap::TransferInline(Record& record) {
  CPointer<CUvwMapData> data = UvwMapData;
  if (!data) data = MakeObject<CUvwMapData>();
  TransferCounted(record, StoredUVW(record), 1);
  TransferCounted(record, data->UVWTriIndex, 3);
  TransferCounted(record, data->VertexUVWMap, 1);
  if (!record.Reading()) return;
  ClearNegative(data->UVWTriIndex);
  ClearNegative(data->VertexUVWMap);
  UvwMapData = data;
}

void CUvwMap::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(UvwMapData, Parts::Unresolved);
}

void CUvwMap::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"UVW", &UVW);
}

}  // namespace QV
