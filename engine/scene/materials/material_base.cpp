#include "engine/scene/materials/material_base.h"

#include "engine/core/record.h"

namespace QV {

void CTexture::TransferFields(Record& record) {
  if (!record.Since(2, 0)) record.Skip<uint8_t>();
}

}  // namespace QV
