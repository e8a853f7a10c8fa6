#include "engine/controls/transform/path_control.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/controls/transform/linked_objects.h"
#include "engine/core/math/angle.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

// The part of the path at which so many times round end: whole ones at its end.
float WrapUnit(float rounds) {
  const float part = rounds - std::floor(rounds);
  return part == 0 && rounds != 0 ? 1.0f : part;
}

struct PathPlace {
  Vector Point, Direction;
  CQuaternion Up;
};

// A path without a curve has its only place at the origin.
PathPlace PlaceOn(const CPath& path, float rounds) {
  PathPlace place;
  static_cast<void>(path.EvaluateWorld(WrapUnit(rounds), place.Point, place.Direction, place.Up));
  return place;
}

CQuaternion OrientationOn(const CPath& path, const PathPlace& place, const CPathControl::CPathKey& key) {
  const auto axis = static_cast<int32_t>(key.AlignAxis);
  if (path.ProjectToTerrain)
    return FlatDirectionToRotation(place.Direction, place.Up, axis, key.FollowTerrain);
  return path.GetOrientation(place.Direction, place.Up, static_cast<size_t>(axis), true);
}

// Half a turn is as short one way as the other. It takes the same in each frame, whatever rounding says.
CQuaternion TurnBetween(const CQuaternion& from, const CQuaternion& to, float weight) {
  constexpr float roundingError = 1e-5f;
  const float cosine = MultiplyQuaternion(ConjugateQuaternion(from), to).w;
  if (std::abs(cosine) > roundingError) return QuaternionSlerp(from, to, weight);
  const float a = CosF(weight * HALF_PI), b = SinF(weight * HALF_PI);
  return {a * from.x + b * to.x, a * from.y + b * to.y, a * from.z + b * to.z, a * from.w + b * to.w};
}

}  // namespace

void CPathControl::CPathKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Link(RefPath);
  record.Value(PathTime);
  record.Value(AlignAxis);
  record.Value(Follow);
  record.Value(FollowTerrain);
}

void CPathControl::CPathKey::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array axisNames{u"XAxis", u"YAxis", u"ZAxis", u"NXAxis", u"NYAxis", u"NZAxis"};
  CTimeKey::DescribeMembers(visitor);
  visitor.ObjectMember(u"RefPath", RefPath);
  visitor.Member(u"PathTime", &PathTime);
  visitor.EnumMember(u"AlignAxis", AlignAxis, axisNames);
  visitor.Member(u"Follow", &Follow);
  visitor.Member(u"FollowTerrain", &FollowTerrain);
  CTransitionKey::DescribeMembers(visitor);
}

void CPathControl::TransferFields(Record& record) {
  KeepCurrentWorld(record);
  if (record.Since(1, 1)) {
    record.Keys(Keys);
  } else {
    KeyColumns columns(record, Keys);
    columns.Times(1, 1);
    columns.Records(22, [&record](CPathKey& key) {
      record.Link(key.RefPath);
      record.Value(key.PathTime);
      record.Value(key.TransitionType);
      record.Value(key.AlignAxis);
      record.Value(key.Follow);
      record.Value(key.FollowTerrain);
    });
  }
  if (record.Since(1, 2)) record.Value(ShareRatio);
}

void CPathControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  for (CPathKey& key : Keys) parts.Refer(key.RefPath);
}

void CPathControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeKeys(visitor, Keys);
  visitor.Member(u"ShareRatio", &ShareRatio);
}

Result CPathControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  if (!HasReachedKeys(time, Keys)) return QV_S_OK;
  return RaiseDepthAboveLinks(time, Keys, &CPathKey::RefPath, depth);
}

Result CPathControl::UpdateControls(Time time) {
  if (const Result result = UpdateSubControls(time); result != QV_S_OK) return result;
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  const auto keys = FindKeysAround(time, Keys, LastIndex.value);
  if (keys && !IsBefore(time, keys.Previous->Time) && keys.Previous->RefPath)
    FollowPath(*keys.Previous, *keys.Next, std::max(0.0f, std::min(keys.Eased(), 1.0f)));
  else ResetFromSlaveMode();
  return QV_S_OK;
}

void CPathControl::FollowPath(const CPathKey& from, const CPathKey& to, float weight) {
  const CPath& path = *from.RefPath;
  const CPath* nextPath = to.RefPath;
  PathPlace start, end;
  if (nextPath && nextPath != &path) {
    start = PlaceOn(path, from.PathTime);
    end = PlaceOn(*nextPath, to.PathTime);
  } else {
    start = end = PlaceOn(path, (1 - weight) * from.PathTime + weight * to.PathTime);
  }

  // From how the target stands to how it should.
  StartFromTarget();
  const CQuaternion back = ConjugateQuaternion(QuaternionFromMatrix3(WorldRotate));
  CQuaternion startTurn, endTurn;
  if (from.Follow) startTurn = MultiplyQuaternion(OrientationOn(path, start, from), back);
  if (to.Follow) endTurn = nextPath ? MultiplyQuaternion(OrientationOn(*nextPath, end, to), back) : back;

  TurnInPlace(*this, TurnBetween(startTurn, endTurn, weight));
  WorldMatrix.SetTranslation(DivideVector3(LerpVector3(start.Point, end.Point, weight), ShareRatio));
  UpdateLocal();
}

}  // namespace QV
