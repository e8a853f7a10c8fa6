#include "engine/data/project/clip_link_data.h"

#include <algorithm>
#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr std::array CLIP_LINK_TRACK_NAMES{
    u"LCT_ANIMATION", u"LCT_LINK",       u"LCT_BOOLEAN",     u"LCT_PARTICLE",
    u"LCT_AUDIO",     u"LCT_OLD_FACE",   u"LCT_PHYSICS",     u"LCT_ROPE_CONSTRAINT",
    u"LCT_VISEME",    u"LCT_EXPRESSION", u"LCT_SPRING_STATE"};

}  // namespace

void CClipLinkData::TransferFields(Record& record) {
  if (record.Since(1, 1)) {
    record.Links(Links);
    record.Array(LinkTypes);
  } else {  // three lists that nothing keeps
    for (const size_t bytes : {8u, 4u, 4u}) record.SkipBytes(record.Count(0, bytes) * bytes);
  }
}

void CClipLinkData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Refer(Links);
}

void CClipLinkData::DescribeFields(CMemberVisitor& visitor) {
  for (size_t i = 0; i < std::min(Links.size(), LinkTypes.size()); ++i)
    visitor.EnumMember(Links[i] ? Links[i]->Name : std::u16string_view(), LinkTypes[i],
                       CLIP_LINK_TRACK_NAMES);
}

}  // namespace QV
