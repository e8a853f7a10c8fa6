#pragma once

#include <limits>
#include <set>
#include <vector>

#include "engine/core/animation/depth_counter.h"
#include "engine/core/animation/own_values.h"
#include "engine/core/stored.h"
#include "engine/core/time.h"

namespace QV {

class CControl;
class CCustomData;
class DataCollector;

// The base of everything that a scene holds. Controls animate it, and data records can be attached to it;
// both are chains, of which it has the first link.
class CTamor : public Stored<CTamor, CBase, "CTamor", 2, 1> {
 public:
  CPointer<CControl> Controls;        // evaluated in order, each result written into this object
  CPointer<CControl> SecondControls;  // evaluated after them, without writing
  CPointer<CCustomData> CustomData;
  bool Dirty = false;     // DataUpdateDepth has to be computed again
  bool IsAtRest = false;  // while its controls evaluate: none of them has moved it yet
  Personal<int32_t> DataUpdateDepth;
  Renewed<Rare<OwnValueList>> Own;  // where data controls show other values

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  void PutOwnValues(bool own) override {
    if (Own && HasDataControls()) Own->Put(*this, own);
  }

  CControl* GetFirstControl() const;

  // Takes over a control that animates nothing yet, with those chained behind it: all of them or none.
  Result AddControl(CControl* control);
  Result InsertControlAfter(CControl* existing, CControl* control);
  Result InsertControlBefore(CControl* existing, CControl* control);

  // The transforms, then the data that the controls give the object at a time.
  virtual Result UpdateControls(Time time);
  virtual Result ApplyControls(Time time);

  // The same for an object whose controls have a time of their own, which can go back while the scene goes
  // on.
  Result ApplyControlsAt(Time time, Time ownTime);

  // Adds the objects, here and below, that ApplyControls has something to do for.
  // A list gets each of them once, in an order that follows from the links alone. What is in it already can
  // be given as a set, which grows along.
  Result CollectDataControlledObjects(std::set<CTamor*>& objects);
  Result CollectDataControlledObjects(std::vector<CTamor*>& objects);
  Result CollectDataControlledObjects(std::vector<CTamor*>& objects, std::set<CTamor*>& known);
  bool HasDataControls() const;
  void NoteDataControls();  // that have come or gone: collecting does so, for each object that it meets

  // Objects are evaluated in the order of their depth. This raises `depth` to the object's own at least, and
  // RaiseDataUpdateDepth above it, for an object that needs this one up to date.
  virtual Result GetDataUpdateDepth(Time time, DepthCounter& depth);
  Result RaiseDataUpdateDepth(Time time, DepthCounter& depth);

 protected:
  friend class DataCollector;

  // The object's own share of CollectDataControlledObjects.
  virtual void ListDataControlled(DataCollector& collector);

  // Before the data controls show anything. At an earlier time, nothing stays of what they have shown since.
  virtual void BeginFrame(bool isEarlier);

  // Once data controls have come or gone, for a class that doesn't keep what they have shown: puts the values
  // where a load starts them.
  virtual void ForgetControls() {}
  void FinishClone(const CBase& source, const PointerMap& map) override;

 private:
  Result TakeControls(CControl* previous, CControl* first);  // at the head without a previous one
  uint64_t SumDataControls() const;

  Personal<uint64_t> knownControls;                                 // their sum, the last time
  Unassigned<Time> lastTime = std::numeric_limits<Time>::lowest();  // for which data controls were evaluated
};

}  // namespace QV
