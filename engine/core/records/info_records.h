#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "engine/core/records/raw_data.h"

namespace QV {

// A class level that the engine carries without looking into it: it goes back as it came.
struct CarriedLevel {
  int32_t Version = -1;  // the class's own when there is none
  std::vector<std::byte> Content;

  void Transfer(Record& record, const ClassInfo& info);
};

// A record with such a level.
class CCarriedData : public CCustomData {
 public:
  CarriedLevel Level;

  void Transfer(Record& record) override;
};

class CAuthorInfo : public Stored<CAuthorInfo, CCarriedData, "CAuthorInfo", 2, 0> {};
class CExCntData : public Stored<CExCntData, CCarriedData, "CExCntData", 2, 0> {};
class CExternalFileFlag : public Stored<CExternalFileFlag, CCarriedData, "CExternalFileFlag", 1, 0> {};

// Stored under another class's name, which a line break keeps apart.
class CGlue : public Stored<CGlue, CCarriedData, "CGlue", 1, 0> {
 public:
  static constexpr std::string_view STORED_NAME = "CRTSClipControl\n";

  std::string_view StoredName() const override { return STORED_NAME; }
};

// Which program made the content.
class CVersionData : public Stored<CVersionData, CCarriedData, "CVersionData", 2, 0> {
 public:
  std::u16string AppName;
  std::u16string Description;
  uint32_t AppVersion = 0;
  uint32_t DataVersion = 0;

  void Transfer(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// A document as a block of bytes.
class CXmlRawData : public Stored<CXmlRawData, CRawData, "CXmlRawData", 2, 0> {
 public:
  void Transfer(Record& record) override;

 private:
  CarriedLevel level;
};

}  // namespace QV
