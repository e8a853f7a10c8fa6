#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

// Moves its target from key to key.
class CKeyframeControl : public Stored<CKeyframeControl, CRTSControl, "CKeyframeControl", 3, 0> {
 public:
  struct CRtsKey : StoredKey<CRtsKey, CTransitionKey, "CKeyframeControl", "CRtsKey">, CRts {
    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  // Switches the target's sticky range on or off.
  struct CStickyKey : StoredKey<CStickyKey, CTimeKey, "CKeyframeControl", "CStickyKey"> {
    bool Enable = false;

    static void ForEachField(auto visit) { visit(u"Enable", &CStickyKey::Enable); }
  };

  std::vector<CRtsKey> RtsKeys;  // both in the order of their times
  std::vector<CStickyKey> StickyKeys;
  int32_t LastIndex = 0;
  int32_t LastStickyIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(RtsKeys); }

  // The transform at a time of the control's own.
  virtual CRts InterpolateKeys(Time time);

  // Moves the keys to where they play and leaves a Frequency of 1.
  virtual void BakeFrequency();

  // These change every key, and answer how many there are.
  virtual size_t OffsetKeyTranslations(const CVector3<float>& offset);
  virtual size_t TransformKeys(const CRts& transform);

 private:
  void UpdateSticky(Time time);
};

}  // namespace QV
