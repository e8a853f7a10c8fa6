#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "base/result.h"
#include "engine/core/base.h"
#include "engine/core/load_allowance.h"
#include "engine/core/math/vector.h"
#include "engine/trees/runtime/sylvrane_rt.h"

namespace QV {

// The bytes of a tree's model and the tree that grows from them, which is the same whenever that happens. A
// copy has the model, and grows a tree of its own once its seed and size are chosen.
class TreeModel {
 public:
  std::vector<std::byte> Bytes;  // none without a model

  // Replaces the seed and the size that the model has, as the fields of CTree say. A grown tree is dropped.
  void Choose(int32_t newSeed, float newSize, float newVariance);
  void Drop() { grown = Grown(); }

  // Reads the model, and grows it if the allowance covers that.
  Result Load(LoadAllowance& allowance);

  // Does nothing the second time but give the same answer. QV_E_FILEIO for a model that gives no tree.
  Result Grow();

  // Null and empty until the tree is grown.
  Sylvrane::CSylvraneRT* Runtime() const { return grown.runtime.get(); }
  std::vector<CVector3<float>>& Box() { return grown.box; }

  // As the runtime writes the model of the grown tree; it doesn't have to grow for that.
  Result Save(std::vector<std::byte>& saved);

 private:
  using RuntimePointer = std::unique_ptr<Sylvrane::CSylvraneRT>;

  struct Grown {
    RuntimePointer runtime;
    std::vector<CVector3<float>> box;
    bool impossible = false;
  };

  Result Parse(RuntimePointer& runtime);
  Result Compute(RuntimePointer runtime, LoadAllowance* allowance);

  int32_t seed = 1;
  float size = 0;  // the model's own
  float variance = 0;
  Personal<Grown> grown;
};

}  // namespace QV
