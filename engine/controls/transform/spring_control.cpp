#include "engine/controls/transform/spring_control.h"

#include <algorithm>
#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Below the parent's spring where it has one, else below the parent itself.
SpringMount GetMount(const CSpatial& target, const CSpringControl* parentSpring) {
  SpringMount mount{target.Basis, {}, target.Inherited};
  if (parentSpring) mount.Parent = *parentSpring;
  else if (target.Parent) mount.Parent = *target.Parent;
  return mount;
}

}  // namespace

// Searching the set here would take long where all of its members go.
CSpringControl::~CSpringControl() {
  if (SpringData && !SpringData.IsPending()) SpringData->NoteChange();
}

void CSpringControl::TransferFields(Record& record) {
  if (!record.Since(2, 6)) return TransferOld(record);
  if (!record.Since(2, 7)) record.Skip<int32_t>(2);
  record.Value(static_cast<SpringSettings&>(*this));
  for (float* ratio : {&SpringRatio, &DampRatio, &MassRatio}) {
    float stored = record.Since(2, 8) ? *ratio : *ratio * 100;
    record.Value(stored);
    if (record.Reading()) *ratio = record.Since(2, 8) ? stored : stored * 0.01f;
  }
  if (record.Since(2, 7)) record.Link(SpringData);
}

// The settings were a list, behind lists that nothing keeps.
void CSpringControl::TransferOld(Record& record) {
  const auto skipList = [&record](size_t bytes) { record.SkipBytes(bytes * record.Count(0, bytes)); };
  if (!record.Since(2, 1)) {
    skipList(4);
    skipList(4);
  }
  skipList(record.Since(2, 4) ? 8 : 4);
  std::vector<SpringSettings> settings{*this};
  record.Array(settings);
  if (record.Reading()) {
    static_cast<SpringSettings&>(*this) = settings[0];
    SlaveMode = ESlaveMode::SM_CURRENT_WORLD;
    if (!record.Since(2, 2)) {
      Weight = 100;
      Active = true;
    }
    SpringRatio = DampRatio = 100;
    MassRatio = Weight;
  }
  if (record.Since(2, 3)) {
    record.Value(SpringRatio);
    record.Value(DampRatio);
  }
  if (record.Since(2, 5)) record.Value(MassRatio);
}

void CSpringControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  parts.Own(SpringData);
}

void CSpringControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"ST_Position", u"ST_Angle"};
  visitor.Member(u"SpringRatio", &SpringRatio);
  visitor.Member(u"DampRatio", &DampRatio);
  visitor.Member(u"MassRatio", &MassRatio);
  visitor.Member(u"Gravity", &Gravity);
  visitor.Member(u"MaxLength", &MaxLength);
  visitor.Member(u"K", &K);
  visitor.Member(u"Damp", &Damp);
  visitor.Member(u"Mass", &Mass);
  visitor.Member(u"MaxSpeed", &MaxSpeed);
  visitor.Member(u"fNotUsed", &fNotUsed);
  visitor.Member(u"nMoveActivity", &nMoveActivity);
  visitor.EnumMember(u"SpringType", SpringType, typeNames);
  visitor.Member(u"Fs", &Fs);
  visitor.Member(u"Fd", &Fd);
  visitor.Member(u"vVelocity", &vVelocity);
  visitor.Member(u"vTarget", &vTarget);
  visitor.Member(u"a", &a);
  visitor.Member(u"vPrePos", &vPrePos);
}

// The chains follow the targets.
Result CSpringControl::SetTarget(CTamor* object) {
  const Result result = CRTSControl::SetTarget(object);
  if (result == QV_S_OK && SpringData) SpringData->NoteNewTarget();
  return result;
}

Result CSpringControl::UpdateControls(Time time) {
  if (!Object) return CanEvaluate();
  if (!Active) {
    ResetFromSlaveMode();
    return QV_S_FALSE;
  }
  if (SpringData) {
    if (const Result result = SpringData->StepRoot(time, *this); result.Failed()) return result;
  }
  if (BlendWeight == 0) {
    ResetFromSlaveMode();
    return QV_S_OK;
  }
  Local = InterpolateRts(GetStart(), SpringRts, BlendWeight);
  UpdateWorldParts();
  return QV_S_OK;
}

void CSpringData::TransferFields(Record& record) {
  record.Links(Members);
  record.Value(ActiveWeight);
}

void CSpringData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Initial", &Initial);
  visitor.Member(u"TimeIntrval", &TimeIntrval);
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"ActiveWeight", &ActiveWeight);
}

Result CSpringData::PrepareSave(CProgress* progress) {
  std::erase_if(Members, [](const CLink<CSpringControl>& member) { return !member; });
  return CTamor::PrepareSave(progress);
}

void CSpringData::RemoveControl(const CSpringControl* control) {
  const auto entry = std::ranges::find(Members, control, &CLink<CSpringControl>::Get);
  if (entry != Members.end()) Members.erase(entry);
  NoteChange();
}

Result CSpringData::StepRoot(Time time, CSpringControl& root) {
  if (TakeChange()) BuildChains();
  const auto chain = chains.find(&root);
  if (chain == chains.end()) return QV_S_FALSE;
  if (const Result result = CTamor::UpdateControls(time); result != QV_S_OK) return result;

  std::optional<Time> last;
  if (Initial) last = root.LastStep;
  const bool plays = IsPlaying && last;
  if (plays) TimeIntrval = SubtractTimes(time, *last);
  if (plays && TimeIntrval == 0) return QV_S_FALSE;
  const bool swings = plays && TimeIntrval > 0;  // going back in time starts anew
  const bool holds = !plays && last && time > PlayStartTime;
  for (const auto& [control, parent] : chain->second) {
    const CSpatial* target = control ? control->GetTarget() : nullptr;
    if (!target) continue;
    const SpringMount mount = GetMount(*target, parent);
    static_cast<CWorldParts&>(*control) =
        swings ? StepSpring(*control, mount, TimeIntrval) : ResetSpring(*control, mount, holds);
    control->BlendWeight = ActiveWeight;
  }
  root.LastStep = time;
  Initial = true;
  return QV_S_OK;
}

void CSpringData::BuildChains() {
  struct Place {
    Chain* chain;
    CSpringControl* control;
  };
  std::unordered_map<const CSpatial*, Place> places;  // by the object that is moved
  chains.clear();
  for (CSpringControl* control : Members) {
    const CSpatial* target = control ? control->GetTarget() : nullptr;
    if (!target) continue;
    const auto parent = places.find(target->Parent.Get());
    const bool isRoot = parent == places.end();
    Chain& chain = isRoot ? chains[control] : *parent->second.chain;
    chain.push_back({control, isRoot ? nullptr : parent->second.control});
    // A copy of a part still lists the springs above it, but those swing with the set that they belong to.
    const bool isForeign = control->SpringData && control->SpringData != this;
    if (!isForeign) places.try_emplace(target, &chain, control);
  }
}

}  // namespace QV
