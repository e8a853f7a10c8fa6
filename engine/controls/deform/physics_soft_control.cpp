#include "engine/controls/deform/physics_soft_control.h"

#include <algorithm>
#include <array>

#include "engine/controls/deform/deform_target.h"
#include "engine/controls/deform/vertex_math.h"
#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CPhysicsSoftControl::TransferFields(Record& record) {
  record.Value(RecordMode);
  record.Array(Times);
  record.List(LocalXYZ, 4, [&record](Frame& frame) { record.Array(frame); });
  record.Array(XYZUpdate);
  record.Value(UpdateType);
}

void CPhysicsSoftControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  CountValues(parts, VALUES_PER_MOVED_VERTEX * std::max(GetLongestSize(LocalXYZ), XYZUpdate.size()));
}

void CPhysicsSoftControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"UT_All", u"UT_ListOnly"};
  visitor.Member(u"Record Mode", &RecordMode);
  for (uint32_t index = 0; index < Times.size(); ++index) {
    visitor.OpenElement(index);
    visitor.TimeMember(u"Time", Times[index]);
    if (index < LocalXYZ.size()) visitor.Member(u"LocalXYZ", &LocalXYZ[index]);
    visitor.Close();
  }
  visitor.Open(u"Update Date");
  visitor.EnumMember(u"XYZ - UpdateType", UpdateType, typeNames);
  Frame& realtime = RealtimeLocalXYZ;
  for (uint32_t index = 0; index < XYZUpdate.size(); ++index) {
    visitor.OpenElement(index);
    visitor.Member(u"XYZ Update", &XYZUpdate[index]);
    if (index < realtime.size()) visitor.Member(u"Realtime Local XYZ", &realtime[index]);
    visitor.Close();
  }
  visitor.Close();
  visitor.Member(u"Last Index", &LastIndex);
}

Result CPhysicsSoftControl::UpdateControls(Time) {
  return MarkTargetDynamic(*this);
}

Result CPhysicsSoftControl::ApplyControls(Time time) {
  return WithTarget<CGeometry>(*this, [&](CGeometry& mesh) {
    if (!Active) return QV_S_FALSE;
    return RecordMode ? ShowRecording(mesh, ScaleTime(time)) : ShowRealtime(mesh, time);
  });
}

// There are positions for the first `known` vertices.
template <typename Position>
void CPhysicsSoftControl::MoveVertices(CGeometry& mesh, size_t known, Position position) const {
  const Positions positions = mesh.WorldXYZ;
  const size_t count = std::min(known, positions.size());
  const bool inWorld = mesh.WorldXYZUpdated;
  const auto move = [&](size_t vertex) {
    positions[vertex] = inWorld ? Vec3TransformCoord(position(vertex), mesh.WorldMatrix) : position(vertex);
  };
  if (UpdateType == EUpdateType::UT_All) {
    for (size_t vertex = 0; vertex < count; ++vertex) move(vertex);
  } else {
    for (const int32_t vertex : XYZUpdate) {
      if (static_cast<size_t>(vertex) < count) move(static_cast<size_t>(vertex));
    }
  }
  mesh.MoveToWorld();
  mesh.ReCaculateNormal = true;
  mesh.IsDynamic = true;
}

Result CPhysicsSoftControl::ShowRecording(CGeometry& mesh, Time time) {
  if (Times.empty() || time < Times[0]) return QV_S_FALSE;
  const KeyInterval times = FindTimesAround(time, Times, LastIndex.value);
  if (times.Next >= LocalXYZ.size()) return QV_S_FALSE;
  const std::span from = LocalXYZ[times.Previous], to = LocalXYZ[times.Next];
  MoveVertices(mesh, std::min(from.size(), to.size()),
               [=](size_t vertex) { return MixPositions(from[vertex], to[vertex], times.Fraction); });
  return QV_S_OK;
}

Result CPhysicsSoftControl::ShowRealtime(CGeometry& mesh, Time time) const {
  const std::span given = RealtimeLocalXYZ;
  if (given.empty()) {
    mesh.ReCaculateNormal = true;
    return QV_S_FALSE;
  }
  if (time > TIME_ZERO && !mesh.WorldXYZ.empty())
    MoveVertices(mesh, given.size(), [=](size_t vertex) { return given[vertex]; });
  return QV_S_OK;
}

}  // namespace QV
