#include "engine/core/records/info_records.h"
#include "engine/core/records/raw_data.h"
#include "engine/image/thumbnail.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {

void AddRecords(CNode& scene, CStream& content) {
  const auto thumbnail = MakeObject<CThumbnail>();
  Check(CreatePixelBuffer(thumbnail->QVImage, 8, 8, PF_BGR8, {0.25f, 0.5f, 1, 1}));
  content.SetThumbnail(thumbnail);

  const auto version = MakeObject<CVersionData>();
  version->AppName = u"write_sample";
  version->Description = u"One scene with everything";
  version->AppVersion = 430;
  content.AddRecord(version);
  content.AddRecord(MakeObject<CAuthorInfo>());
  content.AddExtendInfo(MakeObject<CExCntData>());
  content.AddExtendInfo(MakeObject<CExternalFileFlag>());

  auto& note = AddRecord<CRawData>(scene);
  note.Name = u"Take";
  Check(note.SetBytes(std::array<uint8_t, 1>{3}));
  AddRecord<CGlue>(scene);
}

}  // namespace QV::Sample
