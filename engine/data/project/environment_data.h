#pragma once

#include <string>
#include <vector>

#include "engine/core/math/vector.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// The texture coordinates that a water surface starts with, and its waves.
class CWaterData : public Stored<CWaterData, CCustomData, "CWaterData", 2, 0> {
 public:
  std::vector<CVector3<float>> DefaultUvwData;
  float WaveSize = 1;
  float Speed = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// The texture coordinates that a sky starts with.
class CSkyData : public Stored<CSkyData, CCustomData, "CSkyData", 2, 0> {
 public:
  std::vector<CVector3<float>> DefaultUvwData;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// An object of any class that goes wherever the record's owner goes.
class CLightData : public Stored<CLightData, CCustomData, "CLightData", 1, 0> {
 public:
  CPointer<CBase> HeldObject;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
};

enum class EVariableType : int32_t { VT_Slider };

// The variables that a post effect lets the user set.
class CPostEffectData : public Stored<CPostEffectData, CCustomData, "CPostEffectData", 1, 0> {
 public:
  struct CVariable {
    EVariableType VariableType = EVariableType::VT_Slider;
    std::u16string Display;
    std::vector<float> Params;

    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CVariable> Variables;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
