#pragma once

#include <limits>

#include "engine/core/spatial/spatial.h"
#include "engine/data/physics/physics_types.h"

namespace QV {

// A joint between the body at its place and another one, as the host is to simulate it. Its target is saved
// with it.
class CBaseConstraint : public Stored<CBaseConstraint, CSpatial, "CBaseConstraint", 1, 0> {
 public:
  // False in a new object and in a copy, true from an assignment on.
  struct AssignedFlag {
    bool value = false;

    AssignedFlag() = default;
    AssignedFlag(const AssignedFlag&) {}
    AssignedFlag& operator=(const AssignedFlag&) {
      value = true;
      return *this;
    }
    operator bool() const { return value; }
  };

  CLink<CTamor> ConstraintTarget;
  ERigidConstraintType ConstraintType = ERigidConstraintType::RCT_None;  // whatever the class is
  bool ConstraintCollision = false;  // the two bodies collide with each other
  float BreakingThreshold = std::numeric_limits<float>::max();
  AssignedFlag Reassigned;  // for the host; not stored

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return ConstraintTarget || CSpatial::HasContent(); }

  // A joint is neither shown nor waited for.
  Result CollectObjects(std::vector<CSpatial*>&) override { return QV_S_FALSE; }
  Result ComputeBoundingBox() override { return QV_S_FALSE; }
  Result GetDataUpdateDepthWithParent(Time, DepthCounter&) override { return QV_S_FALSE; }

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;
};

}  // namespace QV
