// Stores the sample scene as this revision saves it: write_sample FILE

#include <cstdio>
#include <exception>

#include "base/byte_source.h"
#include "platform/code_page.h"
#include "plugins/repacker/engine_classes.h"
#include "samples/scene/sample_scene.h"

int main(int count, char** arguments) try {
  if (count != 2) {
    std::fputs("usage: write_sample FILE\n", stderr);
    return 2;
  }
  QV::RegisterEngineClasses();
  QV::CStream content;
  QV::Sample::FillContent(content);
  using enum QV::CStream::Sections;
  const uint32_t all = Thumbnail | RecordList | ExtendInfoList | Objects;
  QV::CFileIo file;
  content.SetIo(&file);
  if (file.OpenForWriting(QV::Utf8ToWide(arguments[1])).Ok() && content.Save(all).Ok() && file.Close().Ok())
    return 0;
  std::fprintf(stderr, "%s: can't be written\n", arguments[1]);
  return 1;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
