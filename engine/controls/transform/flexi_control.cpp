#include "engine/controls/transform/flexi_control.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

#include "engine/controls/keys.h"
#include "engine/controls/transform/euler_angles.h"

namespace QV {

void CFlexiControl::TransferFields(Record& record) {
  record.Link(FlexiData, record.Since(2, 1));
  if (!record.Since(2, 2)) record.SkipBytes(36);
}

void CFlexiControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  parts.Own(FlexiData, Parts::SharedByCopy);
}

void CFlexiControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Play", &Play);
  visitor.Member(u"MatrixReady", &MatrixReady);
  visitor.Member(u"LastTime", &LastTime);
  visitor.Member(u"Fixed", &Fixed);
}

Result CFlexiControl::UpdateControls(Time time) {
  if (!Object) return CanEvaluate();
  const auto now = static_cast<float>(time);
  const float before = std::exchange(LastTime, now);
  const bool starts = now == 0 || !MatrixReady;
  if (starts || !Active) StartFromTarget();
  MatrixReady = true;
  if (FlexiData && starts) FlexiData->IsMeasured = false;
  if (FlexiData && (starts || !Active || !Play)) FlexiData->PositionReady = false;
  if (!Active) return QV_S_OK;

  if (!Play || !FlexiData || !FlexiData->IsReady()) {
    UpdateWorldParts();
    if (Play && FlexiData) FlexiData->InitializePositions(*this, now);
  } else if (Fixed) {
    StartFromTarget();
  } else if (FlexiData->IsDriver(*this)) {
    FlexiData->Drive(before, now);
  }
  return QV_S_OK;
}

Result CFlexiControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  if (!Active || !FlexiData) return QV_S_OK;
  const CFlexiControl* forerunner = FlexiData->GetForerunner(*this);
  CSpatial* target = forerunner ? forerunner->GetTarget() : nullptr;
  return target ? target->RaiseDataUpdateDepthWithParent(time, depth) : QV_S_OK;
}

void CFlexiControl::TakePosition(const CVector3<float>& position) {
  StartFromTarget();
  WorldMatrix.SetTranslation(position);
  Local.Translate = position;
  const CSpatial& target = *GetTarget();
  if (target.Parent) PointToParentSpace(Local.Translate, target.Parent->WorldMatrix, target.Inherited);
}

// Turns the object's X axis along its row, and its Z axis no more than it has to.
void CFlexiControl::PointAlong(CVector3<float> row) {
  const CSpatial& target = *GetTarget();
  CVector3<float> up = target.WorldRotate.Row(2);
  if (row.Normalize() == 0 || up.Normalize() == 0) return;
  if (1 - std::abs(up.Dot(row)) <= 0.001f) return;  // either way up would do
  CVector3<float> side = up.Cross(row);
  side.Normalize();
  WorldRotate.SetRow(0, row);
  WorldRotate.SetRow(1, side);
  WorldRotate.SetRow(2, row.Cross(side));

  CMatrix3 rotation = WorldRotate;
  if (target.Parent) rotation = MultiplyMatrix3(rotation, TransposeMatrix3(target.Parent->WorldRotate));
  Local.Rotate = QuaternionFromMatrix3(rotation);
  WorldMatrix = RtsToMatrix(Local);
  if (target.Parent) ComposeMatrixWithParent(WorldMatrix, *target.Parent, target.Inherited);
}

void CFlexiData::TransferFields(Record& record) {
  record.Array(Springs);
  if (record.Since(2, 1)) {
    record.Array(Nodes);
  } else {
    constexpr size_t size = offsetof(FlexiMassNode, InitFlexiMat);
    record.List(Nodes, size, [&record](FlexiMassNode& node) { record.ArrayBytes(&node, size); });
  }
  record.Links(Members, record.Since(2, 2));
  record.Value(TimeStep);
  for (int32_t* setting : {&NodeMass, &StretchK, &ForceStep, &Consistency, &ConsistencyOnRotate})
    record.Value(*setting);
  record.Value(IsUniformForce);
  record.Value(Amplitude);
  record.Value(Angle.value);
  record.Value(WindForce);
  record.Value(Gravity);
  record.Value(Dimension);
}

