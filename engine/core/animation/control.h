#pragma once

#include <functional>
#include <vector>

#include "engine/core/animation/tamor.h"

namespace QV {

// What becomes of a control's time once it is past the control's end.
enum class ERepeatType : int32_t { RT_CLAMP, RT_WRAP, RT_CYCLE };

// The base of the controls that animate a scene object. A control is evaluated at a time, then writes the
// result into its target. List controls blend others, their channels or sources, which must share their
// target.
class CControl : public Stored<CControl, CTamor, "CControl", 2, 4> {
 public:
  // The keyed values of lights, materials, cameras and a few more don't repeat: a CDataClipControl whose clip
  // has LoopCount 0 plays them again and again.
  ERepeatType Repeat = ERepeatType::RT_CLAMP;
  CKeptLink<CTamor> Object;  // the target, which owns the control
  float Frequency = 1;       // of the control's own time
  float Weight = 1;
  float Priority = 0;
  bool Active = true;
  CPointer<CControl> NextControl;                         // of the chain that this control belongs to
  Unassigned<std::vector<CLink<CControl>>> ParentObject;  // the list controls that have this one

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return GetStoredTarget() || CTamor::HasContent(); }

  CBase* GetNextInChain() const override { return NextControl; }
  Result SetNextControl(CControl* control) { return SetPart(NextControl, control); }
  bool HasParentObjects() const { return !ParentObject.empty(); }
  static constexpr size_t MOST_PARENTS = 1024;  // a file could have any number, each compared with all others
  Result AddParentObject(CControl* parent);
  Result RemoveParentObject(CControl* parent);

  // A control has one target at the most: null takes it away. QV_S_FALSE when nothing changes, as when a list
  // control that has this one is bound to another target.
  virtual Result SetTarget(CTamor* object);

  // Null where there is none of that class: a file can chain a control to anything.
  template <typename T>
  T* GetTargetAs() const {
    return dynamic_cast<T*>(Object.Get());
  }

  // Evaluates the transform, or the data, at a time; QV_S_FALSE says that there is nothing to write.
  Result UpdateControls(Time time) override = 0;
  Result ApplyControls(Time time) override = 0;
  virtual Result ApplyTransform() = 0;  // into the target
  virtual Result ApplyData() = 0;

  // In the control's own time.
  virtual Time GetEndTime() const = 0;
  virtual bool IsDefinedAt(Time) const { return true; }
  virtual bool IsPersistentAt(Time) const { return true; }
  virtual float GetPriorityAt(Time) const { return Priority; }

  virtual bool IsDataControl() const { return false; }
  virtual bool DependsOnOtherObjects() const { return false; }
  virtual Result UpdatePriority(Time) { return QV_S_FALSE; }

  // A number for the control and those that act through it: another one when any of them comes or goes.
  virtual uint64_t SumSources() const { return KestID; }

  // Whether the control may ever read other objects, and the depth above that of those that it reads at a
  // time.
  virtual bool FollowsObjects() const { return false; }
  virtual Result RaiseLinkedDataUpdateDepth(Time, DepthCounter&) { return QV_S_FALSE; }
  Result GetDataUpdateDepth(Time, DepthCounter&) override { return QV_S_FALSE; }
  void ListDataControlled(DataCollector&) override {}

  struct ActiveStart {
    Time Start;
    float Priority;
    float Range;  // over which it blends in
  };

  // Where the control starts to act from a time on, within a duration.
  virtual void CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const;

  // The latest activity up to a time: one that begins at or after Start and has a higher priority takes the
  // place of what was found before. 0 for none, 3 when it begins at the very time, else 1 or 2.
  struct Activity {
    Time Start;
    Time End;
    float Priority;
  };
  virtual int QueryLatestEvent(Time time, Activity& best) const;

  // Between the caller's time and the control's own.
  Time ScaleTime(Time time) const {
    const bool isExact = Frequency == 1 && time > -(1 << 24) && time < (1 << 24);  // as a float
    return isExact ? time : ToTime(static_cast<float>(time) * Frequency);
  }
  Time UnscaleTime(Time time) const;
  Time GetScaledEndTime() const { return UnscaleTime(GetEndTime()); }

  // The local time within one pass over `length`, and which pass it is.
  Time MapRepeatTime(Time time, Time length, int32_t& cycle) const;
  Time MapRepeatTime(Time time) const {  // over the control's own length
    int32_t cycle = 0;
    return Repeat == ERepeatType::RT_CLAMP ? ScaleTime(time) : MapRepeatTime(time, GetEndTime(), cycle);
  }

 protected:
  // For Stored: what an assignment puts behind a control gets its target.
  Result Assign(CControl& target, ReleaseList& released, const std::function<void()>& assignment);

  // For a control whose target is no scene object, and has a link of its own.
  virtual CBase* GetStoredTarget() const { return Object; }
  virtual void TransferTarget(Record& record, bool wide);

  // Evaluates the controls of this control. QV_S_FALSE when it is not Active and has nothing to do itself.
  Result UpdateSubControls(Time time) {
    if (const Result result = Controls ? CTamor::UpdateControls(time) : QV_S_OK; result.Failed())
      return result;
    return Active ? QV_S_OK : QV_S_FALSE;
  }
  Result ApplySubControls(Time time);
};

// Lets the controls of a chain move their object, one after the other.
inline Result MoveByControls(CControl* chain, Time time) {
  for (CControl* control = chain; control; control = control->NextControl) {
    if (const Result result = control->UpdateControls(time); result.Failed()) return result;
    static_cast<void>(control->ApplyTransform());
  }
  return QV_S_OK;
}

}  // namespace QV
