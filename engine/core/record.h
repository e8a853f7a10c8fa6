#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/result.h"
#include "engine/core/base.h"
#include "engine/core/buffer.h"
#include "engine/core/load_allowance.h"
#include "engine/core/time.h"

namespace QV {

class Loader;
class RecordSink;

static_assert(std::endian::native == std::endian::little, "stored values are little-endian");

// What is stored as the bytes that it has in memory.
template <typename T>
concept PlainValue = std::is_trivially_copyable_v<T> && !std::is_pointer_v<T> && !std::same_as<T, bool>;

// Carries an object to and from its stored form. A class names its fields in stored order, in TransferFields,
// and the record does with them what it was made for: measures, writes or reads them, or links them once
// everything is read. The first failure stays, and later calls do nothing, so no class needs checks.
class Record {
 public:
  struct Size {
    uint64_t stored = 0;
    uint64_t arrays = 0;      // the part of it that arrays and texts take
    Result result = QV_S_OK;  // a failure where the object can't be stored as it is
  };
  static Size Measure(CBase& object);

  Record(const Record&) = delete;
  Record& operator=(const Record&) = delete;

  bool Reading() const { return mode == Mode::Reading; }
  bool Writing() const { return mode == Mode::Writing || mode == Mode::Measuring; }
  bool Failed() const { return result.Failed(); }
  Result GetResult() const { return result; }
  void Fail(Result failure);
  void Check(Result step) {
    if (step.Failed()) Fail(step);
  }

  // --- Versions ---

  // Starts a class level. A level that a newer engine wrote fails.
  void Level(const ClassInfo& info);

  // A version that stands before some values without being checked against any.
  int32_t VersionPair();

  // Whether the present level is stored at this version or a later one. What is written, and what is linked,
  // has the version of the class itself.
  bool Since(int32_t major, int32_t minor) const { return version >= major * 100 + minor; }

  // The version at which a level of this object was stored.
  int32_t StoredVersion(const ClassInfo& info) const;
  // Whether a level is being read from a layout older than the one that it is written in. Only then may it be
  // converted in a way that writing doesn't undo: the older revision's present layouts are old ones here.
  bool Upgrades(const ClassInfo& info) const { return Reading() && StoredVersion(info) < info.Version(); }

  int32_t FileVersion() const { return fileVersion; }

  // --- Values ---

  template <PlainValue T>
  void Value(T& value) {
    Bytes(&value, sizeof(T));
  }
  void Value(bool& value);

  // A field that nothing keeps any more; it is written as zeros.
  template <PlainValue T>
  void Skip(size_t count = 1) {
    SkipBytes(count * sizeof(T));
  }
  void SkipBytes(uint64_t count);

  void Text(std::u16string& text);  // below file version 2.00 stored as narrow text
  void Text(std::string& text);

  // All that is left of the object's record.
  void Rest(std::vector<std::byte>& bytes);

  // Bytes in memory that the caller makes; while reading, only once the file is known to have as many.
  void ArrayBytes(void* data, size_t size) {
    if (mode == Mode::Measuring) measured.arrays += size;
    if (size) Bytes(data, size);
  }
  bool Fits(uint64_t count, size_t bytes) const { return bytes == 0 || count <= Left() / bytes; }

  // --- Lists: a count, then the elements. A stored count of 0 leaves the list as it was. ---

  template <PlainValue T>
  void Array(CBuffer<T>& buffer) {
    if (const size_t count = Count(buffer.size(), sizeof(T))) Elements(buffer, count);
  }
  template <PlainValue T>
  void Array(std::vector<T>& list) {
    const size_t count = Count(list.size(), sizeof(T));
    if (Reading() && count) list.resize(count);
    ArrayBytes(list.data(), count * sizeof(T));
  }

  // The elements alone, where their number is known from elsewhere.
  template <PlainValue T>
  void Elements(CBuffer<T>& buffer, size_t count) {
    if (!Reading() && buffer.size() != count) return Fail(QV_E_INVALIDARG);
    if (Reading() && !Fits(count, sizeof(T))) return Fail(QV_E_OUTOFRANGE);
    if (Reading() && !buffer.Overwrite(count)) return Fail(QV_E_OUTOFMEMORY);
    ArrayBytes(buffer.data(), count * sizeof(T));
  }

  // The same behind a flag that says whether they are there.
  template <PlainValue T>
  void OptionalElements(CBuffer<T>& buffer, size_t count) {
    int32_t present = !buffer.empty() && buffer.size() == count;
    Value(present);
    if (present) Elements(buffer, count);
  }

  // Elements that are stored field by field, each in `bytes` bytes at the least.
  template <typename T, typename Transfer>
  void List(std::vector<T>& list, size_t bytes, Transfer transfer) {
    const size_t count = Count(list.size(), bytes);
    if (Reading() && count) list.resize(count);
    for (T& element : list) {
      if (Failed()) return;
      transfer(element);
    }
  }

  // The entries of a map, by their keys. One that a file has twice keeps its later value, or its first.
  enum class Repeated { LaterStays, FirstStays };
  template <typename Map, typename Transfer>
  void Entries(Map& map, size_t bytes, Transfer transfer, Repeated repeated = Repeated::LaterStays) {
    const size_t count = Count(map.size(), bytes);
    if (Reading()) map.clear();
    for (auto& [key, value] : map) {
      typename Map::key_type stored = key;
      transfer(stored, value);
    }
    for (size_t i = 0; Reading() && i < count; ++i) {
      typename Map::key_type key{};
      typename Map::mapped_type value{};
      transfer(key, value);
      if (repeated == Repeated::FirstStays) map.try_emplace(std::move(key), std::move(value));
      else map.insert_or_assign(std::move(key), std::move(value));
    }
  }

