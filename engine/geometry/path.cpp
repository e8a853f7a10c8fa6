#include "engine/geometry/path.h"

#include <algorithm>
#include <array>
#include <limits>
#include <new>
#include <utility>

#include "engine/core/animation/data_collector.h"
#include "engine/core/math/random.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

constexpr float SPLINE_SPACING = 20;
constexpr float DIRECTION_RANGE = 0.01f;  // the part of the length to each side that gives a direction

// The turns that take the X axis to a direction: about Z first, then up or down.
struct Turns {
  CQuaternion Heading, Pitch;
};

Turns TurnsTo(const Vector& direction) {
  Vector flat{direction.x, direction.y, 0};
  flat.Normalize();
  const CQuaternion heading = QuaternionFromVectors(Vector::UNIT_X, flat, Vector::UNIT_Z);
  return {heading, QuaternionFromVectors(flat, direction, -heading.ToMatrix3().Row(1))};
}

}  // namespace

CTerrainHeightProvider::~CTerrainHeightProvider() {
  if (CPath::TerrainProvider == this) CPath::TerrainProvider = nullptr;
}

void ConvertLegacyUpRotations(std::vector<CQuaternion>& ups, const std::vector<Vector>& directions) {
  for (size_t i = 0; i < std::min(ups.size(), directions.size()); ++i) {
    const auto [heading, pitch] = TurnsTo(directions[i]);
    const CQuaternion roll =
        MultiplyQuaternion(ConjugateQuaternion(MultiplyQuaternion(pitch, heading)), ups[i]);
    Vector up = roll.ToMatrix3().Row(2);
    up.x = 0;
    up.Normalize();
    ups[i] = QuaternionFromVectors(Vector::UNIT_Z, up, Vector::UNIT_X);
  }
}

CPath::CPath() {
  CRandom random(static_cast<uint32_t>(KestID) * 2654435761u);  // neighbours differ
  Color = {RandomUnit(random), RandomUnit(random), RandomUnit(random)};
}

void CPath::Transfer(Record& record) {
  CSpatial::Transfer(record);
  static constexpr ClassInfo withOldUps{Info.name, Info.base, 1, 2, Info.id};
  record.Level(hasOldUps ? withOldUps : Info);
  record.Array(CtrlXYZ);
  record.Array(CtrlUp);
  record.Value(PathType);
  record.Value(ProjectToTerrain);
  record.Value(SampleDensity);
  if (record.Since(1, 1)) record.Value(Color);
  if (record.Since(1, 2)) record.Value(IsClose);
  if (record.Reading()) FinishLoading(record);
}

// An old path that the allowance doesn't cover stays as it was stored, until it is used.
void CPath::FinishLoading(Record& record) {
  constexpr size_t sampleSize = 3 * sizeof(float) + sizeof(Vector);  // in the four lists of samples
  awaitsSamples = true;
  hasOldUps = !record.Since(1, 3) && !CtrlUp.empty();
  LoadAllowance& allowance = record.Allowance();
  if (CtrlXYZ.empty() || (hasOldUps && allowance.Left() >= MOST_SAMPLES * sampleSize)) SampleAsLoaded();
  allowance.Charge(Length.size() * sampleSize);
}

// The terrain may not stand yet: a host that wants the path on it calls Update again.
void CPath::SampleAsLoaded() {
  awaitsSamples = false;
  const bool converts = std::exchange(hasOldUps, false);
  const bool project = std::exchange(ProjectToTerrain, false), modified = Modified;
  if (Update() == QV_E_OUTOFMEMORY) {  // the next use tries again
    awaitsSamples = true;
    hasOldUps = converts;
  } else if (converts) {
    for (CQuaternion& up : CtrlUp) up = {up.y, up.z, up.w, up.x};  // w was stored first
    ConvertLegacyUpRotations(CtrlUp, CtrlDir);
  }
  ProjectToTerrain = project;
  Modified = modified;
}

