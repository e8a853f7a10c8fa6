#include "engine/image/codecs/tiff_memory.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace QV {

namespace {

constexpr tmsize_t MOST_MEMORY = tmsize_t{1} << 30;  // for one piece that the file asks for

int Silence(TIFF*, void*, const char*, const char*, va_list) {
  return 1;
}

}  // namespace

TiffHandle TiffMemory::Open() {
  TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
  if (!options) return nullptr;
  TIFFOpenOptionsSetMaxSingleMemAlloc(options, MOST_MEMORY);
  TIFFOpenOptionsSetErrorHandlerExtR(options, Silence, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options, Silence, nullptr);
  TIFF* tiff = TIFFClientOpenExt(
      "", output ? "w" : "r", this, Read, Write, Seek, [](thandle_t) { return 0; }, Size, Map,
      [](thandle_t, void*, toff_t) {}, options);
  TIFFOpenOptionsFree(options);
  return TiffHandle(tiff);
}

tmsize_t TiffMemory::Read(thandle_t self, void* target, tmsize_t length) {
  auto& file = *static_cast<TiffMemory*>(self);
  const uint64_t start = std::min<uint64_t>(file.position, file.input.size());
  const auto count = std::min<uint64_t>(file.input.size() - start, static_cast<uint64_t>(length));
  if (count > 0) std::memcpy(target, file.input.data() + start, count);
  file.position = start + count;
  return static_cast<tmsize_t>(count);
}

// The library goes back to fill in what it didn't know before.
tmsize_t TiffMemory::Write(thandle_t self, void* source, tmsize_t length) try {
  auto& file = *static_cast<TiffMemory*>(self);
  const uint64_t end = file.position + static_cast<uint64_t>(length);
  if (end > file.output->size()) file.output->resize(end);
  std::memcpy(file.output->data() + file.position, source, static_cast<size_t>(length));
  file.position = end;
  return length;
} catch (const std::exception&) {
  return 0;
}

toff_t TiffMemory::Seek(thandle_t self, toff_t offset, int from) {
  auto& file = *static_cast<TiffMemory*>(self);
  const uint64_t start = from == SEEK_SET ? 0 : from == SEEK_CUR ? file.position : Size(self);
  return file.position = start + offset;
}

toff_t TiffMemory::Size(thandle_t self) {
  const auto& file = *static_cast<TiffMemory*>(self);
  return file.output ? file.output->size() : file.input.size();
}

// Saves the library from copying what it reads.
int TiffMemory::Map(thandle_t self, void** base, toff_t* size) {
  const auto& file = *static_cast<TiffMemory*>(self);
  if (file.output) return 0;
  *base = const_cast<std::byte*>(file.input.data());
  *size = file.input.size();
  return 1;
}

}  // namespace QV