  // Values with levels of their own that are no objects. T::Info has the version up to which T can be read,
  // whatever the level.
  template <typename T>
  void Keys(std::vector<T>& keys) {
    List(keys, 12, [this](T& key) { Key(key); });
  }
  template <typename T>
  void Key(T& key) {
    const KeyScope scope(*this, T::Info);
    key.Transfer(*this);
  }
  void KeyLevel(const ClassInfo& info);

  // A time in a layout from before they were whole numbers.
  void FloatTime(Time& time);

  // Times that were stored as floats before the given version of the level.
  void TimeValue(Time& time, int32_t major, int32_t minor) {
    if (Since(major, minor)) Value(time);
    else FloatTime(time);
  }
  void Times(std::vector<Time>& times, int32_t major, int32_t minor);

  // A mask that was a flag before the given version: all of it or nothing.
  void MaskValue(int32_t& mask, int32_t major, int32_t minor);

  // The number of elements: what is read is checked against the bytes that are left, at `bytes` for each.
  // With 0 there may be no bytes behind it: see Deferred, or ask MayAllocate.
  size_t Count(size_t count, size_t bytes);

  // For memory that a file asks for without having the bytes to fill it, where sound files never do.
  bool MayAllocate(uint64_t bytes);

  // The identifier under which the file's links lead to the object.
  void Identity(const CBase& object);

  // --- Links, stored as the identifiers of their targets; old levels have narrow ones ---

  template <typename T>
  void Link(CPointer<T>& link, bool wide = true) {
    TransferLink(link, wide, &IsA<T>);
  }
  template <typename T>
  void Link(CLink<T>& link, bool wide = true) {
    TransferLink(link, wide, &IsA<T>);
  }
  template <typename AnyLink>
  void Links(std::vector<AnyLink>& links, bool wide = true) {
    List(links, wide ? 8 : 4, [&](AnyLink& link) { Link(link, wide); });
  }

  // --- Reading ---

  LoadAllowance& Allowance() const;

  // The level has a layout that the engine doesn't know: the record counts as one of an unknown class.
  void UnknownLayout() { Fail(QV_E_UNKNOWNCLASS); }

  // Runs when all links of the file stand, before ResolveReferences: for old layouts whose fields have no
  // place in the object. The links that it needs are read with Link into variables that it keeps.
  void Later(std::function<Result(const CLoadContext&)> work);

  // An object that lives already takes the place of the one that is being read.
  void Replace(CBase* living);

  // Whether files that the content refers to may be looked for and opened, and the folder to look in.
  bool OpensLinkedFiles() const;
  std::u16string SearchDirectory() const;

  // The path of such a file as the system spells it; empty when it leads nowhere.
  std::u16string FindFile(std::u16string_view path) const;

 private:
  friend class CLoadContext;
  friend class Loader;
  friend class RecordSink;

  enum class Mode : uint8_t { Measuring, Writing, Reading, Linking, Failed };
  using ClassTest = bool (*)(CBase*);

  // Keys carry versions of their own, then the object's level goes on.
  class KeyScope {
   public:
    KeyScope(Record& record, const ClassInfo& info)
        : record(record), outerVersion(record.version), outerLimit(record.keyLimit) {
      record.keyLimit = &info;
    }
    ~KeyScope() {
      record.version = outerVersion;
      record.keyLimit = outerLimit;
    }

   private:
    Record& record;
    int32_t outerVersion;
    const ClassInfo* outerLimit;
  };

  struct LevelVersion {
    const ClassInfo* info;
    int32_t version;
    auto operator<=>(const LevelVersion&) const = default;
  };

  Record(Mode mode, int32_t fileVersion) : mode(mode), fileVersion(fileVersion) {}

  template <typename T>
  static bool IsA(CBase* object) {
    if constexpr (std::same_as<T, CBase>) return true;
    else return dynamic_cast<T*>(object) != nullptr;
  }

  uint64_t Left() const { return static_cast<uint64_t>(end - cursor); }

  [[gnu::always_inline]] void Bytes(void* data, size_t size) {  // so that a value is one move
    if (mode == Mode::Reading) {
      if (size > Left()) return Fail(QV_E_OUTOFRANGE);
      std::memcpy(data, cursor, size);
      cursor += size;
    } else if (mode == Mode::Writing) {
      Write(data, size);
    } else if (mode == Mode::Measuring) {
      measured.stored += size;
    }
  }
  void Write(const void* data, size_t size);

  void ReadVersion(int32_t limit);
  template <typename AnyLink>
  void TransferAnyLink(AnyLink& link, bool wide, ClassTest test);
  void TransferLink(CStrongLink& link, bool wide, ClassTest test);
  void TransferLink(CWeakLink& link, bool wide, ClassTest test);
  uint64_t TransferIdentifier(uint64_t identifier, bool wide);

  Mode mode;
  Result result = QV_S_OK;
  int32_t fileVersion;
  int32_t version = 0;                  // of the present level
  const ClassInfo* keyLimit = nullptr;  // the class of the key that is being read
  Size measured;

  // Reading: the bytes from here to the end of the section.
  const std::byte* cursor = nullptr;
  const std::byte* end = nullptr;
  const std::byte* recordEnd = nullptr;  // null when the file doesn't say it
  std::vector<LevelVersion> levels;      // those of this object

  Loader* loader = nullptr;
  RecordSink* sink = nullptr;
};

}  // namespace QV
