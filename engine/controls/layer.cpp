#include "engine/controls/layer.h"

namespace QV {

Result AttachChannel(CControl& owner, CControl* channel) {
  if (!channel || channel->NextControl || owner.Admit(channel).Failed()) return QV_E_INVALIDARG;
  if (channel->Object && !(channel->HasParentObjects() && channel->Object == owner.Object))
    return QV_E_INVALIDARG;
  const Result bound = channel->SetTarget(owner.Object);
  const Result result = bound.Failed() ? bound : channel->AddParentObject(&owner);
  if (result.Failed() && bound == QV_S_OK) static_cast<void>(channel->SetTarget(nullptr));
  return result;
}

Result DetachChannel(CControl& owner, CControl& channel) {
  if (channel.RemoveParentObject(&owner).Failed()) return QV_S_OK;
  return channel.SetTarget(nullptr);
}

}  // namespace QV
