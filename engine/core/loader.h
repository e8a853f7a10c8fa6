#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/byte_source.h"
#include "base/files.h"
#include "engine/core/base.h"
#include "engine/core/identifier_table.h"
#include "engine/core/record.h"

namespace QV {

// What a load still knows of an object when its links stand.
class CLoadContext {
 public:
  CLoadContext(Loader& loader, size_t index) : loader(loader), index(index) {}

  // The version at which a level of the object was stored.
  int32_t StoredVersion(const ClassInfo& info) const;
  int32_t FileVersion() const;
  std::u16string SearchDirectory() const;

  LoadAllowance& Allowance() const;

  // The object to which a link of an old layout leads; null when there is none of that class.
  template <typename T>
  T* Find(const CLink<T>& link) const {
    return dynamic_cast<T*>(FindObject(link));
  }

 private:
  CBase* FindObject(const CWeakLink& link) const;

  Loader& loader;
  size_t index;
};

// Reads the object records of one section of a content file, then links them.
class Loader {
 public:
  Loader(std::span<const std::byte> section, int32_t fileVersion, const CIoBuffer& io,
         LoadAllowance& allowance, bool opensLinkedFiles = true);
  ~Loader() { static_cast<void>(linked || LeaveUnlinked()); }
  Loader(const Loader&) = delete;
  Loader& operator=(const Loader&) = delete;

  bool AtEnd() const { return record.cursor == record.end; }
  uint64_t Consumed() const { return static_cast<uint64_t>(record.cursor - section.data()); }

  Result ReadCount(uint32_t& count);

  // A class name or a marker. It stays valid as long as the section.
  Result ReadName(std::string_view& name);

  enum class UnknownClass { Refused, Skipped, Kept };

  // Reads one record, after its class name. Without an object where an unknown class was skipped; where it is
  // kept, the object holds the record as it is stored.
  Result ReadObject(std::string_view className, UnknownClass unknown, CPointer<CBase>& object);

  // How much of the section the last record took.
  float LastShare() const { return lastShare; }

  // Turns the identifiers that the objects' links hold into objects, then lets the objects finish. It goes on
  // behind a failure, so that whatever was read can be used, and answers the first one.
  Result Link();

  // Has every link lead nowhere.
  bool LeaveUnlinked();

  // Either of them can run out of memory. What was read is of no use then.
  bool AreObjectsUsable() const { return linked; }

  // Hands over the objects that nobody owns: links may still lead to them.
  void TakeUnowned(std::vector<CPointer<CBase>>& list);

 private:
  friend class CLoadContext;
  friend class Record;

  struct Entry {
    CPointer<CBase> object;
    uint32_t versions;  // index into versionSets
    bool linked;        // lived before this load
  };
  using LevelVersions = std::vector<Record::LevelVersion>;

  static constexpr uint32_t NO_OBJECT = UINT32_MAX;

  Result ReadFields(CPointer<CBase>& object, uint64_t dataSize);
  void ForgetLastObject();
  uint32_t KeepVersions();
  uint32_t Number(uint64_t identifier);
  bool Identify(uint64_t identifier);
  CBase* Target(size_t number) const;
  void TransferLinks();
  Result FinishObjects();
  void DropAllParts();
  Result RunLater();
  Result RunForAll(Result (CBase::*step)(const CLoadContext&));
  Result TakeApart();

  std::span<const std::byte> section;
  const CIoBuffer& io;
  Record record;
  LoadAllowance& allowance;
  bool opensLinkedFiles;
  FileFinder files;

  std::vector<Entry> objects;                  // as they were read
  IdentifierTable identifiers;                 // of objects and links
  std::vector<uint32_t> targets;               // the object of each identifier, by the identifier's number
  std::vector<LevelVersions> versionSets{{}};  // the first is for objects of the present versions
  std::map<LevelVersions, uint32_t> knownVersions;
  std::vector<std::pair<size_t, std::function<Result(const CLoadContext&)>>> later;

  float lastShare = 0;
  uint32_t lastIdentifier = 0;  // its number
  size_t current = 0;           // the object that is being linked
  bool isReading = false;       // the last object
  bool resolving = true;
  bool linked = false;
};

}  // namespace QV