void CPath::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"PT_Linear", u"PT_Spline"};
  MakeSamples();
  visitor.Member(u"CtrlXYZ", &CtrlXYZ);
  visitor.Member(u"CtrlUp", &CtrlUp);
  visitor.Member(u"ProjectToTerrain", &ProjectToTerrain);
  visitor.Member(u"SampleDensity", &SampleDensity);
  visitor.Member(u"Is Close", &IsClose);
  visitor.ColorMember(u"Color", Color);
  visitor.EnumMember(u"PathType", PathType, typeNames);
  visitor.Member(u"Local Bound", &LocalBound);
  visitor.Member(u"Data Updated", &DataUpdated);
  visitor.Close();
  visitor.Open(u"CPath RealTime Member");
  visitor.Member(u"Length", &Length);
  visitor.Member(u"SampleRatio", &SampleRatio);
  visitor.Member(u"CtrlAtLength", &CtrlAtLength);
  visitor.Member(u"LineNormal", &LineNormal);
  visitor.Member(u"CtrlDir", &CtrlDir);
  visitor.Member(u"LineXYZ", &LineXYZ);
  visitor.Member(u"CtrlLocal", &CtrlLocal);
  visitor.Member(u"CtrlWorldMatrix", &CtrlWorldMatrix);
  const auto describe = [&](std::u16string_view heading, std::vector<CubicSegment>& segments) {
    visitor.Open(heading);
    for (uint32_t i = 0; i < segments.size(); ++i) {
      visitor.OpenElement(i);
      visitor.Member(u"Gamma", &segments[i].Gamma);
      visitor.Member(u"Delta", &segments[i].Delta);
      visitor.Member(u"D", &segments[i].D);
      visitor.Member(u"Param", &segments[i].Param);
      visitor.Close();
    }
    visitor.Close();
  };
  describe(u"Cubic X", CubicX);
  describe(u"Cubic Y", CubicY);
  describe(u"Cubic Z", CubicZ);
}

Result CPath::Update(int32_t first) try {
  if (hasOldUps) SampleAsLoaded();
  if (hasOldUps) return QV_E_OUTOFMEMORY;
  awaitsSamples = false;
  if (CtrlXYZ.empty()) {
    ClearPath();
    return QV_S_OK;
  }
  const bool isLine = PathType == EPathType::PT_Linear;
  const float spacing = IsDraped() ? SampleDensity
                        : isLine   ? std::numeric_limits<float>::infinity()
                                   : SPLINE_SPACING;
  const Result result = BuildSamples(static_cast<size_t>(std::max(first, 0)), spacing);
  PrepareControlFrames();
  LineNormal.clear();
  if (IsDraped()) Drape();
  LocalBound.SetFromPoints(LineXYZ);
  DataUpdated = true;
  CtrlDir.clear();
  for (const int32_t sample : CtrlAtLength) {
    CtrlDir.push_back(WayAround(Length[static_cast<size_t>(sample)]));
    CtrlDir.back().Normalize();
  }
  return result;
} catch (const std::bad_alloc&) {
  ClearComputed();
  return QV_E_OUTOFMEMORY;
}

void CPath::ClearPath() {
  CtrlXYZ.clear();
  CtrlUp.clear();
  ClearComputed();
  awaitsSamples = hasOldUps = false;
  Modified = true;
}

void CPath::ClearComputed() {
  const auto clear = [](auto&... lists) { (lists.clear(), ...); };
  clear(CtrlLocal, CtrlDir, LineNormal, CtrlWorldMatrix);
  ClearCurve();
  LocalBound.SetEmpty();
}

// Of a closed path, the last control point of the curve is the first one again.
void CPath::PrepareControlFrames() {
  const size_t count = ControlCount() - (IsClose && ControlCount() ? 1 : 0);
  const auto first = CtrlXYZ.begin() + static_cast<std::ptrdiff_t>(count ? FirstControl() : 0);
  CtrlLocal.assign(first, first + static_cast<std::ptrdiff_t>(count));
  CtrlWorldMatrix.resize(count);
}

void CPath::Drape() {
  const CMatrix4 toLocal = MatrixInverse(WorldMatrix);
  const auto drape = [&](Vector& point) {
    Vector world = Vec3TransformCoord(point, WorldMatrix), normal = Vector::UNIT_Z;
    TerrainProvider->QueryHeight(world.x, world.y, world.z, normal);
    point = Vec3TransformCoord(world, toLocal);
    return RotationFromAxisZ(normal);
  };
  for (Vector& point : CtrlLocal) drape(point);
  for (Vector& point : LineXYZ) LineNormal.push_back(drape(point));
}

// On terrain the samples are what lies on the ground; elsewhere a spline is smoother than they are.
Vector CPath::PointAt(const Place& place) const {
  const bool isLine = ProjectToTerrain || PathType != EPathType::PT_Spline;
  return isLine ? PointOnLine(place) : PointOnSpline(place);
}

// The way from a little before the place to a little behind it.
Vector CPath::WayAround(float length) const {
  const Place before = FindLength(std::max(length - DIRECTION_RANGE, 0.0f));
  const Place after = FindLength(std::min(length + DIRECTION_RANGE, 1.0f));
  return PointAt(after) - PointAt(before);
}

