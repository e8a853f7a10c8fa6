#pragma once

#include <cstddef>
#include <new>
#include <utility>

#include "base/result.h"

namespace QV {

// A CBuffer or a vector that can be given its size alone, as files do it: the elements, all zeros, are made
// when they are first used, and until then neither the array nor a copy of it costs anything. Where they
// can't be made their use throws std::bad_alloc, like a vector that can't grow; Make answers it instead.
template <typename Array>
class Deferred {
 public:
  Deferred& operator=(Array other) {
    Defer(0);
    array = std::move(other);
    return *this;
  }

  // The elements of a count that isn't granted are never made.
  void Defer(size_t count, bool granted = true) {
    array = Array();
    deferred = count;
    refused = !granted;
  }
  bool IsDeferred() const { return deferred && array.empty(); }
  bool IsRefused() const { return refused && IsDeferred(); }

  Result Make() const try {
    Made();
    return QV_S_OK;
  } catch (const std::bad_alloc&) {
    return QV_E_OUTOFMEMORY;
  }

  // For the inspector: empty where the elements can't be made.
  Array* Described() {
    static_cast<void>(Make());
    return &array;
  }

  size_t size() const { return array.empty() ? deferred : array.size(); }
  bool empty() const { return size() == 0; }

  operator Array&() { return Made(); }
  operator const Array&() const { return Made(); }
  auto* data() { return Made().data(); }
  const auto* data() const { return Made().data(); }
  auto* begin() { return data(); }
  auto* end() { return data() + size(); }
  const auto* begin() const { return data(); }
  const auto* end() const { return data() + size(); }
  auto& operator[](size_t index) { return Made()[index]; }
  const auto& operator[](size_t index) const { return Made()[index]; }

  friend bool operator==(const Deferred& a, const Array& b) { return a.Made() == b; }
  friend bool operator==(const Deferred& a, const Deferred& b) { return a.Made() == b.Made(); }

  // As a CBuffer.
  Result Set(size_t count, const typename Array::value_type* source = nullptr) {
    if (count) deferred = 0;
    return array.Set(count, source);
  }
  void Clear() { Defer(0); }

  // As a vector.
  void resize(size_t count) {
    deferred = 0;
    array.resize(count);
  }
  void clear() { Defer(0); }

 private:
  Array& Made() const {
    if (deferred) [[unlikely]]
      MakeElements();
    return array;
  }
  [[gnu::noinline]] void MakeElements() const {
    if (array.empty()) {
      if (refused) throw std::bad_alloc();
      if constexpr (requires { array.resize(deferred); }) array.resize(deferred);
      else if (array.Set(deferred).Failed()) throw std::bad_alloc();
    }
    deferred = 0;
  }

  mutable Array array;
  mutable size_t deferred = 0;
  bool refused = false;
};

}  // namespace QV
