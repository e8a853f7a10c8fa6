#pragma once

#include <set>

#include "engine/core/stored.h"
#include "engine/core/time.h"

namespace QV {

class CControl;
class CCustomData;

// The base of everything that a scene holds. Controls animate it, and data records can be attached to it;
// both are chains, of which it has the first link.
class CTamor : public Stored<CTamor, CBase, "CTamor", 2, 1> {
 public:
  CPointer<CControl> Controls;        // evaluated in order, each result written into this object
  CPointer<CControl> SecondControls;  // evaluated after them, without writing
  CPointer<CCustomData> CustomData;
  bool Dirty = false;  // DataUpdateDepth has to be computed again
  Personal<int32_t> DataUpdateDepth;

  CTamor() = default;
  CTamor(const CTamor&) = default;
  CTamor& operator=(const CTamor&) = default;
  ~CTamor() override;

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  CControl* GetFirstControl() const;

  // Takes over a control that animates nothing yet, with those chained behind it.
  Result AddControl(CControl* control);
  Result InsertControlAfter(CControl* existing, CControl* control);
  Result InsertControlBefore(CControl* existing, CControl* control);

  // The transforms, then the data that the controls give the object at a time.
  virtual Result UpdateControls(Time time);
  virtual Result ApplyControls(Time time);

  // Adds the object when one of its controls writes data into it.
  virtual Result CollectDataControlledObjects(std::set<CTamor*>& objects);

  // Objects are evaluated in the order of their depth. This raises `depth` to the object's own at least, and
  // RaiseDataUpdateDepth above it, for an object that needs this one up to date.
  virtual Result GetDataUpdateDepth(Time time, int32_t& depth);
  virtual Result RaiseDataUpdateDepth(Time time, int32_t& depth);

 private:
  Result CanTake(const CControl* control) const;
};

// CollectDataControlledObjects of those parts that controls can animate. Places can be empty.
template <typename Parts>
Result CollectDataControlledParts(const Parts& parts, std::set<CTamor*>& objects) {
  for (const auto& part : parts) {
    auto* object = dynamic_cast<CTamor*>(part.Get());
    if (!object) continue;
    if (const Result result = object->CollectDataControlledObjects(objects); result.Failed()) return result;
  }
  return QV_S_OK;
}

}  // namespace QV
