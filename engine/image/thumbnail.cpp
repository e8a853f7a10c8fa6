#include "engine/image/thumbnail.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/image/pixel_record.h"

namespace QV {
namespace {

// In files from 2.00 to 3.00 a thumbnail was a scene object, with links that led nowhere.
void SkipSceneObject(Record& record) {
  const int32_t version = record.VersionPair();
  record.SkipBytes(version > 200 ? 3 * 8 : version > 100 ? 3 * 4 : 4);
}

}  // namespace

void CThumbnail::Transfer(Record& record) {
  const int32_t fileVersion = record.FileVersion();
  if (fileVersion >= 200) CBase::Transfer(record);
  if (record.Reading() && fileVersion >= 200 && fileVersion <= 300) SkipSceneObject(record);
  record.Level(Info);
  TransferPixels(record, QVImage);
  record.Value(TotalFrame);
  record.Value(CurrentFrame);
  record.Value(EnableKeyColor);
  record.Value(KeyColor);
}

void CThumbnail::DescribeFields(CMemberVisitor& visitor) {
  visitor.PixelMember(u"QVImage", QVImage);
  visitor.Member(u"TotalFrame", &TotalFrame);
  visitor.Member(u"CurrentFrame", &CurrentFrame);
  visitor.Member(u"EnableKeyColor", &EnableKeyColor);
  visitor.Member(u"KeyColor", &KeyColor);
}

}  // namespace QV
