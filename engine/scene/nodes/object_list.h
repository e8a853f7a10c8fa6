#pragma once

#include <vector>

#include "engine/core/stored.h"

namespace QV {

// Objects of any class in an order.
class CObjectList : public Stored<CObjectList, CBase, "CObjectList", 1, 0> {
 public:
  std::vector<CPointer<CBase>> Elements;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  bool HasContent() override { return !Elements.empty(); }
};

}  // namespace QV
