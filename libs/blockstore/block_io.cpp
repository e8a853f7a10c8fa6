#include "libs/blockstore/block_io.h"

#include <algorithm>
#include <cstring>

namespace QV {

Result CBlockIo::CreateBlock(uint32_t length) {
  open = false;
  size = length;
  outputEnd = 0;
  if (handle != 0 && store->GetSize(handle) >= length) return QV_S_FALSE;
  store->MemFree(handle);
  return store->MemAlloc(length, handle) ? QV_S_OK : QV_E_OUTOFMEMORY;
}

Result CBlockIo::OpenBlock(uint32_t block) {
  if (block == 0) return QV_E_INVALIDARG;
  if (block != handle) outputEnd = 0;
  if (outputEnd == 0) size = store->GetSize(block);
  handle = block;
  position = 0;
  open = true;
  return QV_S_OK;
}

Result CBlockIo::Rewind() {
  open = false;
  position = 0;
  return QV_S_OK;
}

Result CBlockIo::Close() {
  return std::exchange(open, false) ? QV_S_OK : QV_S_FALSE;
}

void CBlockIo::Remove() {
  outputEnd = 0;
  open = false;
  store->MemFree(handle);
}

Result CBlockIo::SetOutputInfo(uint64_t length, uint64_t) {
  if (length > UINT32_MAX - position) return QV_E_OUTOFMEMORY;
  const auto end = static_cast<uint32_t>(position + length);
  const uint32_t present = store->GetSize(handle);
  if (handle == 0 || present < end) {
    uint32_t larger = 0;
    if (!store->MemAlloc(end, larger)) return QV_E_OUTOFMEMORY;
    if (present > 0) {
      memcpy(store->MapWindow(larger, 0, present), store->MapWindow(handle, 0, present), present);
    }
    store->MemFree(handle);
    handle = larger;
  }
  size = position;
  outputEnd = end;
  open = true;
  return QV_S_OK;
}

// Hands out the next bytes of the block and moves behind them; a request beyond the end moves to the end.
Result CBlockIo::Advance(uint64_t length, uint32_t end, void*& bytes) {
  if (!open) return QV_E_INVALIDARG;
  if (length > end - std::min(position, end)) {
    position = size;
    return QV_E_FAIL;
  }
  bytes = store->MapWindow(handle, position, length);
  if (!bytes && length > 0) return QV_E_OUTOFMEMORY;
  position += length;
  return QV_S_OK;
}

Result CBlockIo::ReadIn(void* buffer, uint64_t, uint64_t length, CProgress*) {
  void* bytes = nullptr;
  const Result result = Advance(length, size, bytes);
  if (result.Ok() && length > 0) memcpy(buffer, bytes, length);
  return result;
}

Result CBlockIo::WriteOut(const void* buffer, uint64_t length, CProgress*) {
  void* bytes = nullptr;
  const Result result = Advance(length, std::max(size, outputEnd), bytes);
  if (result.Failed() || length == 0) return result;
  memcpy(bytes, buffer, length);
  size = std::max(size, position);
  return result;
}

Result CBlockIo::Skip(uint64_t length) {
  if (!open) return QV_E_INVALIDARG;
  if (length > Left()) return QV_E_FAIL;
  position += length;
  return QV_S_OK;
}

std::span<const std::byte> CBlockIo::Peek() const {
  const uint32_t length = open ? std::min(Left(), windowSize) : 0;
  const void* bytes = store->MapWindow(handle, position, length);
  return {static_cast<const std::byte*>(bytes), bytes ? length : 0};
}

}  // namespace QV
