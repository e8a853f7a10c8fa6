/*
 * Passes two vectors and a strength through a record as fields 5000 to 5006, in one order for
 * reading and writing.
 */
#include "engine/trees/runtime/model/wind_info.h"

namespace Sylvrane {

void SSylGeneralWindInfo::Transfer(CTreeRecord& record) {
  record.Unused(5000, SylVec3{});
  record.Unused(5001, SylVec3{});
  record.Value(5002, m_vWindRockingLimits);
  record.Unused(5003, SylVec3{});
  record.Value(5004, m_vWindRocking);
  record.Value(5005, m_fWindStrength);
  record.Unused(5006, false);
}

}  // namespace Sylvrane
