#include "engine/core/loader.h"

#include <algorithm>

#include "engine/core/class_factory.h"
#include "engine/core/parts.h"
#include "engine/core/unknown_record.h"

namespace QV {

int32_t CLoadContext::StoredVersion(const ClassInfo& info) const {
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
  if (!link.IsPending()) return link.Object();
  const uint32_t index = loader.targets[link.PendingNumber()];
  return index == Loader::NO_OBJECT ? nullptr : loader.objects[index].object.Get();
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

Loader::~Loader() {
  resolving = false;
  if (!linked) TransferLinks();
}

Result Loader::ReadCount(uint32_t& count) {
  record.Value(count);
  return record.GetResult();
}

Result Loader::ReadName(std::string_view& name) {
  uint32_t length = 0;
  record.Value(length);
  if (record.Failed()) return record.GetResult();
  if (length > record.Left()) return QV_E_OUTOFRANGE;
  name = {reinterpret_cast<const char*>(record.cursor), length};
  record.cursor += length;
  return QV_S_OK;
}

Result Loader::ReadObject(std::string_view className, UnknownClass unknown, CPointer<CBase>& object) {
  uint32_t size = 0;
  if (record.fileVersion >= 200) record.Value(size);
  if (record.Failed()) return record.GetResult();
  lastShare = static_cast<float>(size) / static_cast<float>(section.size());

  if (const ClassCreator create = GetClassFactoryMap().Find(className)) {
    const std::byte* start = record.cursor;
    object = CPointer<CBase>(create());
    if (const Result result = ReadFields(object, size); result != QV_E_UNKNOWNCLASS) return result;
    object = nullptr;
    if (record.cursor - start > int64_t{size}) return QV_E_UNKNOWNCLASS;  // its size can't lead to the next
    ForgetLastObject(start);
  }
  if (unknown == UnknownClass::Refused || size == 0) return QV_E_UNKNOWNCLASS;
  if (size > record.Left()) return QV_E_OUTOFRANGE;
  if (unknown == UnknownClass::Kept)
    object = MakeObject<CUnknownRecord>(className, std::span(record.cursor, size));
  record.cursor += size;
  return QV_S_OK;
}

Result Loader::ReadFields(CPointer<CBase>& object, uint64_t dataSize) {
  objects.push_back({object, 0, 0, false});
  record.levels.clear();
  record.recordEnd = dataSize && dataSize <= record.Left() ? record.cursor + dataSize : nullptr;
  object->Transfer(record);
  if (record.Failed()) return record.GetResult();
  objects.back().versions = KeepVersions();
  object = objects.back().object;  // an object that lives already may have taken its place
  return QV_S_OK;
}

// As if its record had never been read.
void Loader::ForgetLastObject(const std::byte* start) {
  objects.pop_back();
  targets[lastIdentifier] = NO_OBJECT;
  while (!later.empty() && later.back().first == objects.size()) later.pop_back();
  record.cursor = start;
  record.mode = Record::Mode::Reading;
  record.result = QV_S_OK;
}

uint32_t Loader::KeepVersions() {
  const auto isPresent = [](const Record::LevelVersion& level) {
    return level.version == level.info->Version();
  };
  if (std::ranges::all_of(record.levels, isPresent)) return 0;
  const auto [entry, isNew] = knownVersions.try_emplace(record.levels, versionSets.size());
  if (isNew) versionSets.push_back(record.levels);
  return entry->second;
}

uint32_t Loader::Number(uint64_t identifier) {
  const uint32_t number = identifiers.Number(identifier);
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

CBase* Loader::Target(size_t number, bool owned) {
  const uint32_t index = resolving ? targets[number] : NO_OBJECT;
  if (index == NO_OBJECT) return nullptr;
  Entry& target = objects[index];
  if (owned) {
    const bool shared = target.depth != 0;
    target.depth = std::max(target.depth, static_cast<uint16_t>(objects[current].depth + 1));
    suspicious |= index <= current || shared || target.depth >= MAX_DEPTH;
  }
  return target.object;
}

void Loader::TransferLinks() {
  Record links(Record::Mode::Linking, record.fileVersion);
  links.loader = this;
  for (current = 0; current < objects.size(); ++current) {
    if (objects[current].linked) continue;
    CBase& object = *objects[current].object;
    object.Transfer(links);
    if (resolving && !suspicious) suspicious = !object.GetRepeatedParts().empty();
  }
  linked = true;
}

Result Loader::Link() {
  TransferLinks();
  Result result = suspicious ? CheckStructure() : QV_S_OK;
  if (result.Ok() && !later.empty()) {
    result = RunLater();
    if (const Result structure = CheckStructure(); structure.Failed()) result = structure;
  }
  return result.Failed() ? result : FinishObjects();
}

Result Loader::RunLater() {
  for (auto& [index, work] : later) {
    if (const Result result = work(CLoadContext(*this, index)); result.Failed()) return result;
  }
  return QV_S_OK;
}

void Loader::TakeUnowned(std::vector<CPointer<CBase>>& list) {
  for (Entry& entry : objects) {
    const CPointer<CBase> object = std::move(entry.object);
    if (object->References() == 1) list.push_back(object);
  }
}

// An object below itself would never be released, and no walk over the rest could rely on an order. Objects
// that lie too deep would overflow the stack when they are evaluated, and parts that are shared layer
// upon layer would take for ever.
Result Loader::CheckStructure() {
  const uint64_t mostSteps = (1 << 22) + 32 * section.size();
  bool sound = false;
  {
    Walk walk(Walk::Measured);
    for (const Entry& entry : objects) {
      walk.Start(entry.object);
      while (walk.Next()) continue;
    }
    sound = !walk.HasMetRing() && walk.Depth() <= MAX_DEPTH && walk.Unfolded() <= mostSteps;
  }
  if (sound) return QV_S_OK;
  for (const Entry& entry : objects) {
    if (!entry.linked) DropParts(*entry.object);
  }
  return QV_E_BADFORMAT;
}

Result Loader::FinishObjects() {
  for (const auto step : {&CBase::ResolveReferences, &CBase::PostLoad}) {
    for (size_t index = 0; index < objects.size(); ++index) {
      if (objects[index].linked) continue;
      const Result result = (objects[index].object.Get()->*step)(CLoadContext(*this, index));
      if (result.Failed()) return result;
    }
  }
  return QV_S_OK;
}

}  // namespace QV
