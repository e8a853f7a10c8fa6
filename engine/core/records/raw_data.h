#pragma once

#include <span>

#include "engine/core/buffer.h"
#include "engine/core/records/custom_data.h"

namespace QV {

// A named block of bytes.
class CRawData : public Stored<CRawData, CCustomData, "CRawData", 2, 0> {
 public:
  uint32_t ByteSize = 0;  // may be set without there being any bytes
  CBuffer<uint8_t> Bytes;

  Result SetBytes(std::span<const uint8_t> bytes);

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

 protected:
  enum class StorageMode { Plain, Inverted };  // inverted: every bit turned

  virtual StorageMode GetStorageMode() const { return StorageMode::Plain; }
};

}  // namespace QV
