#pragma once

#include <string>
#include <vector>

#include "engine/core/records/custom_value.h"
#include "engine/core/records/raw_data.h"

namespace QV {

enum class EScriptType : int32_t {
  ST_Invalid = -2,
  ST_NotSet = -1,
  ST_Variable,
  ST_Aml,
  ST_Script,
  ST_AppUI,
  ST_DataConverter
};

// Scripts as bytes, with what they refer to. The engine carries them and runs none.
class CLuaRawData : public Stored<CLuaRawData, CRawData, "CLuaRawData", 1, 4> {
 public:
  Unassigned<CPointer<CBase>> ExtraObject;
  Unassigned<std::vector<CPointer<CBase>>> ExtraObjects;
  std::vector<std::string> Strings;
  std::vector<CCustomValue> Values;
  std::vector<CPointer<CBase>> LinkedObjects;
  std::vector<uint32_t> FileStart;  // of each script, whose type stands at the same place
  std::vector<EScriptType> Type;
  bool ForceSecret = false;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Values.empty() || CRawData::HasContent(); }

 protected:
  Result RemapReferences(const PointerMap& map) override;
  StorageMode GetStorageMode() const override { return StorageMode::Inverted; }
};

}  // namespace QV
