// How a header file records the mapping objects of a store.

#include "base/path.h"
#include "libs/blockstore/mmf_obj.h"
#include "libs/blockstore/store_files.h"
#include "platform/code_page.h"

namespace QV {

Result CMmfObj::Save(const CMmfObj* object, CValueStream& stream) {
  Result result = QV_S_OK;
  const auto write = [&](const auto& value) {
    if (result.Ok()) result = stream.Write(value);
  };
  const bool shared = object && object->size == SHARED_SIZE;
  write(uint8_t{shared});
  write(std::u16string_view(object ? Utf8ToWide(object->path) : u""));
  write(object ? object->size : 0);
  if (!shared) {
    write(uint8_t{object && !object->Empty()});
    write(object && !object->Empty() ? object->runs[0].mapCount : 0);
    return result;
  }
  write(object->runCount);
  for (size_t block = 0; block < object->runs.size(); ++block) {
    if (object->runs[block].size == 0) continue;
    write(static_cast<int32_t>(block));
    write(static_cast<int32_t>(object->runs[block].size / object->blockSize));
  }
  return result.Ok() ? stream.WriteBytes(object->used.data(), object->used.size()) : result;
}

Result CMmfObj::Load(CValueStream& stream, const std::string& folder, const std::string& prefix,
                     std::unique_ptr<CMmfObj>& object) {
  uint8_t shared = 0;
  std::u16string path;
  uint32_t size = 0;
  Result result = stream.Read(shared);
  if (result.Ok()) result = stream.Read(path);
  if (result.Ok()) result = stream.Read(size);
  if (result.Failed()) return result;
  const bool empty = size == 0 && !shared;  // a slot without an object
  if (empty) return stream.Skip(sizeof(uint8_t) + sizeof(int32_t));
  if (shared ? size != SHARED_SIZE : size <= SHARED_SIZE) return QV_E_BADFORMAT;

  // Whatever folder the header names, the file is beside it.
  const std::string name = WideToUtf8(GetPathFileName(path));
  if (!IsStoreFileName(name, prefix)) return QV_E_BADFORMAT;
  File file = OpenStoreFile(folder + name);
  if (!file || file.Size() < size) return QV_E_FILENOTFOUND;
  object.reset(new CMmfObj(folder + name, std::move(file), size));
  if (!object->mapping.Data()) return QV_E_FILENOTFOUND;
  return object->LoadRuns(stream);
}

Result CMmfObj::LoadRuns(CValueStream& stream) {
  if (size != SHARED_SIZE) {
    uint8_t inUse = 0;
    if (const Result result = stream.Read(inUse); result.Failed()) return result;
    if (!inUse) return QV_E_BADFORMAT;
    Take(0, 1);
    return stream.Skip(sizeof(int32_t));  // the map count: nobody has it mapped here
  }
  uint32_t count = 0;
  if (const Result result = stream.Read(count); result.Failed()) return result;
  for (int32_t next = 0; count > 0; --count) {
    int32_t run[2];
    if (const Result result = stream.ReadBytes(run, sizeof run); result.Failed()) return result;
    const auto [first, blocks] = run;
    const auto total = static_cast<int32_t>(used.size());
    if (first < next || first >= total || blocks < 1 || blocks > total - first) return QV_E_BADFORMAT;
    Take(first, blocks);
    next = first + blocks;
  }
  std::string stored(used.size(), '\0');
  if (const Result result = stream.ReadBytes(stored.data(), stored.size()); result.Failed()) return result;
  for (char& block : stored) block = block != 0;
  return stored == used ? QV_S_OK : QV_E_BADFORMAT;
}

}  // namespace QV
