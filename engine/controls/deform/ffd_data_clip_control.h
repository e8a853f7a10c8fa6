#pragma once

#include "engine/controls/clip.h"
#include "engine/controls/deform/ffd_data_control.h"

namespace QV {

// Plays the animations of a lattice's points as clips, which take over from each other without blending.
class CFFDDataClipControl
    : public Stored<CFFDDataClipControl, CClip<CFFDDataControl>, "CFFDDataClipControl", 1, 1> {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor&) override {}

  Result ApplyControls(Time time) override;

 protected:
  unsigned ChannelRules() const override { return CClip::ChannelRules() | Parts::Unresolved; }
};

}  // namespace QV
