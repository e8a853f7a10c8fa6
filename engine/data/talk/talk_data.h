#pragma once

#include <vector>

#include "engine/core/animation/stored_key.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// The base of what a character says: its keys, and the layers and clips that arrange them.
class CTalkCustomData : public Stored<CTalkCustomData, CCustomData, "CTalkCustomData", 1, 1> {
 public:
  void TransferFields(Record&) override {}

 protected:
  CBase* Duplicate() const override = 0;
};

// The values of lip-sync at some times.
class CTalkData : public Stored<CTalkData, CTalkCustomData, "CTalkData", 1, 2> {
 public:
  struct CExtendKey : StoredKey<CExtendKey, CTimeKey, "CTalkData", "CExtendKey", 1, 1> {
    float fVar1 = 0, fVar2 = 0, fVar3 = 0, fVar4 = 0, fVar5 = 0, fVar6 = 0, fVar7 = 0, fVar8 = 0;
    uint32_t nVar1 = 0, nVar2 = 0;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CExtendKey> CExtendKeys;  // in any order

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Two lists of lip-sync objects, of any class.
class CTalkLayer : public Stored<CTalkLayer, CTalkCustomData, "CTalkLayer", 1, 4> {
 public:
  std::vector<CPointer<CBase>> FirstObjects;
  std::vector<CPointer<CBase>> SecondObjects;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  bool HasContent() override;
};

// Lip-sync objects, and when and how often they are played. The lists may differ in length.
class CTalkClip : public Stored<CTalkClip, CTalkCustomData, "CTalkClip", 1, 1> {
 public:
  std::vector<CPointer<CBase>> ClipObjects;
  std::vector<int32_t> Times;
  std::vector<int32_t> ClipIDs;
  std::vector<int32_t> Loops;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !ClipObjects.empty() || CTalkCustomData::HasContent(); }
};

}  // namespace QV
