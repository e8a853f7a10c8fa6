// Loads a content file, evaluates it at half a second and saves it: example INPUT OUTPUT. The README shows
// the function.

#include <cstdio>

#include "base/byte_source.h"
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
    if (root && EvaluateScene(*root, time).Failed()) return false;
    if (root) std::printf("radius %.1f\n", root->WorldBound.Radius);
  }
  return file.OpenForWriting(output).Ok() && content.Save(all).Ok() && file.Close().Ok();
}

}  // namespace QV

int main(int count, char** arguments) {
  return count == 3 && QV::LoadEvaluateSave(QV::Utf8ToWide(arguments[1]), 500, QV::Utf8ToWide(arguments[2]))
             ? 0
             : 1;
}
