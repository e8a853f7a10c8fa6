#include "engine/controls/deform/ffd_control.h"

#include "base/text.h"
#include "engine/controls/deform/deform_target.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/scene/shapes/shape_instance.h"

namespace QV {
namespace {

// Points for which no weights are left stay where they are.
Result BendEdges(std::span<const CPointer<CEdge>> edges, const LatticeWeights& weights,
                 std::span<const CVector2> lattice) {
  size_t next = 0;
  const auto bend = [&](CVector2& point) {
    if (next < weights.size()) point = SumLatticePoints(weights.Of<float>(next++), lattice);
  };
  for (const CPointer<CEdge>& edge : edges) {
    if (next == weights.size()) break;
    if (!edge) continue;
    bend(edge->StartPoint);
    for (CEdge::EdgeCurve& curve : edge->Curves) {
      bend(curve.ControlPoint);
      bend(curve.AnchorPoint);
    }
    edge->Modified = true;
    if (const Result result = edge->ResetRuntimeCurves(); result.Failed()) return result;
  }
  return QV_S_OK;
}

}  // namespace

void CLatticeControl::TransferLattice(Record& record) {
  record.Link(FFDData);
  record.Value(ParentLocal);
  VertexWeight.Transfer(record);
}

void CLatticeControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  parts.Refer(FFDData);
  constexpr size_t valuesPerWeight = 2;  // the x and y of its point
  CountValues(parts,
              VALUES_PER_VECTOR * VertexWeight.size() + valuesPerWeight * VertexWeight.All<float>().size());
}

void CLatticeControl::DescribeLattice(CMemberVisitor& visitor, std::u16string_view heading) {
  visitor.Open(heading);
  visitor.Member(u"Parent Local", &ParentLocal);
  visitor.Open(u"Vertex Weight");
  VertexWeight.EditEach([&](uint32_t vertex, std::vector<float>& weights) {
    visitor.Member(NumberToWideString(vertex), &weights);
  });
  visitor.Close();
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

Result CLatticeControl::ResolveOwnNames(NameFinder& finder) {
  finder.FindAgain(FFDData);
  return CDataControl::ResolveOwnNames(finder);
}

std::span<CVector2> CLatticeControl::PlacePoints() {
  const CVector3<float> corner = FFDData->Bounding.Minimum, extent = FFDData->Bounding.Maximum - corner;
  placed.clear();
  for (const CVector3<float>& point : FFDData->CurrentPoints)
    placed.push_back({corner.x + point.x * extent.x, corner.z + point.z * extent.z});
  return placed;
}

void CShapeFFDControl::TransferFields(Record& record) {
  TransferLattice(record);
}

void CShapeFFDControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeLattice(visitor, u"CShapeFFDControl Member");
}

Result CShapeFFDControl::ApplyControls(Time) {
  if (!Active || !FFDData || !HasWork()) return QV_S_FALSE;
  const std::span<CVector2> lattice = PlacePoints();
  const CMatrix4 toShape = MatrixInverse(ParentLocal);
  for (CVector2& point : lattice) {
    const CVector3<float> moved = Vec3TransformCoord({point.x, 0, point.y}, toShape);
    point = {moved.x, moved.z};
  }
  return WithTarget<CShapeInstance>(
      *this, [&](CShapeInstance& shape) { return BendEdges(shape.InstanceEdges, VertexWeight, lattice); });
}

void CFFDControl::TransferFields(Record& record) {
  TransferLattice(record);
}

void CFFDControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeLattice(visitor, u"CFFDControl Member");
}

Result CFFDControl::UpdateControls(Time) {
  return MarkTargetDynamic(*this);
}

Result CFFDControl::ApplyControls(Time) {
  if (!Active || !FFDData) return QV_S_FALSE;
  if (!HasWork()) return QV_S_OK;
  return WithTarget<CGeometry>(*this, [this](CGeometry& mesh) {
    BendPositions(mesh.WorldXYZ, VertexWeight, PlacePoints());
    mesh.IsDynamic = true;
    return QV_S_OK;
  });
}

}  // namespace QV
