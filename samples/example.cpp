// Loads a content file, evaluates it at half a second and saves it: example INPUT OUTPUT. The README shows
// the function.

#include <cstdio>
#include <vector>

#include "base/byte_source.h"
#include "base/files.h"
#include "engine/core/stream.h"
#include "engine/scene/evaluation.h"
#include "platform/code_page.h"
#include "plugins/repacker/engine_classes.h"

namespace QV {

bool LoadEvaluateSave(std::u16string_view input, Time time, std::u16string_view output) {
  const uint32_t all = CStream::Thumbnail | CStream::RecordList | CStream::ExtendInfoList | CStream::Objects;
  RegisterEngineClasses();
  CFileIo file;
  CStream content;
  content.SetIo(&file);
  if (file.OpenForReading(input).Failed() || content.Load(0, all).Failed()) return false;
  for (uint32_t i = 0; i < content.GetRootCount(); ++i) {
    auto* root = dynamic_cast<CSpatial*>(content.GetRoot(i));
    if (root && EvaluateScene(*root, time).Failed()) std::puts("a part of the scene stands still");
    if (root) std::printf("radius %.1f\n", root->WorldBound.Radius);
  }
  uint32_t size = 0;
  if (content.GetSaveSize(size).Failed()) return false;
  std::vector<std::byte> bytes(size);
  uint64_t written = 0;
  CMemoryIo memory(bytes, written);
  content.SetIo(&memory);
  if (content.Save(all).Failed()) return false;
  FileReplacement replacement(output);  // a file that is there stays until the new one is whole
  replacement.Write(std::span(bytes).first(written));
  return replacement.Commit().Ok();
}

}  // namespace QV

int main(int count, char** arguments) {
  return count == 3 && QV::LoadEvaluateSave(QV::Utf8ToWide(arguments[1]), 500, QV::Utf8ToWide(arguments[2]))
             ? 0
             : 1;
}
