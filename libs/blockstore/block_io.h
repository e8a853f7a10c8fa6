#pragma once

#include <cstdint>
#include <span>

#include "base/byte_source.h"
#include "libs/blockstore/block_store.h"
#include "libs/blockstore/smart_map.h"

#pragma GCC visibility push(default)

namespace QV {

// Reads and writes one block of a store. The block isn't the stream's own: it stays when the stream goes. A
// stream has to be open, after Open or SetOutputInfo, for its bytes to be reached.
class CBlockIo : public CIoBuffer {
 public:
  bool IsBufferEnd() const override { return position == size; }

  // Makes room for so many bytes from the position on. That may move what is there to a larger block. The
  // stream then ends with the last byte written, also when it opens its block again.
  Result SetOutputInfo(uint64_t length, uint64_t largestPiece) override;

  uint64_t GetSize() const override { return size; }
  uint64_t GetRemainingSize() const override { return 0; }  // not known to these streams
  Result ReadIn(void* buffer, uint64_t bufferSize, uint64_t length, CProgress* progress = nullptr) override;
  Result WriteOut(const void* buffer, uint64_t length, CProgress* progress = nullptr) override;
  Result Skip(uint64_t length) override;
  std::span<const std::byte> Peek() const override;  // at most a window

  Result Close();  // QV_S_FALSE when it wasn't open
  void Remove();   // frees the block
  void Reset() { position = 0; }
  void SetWindowSize(uint32_t length) { windowSize = length ? length : DEFAULT_WINDOW_SIZE; }

  uint32_t& Index() { return position; }
  uint32_t& Size() { return size; }
  uint32_t& Handle() { return handle; }

 protected:
  explicit CBlockIo(BlockStore* store) : store(store) {}

  // Sees to a block of at least this size, empty if it's new; QV_S_FALSE when the present one will do.
  Result CreateBlock(uint32_t length);
  Result OpenBlock(uint32_t block);
  Result Rewind();  // and close

  BlockStore* store;
  uint32_t handle = 0;
  uint32_t position = 0;
  uint32_t size = 0;
  uint32_t outputEnd = 0;  // as it was announced; 0 when there was no output to this block
  uint32_t windowSize = DEFAULT_WINDOW_SIZE;
  bool open = false;

 private:
  uint32_t Left() const { return size > position ? size - position : 0; }
  Result Advance(uint64_t length, uint32_t end, void*& bytes);
};

}  // namespace QV

#pragma GCC visibility pop
