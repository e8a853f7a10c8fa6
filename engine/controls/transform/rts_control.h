#pragma once

#include <optional>

#include "engine/core/animation/control.h"
#include "engine/core/spatial/spatial.h"

namespace QV {

// What a transform control without animation gives its target.
enum class ESlaveMode : int32_t { SM_DEFAULT_BASIS, SM_IDENTITY_LOCAL, SM_CURRENT_WORLD };

// The base of the controls that move spatial objects. Evaluating one computes its transform for a time, which
// ApplyTransform then writes into the target.
//
// A control computes Local in UpdateControls and ends with UpdateWorldParts.
class CRTSControl : public Stored<CRTSControl, CControl, "CRTSControl", 2, 2>, public CWorldParts {
 public:
  struct StickyRange {
    bool Enable = false;
    Time Start = TIME_ENDLESS;
    Time End = TIME_ENDLESS_NEG;
  };

  ESlaveMode SlaveMode = ESlaveMode::SM_DEFAULT_BASIS;
  CRts Local;
  Unassigned<StickyRange> Sticky;  // the times over which the target holds the transform

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;

  Result SetTarget(CTamor* object) override;  // a spatial object
  CSpatial* GetTarget() const { return static_cast<CSpatial*>(Object.Get()); }

  Result ApplyControls(Time) override { return QV_S_FALSE; }
  Result ApplyTransform() override;
  Result ApplyData() override { return QV_S_FALSE; }

  // A control that goes on from the target's own transform has none to show ahead of its first clip.
  virtual bool HoldsTargetTransform() const { return false; }

 protected:
  // QV_S_FALSE for a control that is not Active, QV_E_INVALIDARG for one without a target.
  Result CanEvaluate() const;

  // For a time without animation.
  void ResetFromSlaveMode();

  // What the control goes on from: where those before it in the chain have put the target. The first one
  // finds the target at rest, and not where it put it itself.
  const CRts& GetStart() const { return GetTarget()->IsAtRest ? GetTarget()->Basis : GetTarget()->Local; }
  void StartFromTarget();

  // Leaves the target where a host has put it, or at rest, and not where controls have put it since.
  void StayInPlace();

  // For controls that start with SM_CURRENT_WORLD, which files had no word for before version 2.02.
  void KeepCurrentWorld(const Record& record);

  // From Local, into the space that the target's parent gives it.
  void UpdateWorldParts();

  // Back from WorldMatrix. The scale is that of the start.
  void UpdateLocal();

  void CopyTransform(const CRts& local, const CWorldParts& world);

  // From one control's transform to another's, each evaluated at a time of its own.
  Result ShowBlend(CRTSControl* from, Time fromTime, CRTSControl* to, Time toTime, float weight);

 private:
  const std::optional<CRts>& FindGivenPlace();
};

}  // namespace QV
