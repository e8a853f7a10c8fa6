#include "engine/core/spatial/spatial.h"

#include <algorithm>
#include <array>

#include "engine/core/animation/control.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/bounding_mesh.h"

namespace QV {
namespace {

// Before transform values, the basis was stored as a matrix, later as its parts.
void TransferOldBasis(Record& record, CRts& basis) {
  CMatrix4 matrix = RtsToMatrix(basis);
  if (record.Since(2, 0)) {
    auto [rotation, translation, scale] = DecomposeMatrixToRotation(matrix);
    record.Value(rotation);
    record.Value(translation);
    record.Value(scale);
    matrix = ComposeScaledMatrix(rotation, translation, scale);
  } else {
    record.Value(matrix);
  }
  if (record.Reading()) basis = MatrixToRts(matrix);
}

}  // namespace

void CSpatial::Transfer(Record& record) {
  CTamor::Transfer(record);
  record.Level(Info);
  if (record.Since(2, 6)) record.Value(Basis);
  else TransferOldBasis(record, Basis);
  if (!record.Since(2, 0)) {
    record.Value(Active);
    record.SkipBytes(uint64_t{4} * record.Count(0, 4));
    return;
  }
  record.Value(Inherited);
  if (record.Reading() && !record.Since(2, 1) && Inherited == 512) Inherited = 0;
  record.Link(SubObject, record.Since(2, 4));
  record.Link(BoundingMeshes, record.Since(2, 4));
  record.Value(Active);
  if (record.Since(2, 2)) record.Value(IsHide);
  if (record.Since(2, 5)) record.Value(Freeze);
  if (record.Since(2, 3)) record.Value(RenderState);
  if (record.Since(2, 7)) record.Link(ExtraSubObject);
}

void CSpatial::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(ExtraSubObject);
  parts.Own(SubObject);
  parts.Own(BoundingMeshes);
  parts.Owner(Parent);
}

void CSpatial::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array stateNames{u"RS_WireFrame", u"RS_GouraudShading", u"RS_Normal"};
  visitor.Open(u"CSpatial Member");
  visitor.ObjectMember(u"Parent", Parent);
  visitor.Member(u"Inherited", &Inherited);
  visitor.Member(u"Basis", &Basis);
  visitor.Member(u"Local", &Local);
  visitor.Member(u"WorldBound", &WorldBound);
  visitor.Member(u"WorldScale", &WorldScale);
  visitor.Member(u"WorldRotate", &WorldRotate);
  visitor.Member(u"WorldMatrix", &WorldMatrix);
  visitor.Member(u"Active", &Active);
  visitor.Member(u"IsHide", &IsHide);
  visitor.Member(u"ForceCull", &ForceCull);
  visitor.Member(u"Freeze", &Freeze);
  visitor.EnumMember(u"RenderState", RenderState, stateNames);
  visitor.Member(u"Sticky.Enable", &Sticky.Enable);
  visitor.TimeMember(u"Sticky.Start", Sticky.Start);
  visitor.TimeMember(u"Sticky.End", Sticky.End);
  visitor.Member(u"CurrLod", &CurrLod);
  visitor.Member(u"Depth", &Depth.value);
  visitor.Close();
  CTamor::DescribeMembers(visitor);
}

Result CSpatial::AppendBoundingMesh(CBoundingMesh* mesh) {
  if (!mesh) return QV_E_INVALIDARG;
  Modified = true;
  if (BoundingMeshes) return BoundingMeshes->AppendMesh(mesh);
  BoundingMeshes = mesh;
  return QV_S_OK;
}

Result CSpatial::ApplyControls(Time time) {
  const Result result = CTamor::ApplyControls(time);
  return result.Failed() ? result : QV_S_OK;
}

Result CSpatial::CollectDataControlledObjects(std::set<CTamor*>& objects) {
  if (const Result result = CTamor::CollectDataControlledObjects(objects); result.Failed()) return result;
  const CLink<CBase> parts[] = {ExtraSubObject, SubObject, BoundingMeshes};
  return CollectDataControlledParts(parts, objects);
}

bool CSpatial::HasDependentControls() const {
  for (const CControl* control = Controls; control; control = control->NextControl) {
    if (control->DependsOnOtherObjects()) return true;
  }
  return false;
}

Result CSpatial::RaiseDataUpdateDepthWithParent(Time time, int32_t& depth) {
  int32_t own = 0;
  if (const Result result = GetDataUpdateDepthWithParent(time, own); result.Failed()) return result;
  depth = std::max(depth, own + 1);
  return QV_S_OK;
}

Result CSpatial::ComputeDataUpdateDepth(Time time, int32_t& depth) {
  if (Dirty) {
    int32_t fromParent = 0;
    if (CSpatial* parent = Parent) {
      if (const Result result = parent->RaiseDataUpdateDepthWithParent(time, fromParent); result.Failed())
        return result;
    }
    // Objects may depend on each other in a ring: the second time round finds this one done.
    Dirty = false;
    int32_t fromLinks = 0;
    for (CControl* control = Controls; control; control = control->NextControl) {
      const Result result = control->RaiseLinkedDataUpdateDepth(time, fromLinks);
      if (result.Failed()) return result;
    }
    if (CSpatial* reference = BoundingMeshes ? BoundingMeshes->Reference.Get() : nullptr;
        reference && reference != this) {
      const Result result = reference->RaiseDataUpdateDepthWithParent(time, fromLinks);
      if (result.Failed()) return result;
    }
    Depth = std::max({fromParent, GetMinimumUpdateDepth(), fromLinks});
  }
  depth = std::max<int32_t>(depth, Depth);
  return QV_S_OK;
}

}  // namespace QV
