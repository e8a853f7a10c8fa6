#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <type_traits>

#include "base/result.h"

namespace QV {

// A counted array of plain values, such as the vertices of a mesh. It changes its size only as a whole.
template <typename T>
class CBuffer {
  static_assert(std::is_trivially_copyable_v<T> && alignof(T) <= alignof(std::max_align_t));

 public:
  using value_type = T;

  CBuffer() = default;
  CBuffer(const CBuffer& other) { CopyFrom(other); }
  CBuffer(CBuffer&& other) noexcept { *this = std::move(other); }
  CBuffer& operator=(const CBuffer& other) {
    if (this != &other) CopyFrom(other);
    return *this;
  }
  CBuffer& operator=(CBuffer&& other) noexcept {
    std::swap(elements, other.elements);
    std::swap(count, other.count);
    return *this;
  }

  // Takes over the source's elements, or zeros without a source. A count of 0 changes nothing.
  Result Set(size_t newCount, const T* source = nullptr) {
    if (newCount == 0) return QV_S_FALSE;
    if (!Overwrite(newCount)) return QV_E_OUTOFMEMORY;
    if (source) std::copy_n(source, count, data());
    else std::fill_n(data(), count, T{});
    return QV_S_OK;
  }

  void Clear() {
    elements.reset();
    count = 0;
  }

  // Makes room for elements that the caller fills at once; until then they hold anything.
  bool Overwrite(size_t newCount) {
    if (newCount != count) {
      Clear();
      elements.reset(
          static_cast<T*>(newCount <= PTRDIFF_MAX / sizeof(T) ? std::malloc(newCount * sizeof(T)) : nullptr));
      if (!elements) return newCount == 0;
      count = newCount;
    }
    return true;
  }

  // Keeps the elements that fit; new ones hold anything. A failure changes nothing.
  bool Resize(size_t newCount) {
    if (newCount == 0) return Overwrite(0);
    void* block = newCount <= PTRDIFF_MAX / sizeof(T) ? std::realloc(data(), newCount * sizeof(T)) : nullptr;
    if (!block) return false;
    static_cast<void>(elements.release());
    elements.reset(static_cast<T*>(block));
    count = newCount;
    return true;
  }

  size_t size() const { return count; }
  bool empty() const { return count == 0; }
  T* data() { return elements.get(); }
  const T* data() const { return elements.get(); }
  T* begin() { return data(); }
  T* end() { return data() + count; }
  const T* begin() const { return data(); }
  const T* end() const { return data() + count; }
  T& operator[](size_t index) { return data()[index]; }
  const T& operator[](size_t index) const { return data()[index]; }

  friend bool operator==(const CBuffer& a, const CBuffer& b) {
    return a.count == b.count && (a.empty() || std::memcmp(a.data(), b.data(), a.count * sizeof(T)) == 0);
  }

 private:
  void CopyFrom(const CBuffer& other) {
    if (other.empty()) Clear();
    else if (Set(other.count, other.data()).Failed()) throw std::bad_alloc();
  }

  struct Free {
    void operator()(T* block) const { std::free(block); }
  };
  std::unique_ptr<T, Free> elements;
  size_t count = 0;
};

}  // namespace QV
