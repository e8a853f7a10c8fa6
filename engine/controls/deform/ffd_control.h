#pragma once

#include <span>
#include <vector>

#include "engine/controls/deform/ffd_data.h"
#include "engine/controls/deform/vertex_math.h"

namespace QV {

// The base of the controls that put each point of their target at a weighted sum of a lattice's points. They
// take the lattice as it was last evaluated, so it has to come before them.
class CLatticeControl : public CDataControl {
 public:
  LatticeWeights VertexWeight;
  CLink<CFFDData> FFDData;
  CMatrix4 ParentLocal;  // for shapes: from their space into the lattice's

  void ForEachPart(Parts& parts) override;

  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }

 protected:
  void TransferLattice(Record& record);
  void DescribeLattice(CMemberVisitor& visitor, std::u16string_view heading);
  Result ResolveOwnNames(NameFinder& finder) override;

  bool HasWork() const { return !FFDData->CurrentPoints.empty() && !VertexWeight.empty(); }

  // The x and z of the lattice's points within its box.
  std::span<CVector2> PlacePoints();

 private:
  Personal<std::vector<CVector2>> placed;
};

// Bends the edges of a shape instance. The weights go edge by edge: the start point, then the control point
// and the anchor point of each curve.
class CShapeFFDControl : public Stored<CShapeFFDControl, CLatticeControl, "CShapeFFDControl", 1, 0> {
 public:
  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result UpdateControls(Time) override { return QV_S_OK; }
  Result ApplyControls(Time time) override;
};

// Bends a flat mesh, which comes to lie in its X-Z plane.
class CFFDControl : public Stored<CFFDControl, CLatticeControl, "CFFDControl", 1, 0> {
 public:
  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Result ApplyControls(Time time) override;
};

}  // namespace QV
