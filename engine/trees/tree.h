#pragma once

#include <array>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/trees/tree_model.h"

namespace QV {

// A kind of tree, which instances place in a scene. It grows from its model in the load, as far as the
// allowance goes, or else when it is first used.
class CTree : public Stored<CTree, CTamor, "CTree", 2, 1> {
 public:
  // These three shape the tree when it is loaded or copied. An assignment gives the shape as it is.
  int32_t Seed = 1;  // 1 keeps that of the model, and 0 asks for a new one
  float Size = -1;   // where either is negative, the model's own hold
  float SizeVariance = -1;
  std::array<CPointer<CBase>, 10> SubObjects;  // whatever a host keeps with the tree
  Renewed<uint32_t> SaveSize;                  // of the model that was last prepared

  CTree() = default;
  CTree(const CTree& other);
  CTree& operator=(const CTree& other);

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result PostLoad(const CLoadContext& context) override;
  Result PrepareSave(CProgress*) override;

  // QV_E_FILEIO for a model that gives no tree.
  Result Grow() { return model.Grow(); }
  bool IsGrown() const { return model.Runtime() != nullptr; }

  // Both grow the tree; they are null or empty where that fails.
  Sylvrane::CSylvraneRT* GetRuntimeTree();
  const std::vector<CVector3<float>>& GetBox();  // its eight corners

 private:
  void CopyFields(const CTree& other);

  TreeModel model;
  Renewed<std::vector<std::byte>> prepared;
};

}  // namespace QV
