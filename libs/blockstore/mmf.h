#pragma once

#include <cstdint>
#include <string_view>

#pragma GCC visibility push(default)

namespace QV {

// Names a block: bits 31-30 its storage directory, 29-16 the mapping object's slot + 1, 15-0 the first block
// + 1. 0 is no block, and no value up to 65,536 ever is one.
using CMmfHandle = uint32_t;

// Large byte blocks outside the heap, in temporary files that are mapped into memory. Keep the handle, and
// Map the block while you use its bytes. Any thread may call. A handle that names no block answers null, 0 or
// nothing. After a fork, a child's new blocks and what it writes are its own; the older ones it can read for
// as long as its parent keeps them.
class CMmf {
 public:
  // There are four storage directories, 0 to 3; a block goes to the first that has room. The settings apply
  // to the files made from now on; a limit of 0 bytes is none. False for an empty name or the folder for
  // temporary files.
  static bool SetDirectory(int index, std::u16string_view prefix, std::u16string_view directory,
                           uint32_t limit);

  // The directory's name, cut to a buffer of size units with its terminator.
  static void QueryDirectoryString(int index, char16_t* buffer, uint32_t size);

  // Of any folder: how many files end in ".tmp", and their removal, with the folder when it's empty then.
  // Files that a living store uses stay.
  static int GetDirectoryMMFQuantity(std::u16string_view directory);
  static void DeleteMMFDirectory(std::u16string_view directory);

  // A block of at least size bytes. With mapNow it's mapped at once, as by Map, and view receives the
  // address.
  static bool MemAlloc(uint32_t size, CMmfHandle& handle, bool mapNow = false, uint8_t** view = nullptr);
  static void MemFree(CMmfHandle& handle);

  // Map and UnMap go in pairs; GetRefCount tells how many are open.
  static void* Map(CMmfHandle handle);
  static void UnMap(CMmfHandle handle);
  static int32_t GetRefCount(CMmfHandle handle);

  // A part of a block; null when it reaches beyond the end. It isn't counted.
  static void* MapWindow(CMmfHandle handle, uint32_t offset, uint32_t size);
  static void UnMapWindow(CMmfHandle handle, void* view, uint32_t size);

  // What the block holds, which may be more than was asked for.
  static uint32_t GetSize(CMmfHandle handle);

  static uint32_t GetPageSize();
  static uint32_t GetBlockSize(uint32_t size);  // raised to whole pages
};

}  // namespace QV

#pragma GCC visibility pop
