/*
 * Carries the five floor settings between the struct and a model, each under its own token.
 */
#include "engine/trees/runtime/model/floor_info.h"

namespace Sylvrane {

void SSylFloorInfo::Transfer(CTreeRecord& record) {
  record.Value(27002, m_bFloor);
  record.Value(27003, m_fFloorHeight);
  record.Value(27004, m_nFloorLevel);
  record.Value(27005, m_fFloorExponent);
  record.Value(27006, m_fFloorScale);
}

}  // namespace Sylvrane
