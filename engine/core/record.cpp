#include "engine/core/record.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "engine/core/base.h"
#include "engine/core/loader.h"
#include "engine/core/record_sink.h"
#include "platform/code_page.h"

namespace QV {

void Record::Fail(Result failure) {
  if (Failed() || mode == Mode::Linking) return;
  result = failure;
  mode = Mode::Failed;
}

void Record::Write(const void* data, size_t size) {
  sink->Write(data, size);
}

Record::Size Record::Measure(CBase& object) {
  Record record(Mode::Measuring, 301);
  record.measured.stored = object.StoredName().size() + 8;
  object.Transfer(record);
  record.measured.result = record.result;
  return record.measured;
}

void Record::Level(const ClassInfo& info) {
  version = info.Version();
  if (mode == Mode::Reading) {
    if (fileVersion >= 200) ReadVersion(info.Version());
    else version = fileVersion;
    levels.push_back({&info, version});
  } else {
    KeyLevel(info);
  }
}

[[gnu::flatten]] void Record::KeyLevel(const ClassInfo& info) {
  version = info.Version();
  if (mode == Mode::Reading) return ReadVersion(keyLimit ? keyLimit->Version() : info.Version());
  int32_t stored[] = {info.major, info.minor};
  Value(stored);
}

void Record::ReadVersion(int32_t limit) {
  version = VersionPair();
  if (version > limit) Fail(QV_E_VERSION);
}

int32_t Record::VersionPair() {
  int32_t stored[2] = {};
  Value(stored);
  return static_cast<int32_t>(std::clamp<int64_t>(int64_t{stored[0]} * 100 + stored[1], 0, INT32_MAX));
}

int32_t Record::StoredVersion(const ClassInfo& info) const {
  if (mode == Mode::Linking) return CLoadContext(*loader, loader->current).StoredVersion(info);
  for (const LevelVersion& level : levels) {
    if (level.info == &info) return level.version;
  }
  return info.Version();
}

void Record::Value(bool& value) {
  uint8_t byte = value;
  Bytes(&byte, 1);
  if (Reading()) value = byte != 0;
}

void Record::SkipBytes(uint64_t count) {
  if (mode == Mode::Reading) {
    if (count > Left()) return Fail(QV_E_OUTOFRANGE);
    cursor += count;
  } else {
    static constexpr std::byte zeros[64]{};
    for (; count; count -= std::min<uint64_t>(count, sizeof zeros)) {
      Bytes(const_cast<std::byte*>(zeros), std::min<uint64_t>(count, sizeof zeros));
    }
  }
}

void Record::Text(std::u16string& text) {
  if (Reading() && fileVersion < 200) {
    std::string narrow;
    Text(narrow);
    text = NarrowToWideString(narrow);
    return;
  }
  const size_t length = Count(text.size(), sizeof(char16_t));
  if (Reading()) text.resize(length);
  ArrayBytes(text.data(), length * sizeof(char16_t));
}

void Record::Text(std::string& text) {
  const size_t length = Count(text.size(), 1);
  if (Reading()) text.resize(length);
  ArrayBytes(text.data(), length);
}

void Record::Rest(std::vector<std::byte>& bytes) {
  if (Reading()) {
    if (!recordEnd || recordEnd < cursor) return Fail(QV_E_UNSUPPORTED);
    bytes.resize(static_cast<size_t>(recordEnd - cursor));
  }
  ArrayBytes(bytes.data(), bytes.size());
}

[[gnu::flatten]] size_t Record::Count(size_t count, size_t bytes) {
  if (count > INT32_MAX) Fail(QV_E_OUTOFRANGE);
  int32_t stored = static_cast<int32_t>(count);
  Value(stored);
  if (!Reading()) return count;
  if (stored < 0 || !Fits(static_cast<uint64_t>(stored), bytes)) {
    Fail(QV_E_STREAM);
    return 0;
  }
  return static_cast<size_t>(stored);
}

bool Record::MayAllocate(uint64_t bytes) {
  if (Reading() && !Allowance().Claim(bytes)) Fail(QV_E_OUTOFMEMORY);
  return !Failed();
}

LoadAllowance& Record::Allowance() const {
  return loader->allowance;
}

void Record::FloatTime(Time& time) {
  auto stored = static_cast<float>(time);
  Value(stored);
  if (Reading()) time = OLDER_REVISION && std::isfinite(stored) ? static_cast<Time>(stored) : ToTime(stored);
}

void Record::MaskValue(int32_t& mask, int32_t major, int32_t minor) {
  if (Since(major, minor)) return Value(mask);
  bool flag = mask != 0;
  Value(flag);
  if (Reading()) mask = flag ? -1 : 0;
}

void Record::Times(std::vector<Time>& times, int32_t major, int32_t minor) {
  if (Since(major, minor)) Array(times);
  else List(times, sizeof(float), [this](Time& time) { FloatTime(time); });
}

void Record::Identity(const CBase& object) {
  const uint64_t identifier = TransferIdentifier(object.KestID, Since(2, 1));
  if (Reading() && !loader->Identify(identifier)) Fail(QV_E_STREAM);
}

[[gnu::flatten]] uint64_t Record::TransferIdentifier(uint64_t identifier, bool wide) {
  if (wide) {
    Value(identifier);
    return identifier;
  }
  uint32_t narrow = static_cast<uint32_t>(identifier);
  Value(narrow);
  return narrow;
}

template <typename AnyLink>
void Record::TransferAnyLink(AnyLink& link, bool wide, ClassTest test) {
  if (mode == Mode::Linking) {
    if (!link.IsPending()) return;
    CBase* target = loader->Target(link.PendingNumber());
    link.Set(target && test(target) ? target : nullptr);
  } else if (mode == Mode::Reading) {
    const uint64_t identifier = TransferIdentifier(0, wide);
    if (identifier != NULL_OBJECT_ID) link.SetPending(loader->Number(identifier));
    else link.Set(nullptr);
  } else {
    const CBase* target = link.Object();
    while (OLDER_REVISION && target && !target->GetClassInfo().hasRecords) target = target->GetNextInChain();
    TransferIdentifier(target ? target->KestID : NULL_OBJECT_ID, wide);
  }
}

void Record::TransferLink(CStrongLink& link, bool wide, ClassTest test) {
  TransferAnyLink(link, wide, test);
}

void Record::TransferLink(CWeakLink& link, bool wide, ClassTest test) {
  TransferAnyLink(link, wide, test);
}

void Record::Later(std::function<Result(const CLoadContext&)> work) {
  if (Reading()) loader->later.emplace_back(loader->objects.size() - 1, std::move(work));
}

void Record::Replace(CBase* living) {
  loader->objects.back().object = living;
  loader->objects.back().linked = true;
}

bool Record::OpensLinkedFiles() const {
  return loader && loader->opensLinkedFiles;
}

std::u16string Record::SearchDirectory() const {
  std::u16string directory;
  return loader && loader->io.GetSearchDirectory(directory).Ok() ? directory : std::u16string();
}

std::u16string Record::FindFile(std::u16string_view path) const {
  return Utf8ToWide(loader->files.Find(path));
}

}  // namespace QV
