// Makes a scene, saves it, loads it and evaluates it at half a second: example FILE. The README shows the
// function.

#include <cstdio>

#include "base/byte_source.h"
#include "engine/controls/transform/keyframe_control.h"
#include "engine/core/spatial/node.h"
#include "engine/core/stream.h"
#include "engine/scene/evaluation.h"
#include "platform/code_page.h"
#include "plugins/repacker/engine_classes.h"

namespace QV {

bool MakeAndPlay(std::u16string_view path, Time time) {
  const auto car = MakeObject<CNode>();
  const auto drive = MakeObject<CKeyframeControl>();
  drive->RtsKeys.resize(2);
  drive->RtsKeys[1].Time = 1000;
  drive->RtsKeys[1].Translate = {40, 0, 0};

  const uint32_t all = CStream::Thumbnail | CStream::RecordList | CStream::ExtendInfoList | CStream::Objects;
  CFileIo file;
  CStream content;
  content.SetIo(&file);
  if (car->AddControl(drive).Failed() || content.AddRoot(car).Failed()) return false;
  if (file.OpenForWriting(path).Failed() || content.Save(all).Failed() || file.Close().Failed()) return false;

  RegisterEngineClasses();
  if (file.OpenForReading(path).Failed() || content.Load(0, all).Failed()) return false;
  auto* scene = dynamic_cast<CSpatial*>(content.GetRoot(0));
  if (!scene || EvaluateScene(*scene, time).Failed()) return false;
  std::printf("x = %.1f\n", scene->WorldMatrix.Translation().x);
  return true;
}

}  // namespace QV

int main(int count, char** arguments) {
  return count == 2 && QV::MakeAndPlay(QV::Utf8ToWide(arguments[1]), 500) ? 0 : 1;
}
