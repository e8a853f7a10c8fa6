#include "engine/scene/materials/material_base.h"

#include "engine/core/record.h"

namespace QV {

void CMaterialBase::Transfer(Record& record) {
  CTamor::Transfer(record);
  record.Level(Info);
}

void CTexture::Transfer(Record& record) {
  CMaterialBase::Transfer(record);
  record.Level(Info);
  if (!record.Since(2, 0)) record.Skip<uint8_t>();
}

void CMaterial::Transfer(Record& record) {
  CMaterialBase::Transfer(record);
  record.Level(Info);
}

}  // namespace QV
