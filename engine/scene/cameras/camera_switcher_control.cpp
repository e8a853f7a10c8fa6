#include "engine/scene/cameras/camera_switcher_control.h"

#include "engine/core/animation/key_search.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/scene/cameras/camera_switcher.h"

namespace QV {

void CCameraSwitcherControl::CCameraKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Link(Camera);
}

void CCameraSwitcherControl::CCameraKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.ObjectMember(u"Camera", Camera);
}

void CCameraSwitcherControl::TransferFields(Record& record) {
  record.Keys(Keys);
}

void CCameraSwitcherControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  for (CCameraKey& key : Keys) parts.Refer(key.Camera);
}

void CCameraSwitcherControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, u"CCameraSwitcherControl Keys", Keys);
  visitor.ObjectMember(u"UpdateCamera", UpdateCamera);
  visitor.Member(u"LastIndex", &LastIndex);
}

void CCameraSwitcherControl::SetKey(CCameraKey key, float framesPerSecond) {
  InsertKey(Keys, key, framesPerSecond);
  Modified = true;
}

Result CCameraSwitcherControl::SetKeyCamera(size_t index, CCamera* camera) {
  if (index >= Keys.size()) return QV_E_OUTOFRANGE;
  Keys[index].Camera = camera;
  Modified = true;
  return QV_S_OK;
}

Result CCameraSwitcherControl::ApplyControls(Time time) {
  size_t index = 0;
  const KeyMatch match = FindTimeIndex(time, std::span<const CCameraKey>(Keys), LastIndex, index);
  const bool found = match != KeyMatch::NoKeys && match != KeyMatch::BeforeFirst;
  UpdateCamera = found ? Keys[index].Camera : CLink<CCamera>();
  LastIndex = static_cast<uint32_t>(index);
  return QV_S_OK;
}

Result CCameraSwitcherControl::ApplyData() {
  auto* switcher = GetTargetAs<CCameraSwitcher>();
  if (!switcher || switcher->Mode == ECameraMode::CM_Browse) return QV_S_FALSE;
  switcher->UpdatedCamera = UpdateCamera;
  return QV_S_OK;
}

}  // namespace QV
