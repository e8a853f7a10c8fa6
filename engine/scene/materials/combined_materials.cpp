#include "engine/scene/materials/combined_materials.h"

#include <algorithm>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

std::vector<CMaterialBase*> CCombinedMaterial::GetIngredients() const {
  std::vector<CMaterialBase*> ingredients;
  Walk walk(Walk::Started);
  for (const CPointer<CBase>& part : GetMaterials()) walk.Start(part);
  while (CBase* object = walk.Next()) {
    if (const auto* combined = dynamic_cast<CCombinedMaterial*>(object)) {
      for (const CPointer<CBase>& part : combined->GetMaterials()) walk.Start(part);
    } else if (auto* material = dynamic_cast<CMaterialBase*>(object)) {
      ingredients.push_back(material);
    }
  }
  return ingredients;
}

void CCombinedMaterial::Invalidate() {
  for (CMaterialBase* material : GetIngredients()) material->Invalidate();
}

void CCombinedMaterial::Validate() {
  for (CMaterialBase* material : GetIngredients()) material->Validate();
}

bool CCombinedMaterial::IsValid() const {
  return std::ranges::all_of(GetIngredients(), &CMaterialBase::IsValid);
}

void CCombinedMaterial::ListDataControlled(DataCollector& collector) {
  CMaterial::ListDataControlled(collector);
  collector.EnterAll(GetMaterials());
}

void CMultiMaterial::TransferFields(Record& record) {
  if (!record.Since(2, 0)) record.Skip<uint8_t>();
  record.Links(SubMaterials, record.Since(2, 1));
}

void CMultiMaterial::ForEachPart(Parts& parts) {
  CMaterial::ForEachPart(parts);
  parts.Own(SubMaterials);
}

void CBlendMaterial::TransferFields(Record& record) {
  if (!record.Since(2, 0)) record.Skip<uint8_t>();
  record.Value(Blend);
  record.Link(BlendMask, record.Since(2, 1));
  record.Link(Material0, record.Since(2, 1));
  record.Link(Material1, record.Since(2, 1));
}

void CBlendMaterial::ForEachPart(Parts& parts) {
  CMaterial::ForEachPart(parts);
  parts.Own(BlendMask);
  parts.Own(Material0);
  parts.Own(Material1);
}

void CBlendMaterial::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Blend", &Blend);
}

}  // namespace QV
