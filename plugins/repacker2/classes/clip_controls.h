#pragma once

#include "engine/controls/material/material_data_control.h"
#include "engine/controls/particle/particle_data_control.h"
#include "plugins/repacker2/classes/clip_sequence.h"

namespace QV {

// Plays particle controls, which act on their own targets and stay shared even with a clone. Of an entry only
// the speed and the number of loops count, and with none it plays once.
class CParticleClipControl
    : public Stored<CParticleClipControl, CClipSequence<CParticleDataControl>, "CParticleClipControl", 2, 3> {
 public:
  void Transfer(Record& record) override { TransferAs(record, Info); }
  void DescribeMembers(CMemberVisitor& visitor) override {
    DescribeAs(visitor, u"CParticleClipControl Member");
  }

 protected:
  unsigned SourceRules() const override { return CClipSequence::SourceRules() | Parts::SharedByClone; }
  Result Play(CParticleDataControl& source, const ClipEntry& entry, Time time) override;
};

// Plays material controls, which share its target, and takes over the values of the one that plays. Ahead of
// its first entry it leaves the material alone.
class CMaterialClipControl
    : public Stored<CMaterialClipControl, CClipSequence<CMaterialDataControl>, "CMaterialClipControl", 2, 3> {
 public:
  void Transfer(Record& record) override { TransferAs(record, Info); }
  void DescribeMembers(CMemberVisitor& visitor) override {
    DescribeAs(visitor, u"CMaterialClipControl Member");
  }

  Result SetTarget(CTamor* object) override;
  void KeepOwnValues(CStandardMaterial& material) override;
  Result ApplyData() override { return waits ? QV_S_FALSE : CClipSequence::ApplyData(); }

 protected:
  Result Wait() override;
  Result Play(CMaterialDataControl& source, const ClipEntry& entry, Time time) override;

 private:
  bool waits = false;
};

}  // namespace QV
