#pragma once

#include <vector>

#include "engine/core/math/vector.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// One expression of a talking face: the weights of its morphs, and how head and jaw stand.
class CTalkTemplate : public Stored<CTalkTemplate, CCustomData, "CTalkTemplate", 1, 2> {
 public:
  std::vector<float> MorphWeight;
  std::vector<float> CustomWeight;
  CVector3<float> Head;
  CVector3<float> Jaw;
  CVector3<float> JawMove;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Templates that belong together; it takes objects of any class.
class CTalkTemplateCollection
    : public Stored<CTalkTemplateCollection, CCustomData, "CTalkTemplateCollection", 1, 1> {
 public:
  std::vector<CPointer<CBase>> Templates;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  bool HasContent() override { return !Templates.empty() || CCustomData::HasContent(); }
};

}  // namespace QV
