#pragma once

#include <span>
#include <vector>

#include "engine/controls/clip.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

// INITIAL_OFF fades out what a clip before may have left on.
enum class ESpringState : int32_t { SPS_NOT_SET, SPS_INITIAL_OFF, SPS_NORMAL };

struct SpringActivity {
  ESpringState State = ESpringState::SPS_NOT_SET;
  float ActiveWeight = 0;
};

// The base of the controls that say how much of a set of springs is seen: they belong to a CSpringData.
class CSpringStateBaseControl
    : public Stored<CSpringStateBaseControl, CDataControl, "CSpringStateBaseControl", 1, 0>,
      public SpringActivity {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time) override { return Active ? QV_S_OK : QV_S_FALSE; }
  Result ApplyTransform() override;
  Result ApplyControls(Time) override { return QV_S_FALSE; }
  Result ApplyData() override { return QV_S_FALSE; }
};

// Switches the springs on, fading in before the key, or off, fading out after it.
struct CSpringKey : StoredKey<CSpringKey, CTimeKey, "CSpringStateKeyControl", "CSpringKey"> {
  bool On = true;
  QV::Time TransitionRange = 1000;

  static void ForEachField(auto visit) {
    visit(u"On", &CSpringKey::On);
    visit(u"TransitionRange", &CSpringKey::TransitionRange, &CMemberVisitor::TimeMember);
  }
};

// What the keys, in the order of their times, say at a time.
SpringActivity GetSpringActivity(Time time, std::span<const CSpringKey> keys);

class CSpringStateKeyControl
    : public Stored<CSpringStateKeyControl, CSpringStateBaseControl, "CSpringStateKeyControl", 1, 0> {
 public:
  using CSpringKey = QV::CSpringKey;

  std::vector<CSpringKey> WeightKeys;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override;
};

// Plays others of its family as clips. One that begins with an off key fades out the clip before it, one that
// begins with an on key fades in ahead of its time.
class CSpringStateClipControl
    : public Stored<CSpringStateClipControl, CClip<CSpringStateBaseControl, ClipSearch::ByStart>,
                    "CSpringStateClipControl", 1, 1> {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor&) override {}

  Result UpdateControls(Time time) override;

 protected:
  // A marked source marks the control, unlike in other families.
  unsigned ChannelRules() const override { return Parts::Evaluated | Parts::Unresolved; }

 private:
  Result EvaluateClip(size_t index, Time time, SpringActivity& activity) const;
};

}  // namespace QV
