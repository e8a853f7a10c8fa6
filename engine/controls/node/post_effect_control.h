#pragma once

#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"
#include "engine/core/math/vector.h"

namespace QV {

// Animates the variables of a post effect, with a row of keys for each. Frequency and Repeat don't count.
class CPostEffectControl : public Stored<CPostEffectControl, CDataControl, "CPostEffectControl", 1, 1> {
 public:
  struct CVarKey : StoredKey<CVarKey, CTransitionKey, "CPostEffectControl", "CVarKey"> {
    CVector4 afData;

    static void ForEachField(auto visit) { visit(u"afData", &CVarKey::afData); }
  };

  struct CRow {
    std::vector<CVarKey> Keys;  // in the order of their times; without any, the variable stays as it is
    uint32_t LastIndex = 0;
  };

  std::vector<CRow> Rows;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // QV_E_INVALIDARG without a post effect, QV_E_BADFORMAT for one with another number of variables.
  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override;

  Result EvaluateRow(Time time, size_t row, CVector4& value);
};

}  // namespace QV
