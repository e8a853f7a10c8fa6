#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "base/byte_source.h"
#include "base/progress.h"
#include "engine/core/base.h"
#include "engine/core/buffer.h"
#include "engine/core/load_allowance.h"

namespace QV {

class CValueStream;
class Loader;

// Reads and writes content files. It holds what a load brought and what a save writes: a thumbnail, two lists
// of small records and the roots of the scene's objects. Objects that nobody owns, but that others link to,
// live until the next Load or Reset.
class CStream {
 public:
  // Which sections a load reads and a save writes. A load of a file from before 3.01 needs those that lie
  // ahead of the wanted one, too.
  enum Sections : uint32_t {
    HeaderOnly = 1,  // passes over the sections by their sizes
    Thumbnail = 2,
    RecordList = 4,
    ExtendInfoList = 8,
    Objects = 16,
    RawObjects = 32,  // kept as bytes, for writing back; only files of the present version can have it
  };

  // Where records of unknown classes are let pass: the same bits as for the sections. In the lists and for
  // the thumbnail they are kept and written back as they were; a scene does without them.
  using SkipOptions = uint32_t;

  CStream() = default;
  CStream(const CStream&) = delete;
  CStream& operator=(const CStream&) = delete;

  // Neither is owned. What a load keeps raw lies in the source's memory, when it has any: it has to stay
  // until the next Load or Reset.
  void SetIo(CIoBuffer* source) { io = source; }
  void SetProgress(CProgress* sink) { progress = sink; }

  // When off, a load neither opens nor looks for the pictures and videos that the content names: they count
  // as missing.
  void SetOpensLinkedFiles(bool opens) { opensLinkedFiles = opens; }

  Result Load(SkipOptions skipUnknown, uint32_t sections, CProgress* loadProgress = nullptr);

  // What a load would refuse fails here too, before anything is written.
  Result Save(uint32_t sections);
  Result GetSaveSize(uint32_t& size);  // room for everything: a save can write less

  int32_t GetVersion() const { return version; }  // of the file that was read last

  void SetThumbnail(CBase* object) { thumbnail = object; }
  CBase* GetThumbnail() const { return thumbnail; }

  void AddRecord(CBase* object) { records.push_back(object); }
  void RemoveRecord(CBase* object) { RemoveFirst(records, object); }
  CBase* GetRecord(uint32_t index) const { return At(records, index); }
  uint32_t GetRecordCount() const { return static_cast<uint32_t>(records.size()); }
  void ClearRecords() { records.clear(); }

  void AddExtendInfo(CBase* object) { extendInfo.push_back(object); }
  void RemoveExtendInfo(CBase* object) { RemoveFirst(extendInfo, object); }
  Result RemoveExtendInfoAt(uint32_t index);
  CBase* GetExtendInfo(uint32_t index) const { return At(extendInfo, index); }
  uint32_t GetExtendInfoCount() const { return static_cast<uint32_t>(extendInfo.size()); }

  Result AddRoot(CBase* object);
  Result SetRoot(uint32_t index, CBase* object);
  Result RemoveRoot(CBase* object);
  CBase* GetRoot(uint32_t index) const { return At(roots, index); }
  uint32_t GetRootCount() const { return static_cast<uint32_t>(roots.size()); }
  bool IsRoot(const CBase* object) const;

  // Lets go of the roots and the raw objects. The thumbnail and the lists stay.
  void Reset();

  // Values that callers keep with the content; the stream only carries them.
  void AppendIdValue(ObjectID identifier, int32_t value) { idValues[identifier].push_back(value); }
  std::map<ObjectID, std::vector<int32_t>>& GetIdValueMap() { return idValues; }
  void SetUserValue(uint64_t value) { userValue = value; }
  uint64_t GetUserValue() const { return userValue; }

 private:
  using ObjectList = std::vector<CPointer<CBase>>;
  struct SaveList;
  struct SavePlan;

  static constexpr std::string_view MAGIC = "_QVKest";

  static CBase* At(const ObjectList& list, uint32_t index) {
    return index < list.size() ? list[index].Get() : nullptr;
  }
  static bool RemoveFirst(ObjectList& list, const CBase* object);

  Result ReadHeader(CValueStream& values);
  Result LoadSections(CValueStream& values, SkipOptions skip, uint32_t sections, CProgress* report);
  Result LoadSection(uint32_t section, std::span<const std::byte> bytes, bool skip, CProgress* report);
  Result LoadOldFile(std::span<const std::byte> bytes, SkipOptions skip, uint32_t sections);
  Result LoadThumbnail(Loader& loader, bool skip);
  Result LoadList(Loader& loader, bool skip, ObjectList& list);
  Result LoadObjects(Loader& loader, bool skip, CProgress* report);
  Result ReadObjects(Loader& loader, bool skip, CProgress* report);

  CIoBuffer* io = nullptr;
  CProgress* progress = nullptr;
  int32_t version = 301;
  bool opensLinkedFiles = true;
  LoadAllowance allowance{0};  // of the present load
  CPointer<CBase> thumbnail;
  ObjectList records;
  ObjectList extendInfo;
  ObjectList roots;
  ObjectList unowned;  // loaded objects that only plain links lead to
  std::span<const std::byte> rawObjects;
  CBuffer<std::byte> ownRawObjects;  // where the source had them not in memory
  std::map<ObjectID, std::vector<int32_t>> idValues;
  uint64_t userValue = 0;
};

}  // namespace QV
