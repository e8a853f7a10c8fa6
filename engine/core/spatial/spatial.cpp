#include "engine/core/spatial/spatial.h"

#include <algorithm>
#include <array>
#include <new>

#include "engine/core/animation/control.h"
#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/bounding_mesh.h"

namespace QV {
namespace {

ScaledMatrixParts RtsToMatrixParts(const CRts& rts) {
  if (rts.Stretch == CQuaternion::IDENTITY)
    return {rts.Rotate.ToMatrix3(), rts.Translate, rts.Scale * rts.Sign};
  const CMatrix4 matrix = RtsToMatrix(rts);
  const ScaledMatrixParts parts = DecomposeMatrixToRotation(matrix);
  const bool isFlat = parts.Scale == CVector3<float>::ZERO;  // such a matrix doesn't come apart
  return isFlat ? ScaledMatrixParts{Matrix4GetRotation3(matrix), rts.Translate, CVector3<float>::ONE} : parts;
}
CRts MatrixPartsToRts(const ScaledMatrixParts& parts) {
  return MatrixToRts(ComposeScaledMatrix(parts.Rotation, parts.Translation, parts.Scale));
}

}  // namespace

void CSpatial::TransferFields(Record& record) {
  if (record.Since(2, 6)) record.Value(Basis);
  else if (record.Since(2, 0)) storedBasis.Transfer(record, Basis, RtsToMatrixParts, MatrixPartsToRts);
  else StoredForm<CMatrix4>().Transfer(record, Basis, RtsToMatrix, MatrixToRts);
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
  ForEachSpatialPart(parts, 0);
}

void CSpatial::ForEachSpatialPart(Parts& parts, unsigned meshRules) {
  CTamor::ForEachPart(parts);
  parts.Own(ExtraSubObject, Parts::Evaluated | Parts::Unresolved);
  parts.Own(SubObject, Parts::Evaluated | Parts::Unresolved);
  parts.Own(BoundingMeshes, meshRules);
  parts.Owner(Parent);
}

void CSpatial::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array stateNames{u"RS_WireFrame", u"RS_GouraudShading", u"RS_Normal"};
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
  visitor.Member(u"Depth", &Depth);
}

Result CSpatial::AppendBoundingMesh(CBoundingMesh* mesh) {
  if (!mesh) return QV_E_INVALIDARG;
  const Result result = BoundingMeshes ? BoundingMeshes->AppendMesh(mesh) : SetPart(BoundingMeshes, mesh);
  Modified |= result.Ok();
  return result;
}

Result CSpatial::CollectObjects(std::vector<CSpatial*>& objects) try {
  objects.push_back(this);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CSpatial::UpdateControls(Time time) try {
  IsAtRest = true;
  const Result result = MoveByControls(Controls, time);
  IsAtRest = false;
  return result;
} catch (const std::bad_alloc&) {
  IsAtRest = false;
  return QV_E_OUTOFMEMORY;
}

Result CSpatial::ApplyControls(Time time) {
  const bool wasActive = Active;
  const Result result = CTamor::ApplyControls(time);
  if (Active && !wasActive && IsHidden()) NoteNewBelow(Parent);  // a host looks at what is hidden
  return result.Failed() ? result : QV_S_OK;
}

void CSpatial::ListDataControlled(DataCollector& collector) {
  CTamor::ListDataControlled(collector);
  collector.Enter(ExtraSubObject);
  collector.Enter(SubObject);
  collector.Enter(BoundingMeshes);
}

bool CSpatial::HasDependentControls() const {
  for (const CControl* control = Controls; control; control = control->NextControl) {
    if (control->DependsOnOtherObjects()) return true;
  }
  return false;
}

bool CSpatial::IsBelow(const CSpatial& object) const {
  const CSpatial* place = this;
  while (place && place != &object) place = place->Parent;
  return place != nullptr;
}

bool CSpatial::IsHidden() const {
  const CSpatial* object = this;
  while (object->Parent && !object->Parent->Hides(*object)) object = object->Parent;
  return object->Parent;
}

// The selectors that hide a place are those above it, as far up as all is inactive.
void CSpatial::NoteNewBelow(CSpatial* parent) {
  for (; parent; parent = parent->Active ? nullptr : parent->Parent.Get()) parent->ForgetHidden();
}

// An assignment takes over what is Active, too.
Result CSpatial::Assign(CBase& target, ReleaseList& released, const std::function<void()>& assignment) {
  const Result result = CTamor::Assign(target, released, assignment);
  NoteNewBelow(static_cast<CSpatial&>(target).Parent);
  return result;
}

Result CSpatial::RaiseDataUpdateDepthWithParent(Time time, DepthCounter& depth) {
  return depth.RaiseAbove([&](DepthCounter& own) { return GetDataUpdateDepthWithParent(time, own); });
}

Result CSpatial::ComputeDataUpdateDepth(Time time, DepthCounter& depth) {
  return RaiseToDepth(time, depth, [](CTamor& object, Time at, DepthCounter& own) {
    return static_cast<CSpatial&>(object).RaiseAboveSources(at, own);
  });
}

// The controls come first: one may count on from where those before it left off.
Result CSpatial::RaiseAboveSources(Time time, DepthCounter& depth) {
  for (CControl* control = Controls; control; control = control->NextControl) {
    if (const Result result = control->RaiseLinkedDataUpdateDepth(time, depth); result.Failed())
      return result;
  }
  CSpatial* followed = BoundingMeshes ? BoundingMeshes->Reference.Get() : nullptr;
  if (followed && followed->IsBelow(*this)) followed = nullptr;
  for (CSpatial* source : {Parent.Get(), followed}) {
    const Result result = source ? source->RaiseDataUpdateDepthWithParent(time, depth) : QV_S_OK;
    if (result.Failed()) return result;
  }
  depth.RaiseTo(GetMinimumUpdateDepth());
  return QV_S_OK;
}

}  // namespace QV
