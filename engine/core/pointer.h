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

// Lasts while whole objects are copied or assigned. Some members then follow rules of their own, which their
// types name below. Copied or assigned alone, each of them is a value like any other.
class WholeObjects {
 public:
  WholeObjects() : outer(std::exchange(areCopied, true)) {}
  ~WholeObjects() { areCopied = outer; }
  WholeObjects(const WholeObjects&) = delete;
  WholeObjects& operator=(const WholeObjects&) = delete;

  static bool AreCopied() { return areCopied; }

 private:
  static inline constinit thread_local bool areCopied = false;

  const bool outer;
};

// A link that an object keeps when another one is assigned to it: it takes over the other's only where it has
// none.
template <typename T>
class CKeptLink : public CLink<T> {
 public:
  CKeptLink() = default;
  CKeptLink(const CKeptLink&) = default;
  CKeptLink& operator=(const CKeptLink& other) {
    return *this && WholeObjects::AreCopied() ? *this : *this = other.Get();
  }
  CKeptLink& operator=(T* target) {
    this->Set(target);
    return *this;
  }
};

// A member that few objects have: made on its first use, and copied with its object.
template <typename T>
class Rare {
 public:
  Rare() = default;
  Rare(const Rare& other) : value(other.value ? std::make_unique<T>(*other.value) : nullptr) {}
  Rare& operator=(Rare other) noexcept {
    value.swap(other.value);
    return *this;
  }

  explicit operator bool() const { return value != nullptr; }
  T* operator->() const { return value.get(); }
  T& operator*() const { return *value; }
  T& Make(auto&&... arguments) {
    if (!value) value.reset(new T{arguments...});
    return *value;
  }
  void Drop() { value = nullptr; }

 private:
  std::unique_ptr<T> value;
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

enum class WholeCopy { Taken, Anew };
enum class WholeAssignment { Taken, Kept, Anew };

template <typename T, WholeCopy InCopy, WholeAssignment InAssignment, auto... Initial>
struct Ruled : ValueBase<T> {
  using Base = ValueBase<T>;
  using Base::operator=;

  Ruled() : Base(Initial...) {}
  Ruled(const T& value) : Base(value) {}
  Ruled(const Ruled& other) : Ruled() { Take(other, InCopy == WholeCopy::Taken); }
  Ruled& operator=(const Ruled& other) {
    if (InAssignment == WholeAssignment::Anew && WholeObjects::AreCopied()) Base::operator=(Base(Initial...));
    else Take(other, InAssignment == WholeAssignment::Taken);
    return *this;
  }

 private:
  void Take(const Ruled& other, bool withObject) {
    if constexpr (std::is_copy_assignable_v<T>) {
      if (withObject || !WholeObjects::AreCopied()) Base::operator=(other);
    }
  }
};

// A copy of the object gets it, but an assignment leaves it as it is.
template <typename T>
using Unassigned = Ruled<T, WholeCopy::Taken, WholeAssignment::Kept>;

// The other way round: an assignment carries it over, but a copy starts anew.
template <typename T, auto... Initial>
using Uncopied = Ruled<T, WholeCopy::Anew, WholeAssignment::Taken, Initial...>;

// Both start anew.
template <typename T, auto... Initial>
using Renewed = Ruled<T, WholeCopy::Anew, WholeAssignment::Anew, Initial...>;

// It belongs to one object alone: a copy starts anew, and an assignment leaves it as it is.
template <typename T, auto... Initial>
using Personal = Ruled<T, WholeCopy::Anew, WholeAssignment::Kept, Initial...>;

}  // namespace QV
