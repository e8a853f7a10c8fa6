#pragma once

#include <vector>

#include "engine/scene/materials/material_base.h"

namespace QV {

// The base of materials that are made of others, and are valid while all of these are.
class CCombinedMaterial : public CMaterial {
 public:
  void Invalidate() override;
  void Validate() override;
  bool IsValid() const override;
  void ListDataControlled(DataCollector& collector) override;

 protected:
  virtual std::vector<CPointer<CBase>> GetMaterials() const = 0;

 private:
  // All materials below this one that are not combined themselves, each once.
  std::vector<CMaterialBase*> GetIngredients() const;
};

// Materials for the parts of a surface, which know theirs by its place in the list. Places can be empty.
class CMultiMaterial : public Stored<CMultiMaterial, CCombinedMaterial, "CMultiMaterial", 2, 1> {
 public:
  std::vector<CPointer<CBase>> SubMaterials;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  bool HasContent() override { return !SubMaterials.empty() || CMaterial::HasContent(); }

 protected:
  std::vector<CPointer<CBase>> GetMaterials() const override { return SubMaterials; }
};

// A mixture of two materials, everywhere the same or as a mask says.
class CBlendMaterial : public Stored<CBlendMaterial, CCombinedMaterial, "CBlendMaterial", 2, 1> {
 public:
  float Blend = 0;
  CPointer<CBase> BlendMask;
  CPointer<CBase> Material0;
  CPointer<CBase> Material1;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

 protected:
  std::vector<CPointer<CBase>> GetMaterials() const override { return {Material0, Material1}; }
};

}  // namespace QV
