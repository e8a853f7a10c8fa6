/*
 * Reads object records front to back out of one section and joins them in a second pass.
 * ReadObject creates an object by class name and lets it pull its fields from the shared Record;
 * identifiers become small numbers, through which targets leads to an object's index. Links can
 * name objects further on, so they are resolved only after reading: Link transfers each new object
 * again in linking mode, runs the queued work, checks the structure and lets the objects finish.
 * If linked isn't set by then, the destructor calls LeaveUnlinked, which sends the links nowhere.
 */
#include "engine/core/loader.h"

#include <algorithm>
#include <new>

#include "engine/core/class_factory.h"
#include "engine/core/parts.h"
#include "engine/core/structure.h"
#include "engine/core/unknown_record.h"

namespace QV {
namespace {

// The older revision has a class of its own under this name, which stores nothing but a link: behind its
// version, that is all that is left of the record.
bool IsOlderTerrain(std::string_view className, int32_t version, std::ptrdiff_t left) {
  return className == "CHeightMap" && ((version == 201 && left == 8) || (version == 200 && left == 4));
}

}  // namespace

int32_t CLoadContext::StoredVersion(const ClassInfo& info) const {
  // Set 0 is empty and stands for objects stored wholly at present versions, so for them the loop
  // finds nothing and the class's own version is the answer.
  for (const Record::LevelVersion& level : loader.versionSets[loader.objects[index].versions]) {
    if (level.info == &info) return level.version;
  }
  return info.Version();
}

int32_t CLoadContext::FileVersion() const {
  return loader.record.FileVersion();
}

std::u16string CLoadContext::SearchDirectory() const {
  return loader.record.SearchDirectory();
}

LoadAllowance& CLoadContext::Allowance() const {
  return loader.allowance;
}

CBase* CLoadContext::FindObject(const CWeakLink& link) const {
  return link.IsPending() ? loader.Target(link.PendingNumber()) : link.Object();
}

Loader::Loader(std::span<const std::byte> section, int32_t fileVersion, const CIoBuffer& io,
               LoadAllowance& allowance, bool opensLinkedFiles)
    : section(section),
      io(io),
      record(Record::Mode::Reading, fileVersion),
      allowance(allowance),
      opensLinkedFiles(opensLinkedFiles) {
  record.cursor = section.data();
  record.end = section.data() + section.size();
  record.loader = this;
}

Result Loader::ReadCount(uint32_t& count) {
  record.Value(count);
  return record.GetResult();
}

Result Loader::ReadName(std::string_view& name) {
  uint32_t length = 0;
  record.Value(length);
  if (record.Failed()) return record.GetResult();
  // Checked before the view is made, because the name points into the section and isn't copied.
  if (length > record.Left()) return QV_E_OUTOFRANGE;
  name = {reinterpret_cast<const char*>(record.cursor), length};
  record.cursor += length;
  return QV_S_OK;
}

Result Loader::ReadObject(std::string_view className, UnknownClass unknown, CPointer<CBase>& object) {
  uint32_t size = 0;
  // Records before file version 200 carry no size. It stays 0, and an unknown class then can't be
  // stepped over.
  if (record.fileVersion >= 200) record.Value(size);
  if (record.Failed()) return record.GetResult();
  lastShare = static_cast<float>(size) / static_cast<float>(section.size());

  if (const ClassCreator create = GetClassFactoryMap().Find(className)) {
    const std::byte* start = record.cursor;
    object = CPointer<CBase>(create());
    const Result result = ReadFields(object, size);
    const bool isOlder = result == QV_E_VERSION && record.recordEnd &&
                         IsOlderTerrain(className, record.version, record.recordEnd - record.cursor);
    if (result != QV_E_UNKNOWNCLASS && !isOlder) return result;
    object = nullptr;
    if (record.cursor - start > int64_t{size}) return QV_E_UNKNOWNCLASS;  // its size can't lead to the next
    ForgetLastObject();
    // Back to the first byte behind the size, with the failure cleared, so that the record can be
    // skipped or kept whole below.
    record.cursor = start;
    record.mode = Record::Mode::Reading;
    record.result = QV_S_OK;
  }
  if (unknown == UnknownClass::Refused || size == 0) return QV_E_UNKNOWNCLASS;
  if (size > record.Left()) return QV_E_OUTOFRANGE;
  if (unknown == UnknownClass::Kept)
    object = MakeObject<CUnknownRecord>(className, std::span(record.cursor, size));
  record.cursor += size;
  return QV_S_OK;
}

Result Loader::ReadFields(CPointer<CBase>& object, uint64_t dataSize) {
  // The entry has to exist before the transfer, since Identify gives an identifier to the last
  // entry.
  objects.push_back({object, 0, false});
  record.levels.clear();
  record.recordEnd = dataSize && dataSize <= record.Left() ? record.cursor + dataSize : nullptr;
  isReading = true;
  object->Transfer(record);
  // Here isReading stays true, which tells TransferLinks to forget the half-read object first.
  if (record.Failed()) return record.GetResult();
  objects.back().versions = KeepVersions();
  isReading = false;
  object = objects.back().object;  // an object that lives already may have taken its place
  return QV_S_OK;
}

// As if its record had never been read.
void Loader::ForgetLastObject() {
  isReading = false;
  if (!objects.back().linked) DropParts(*objects.back().object);  // its links lead nowhere yet
  objects.pop_back();
  // After the pop, objects.size() is the dropped object's index. The last identifier may still be
  // an earlier object's, if this one failed before giving its own, and that target must stay.
  if (lastIdentifier < targets.size() && targets[lastIdentifier] == objects.size())
    targets[lastIdentifier] = NO_OBJECT;
  while (!later.empty() && later.back().first == objects.size()) later.pop_back();
}

uint32_t Loader::KeepVersions() {
  const auto isPresent = [](const Record::LevelVersion& level) {
    return level.version == level.info->Version();
  };
  if (std::ranges::all_of(record.levels, isPresent)) return 0;
  // Objects with equal levels share one set. The first differing set gets index 1, and a later
  // object with the same levels gets 1 again.
  const auto [entry, isNew] = knownVersions.try_emplace(record.levels, versionSets.size());
  if (isNew) versionSets.push_back(record.levels);
  return entry->second;
}

uint32_t Loader::Number(uint64_t identifier) {
  const uint32_t number = identifiers.Number(identifier);
  // Numbers are handed out in sequence from 0, so a new one equals the size and a single push
  // makes room for it.
  if (number == targets.size()) targets.push_back(NO_OBJECT);
  return number;
}

// False when another object has the identifier.
bool Loader::Identify(uint64_t identifier) {
  const uint32_t number = Number(identifier);
  if (targets[number] != NO_OBJECT) return false;
  targets[number] = static_cast<uint32_t>(objects.size() - 1);
  lastIdentifier = number;
  return true;
}

CBase* Loader::Target(size_t number) const {
  const uint32_t index = resolving ? targets[number] : NO_OBJECT;
  return index == NO_OBJECT ? nullptr : objects[index].object.Get();
}

void Loader::TransferLinks() {
  if (isReading) ForgetLastObject();
  Record links(Record::Mode::Linking, record.fileVersion);
  links.loader = this;
  for (current = 0; current < objects.size(); ++current) {
    if (!objects[current].linked) objects[current].object->Transfer(links);
  }
}

Result Loader::Link() try {
  TransferLinks();
  const Result result = FinishObjects();
  // Set even when the result is a failure: the links stand and the objects can be used. Only
  // running out of memory leaves it false.
  linked = true;
  return result;
} catch (const std::bad_alloc&) {
  DropAllParts();
  return QV_E_OUTOFMEMORY;
}

bool Loader::LeaveUnlinked() try {
  // From here on Target answers null for each number.
  resolving = false;
  TransferLinks();
  static_cast<void>(RunForAll(&CBase::ResolveReferences));
  return linked = true;
} catch (const std::bad_alloc&) {
  DropAllParts();
  return false;
}

Result Loader::FinishObjects() {
  const auto measure = [this] { return Structure(objects, &Entry::object); };
  Structure structure = measure();
  Result result = QV_S_OK;
  // The queued work runs only on a bounded structure and may change it, hence the second
  // measurement.
  if (structure.IsBounded() && !later.empty()) {
    result = RunLater();
    structure = measure();
  }
  if (!structure.IsBounded()) return TakeApart();
  result.Note(RunForAll(&CBase::ResolveReferences));
  // The repairs have taken out what old files list many times over.
  if (!structure.IsSound(section.size()) && !measure().IsSound(section.size())) return TakeApart();
  result.Note(RunForAll(&CBase::PostLoad));
  return result;
}

Result Loader::RunLater() {
  for (auto& [index, work] : later) {
    if (const Result result = work(CLoadContext(*this, index)); result.Failed()) return result;
  }
  return QV_S_OK;
}

void Loader::TakeUnowned(std::vector<CPointer<CBase>>& list) {
  for (Entry& entry : objects) {
    // The reference leaves the entry, so a count of 1 means that this local is the sole holder.
    // Objects with other owners are merely let go here.
    const CPointer<CBase> object = std::move(entry.object);
    if (object->References() == 1) list.push_back(object);
  }
}

void Loader::DropAllParts() {
  for (const Entry& entry : objects) {
    if (!entry.linked) DropParts(*entry.object);
  }
}

// A ring would never be released.
Result Loader::TakeApart() {
  DropAllParts();
  static_cast<void>(RunForAll(&CBase::ResolveReferences));
  return QV_E_BADFORMAT;
}

Result Loader::RunForAll(Result (CBase::*step)(const CLoadContext&)) {
  Result failure = QV_S_OK;
  for (size_t index = 0; index < objects.size(); ++index) {
    if (objects[index].linked) continue;
    failure.Note((objects[index].object.Get()->*step)(CLoadContext(*this, index)));
  }
  return failure;
}

}  // namespace QV
