#include <algorithm>
#include <limits>
#include <new>
#include <set>
#include <unordered_set>

#include "engine/core/parts.h"
#include "engine/core/record_sink.h"
#include "engine/core/stream.h"
#include "engine/core/structure.h"
#include "engine/core/unknown_record.h"

namespace QV {
namespace {

constexpr std::string_view ROOT_MARKER = "_Root";
constexpr uint64_t ROOT_MARKER_SIZE = sizeof(uint32_t) + ROOT_MARKER.size();
constexpr uint64_t FRAME_SIZE = 32;  // header and section sizes, as they are announced

}  // namespace

// What one section will hold.
struct CStream::SaveList {
  std::vector<CBase*> objects;
  std::vector<uint64_t> sizes;
  uint64_t size = 0;

  void SetRecords(const std::vector<CPointer<CBase>>& records) {
    objects.assign(records.begin(), records.end());
    std::erase(objects, nullptr);
    if (!objects.empty()) size = sizeof(uint32_t);  // the count

    std::vector<CUnknownRecord*> unknown;
    std::set<ObjectID> taken;
    for (CBase* object : objects) {
      if (auto* record = dynamic_cast<CUnknownRecord*>(object)) unknown.push_back(record);
      else taken.insert(object->KestID);
    }
    for (CUnknownRecord* record : unknown) record->TakeIdentifier(taken);
  }

  // Every object that hangs below a root, once, owners first.
  void SetScene(const std::vector<CPointer<CBase>>& roots) {
    Walk walk(Walk::ToBeSaved);
    for (const CPointer<CBase>& root : roots) {
      walk.Start(root);
      while (CBase* object = walk.Next()) {
        if (!OLDER_REVISION || object->GetClassInfo().hasRecords) objects.push_back(object);
      }
    }
    const auto hasRecord = [](const CPointer<CBase>& root) { return root->GetClassInfo().hasRecords; };
    size = ROOT_MARKER_SIZE * static_cast<uint64_t>(std::ranges::count_if(roots, hasRecord));
  }

  // All objects are prepared before any is measured: some prepare a part that they share.
  Result Measure(CProgress* progress) {
    for (CBase* object : objects) {
      if (const Result result = object->PrepareSave(progress); result.Failed()) return result;
    }
    sizes.reserve(objects.size());
    for (CBase* object : objects) {
      const Record::Size measured = Record::Measure(*object);
      if (measured.result.Failed()) return measured.result;
      sizes.push_back(measured.stored);
      size += measured.stored;
    }
    return size > std::numeric_limits<uint32_t>::max() ? QV_E_OUTOFRANGE : QV_S_OK;
  }

  // Two records can't have the same identifier.
  bool HasRepeats() const {
    return std::unordered_set(objects.begin(), objects.end()).size() < objects.size();
  }

  uint64_t Largest() const { return sizes.empty() ? 0 : std::ranges::max(sizes); }
};

// All that a save writes, measured.
struct CStream::SavePlan {
  SaveList thumbnail, records, extendInfo, scene;
  std::span<const std::byte> raw;

  Result Make(const CStream& stream, uint32_t sections) {
    if ((sections & Thumbnail) && stream.thumbnail) thumbnail.objects.push_back(stream.thumbnail);
    if (sections & RecordList) records.SetRecords(stream.records);
    if (sections & ExtendInfoList) extendInfo.SetRecords(stream.extendInfo);
    if (sections & (Objects | RawObjects)) {
      raw = stream.rawObjects;
      if (raw.empty()) scene.SetScene(stream.roots);
    }
    for (SaveList* list : {&thumbnail, &records, &extendInfo, &scene}) {
      if (const Result result = list->Measure(stream.progress); result.Failed()) return result;
    }
    const bool loads =
        !records.HasRepeats() && !extendInfo.HasRepeats() && Structure(scene.objects).IsSound(scene.size);
    return loads ? QV_S_OK : QV_E_BADFORMAT;
  }

  uint64_t Total() const {
    return FRAME_SIZE + thumbnail.size + records.size + extendInfo.size + scene.size + raw.size();
  }
  uint64_t Largest() const {
    return std::max({uint64_t{16}, thumbnail.Largest(), records.Largest(), extendInfo.Largest(),
                     scene.Largest(), uint64_t{raw.size()}});
  }
};

Result CStream::GetSaveSize(uint32_t& size) try {
  SavePlan plan;
  if (const Result result = plan.Make(*this, ~0u); result.Failed()) return result;
  if (plan.Total() > std::numeric_limits<uint32_t>::max()) return QV_E_OUTOFRANGE;
  size = static_cast<uint32_t>(plan.Total());
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CStream::Save(uint32_t sections) try {
  if (!io) return QV_E_INVALIDARG;
  SavePlan plan;
  if (const Result result = plan.Make(*this, sections); result.Failed()) return result;
  if (const Result result = io->SetOutputInfo(plan.Total(), plan.Largest()); result.Failed()) return result;

  RecordSink sink(*io, progress);
  sink.Write(MAGIC.data(), MAGIC.size());
  sink.Value(int32_t{3});
  sink.Value(int32_t{1});
  for (const SaveList* list : {&plan.thumbnail, &plan.records, &plan.extendInfo}) {
    sink.Value(static_cast<uint32_t>(list->size));
    if (list != &plan.thumbnail && list->size) sink.Value(static_cast<uint32_t>(list->objects.size()));
    for (size_t i = 0; i < list->objects.size(); ++i) sink.Object(*list->objects[i], list->sizes[i]);
  }
  sink.Value(static_cast<uint32_t>(plan.scene.size + plan.raw.size()));
  if (!plan.raw.empty()) sink.Write(plan.raw.data(), plan.raw.size());
  const std::unordered_set<const CBase*> rootSet(roots.begin(), roots.end());
  for (size_t i = 0; i < plan.scene.objects.size(); ++i) {
    if (rootSet.contains(plan.scene.objects[i])) sink.Name(ROOT_MARKER);
    sink.Object(*plan.scene.objects[i], plan.scene.sizes[i]);
  }
  return sink.Flush();
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
