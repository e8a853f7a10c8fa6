#pragma once

#include <string>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/trees/runtime/sylvrane_wind.h"

namespace QV {

// The wind that the trees of a scene sway in. The engine carries its settings; hosts compute with them.
class CWind : public Stored<CWind, CTamor, "CWind", 2, 0> {
 public:
  Sylvrane::CSylvraneWind Definition;
  std::vector<float> RockAngles;  // one for each leaf angle, like the next; zero after a load
  std::vector<float> RustleAngles;
  Renewed<uint32_t> SaveSize;  // of the text that was last prepared

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result PrepareSave(CProgress*) override;

 private:
  void Read(Record& record);

  Renewed<std::string> prepared;
};

}  // namespace QV
