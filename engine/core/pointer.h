#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>
#include <vector>

namespace QV {

class CBase;

// The place where an object is linked. While a file is read it may hold, in place of the object, the number
// under which the loader will know it.
class CAnyLink {
 public:
  CBase* Object() const { return object; }
  bool IsPending() const { return reinterpret_cast<uintptr_t>(object) & 1; }
  size_t PendingNumber() const { return reinterpret_cast<uintptr_t>(object) >> 1; }

  explicit operator bool() const { return object != nullptr; }

 protected:
  constexpr CAnyLink() = default;
  constexpr explicit CAnyLink(CBase* object) : object(object) {}
  CAnyLink(const CAnyLink&) = default;
  CAnyLink& operator=(const CAnyLink&) = default;
  ~CAnyLink() = default;

  static CBase* Pending(size_t number) { return reinterpret_cast<CBase*>(number << 1 | 1); }

  CBase* object = nullptr;
};

// A link to an object that others keep alive.
class CWeakLink : public CAnyLink {
 public:
  void Set(CBase* target) { object = target; }
  void SetPending(size_t number) { object = Pending(number); }

 protected:
  using CAnyLink::CAnyLink;
};

template <typename T>
class CPointer;

template <typename T>
class CLink : public CWeakLink {
 public:
  constexpr CLink() = default;
  constexpr CLink(T* target) : CWeakLink(target) {}
  template <std::derived_from<T> U>
  CLink(const CPointer<U>& target) : CWeakLink(target.Get()) {}

  T* Get() const { return static_cast<T*>(object); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  operator T*() const { return Get(); }
};

// A share in an object: the last one to go deletes it.
class CStrongLink : public CAnyLink {
 public:
  constexpr CStrongLink() = default;
  explicit CStrongLink(CBase* target) : CAnyLink(target) { AddReference(target); }
  CStrongLink(const CStrongLink& other) : CStrongLink(other.object) {}
  CStrongLink(CStrongLink&& other) noexcept : CAnyLink(std::exchange(other.object, nullptr)) {}
  CStrongLink& operator=(CStrongLink other) noexcept {
    std::swap(object, other.object);
    return *this;
  }
  ~CStrongLink() { ReleaseReference(object); }

  void Set(CBase* target) { *this = CStrongLink(target); }
  void SetPending(size_t number) { *this = CStrongLink(Pending(number)); }

 private:
  static inline void AddReference(CBase* target);
  static inline void ReleaseReference(CBase* target);
};

template <typename T>
class CPointer : public CStrongLink {
 public:
  constexpr CPointer() = default;
  CPointer(T* target) : CStrongLink(target) {}
  template <typename U>
  requires std::derived_from<U, T> &&(!std::same_as<U, T>)CPointer(const CPointer<U>& other)
      : CStrongLink(other.Get()) {}

  T* Get() const { return static_cast<T*>(object); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  operator T*() const { return Get(); }
};

// What an assignment takes out of its target: it lives on until the owner of the list lets go.
using ReleaseList = std::vector<CStrongLink>;

template <typename T, typename... Arguments>
CPointer<T> MakeObject(Arguments&&... arguments) {
  return CPointer<T>(new T(std::forward<Arguments>(arguments)...));
}

// A member that belongs to one object alone: copying the object leaves it out.
template <typename T>
struct Personal {
  T value{};

  Personal() = default;
  Personal(const T& value) : value(value) {}
  Personal(const Personal&) {}
  Personal& operator=(const Personal&) { return *this; }
  Personal& operator=(const T& other) {
    value = other;
    return *this;
  }

  operator T&() { return value; }
  operator const T&() const { return value; }
};

// A member that a copy gets, but that an object keeps when another one is assigned to it.
template <typename T>
struct Unassigned : T {
  using T::T;
  using T::operator=;
  Unassigned() = default;
  Unassigned(const Unassigned&) = default;
  Unassigned& operator=(const Unassigned&) { return *this; }
};

template <typename T>
requires std::is_scalar_v<T>
struct Unassigned<T> {
  T value;

  Unassigned(T value) : value(value) {}
  Unassigned(const Unassigned&) = default;
  Unassigned& operator=(const Unassigned&) { return *this; }
  Unassigned& operator=(T other) {
    value = other;
    return *this;
  }

  operator T&() { return value; }
  operator T() const { return value; }
};

}  // namespace QV
