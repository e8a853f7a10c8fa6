#include "engine/controls/deform/connect_data.h"

#include <algorithm>
#include <span>

#include "engine/controls/deform/vertex_math.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

bool AreAllBelow(std::span<const uint32_t> indices, size_t count) {
  return std::ranges::all_of(indices, [=](uint32_t index) { return index < count; });
}

CVector3<float> GetCommonNormal(std::span<const CVector3<float>> normals, std::span<const uint32_t> group) {
  CVector3<float> sum;
  for (const uint32_t index : group) sum += normals[index];
  sum.Normalize();
  return sum;
}

}  // namespace

void CConnectData::TransferFields(Record& record) {
  record.Link(Mesh0, record.Since(2, 1));
  record.Link(Mesh1, record.Since(2, 1));
  record.Array(XYZIDs0);
  record.Array(XYZIDs1);
  for (std::vector<Indices>* groups : {&NormalIDs0, &NormalIDs1})
    record.List(*groups, 4, [&record](Indices& group) { record.Array(group); });
  if (record.Since(2, 2)) record.Value(ConnectDirectly);
}

void CConnectData::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Refer(Mesh0);
  parts.Refer(Mesh1);
  size_t indices = XYZIDs1.size();
  for (const std::vector<Indices>* groups : {&NormalIDs0, &NormalIDs1}) {
    for (const Indices& group : *groups) indices += group.size();
  }
  parts.Work(XYZIDs0.size());
  CountValues(parts, VALUES_PER_MOVED_VERTEX * indices);
}

void CConnectData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"ConnectDirectly", &ConnectDirectly);
  visitor.ObjectMember(u"Mesh0", Mesh0);
  visitor.Member(u"XYZIDs0", &XYZIDs0);
  visitor.TimeMember(u"TimeState0", TimeState0);
  DescribeValues(visitor, u"NormalIDs0", NormalIDs0);
  visitor.ObjectMember(u"Mesh1", Mesh1);
  visitor.Member(u"XYZIDs1", &XYZIDs1);
  visitor.TimeMember(u"TimeState1", TimeState1);
  DescribeValues(visitor, u"NormalIDs1", NormalIDs1);
}

Result CConnectData::ResolveOwnNames(NameFinder& finder) {
  for (CLink<CTriMesh>* mesh : {&Mesh0, &Mesh1}) finder.FindAgain(*mesh, CTriMesh::Info, false);
  return CTamor::ResolveOwnNames(finder);
}

Result CConnectData::ApplyControls(Time time) {
  if (TimeState0.value != time || TimeState1.value != time || !Mesh0 || !Mesh1) return QV_S_FALSE;
  ResetTimeStates();  // also where the seam stays open: the next evaluation may be at the same time
  if (Mesh0->CurrLod != 0 || Mesh1->CurrLod != 0 || !FitsMeshes()) return QV_S_FALSE;
  Mesh0->MoveToWorld();
  Mesh1->MoveToWorld();
  if (ConnectDirectly) CopyPositions();
  else AveragePositions();
  WeldNormals();
  return QV_S_OK;
}

bool CConnectData::FitsMeshes() const {
  const size_t points = XYZIDs0.size();
  if (points == 0 || NormalIDs0.size() < points || NormalIDs1.size() < points) return false;
  const size_t partners = ConnectDirectly ? points : XYZIDs1.size() / points * points;
  if (XYZIDs1.size() < partners || !AreAllBelow(XYZIDs0, Mesh0->WorldXYZ.size()) ||
      !AreAllBelow(std::span(XYZIDs1).first(partners), Mesh1->WorldXYZ.size()))
    return false;
  for (size_t point = 0; point < points; ++point) {
    if (!AreAllBelow(NormalIDs0[point], Mesh0->WorldNormal.size()) ||
        !AreAllBelow(NormalIDs1[point], Mesh1->WorldNormal.size()))
      return false;
  }
  return true;
}

void CConnectData::CopyPositions() {
  const Positions first = Mesh0->WorldXYZ, second = Mesh1->WorldXYZ;
  const size_t points = XYZIDs0.size();
  for (size_t point = 0; point < points; ++point) first[XYZIDs0[point]] = second[XYZIDs1[points - 1 - point]];
}

void CConnectData::AveragePositions() {
  const Positions first = Mesh0->WorldXYZ, second = Mesh1->WorldXYZ;
  const size_t each = XYZIDs1.size() / XYZIDs0.size();
  const auto count = static_cast<float>(each + 1);
  for (size_t point = 0; point < XYZIDs0.size(); ++point) {
    const auto partners = std::span(XYZIDs1).subspan(point * each, each);
    CVector3<float> sum = first[XYZIDs0[point]];
    for (const uint32_t partner : partners) sum += second[partner];
    const CVector3<float> average = DivideVector3(sum, {count, count, count});
    first[XYZIDs0[point]] = average;
    for (const uint32_t partner : partners) second[partner] = average;
  }
}

void CConnectData::WeldNormals() {
  const std::span<CVector3<float>> first = Mesh0->WorldNormal, second = Mesh1->WorldNormal;
  for (size_t point = 0; point < XYZIDs0.size(); ++point) {
    CVector3<float> normal =
        GetCommonNormal(first, NormalIDs0[point]) + GetCommonNormal(second, NormalIDs1[point]);
    normal.Normalize();
    for (const uint32_t index : NormalIDs0[point]) first[index] = normal;
    for (const uint32_t index : NormalIDs1[point]) second[index] = normal;
  }
}

}  // namespace QV
