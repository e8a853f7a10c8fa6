#include "engine/controls/data/data_clip_control.h"

#include "engine/controls/old_clips.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CDataClipControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  if (record.Since(2, 2)) {
    TransferFlags(record);
    record.Keys(Clips);
  } else {
    TransferClipRecords(record, Clips, 2, 1, false);
    TransferFlags(record);
  }
}

void CDataClipControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastClip);
  for (uint32_t index = 0; index < ControlStatic.size(); ++index) {
    visitor.OpenElement(index);
    visitor.Member(u"Static", &ControlStatic[index]);
    visitor.Close();
  }
}

Result CDataClipControl::ApplyData() {
  const CClipKey* clip = GetLastClip();
  CDataControl* source = clip ? GetSource(*clip) : nullptr;
  return source ? source->ApplyData() : QV_S_FALSE;
}

const CClipKey* CDataClipControl::GetLastClip() const {
  const auto index = static_cast<size_t>(LastClip);
  return index < Clips.size() ? &Clips[index] : nullptr;
}

}  // namespace QV
