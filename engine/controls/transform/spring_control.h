#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/controls/transform/control_set.h"
#include "engine/controls/transform/rts_control.h"
#include "engine/controls/transform/spring_simulation.h"

namespace QV {

class CSpringData;

// Lets its target swing on a spring while the parent moves.
class CSpringControl : public Stored<CSpringControl, CRTSControl, "CSpringControl", 2, 8>, public Spring {
 public:
  CPointer<CSpringData> SpringData;        // with which other springs it swings
  float BlendWeight = 0;                   // how much of the spring is seen, from the last step on
  Personal<std::optional<Time>> LastStep;  // of the springs that hang from this one too

  CSpringControl() { SlaveMode = ESlaveMode::SM_CURRENT_WORLD; }
  CSpringControl(const CSpringControl&) = default;
  CSpringControl& operator=(const CSpringControl&) = default;
  ~CSpringControl() override;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result SetTarget(CTamor* object) override;
  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return TIME_ZERO; }
  bool DependsOnOtherObjects() const override { return true; }

 private:
  void TransferOld(Record& record);
};

// Springs that act together. Those whose objects hang below each other swing as a chain. The controls of this
// object say how much of the springs is seen, over time.
class CSpringData : public Stored<CSpringData, CControlSet<CSpringControl>, "CSpringData", 1, 0> {
 public:
  // Set by the host alone. Springs swing while it plays. Else they rest: up to the start time where their
  // objects are, later where they were last.
  static inline bool IsPlaying = false;
  static inline Time PlayStartTime = TIME_ZERO;

  float ActiveWeight = 0;
  Personal<bool> Initial;  // once a spring was stepped
  Personal<Time> TimeIntrval;
  Personal<int32_t> LastIndex;  // nothing uses it

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // Closes the places of members that are gone.
  Result PrepareSave(CProgress* progress) override;

  void RemoveControl(const CSpringControl* control);

  // Moves a spring and those below it to a time. QV_S_FALSE when there is nothing to do, as for one that
  // hangs from another.
  Result StepRoot(Time time, CSpringControl& root);

 private:
  friend class CSpringControl;

  struct Link {
    CLink<CSpringControl> Control;
    CLink<CSpringControl> Parent;  // that moves the parent of this one's target
  };
  using Chain = std::vector<Link>;  // parents first

  void BuildChains();

  std::unordered_map<const CSpringControl*, Chain> chains;  // by their first control
};

}  // namespace QV