Result CPath::UpAt(const Place& place, float length, CQuaternion& up) const {
  up = CQuaternion::IDENTITY;
  if (ProjectToTerrain && !TerrainProvider) return QV_S_OK;
  if (CtrlUp.size() == 1) {
    up = CtrlUp[0];
    return QV_S_OK;
  }
  if (ProjectToTerrain) {
    if (place.After >= LineNormal.size()) return QV_S_FALSE;
    up = QuaternionSlerp(LineNormal[place.Before], LineNormal[place.After], place.Fraction);
    return QV_S_OK;
  }
  if (CtrlAtLength.size() < 2) return QV_E_BADFORMAT;
  const size_t control = std::min(static_cast<size_t>(SampleRatio[place.Before]), CtrlAtLength.size() - 2);
  const float start = Length[static_cast<size_t>(CtrlAtLength[control])];
  const float end = Length[static_cast<size_t>(CtrlAtLength[control + 1])];
  const auto upOf = [this](size_t i) {
    if (i == CtrlUp.size() && IsClose) i = 0;  // a closed path comes to its start again
    return i < CtrlUp.size() ? CtrlUp[i] : CQuaternion::IDENTITY;
  };
  up = QuaternionSlerp(upOf(control), upOf(control + 1), end == start ? 0 : (length - start) / (end - start));
  return QV_S_OK;
}

Result CPath::GetPointAtLength(float length, Vector& point) const {
  MakeSamples();
  if (Length.empty()) return QV_E_BADFORMAT;
  point = PointAt(FindLength(length));
  return QV_S_OK;
}

Result CPath::GetUpAtLength(float length, CQuaternion& up) const {
  MakeSamples();
  return Length.empty() ? QV_E_BADFORMAT : UpAt(FindLength(length), length, up);
}

Result CPath::EvaluateWorld(float length, Vector& point, Vector& direction, CQuaternion& up) const {
  MakeSamples();
  if (Length.empty()) return QV_E_BADFORMAT;
  const Place place = FindLength(length);
  point = Vec3TransformCoord(PointAt(place), WorldMatrix);
  if (const Result result = UpAt(place, length, up); result.Failed()) return result;
  direction = MultiplyVector3Matrix3(WayAround(length), Matrix4GetRotation3(WorldMatrix));
  direction.Normalize();
  return QV_S_OK;
}

CQuaternion CPath::GetOrientation(const Vector& direction, const CQuaternion& up, size_t axisIndex,
                                  bool useUp) const {
  const Vector local{direction.Dot(WorldRotate.Row(0)), direction.Dot(WorldRotate.Row(1)),
                     direction.Dot(WorldRotate.Row(2))};
  const auto [heading, pitch] = TurnsTo(local);
  CQuaternion rotation = QuaternionFromMatrix3(WorldRotate);
  rotation = MultiplyQuaternion(rotation, pitch);
  rotation = MultiplyQuaternion(rotation, heading);
  if (useUp) rotation = MultiplyQuaternion(rotation, up);
  return MultiplyQuaternion(rotation, PathAxisRotation(axisIndex));
}

Result CPath::ApplyControls(Time time) try {
  if (const Result result = CSpatial::ApplyControls(time); result.Failed()) return result;
  UpdateControlFrames();
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CPath::UpdateControlFrames() {
  MakeSamples();
  const size_t count = std::min({CtrlLocal.size(), CtrlDir.size(), CtrlAtLength.size()});
  CtrlWorldMatrix.resize(CtrlLocal.size());
  for (size_t i = 0; i < count; ++i) {
    const std::vector<CQuaternion>& ups = ProjectToTerrain ? LineNormal : CtrlUp;
    const size_t index = ProjectToTerrain ? static_cast<size_t>(CtrlAtLength[i]) : i;
    const Vector point = Vec3TransformCoord(CtrlLocal[i], WorldMatrix);
    Vector direction = Vec3TransformCoord(CtrlLocal[i] + CtrlDir[i], WorldMatrix) - point;
    direction.Normalize();
    const CQuaternion up = index < ups.size() ? ups[index] : CQuaternion::IDENTITY;
    CMatrix4& frame = CtrlWorldMatrix[i] = CMatrix4::IDENTITY;
    Matrix4SetRotation3(frame, GetOrientation(direction, up, 0, true).ToMatrix3());
    frame.SetTranslation(point);
  }
}

void CPath::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.Add(*this);
}

Result CPath::ComputeBoundingBox() {
  MakeSamples();
  WorldBound = LocalBound.Transformed(WorldMatrix);
  return QV_S_OK;
}

Result CPath::CollectChildBounds(CBound& bound, bool skipHidden) try {
  if (!Active || (skipHidden && IsHide)) return QV_S_FALSE;
  MakeSamples();
  std::vector<Vector> points = LineXYZ;
  for (Vector& point : points) point = Vec3TransformCoord(point, WorldMatrix);
  bound.SetFromPoints(points);
  return points.empty() ? QV_S_FALSE : QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
