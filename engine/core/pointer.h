#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

namespace QV {

class CBase;

class CBaseListener;

// While a file is read a link may hold, in place of an address, the number under which the loader will know
// its target.
template <typename Address>
class CAnyLink {
 public:
  bool IsPending() const { return reinterpret_cast<uintptr_t>(address) & 1; }
  size_t PendingNumber() const { return reinterpret_cast<uintptr_t>(address) >> 1; }

 protected:
  static Address* Pending(size_t number) { return reinterpret_cast<Address*>(number << 1 | 1); }
  bool IsBound() const { return address && !IsPending(); }

  Address* address = nullptr;
};

// Stands for an object in the weak links to it, and outlives it as long as they do.
struct Anchor {
  CBase* object;  // null once it is gone
  size_t holders = 1;
  std::unique_ptr<std::vector<CBaseListener*>> listeners = {};

  void Release() {
    if (--holders == 0) Free();
  }

 private:
  void Free();
};

// A link to an object that others keep alive. It is null from the moment that the object is gone.
class CWeakLink : public CAnyLink<Anchor> {
 public:
  constexpr CWeakLink() = default;
  explicit inline CWeakLink(CBase* target);
  CWeakLink(const CWeakLink& other) : CAnyLink(other) {
    if (IsBound()) ++address->holders;
  }
  CWeakLink(CWeakLink&& other) noexcept { std::swap(address, other.address); }
  CWeakLink& operator=(CWeakLink other) noexcept {
    std::swap(address, other.address);
    return *this;
  }
  ~CWeakLink() {
    if (IsBound()) address->Release();
  }

  CBase* Object() const { return IsBound() ? address->object : nullptr; }
  explicit operator bool() const { return IsPending() || Object(); }

  void Set(CBase* target) { *this = CWeakLink(target); }
  void SetPending(size_t number) {
    Set(nullptr);
    address = Pending(number);
  }
};

template <typename T>
class CPointer;

template <typename T>
class CLink : public CWeakLink {
 public:
  constexpr CLink() = default;
  CLink(T* target) : CWeakLink(target) {}
  template <std::derived_from<T> U>
  CLink(const CPointer<U>& target) : CWeakLink(target.Get()) {}

  T* Get() const { return static_cast<T*>(Object()); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  operator T*() const { return Get(); }
};

// A link that an object keeps when another one is assigned to it: it takes over the other's only where it has
// none.
template <typename T>
class CKeptLink : public CLink<T> {
 public:
  CKeptLink() = default;
  CKeptLink(const CKeptLink&) = default;
  CKeptLink& operator=(const CKeptLink& other) { return *this ? *this : *this = other.Get(); }
  CKeptLink& operator=(T* target) {
    this->Set(target);
    return *this;
  }
};

// A share in an object: the last one to go deletes it.
class CStrongLink : public CAnyLink<CBase> {
 public:
  constexpr CStrongLink() = default;
  explicit CStrongLink(CBase* target) {
    address = target;
    AddReference();
  }
  CStrongLink(const CStrongLink& other) : CStrongLink(other.address) {}
  CStrongLink(CStrongLink&& other) noexcept { std::swap(address, other.address); }
  CStrongLink& operator=(CStrongLink other) noexcept {
    std::swap(address, other.address);
    return *this;
  }
  ~CStrongLink() { ReleaseReference(); }

  CBase* Object() const { return address; }
  explicit operator bool() const { return address != nullptr; }

  void Set(CBase* target) { *this = CStrongLink(target); }
  void SetPending(size_t number) { *this = CStrongLink(Pending(number)); }

 private:
  inline void AddReference();
  inline void ReleaseReference();
};

template <typename T>
class CPointer : public CStrongLink {
 public:
  constexpr CPointer() = default;
  CPointer(T* target) : CStrongLink(target) {}
  template <typename U>
  requires std::derived_from<U, T> &&(!std::same_as<U, T>)CPointer(const CPointer<U>& other)
      : CStrongLink(other.Get()) {}

  T* Get() const { return static_cast<T*>(Object()); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  operator T*() const { return Get(); }
};

// What an assignment takes out of its target: it lives on until the owner of the list lets go.
using ReleaseList = std::vector<CStrongLink>;

// Keep the answer as a CPointer: a plain pointer doesn't hold the object, which is gone at once.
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

// A number as a class, to derive from.
template <typename T>
struct Scalar {
  T value{};

  Scalar() = default;
  Scalar(T value) : value(value) {}
  Scalar& operator=(T other) {
    value = other;
    return *this;
  }

  operator T&() { return value; }
  operator T() const { return value; }
};
template <typename T>
using ValueBase = std::conditional_t<std::is_scalar_v<T>, Scalar<T>, T>;

// A member that a copy gets, but that an object keeps when another one is assigned to it.
template <typename T>
struct Unassigned : ValueBase<T> {
  using Base = ValueBase<T>;
  using Base::Base;
  using Base::operator=;
  Unassigned() = default;
  Unassigned(const Unassigned&) = default;
  Unassigned& operator=(const Unassigned&) { return *this; }
};

// The other way round: an assignment carries it over, but a copy starts anew.
template <typename T, auto... Initial>
struct Uncopied : ValueBase<T> {
  using Base = ValueBase<T>;
  using Base::operator=;
  Uncopied() : Base(Initial...) {}
  Uncopied(const T& value) : Base(value) {}
  Uncopied(const Uncopied&) : Uncopied() {}
  Uncopied& operator=(const Uncopied&) = default;
};

// Neither: it starts anew in a copy, and in an object that another one is assigned to.
template <typename T, auto... Initial>
struct Renewed : Uncopied<T, Initial...> {
  using Uncopied<T, Initial...>::Uncopied;
  using Uncopied<T, Initial...>::operator=;
  Renewed() = default;
  Renewed(const Renewed&) = default;
  Renewed& operator=(const Renewed&) {
    ValueBase<T>::operator=(ValueBase<T>(Initial...));
    return *this;
  }
};

}  // namespace QV