void CFlexiData::DescribeFields(CMemberVisitor& visitor) {
  const auto describeControls = [&](std::u16string_view heading, const auto& controls) {
    visitor.Open(heading);
    for (CFlexiControl* control : controls) visitor.ObjectMember(u"Ctrl", control);
    visitor.Close();
  };
  SortMembers();
  visitor.Open(u"Spring Data");
  DescribeKeys(visitor, Springs);
  visitor.Close();
  visitor.Open(u"MassNodeV2 Data");
  DescribeKeys(visitor, Nodes);
  visitor.Close();
  describeControls(u"FlexiControl", Members);
  visitor.Member(u"TimeStep", &TimeStep);
  visitor.Member(u"NodeMass", &NodeMass);
  visitor.Member(u"StretchK", &StretchK);
  visitor.Member(u"ForceStep", &ForceStep);
  visitor.Member(u"Consistency", &Consistency);
  visitor.Member(u"ConsistencyOnRotate", &ConsistencyOnRotate);
  visitor.Member(u"Amplitude", &Amplitude);
  visitor.Member(u"Angle", &Angle);
  visitor.Member(u"IsUniformForce", &IsUniformForce);
  visitor.Member(u"WindForce", &WindForce);
  visitor.Member(u"Gravity", &Gravity);
  for (int32_t& length : Dimension) visitor.Member(u"Dimension", &length);
  visitor.Member(u"LastTime", &LastTime);
  visitor.Member(u"CurrAmplitude", &CurrAmplitude);
  visitor.Member(u"LastAngle", &LastAngle);
  describeControls(u"Fixed FlexiControl", fixedControls);
  describeControls(u"Dynamic FlexiControl", dynamicControls);
  Shiver& shiver = WindShiver;
  visitor.Member(u"Amplitude", &shiver.AmplitudeValue);
  visitor.Member(u"ForceStep", &shiver.ForceStepValue);
  visitor.Member(u"OldAmplitude", &shiver.OldAmplitude);
  visitor.Member(u"OldForceStep", &shiver.OldForceStep);
  visitor.Member(u"CurrForceStep", &shiver.CurrForceStep);
  visitor.Member(u"Base", &shiver.Base);
  visitor.Member(u"Offset", &shiver.Offset);
  visitor.Member(u"ShiverForward", &shiver.ShiverForward);
  visitor.Member(u"PositionReady", &PositionReady);
}

Result CFlexiData::ResolveReferences(const CLoadContext& context) {
  const Result result = CControlSet::ResolveReferences(context);
  SortMembers();
  return result;
}

void CFlexiData::SortMembers() {
  if (!TakeChange()) return;
  PositionReady = IsMeasured = false;
  fixedControls.clear();
  dynamicControls.clear();
  for (size_t i = 0; i < std::min(Members.size(), Nodes.size()); ++i) {
    CFlexiControl* control = Members[i];
    if (!control) continue;
    const bool isForeign = IsForeign(*control);
    if (!isForeign) {
      control->Fixed = Nodes[i].Mass == 0;
      control->Modified = true;
    }
    (isForeign || control->Fixed ? fixedControls : dynamicControls).push_back(control);
  }
}

bool CFlexiData::IsReady() {
  SortMembers();
  if (!dynamicControls.empty() && !dynamicControls.front()) PositionReady = false;  // its driver is gone
  return PositionReady;
}

// A copy of a part still lists the members above it, which move with a network of their own.
bool CFlexiData::IsForeign(const CFlexiControl& control) const {
  return control.FlexiData && control.FlexiData != this;
}

// What another network moves holds this one only where both hang from the same object.
bool CFlexiData::IsComplete() const {
  const auto hasTarget = [](const CFlexiControl* control) { return control && control->Object; };
  if (Members.size() != Nodes.size() || !std::ranges::all_of(Members, hasTarget)) return false;
  const auto isForeign = [this](const CFlexiControl* control) { return IsForeign(*control); };
  if (dynamicControls.empty() || std::ranges::none_of(Members, isForeign)) return true;
  const CSpatial* root = Members.front()->GetTarget()->Parent;
  return !root || dynamicControls.front()->GetTarget()->IsBelow(*root);
}

void CFlexiData::InitializePositions(const CFlexiControl& control, float time) {
  const auto isOurs = [this](const CFlexiControl* member) { return !member || !IsForeign(*member); };
  const auto last = std::ranges::find_if(Members.rbegin(), Members.rend(), isOurs);
  if (PositionReady || last == Members.rend() || *last != &control || !IsComplete()) return;
  if (IsMeasured) {  // after a pause
    for (size_t i = 0; i < Nodes.size(); ++i)
      Nodes[i].Position = Nodes[i].PrePosition = Members[i]->WorldMatrix.Translation();
  } else {
    for (size_t i = 0; i < Nodes.size(); ++i) Nodes[i].InitFlexiMat = RtsToMatrix(Members[i]->GetStart());
    Place(GetAnchors({}));
  }
  lastStep = time;
  lastHold = GetHold();
  motions.clear();
  NoteMotions(time, 0);
  PositionReady = IsMeasured = true;
}

