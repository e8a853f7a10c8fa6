#pragma once

#include <string>

#include "engine/core/math/quaternion.h"
#include "engine/core/records/custom_data.h"
#include "engine/data/character/name_map.h"

namespace QV {

// Where an accessory sits: the bone that it goes to by default, and its offsets by name.
class CAccData : public Stored<CAccData, CCustomData, "CAccData", 2, 5> {
 public:
  struct OffsetTransform {
    CQuaternion Rotation;
    CVector3<float> Translate;
  };

  NameMap<OffsetTransform> OffsetMap;
  std::u16string DefBoneName;
  int32_t ExtraInt = -1;  // only carried
  Unassigned<bool> ActiveIdleMotion = true;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
