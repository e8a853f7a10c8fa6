#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <vector>

#include "engine/core/records/custom_data.h"

namespace QV {

// The spring settings of a character's nodes, which it knows by their names.
class CSpringCtrlData : public Stored<CSpringCtrlData, CCustomData, "CSpringCtrlData", 2, 0> {
 public:
  struct ModifyData {
    bool Active = false;
    std::array<std::byte, 3> Padding{};  // goes back as it came
    float MassRatio = 100;
    float SpringRatio = 100;
    float DampRatio = 100;
  };

  struct SpringParams {
    float Gravity = 0;
    float MaxLength = 0;
    float K = 0;
    float Damp = 0;
    float Mass = 0;
    float MaxAngle = 0;
    float NotUsed = 0;
    int32_t MoveActivity = 0;
    int32_t Type = 0;

    void DescribeMembers(CMemberVisitor& visitor);
  };

  struct SpringNodeData {
    std::u16string NodeName;
    ModifyData Modify;
    std::vector<std::u16string> CnntNodeNames;  // of the connected nodes
    std::vector<SpringParams> SpringControlData;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<SpringNodeData> SpringDataList;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
};

}  // namespace QV
