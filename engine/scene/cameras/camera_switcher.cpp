#include "engine/scene/cameras/camera_switcher.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "engine/core/animation/data_collector.h"
#include "engine/core/loader.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/scene/cameras/camera_switcher_control.h"

namespace QV {
namespace {

using KeySpan = std::span<const CCameraSwitcherControl::CCameraKey>;

KeySpan FindKeys(const CControl* chain) {
  for (; chain; chain = chain->NextControl) {
    if (const auto* control = dynamic_cast<const CCameraSwitcherControl*>(chain)) return control->Keys;
  }
  return {};
}

}  // namespace

void CCameraSwitcher::TransferFields(Record& record) {
  if (!record.Since(1, 5)) return TransferWithKeys(record);
  record.Link(OwnCamera);
  record.Value(Mode);
  record.Link(SelectedCamera);
  record.Link(FollowCamera);
  record.Link(SubObject);
}

// Before version 1.05 the switcher had the keys of its control, as a list of cameras and one of times.
void CCameraSwitcher::TransferWithKeys(Record& record) {
  const bool wide = record.Since(1, 3);
  std::vector<CLink<CCamera>> cameras;
  std::vector<Time> times;
  for (const auto& key : record.Writing() ? FindKeys(Controls) : KeySpan()) {
    cameras.push_back(key.Camera);
    times.push_back(key.Time);
  }
  record.Links(cameras, wide);
  record.Times(times, 1, 4);
  record.Link(OwnCamera, wide);
  record.Value(Mode);
  if (record.Since(1, 1)) record.Link(SelectedCamera, wide);
  if (record.Since(1, 2)) {
    record.Link(FollowCamera, wide);
    record.Link(SubObject, wide);
  }
  record.Later([this, cameras, times, converts = record.Upgrades(Info)](const CLoadContext& context) {
    std::vector<CCameraSwitcherControl::CCameraKey> keys(times.size());
    for (size_t i = 0; i < keys.size(); ++i) {
      keys[i].Time = converts ? SnapTimeToFrame(times[i], FPS_60) : times[i];
      if (i < cameras.size()) keys[i].Camera = context.Find(cameras[i]);
    }
    std::ranges::stable_sort(keys, {}, &CTimeKey::Time);  // so that each goes to the end
    const auto control = MakeObject<CCameraSwitcherControl>();
    if (!converts) control->Keys.swap(keys);
    for (const auto& key : keys) control->SetKey(key, FPS_60);
    control->Object = this;
    control->NextControl = std::exchange(Controls, control);  // unsearched: many switchers may share a chain
    Modified = converts;
    return QV_S_OK;
  });
}

void CCameraSwitcher::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(OwnCamera, Parts::Unresolved);
  parts.Own(SubObject, Parts::Unresolved);
  parts.Refer(SelectedCamera, Parts::NullIfOutside);
  parts.Refer(UpdatedCamera, Parts::NullIfOutside);
  parts.Refer(FollowCamera, Parts::NullIfOutside);
}

void CCameraSwitcher::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array modeNames{u"CM_Browse", u"CM_Switch"};
  visitor.EnumMember(u"Mode", Mode, modeNames);
  visitor.ObjectMember(u"SelectedCamera", SelectedCamera);
  visitor.ObjectMember(u"UpdatedCamera", UpdatedCamera);
  visitor.ObjectMember(u"FollowCamera", FollowCamera);
  visitor.ObjectMember(u"PipviewCamera", PipviewCamera);
}

void CCameraSwitcher::ListDataControlled(DataCollector& collector) {
  CTamor::ListDataControlled(collector);
  collector.Add(*this);
  if (Mode != ECameraMode::CM_Browse) return;
  for (const CBase* own : {OwnCamera.Get(), static_cast<CBase*>(FollowCamera.Get())}) {
    for (CCamera* shown : {SelectedCamera.Get(), PipviewCamera.Get()}) {
      if (shown && shown == own) return collector.Enter(shown);
    }
  }
}

}  // namespace QV
