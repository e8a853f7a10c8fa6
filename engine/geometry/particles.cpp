#include "engine/geometry/particles.h"

#include <algorithm>
#include <array>
#include <new>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CParticles::TransferFields(Record& record) {
  const size_t quantity = record.Count(Particles.size(), 0);
  if (record.Reading()) Particles.Defer(quantity, false);  // until the data is known
  record.Value(BlendMode);
  if (record.Since(2, 1)) record.Value(FaceToMode);
  if (record.Since(2, 2)) record.Value(Softness);
}

void CParticles::ForEachPart(Parts& parts) {
  CGeometry::ForEachPart(parts);
  parts.Values(Particles);  // a plain copy has no vertices for them
}

void CParticles::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array blendNames{u"EAlphaBlend", u"EAdditive", u"ESubtractive"};
  static constexpr std::array faceNames{u"EFaceCam", u"EVertical", u"EHorizontal"};
  describedQuantity = GetMaxQuantity();
  visitor.Member(u"Max Quantity", &describedQuantity);
  visitor.Member(u"Live Quantity", &LiveQuantity);
  visitor.Member(u"Softness", &Softness);
  visitor.EnumMember(u"BlendMode", BlendMode, blendNames);
  visitor.EnumMember(u"FaceToMode", FaceToMode, faceNames);
  visitor.Member(u"Is Emitting", &IsEmitting);
  visitor.Member(u"EmitterWorldPos", &EmitterWorldPos);
  visitor.Close();
  visitor.Open(u"Runtime Data");
  for (uint32_t i = 0; i < Particles.Described()->size(); ++i) {
    CParticle& particle = Particles[i];
    visitor.OpenElement(i);
    visitor.Member(u"Size", &particle.Size);
    visitor.Member(u"TotalLife", &particle.TotalLife);
    visitor.Member(u"LeftLife", &particle.LeftLife);
    visitor.Member(u"Angle", &particle.Angle);
    visitor.Member(u"PointLinearSpeed", &particle.PointLinearSpeed);
    visitor.Member(u"UpdatePointLinearSpeed", &particle.UpdatePointLinearSpeed);
    visitor.Member(u"PointAngleChange", &particle.PointAngleChange);
    visitor.Member(u"RandomnessUpdateTime", &particle.RandomnessUpdateTime);
    visitor.Member(u"AccGravity", &particle.AccGravity);
    visitor.Member(u"RGBA Color", &particle.Color);
    visitor.Close();
  }
}

Result CParticles::ResolveReferences(const CLoadContext& context) {
  if (const Result result = CGeometry::ResolveReferences(context); result.Failed()) return result;
  if (const Result result = CheckData(); result.Failed() || Particles.empty()) return result;
  const bool granted = Grants(context, Particles.size(), sizeof(CParticle) + 2 * sizeof(CVector3<float>));
  Particles.Defer(Particles.size(), granted);
  WorldXYZ.Defer(Particles.size(), granted);
  CGeometryData& data = *GeometryDataList[0];
  if (data.Bound != CBound()) {  // once, however many share it
    std::ranges::fill(data.XYZ, CVector3<float>());
    data.Bound.SetEmpty();
  }
  return QV_S_OK;
}

Result CParticles::MakePool() {
  const size_t quantity = Particles.size();
  if (quantity == 0) return QV_S_OK;
  if (Particles.IsRefused()) return QV_E_OUTOFMEMORY;
  if (const Result result = FitData(); result.Failed()) return result;
  const Result result = Particles.Make();
  return result.Failed() ? result : WorldXYZ.Make();
}

// Another system with the same data may have sized it for itself.
Result CParticles::FitData() {
  const bool fits = !HasOneData() || GeometryDataList[0]->XYZ.size() >= Particles.size();
  return fits ? QV_S_OK : GeometryDataList[0]->XYZ.Set(Particles.size());
}

// A load grants the particles for which it finds vertices. A pool that was loaded and never made is stored as
// it came.
Result CParticles::PrepareSave(CProgress*) {
  const Result result = CheckData();
  return result.Failed() || Particles.IsDeferred() ? result : FitData();
}

void CParticles::FinishClone(const CBase& source, const PointerMap& map) {
  CGeometry::FinishClone(source, map);
  if (!Particles.IsRefused()) static_cast<void>(FitData());  // else the first use answers it
}

Result CParticles::SetMaxQuantity(int32_t quantity) try {
  if (quantity < 0) return QV_E_INVALIDARG;
  if (quantity && !HasOneData()) return QV_E_INVALIDARG;
  LiveQuantity = 0;
  Particles.resize(static_cast<size_t>(quantity));
  if (quantity == 0) return QV_S_OK;
  Result result = GeometryDataList[0]->XYZ.Set(Particles.size());
  if (result.Ok()) result = ResizeWorldXYZ(Particles.size());
  if (result.Failed()) {
    Particles.clear();
    return result;
  }
  for (CParticle& particle : Particles) particle.Color = {};
  ResetRuntimeData();
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CParticles::ResetRuntimeData() {
  if (Particles.IsDeferred()) return;
  for (CParticle& particle : Particles) {
    particle.TotalLife = particle.LeftLife = 0;
    particle.PointLinearSpeed = particle.UpdatePointLinearSpeed = {};
    particle.PointAngleChange = particle.RandomnessUpdateTime = particle.AccGravity = 0;
  }
}

Result CParticles::ApplyControls(Time time) {
  NormalUpdated = false;
  WorldXYZUpdated = false;
  if (time == TIME_ZERO) ResetRuntimeData();
  if (const Result result = MakePool(); result.Failed()) return result;
  if (const Result result = CGeometry::ApplyControls(time); result.Failed()) return result;
  NormalUpdated = true;
  WorldXYZUpdated = true;
  return QV_S_OK;
}

void CParticles::ListDataControlled(DataCollector& collector) {
  CGeometry::ListDataControlled(collector);
  collector.Add(*this);
}

// Only the place is known: how far the particles reach depends on the host's drawing.
Result CParticles::ComputeBoundingBox() {
  WorldBound.Centre = WorldMatrix.Translation();
  return QV_S_FALSE;
}

}  // namespace QV
