#include "engine/controls/layer.h"

namespace QV {

Result AttachChannel(CControl& owner, CControl* channel) {
  if (!channel || channel->NextControl || owner.Admit(channel).Failed()) return QV_E_INVALIDARG;
  if (channel->Object && !(channel->HasParentObjects() && channel->Object == owner.Object))
    return QV_E_INVALIDARG;
  if (const Result result = channel->SetTarget(owner.Object); result.Failed()) return result;
  return channel->AddParentObject(&owner);
}

Result DetachChannel(CControl& owner, CControl& channel) {
  if (channel.RemoveParentObject(&owner).Failed()) return QV_S_OK;
  return channel.SetTarget(nullptr);
}

}  // namespace QV
