#include "engine/core/animation/data_control.h"

#include "engine/core/record.h"

namespace QV {

void CDataControl::Transfer(Record& record) {
  CControl::Transfer(record);
  record.Level(Info);
}

}  // namespace QV
