#include <array>
#include <cstdio>
#include <new>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "base/value_stream.h"
#include "engine/core/loader.h"
#include "engine/core/stream.h"

namespace QV {
namespace {

constexpr std::string_view OLD_MAGIC = "QVTamor";
constexpr int32_t PRESENT_VERSION = 301;

using UnknownClass = Loader::UnknownClass;

// Tells a watcher how far a load is, if there is one.
struct Report {
  CProgress* watcher;

  void SetPosition(float fraction) const {
    if (watcher) watcher->SetPosition(fraction);
  }
  void Step(float fraction) const {
    if (watcher) watcher->Step(fraction);
  }
  void PushRange(float fraction) const {
    if (watcher) watcher->PushRange(fraction);
  }
  void PopRange() const {
    if (watcher) watcher->PopRange();
  }
};

// A piece of the source: in place where the source lends its memory, else a copy.
struct Piece {
  std::span<const std::byte> bytes;
  CBuffer<std::byte> copy;

  Result Take(CValueStream& values, CIoBuffer& io, uint64_t size) {
    const std::span<const std::byte> lent = io.LendsMemory() ? io.Peek() : std::span<const std::byte>();
    if (size <= lent.size()) {
      bytes = lent.first(size);
      return values.Skip(size);
    }
    if (size > values.Left()) return io.LendsMemory() ? QV_E_OUTOFRANGE : QV_E_STREAM;
    if (!copy.Overwrite(size)) return QV_E_OUTOFMEMORY;
    bytes = copy;
    return values.ReadBytes(copy.data(), size);
  }
};

// A record of an old file would be wrong in a present one.
UnknownClass KeepUnknown(bool skip, int32_t fileVersion) {
  if (!skip) return UnknownClass::Refused;
  return fileVersion == PRESENT_VERSION ? UnknownClass::Kept : UnknownClass::Skipped;
}

template <typename Read>
Result ReadOrFail(Read read) try {
  return read();
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

// For the sections without links.
template <typename Read>
Result ReadUsable(Loader& loader, Read read) {
  const Result result = ReadOrFail(read);
  return loader.LeaveUnlinked() || result.Failed() ? result : QV_E_OUTOFMEMORY;
}

bool IsRootMarker(std::string_view text) {
  return text == "_Root" || text == "_TamorRoot";
}

}  // namespace

Result CStream::Load(SkipOptions skipUnknown, uint32_t sections, CProgress* watcher) try {
  if (!io) return QV_E_INVALIDARG;
  const Report report{watcher};
  report.SetPosition(0);
  Reset();
  CValueStream values(*io, progress);
  allowance = LoadAllowance(values.Left());
  if (const Result result = ReadHeader(values); result.Failed()) return result;
  if (version == PRESENT_VERSION) return LoadSections(values, skipUnknown, sections, watcher);

  report.Step(0.5f);
  Result result = QV_S_OK;
  if (sections & Thumbnail) {
    Piece rest;
    result = rest.Take(values, *io, values.Left());
    if (result.Ok()) result = LoadOldFile(rest.bytes, skipUnknown, sections);
  }
  report.Step(0.5f);
  return result;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CStream::ReadHeader(CValueStream& values) {
  std::array<char, 7> magic{};
  if (const Result result = values.ReadBytes(magic.data(), magic.size()); result.Failed()) return result;
  const std::string_view found(magic.data(), magic.size());

  int32_t major = 0, minor = 0;
  if (found == MAGIC) {
    if (const Result result = values.Read(major); result.Failed()) return result;
    if (const Result result = values.Read(minor); result.Failed()) return result;
  } else if (found == OLD_MAGIC) {
    std::array<char, 15> text{};  // the version follows 9 bytes that nobody reads
    if (const Result result = values.ReadBytes(text.data(), 14); result.Failed()) return result;
    if (std::sscanf(text.data() + 9, "%1d.%2d", &major, &minor) != 2) return QV_E_BADFORMAT;
  } else {
    return QV_E_BADFORMAT;
  }

  const int64_t stored = int64_t{major} * 100 + minor;
  if (stored > PRESENT_VERSION) return QV_E_VERSION;
  version = static_cast<int32_t>(std::max<int64_t>(stored, 0));
  return QV_S_OK;
}

Result CStream::LoadSections(CValueStream& values, SkipOptions skip, uint32_t sections, CProgress* watcher) {
  const Report report{watcher};
  for (const uint32_t section : {Thumbnail, RecordList, ExtendInfoList, Objects}) {
    report.Step(0.05f);
    if (section == Objects) report.PushRange(0.8f);
    uint32_t size = 0;
    if (const Result result = values.Read(size); result.Failed()) return result;

    const bool parsed = sections & section;
    const bool raw = section == Objects && !parsed && (sections & RawObjects);
    if (size == 0 || !(parsed || raw)) {
      if (const Result result = values.Skip(size); result.Failed()) return result;
      continue;
    }
    // The objects are all that is left of the file, even where the size says less.
    Piece piece;
    const uint64_t length = section == Objects && parsed ? std::max<uint64_t>(values.Left(), size) : size;
    if (const Result result = piece.Take(values, *io, length); result.Failed()) return result;
    if (raw) {
      rawObjects = piece.bytes;
      ownRawObjects = std::move(piece.copy);
    } else if (const Result result = LoadSection(section, piece.bytes, skip & section, watcher);
               result.Failed()) {
      return result;
    }
  }
  report.PopRange();
  return QV_S_OK;
}

Result CStream::LoadSection(uint32_t section, std::span<const std::byte> bytes, bool skip,
                            CProgress* watcher) {
  Loader loader(bytes, version, *io, allowance, opensLinkedFiles);
  if (section == Objects) return LoadObjects(loader, skip, watcher);
  const Result result = section == Thumbnail
                            ? LoadThumbnail(loader, skip)
                            : LoadList(loader, skip, section == RecordList ? records : extendInfo);
  return result.Ok() && !loader.AtEnd() ? QV_E_BADFORMAT : result;
}

// The parts of old files have no sizes: they follow each other, each behind a marker that may be empty.
Result CStream::LoadOldFile(std::span<const std::byte> bytes, SkipOptions skip, uint32_t sections) {
  std::string_view marker;
  Loader thumbnailPart(bytes, version, *io, allowance, opensLinkedFiles);
  if (const Result result = thumbnailPart.ReadName(marker); result.Failed()) return result;
  if (version < 200) {
    if (marker != "_TamorThumbnail") return QV_E_BADFORMAT;
    const Result result = thumbnailPart.ReadObject("CThumbnail", UnknownClass::Refused, thumbnail);
    if (result.Failed()) return result;
  } else if (!marker.empty()) {
    if (marker != "_Thumbnail") return QV_E_BADFORMAT;
    if (const Result result = LoadThumbnail(thumbnailPart, skip & Thumbnail); result.Failed()) return result;
  }
  bytes = bytes.subspan(thumbnailPart.Consumed());

  if (version >= 200) {
    if (!(sections & ExtendInfoList)) return QV_S_OK;
    Loader listPart(bytes, version, *io, allowance, opensLinkedFiles);
    if (const Result result = listPart.ReadName(marker); result.Failed()) return result;
    if (!marker.empty()) {
      if (marker != "_ExtendInfo") return QV_E_BADFORMAT;
      if (const Result result = LoadList(listPart, skip & ExtendInfoList, extendInfo); result.Failed())
        return result;
    }
    bytes = bytes.subspan(listPart.Consumed());
  }

  if (!(sections & (Objects | RawObjects))) return QV_S_OK;
  Loader objectPart(bytes, version, *io, allowance, opensLinkedFiles);
  return LoadObjects(objectPart, skip & Objects, nullptr);
}

Result CStream::LoadThumbnail(Loader& loader, bool skip) {
  CPointer<CBase> object;
  const Result result = ReadUsable(loader, [&] {
    std::string_view className;
    const Result read = loader.ReadName(className);
    return read.Failed() ? read : loader.ReadObject(className, KeepUnknown(skip, version), object);
  });
  if (object || result.Failed()) thumbnail = result.Ok() ? object : nullptr;
  return result;
}

Result CStream::LoadList(Loader& loader, bool skip, ObjectList& list) {
  uint32_t count = 0;
  if (loader.ReadCount(count).Failed() || count == 0) return QV_E_BADFORMAT;
  list.clear();
  const Result result = ReadUsable(loader, [&] {
    Result read = QV_S_OK;
    while (count-- && read.Ok()) {
      std::string_view className;
      read = loader.ReadName(className);
      if (read.Failed()) break;
      CPointer<CBase> object;
      read = loader.ReadObject(className, KeepUnknown(skip, version), object);
      if (read.Ok() && object) list.push_back(std::move(object));
    }
    return read;
  });
  if (!loader.AreObjectsUsable()) list.clear();
  return result;
}

Result CStream::LoadObjects(Loader& loader, bool skip, CProgress* watcher) {
  const Result result = ReadOrFail([&] { return ReadObjects(loader, skip, watcher); });
  const Result linked = loader.Link();  // also what came before a failure
  if (loader.AreObjectsUsable()) loader.TakeUnowned(unowned);
  else roots.clear();
  return result.Failed() ? result : linked;
}

Result CStream::ReadObjects(Loader& loader, bool skip, CProgress* watcher) {
  const Report report{watcher};
  report.SetPosition(0);
  idValues.clear();
  std::unordered_set<const CBase*> known;  // a living object can take the place of several
  Result result = QV_S_OK;
  while (result.Ok() && !loader.AtEnd()) {
    std::string_view name;
    result = loader.ReadName(name);
    const bool isRoot = IsRootMarker(name);
    if (isRoot && result.Ok()) result = loader.ReadName(name);
    if (result.Failed()) break;
    CPointer<CBase> object;
    result = loader.ReadObject(name, skip ? UnknownClass::Skipped : UnknownClass::Refused, object);
    if (result.Failed()) break;
    if (isRoot && object && known.insert(object).second) roots.push_back(std::move(object));
    report.Step(loader.LastShare());
  }
  return result;
}

}  // namespace QV
