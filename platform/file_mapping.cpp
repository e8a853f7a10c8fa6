#include "platform/file_mapping.h"

#include <sys/mman.h>

namespace QV {

FileMapping::FileMapping(const File& file, size_t size) : size(size) {
  void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file.Descriptor(), 0);
  if (memory == MAP_FAILED) return;
  data = static_cast<std::byte*>(memory);
  madvise(memory, size, MADV_HUGEPAGE);  // far fewer page faults, where the file system can do it
}

FileMapping::~FileMapping() {
  if (data) munmap(data, size);
}

// Made elsewhere and then moved into place: a failure leaves the mapping as it was.
void FileMapping::MakePrivate(const File& file) {
  void* made = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_NORESERVE, file.Descriptor(), 0);
  if (made != MAP_FAILED) mremap(made, size, size, MREMAP_MAYMOVE | MREMAP_FIXED, data);
}

}  // namespace QV