void CFlexiData::NoteMotions(float time, float simulated) {
  const float reach = GetReach();
  motions.resize(Nodes.size(), {{INFINITY, 0, 0}, {}});
  for (size_t i = 0; i < Nodes.size(); ++i) {
    const CVector3<float> way = Nodes[i].Position - motions[i].Place;
    motions[i] = {Nodes[i].Position, way.Length() < reach ? way * (1 / simulated) : CVector3<float>()};
  }
  lastMotion = time;
  drift = CVector3<float>();
}

// A node's object that hangs below that of another moving node finds it where the last frame left it, so the
// way since then is added.
std::vector<FlexiAnchor> CFlexiData::GetAnchors(const CVector3<float>& way) const {
  std::vector<FlexiAnchor> anchors;
  anchors.reserve(Nodes.size());
  const size_t row = GetRowLength();
  for (size_t i = 0; i < Nodes.size(); ++i) {
    const CSpatial& target = *Members[i]->GetTarget();
    CMatrix4 rest = Nodes[i].InitFlexiMat;
    if (target.Parent) ComposeMatrixWithParent(rest, *target.Parent, target.Inherited);
    const bool isHeld = Nodes[i].Mass == 0 || IsForeign(*Members[i]);
    const bool hangs = i >= row && !anchors[i - row].IsHeld && Members[i - row]->Object == target.Parent;
    const CVector3<float> start = rest.Translation() + (hangs ? way : CVector3<float>());
    anchors.push_back({target.WorldMatrix.Translation(), start, isHeld});
  }
  return anchors;
}

CVector3<float> CFlexiData::GetHold() const {
  const CFlexiControl* first = fixedControls.empty() ? nullptr : fixedControls.front().Get();
  return first ? first->WorldMatrix.Translation() : CVector3<float>();
}

bool CFlexiData::IsDriver(const CFlexiControl& control) const {
  return !dynamicControls.empty() && dynamicControls.front() == &control;
}

void CFlexiData::Drive(float lastTime, float time) {
  constexpr double frame = 1000.0 / 60;
  constexpr int mostFrames = 11;  // late times are too coarse to count them
  if (!IsComplete()) {
    PositionReady = false;
    return;
  }
  const CVector3<float> way = GetHold() - std::exchange(lastHold, GetHold());
  const std::vector<FlexiAnchor> anchors = GetAnchors(way);
  const CMatrix3& rotation = Members[0]->GetTarget()->WorldRotate;
  const CVector3<float> angles = Matrix3ToEulerAngles(rotation, EEulerOrder::XYZ);
  const double direction = lastTime <= time ? 1 : -1;
  if (std::abs(time - lastStep) > static_cast<float>(10 * frame))
    lastStep = static_cast<float>(time - direction * frame);
  drift += way;
  const float before = lastStep;
  for (int i = 0; i < mostFrames && direction * lastStep < direction * time; ++i) {
    lastStep = static_cast<float>(lastStep + direction * frame);
    Step(lastStep, anchors, angles);
  }
  if (lastStep != before) NoteMotions(time, lastStep - before);

  const bool isCut = drift.Length() > GetReach();
  const size_t row = GetRowLength();
  for (size_t i = 0; i < Nodes.size(); ++i) {
    if (anchors[i].IsHeld) continue;
    const CVector3<float> wayOn = isCut ? drift : motions[i].Speed * (time - lastMotion);
    Members[i]->TakePosition(Nodes[i].Position + wayOn);
    if (i >= row) Members[i]->PointAlong(Nodes[i].Position - Nodes[i - row].Position);
  }
}

const CFlexiControl* CFlexiData::GetForerunner(const CFlexiControl& control) {
  SortMembers();
  if (control.Fixed) return nullptr;
  if (IsDriver(control)) return fixedControls.empty() ? nullptr : fixedControls.back().Get();
  if (dynamicControls.empty()) return nullptr;
  const bool isLast = dynamicControls.back() == &control;
  return isLast ? dynamicControls[dynamicControls.size() - 2] : dynamicControls.front();
}

}  // namespace QV
