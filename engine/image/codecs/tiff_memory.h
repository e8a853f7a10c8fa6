#pragma once

#include <tiffio.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace QV {

struct CloseTiff {
  void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};
using TiffHandle = std::unique_ptr<TIFF, CloseTiff>;

// A TIFF file in memory, for the library to read or to write. It has to outlive the handle.
class TiffMemory {
 public:
  explicit TiffMemory(std::span<const std::byte> input) : input(input) {}
  explicit TiffMemory(std::vector<std::byte>& output) : output(&output) {}

  // Null when the data is no TIFF file.
  TiffHandle Open();

 private:
  static tmsize_t Read(thandle_t self, void* target, tmsize_t length);
  static tmsize_t Write(thandle_t self, void* source, tmsize_t length);
  static toff_t Seek(thandle_t self, toff_t offset, int from);
  static toff_t Size(thandle_t self);
  static int Map(thandle_t self, void** base, toff_t* size);

  std::span<const std::byte> input;
  std::vector<std::byte>* output = nullptr;
  uint64_t position = 0;
};

}  // namespace QV
