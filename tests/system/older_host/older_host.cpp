// Saves the shared scene as the older revision does, and prints what it shows when it has loaded and played
// that file: older_host FILE. Each member is a line with its name, and one with its object and its numbers.

#include <cstdio>

#include "plugins/repacker/engine_classes.h"
#include "samples/scene/sample_scene.h"
#include "tests/system/playing.h"
#include "tests/system/stored_records.h"

int main(int count, char** arguments) {
  using namespace QV;
  RegisterEngineClasses();
  const Testing::Bytes file = Testing::SaveRoot(Sample::MakeSharedScene());
  const auto scene = Testing::LoadRoot<CNode>(file);
  if (count != 2 || !scene || WriteWholeFile(Utf8ToWide(arguments[1]), file).Failed()) return 1;
  for (const Testing::Shown& member : Testing::Play(*scene)) {
    std::printf("%s\n%zu", member.name.c_str(), member.object);
    for (const double number : member.numbers) std::printf(" %.17g", number);
    std::puts("");
  }
}
