#include "engine/controls/transform/flexi_network.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/member_visitor.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

// From half of the given range to all of it, in steps of a hundredth.
float Draw(CRandom& random, int32_t range) {
  const int64_t half = (int64_t{range} + 1) / 2;
  if (half == 0) return 0;
  const int64_t hundredths = (random.Next() + 1) % (100 * half);
  return static_cast<float>(half) + static_cast<float>(hundredths) / 100;
}

}  // namespace

void FlexiSpring::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"Length.Rest", &LengthRest);
  visitor.Member(u"Spring Constant", &SpringConstant);
  visitor.Member(u"NodeIndex 1", &NodeIndex1);
  visitor.Member(u"NodeIndex 2", &NodeIndex2);
  visitor.Member(u"Length.Current", &LengthCurrent);
}

void FlexiMassNode::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"Mass", &Mass);
  visitor.Member(u"Position", &Position);
  visitor.Member(u"Direction", &Direction);
  visitor.Member(u"PrePosition", &PrePosition);
  visitor.Member(u"Velocity", &Velocity);
  visitor.Member(u"Force", &Force);
  visitor.Member(u"InitFlexiMat", &InitFlexiMat);
}

size_t FlexiNetwork::GetRowLength() const {
  return Dimension[1] < 1 ? Nodes.size() : std::min<size_t>(Nodes.size(), Dimension[1]);
}

float FlexiNetwork::GetReach() const {
  float longest = 0;
  for (const FlexiSpring& spring : Springs) longest = std::max(longest, spring.LengthRest);
  return TEARS_AT * longest;
}

// Files may name others than there are.
bool FlexiNetwork::HasBothNodes(const FlexiSpring& spring) const {
  const auto isNode = [this](int32_t index) { return static_cast<uint32_t>(index) < Nodes.size(); };
  return isNode(spring.NodeIndex1) && isNode(spring.NodeIndex2);
}

void FlexiNetwork::Place(std::span<const FlexiAnchor> anchors) {
  Reset(anchors);
  for (FlexiSpring& spring : Springs) {
    if (!HasBothNodes(spring)) continue;
    const Vector way = Nodes[spring.NodeIndex1].Position - Nodes[spring.NodeIndex2].Position;
    spring.LengthRest = spring.LengthCurrent = way.Length();
  }
}

void FlexiNetwork::Reset(std::span<const FlexiAnchor> anchors) {
  for (size_t i = 0; i < Nodes.size(); ++i) Nodes[i].Position = Nodes[i].PrePosition = anchors[i].Rest;
  for (FlexiSpring& spring : Springs) spring.LengthCurrent = spring.LengthRest;
  TimeStep = 0.008f;
}

void FlexiNetwork::Step(float time, std::span<const FlexiAnchor> anchors, const Vector& angles) {
  if (Nodes.size() < 2) return;
  const float seconds = time / 1000;
  const float elapsed = seconds - LastTime;
  LastTime = seconds;
  if (elapsed > 1) return Reset(anchors);
  if (elapsed == 0) return;
  MoveShiver();

  const Vector turned = angles - LastAngle;
  LastAngle = angles;
  float turn = std::abs(turned.x) + std::abs(turned.y) + std::abs(turned.z);
  if (turn > PI) turn = TWO_PI - turn;
  constexpr int parts = 2;
  for (int part = 0; part < parts; ++part) {
    ComputeNormals();
    ApplyForces(anchors, std::abs(turn / PI));
    Integrate(anchors);
  }
  Angle = Angle + (WindShiver.ForceStepValue + 1) * 0.5f * std::abs(elapsed);
}

void FlexiNetwork::MoveShiver() {
  Shiver& shiver = WindShiver;
  constexpr float round = 2 * TWO_PI;
  if (Angle >= round || !shiver.IsDrawn) {
    shiver.OldAmplitude = shiver.AmplitudeValue;
    shiver.OldForceStep = shiver.ForceStepValue;
    if (Angle >= round) Angle = Angle - round;
    shiver.IsDrawn = true;
    shiver.AmplitudeValue = Draw(Random, Amplitude);
    shiver.ForceStepValue = Draw(Random, ForceStep);
  }
  const float limit = std::abs(shiver.AmplitudeValue);
  if (2 * limit < std::abs(CurrAmplitude)) CurrAmplitude = 0;
  if (limit < CurrAmplitude) shiver.ShiverForward = false;
  else if (limit < -CurrAmplitude) shiver.ShiverForward = true;
  const float way = std::abs(shiver.AmplitudeValue - CurrAmplitude) * shiver.ForceStepValue * 0.001f;
  CurrAmplitude += shiver.ShiverForward ? way : -way;
  if (limit / 2 > std::abs(CurrAmplitude))
    CurrAmplitude = 0.1f * limit <= CurrAmplitude ? -CurrAmplitude : limit / 2;
}

void FlexiNetwork::ComputeNormals() {
  const size_t last = Nodes.size() - 1;
  const auto row = static_cast<size_t>(std::max(Dimension[0], 0));
  const auto between = [this](size_t from, size_t to) { return Nodes[to].Position - Nodes[from].Position; };
  for (size_t i = 0; i <= last; ++i) {
    const Vector along = between(i > 0 ? i - 1 : 0, std::min(i + 1, last));
    const Vector across =
        i < row ? between(i, std::min(i + row, last)) : between(i - row, i + row <= last ? i + row : i);
    Nodes[i].Direction = along.Cross(across);
    Nodes[i].Direction.Normalize();
  }
}

// The sheet is pushed against the normal in the middle of its first row, and the more so as it turns.
void FlexiNetwork::ApplyForces(std::span<const FlexiAnchor> anchors, float turn) {
  const size_t row = GetRowLength();
  Vector normal = Nodes[row / 2].Direction;
  if (row % 2 == 0) normal += Nodes[row / 2 - 1].Direction;
  normal.Normalize();
  const Vector force = normal * (-10 * static_cast<float>(Consistency)) +
                       normal * (-5000 * static_cast<float>(ConsistencyOnRotate) * turn);
  for (FlexiMassNode& node : Nodes) node.Force = force;
  ApplySprings(anchors);
}

void FlexiNetwork::ApplySprings(std::span<const FlexiAnchor> anchors) {
  bool isReset = false;
  for (const FlexiSpring& spring : Springs) {
    if (!HasBothNodes(spring)) continue;
    FlexiMassNode &a = Nodes[spring.NodeIndex1], &b = Nodes[spring.NodeIndex2];
    Vector direction = a.Position - b.Position;
    const float length = direction.Normalize();
    if (length > TEARS_AT * spring.LengthRest) {
      if (!std::exchange(isReset, true)) Reset(anchors);
      continue;
    }
    const Vector force = direction * ((length - spring.LengthRest) * static_cast<float>(StretchK));
    a.Force -= force;
    b.Force += force;
  }
}

void FlexiNetwork::Integrate(std::span<const FlexiAnchor> anchors) {
  const auto strength = static_cast<float>(Amplitude);
  const float share = strength == 0 ? 0 : CurrAmplitude / strength;
  const float shiver = share * strength * share / 10;
  const auto square = static_cast<float>(static_cast<double>(TimeStep) * TimeStep);
  const float flutter = WindForce.Length() * 0.1f;
  const size_t row = GetRowLength();
  float wind = 1;
  for (size_t i = 0; i < Nodes.size(); ++i) {
    FlexiMassNode& node = Nodes[i];
    const Vector position = node.Position;
    if (node.Mass == 0 || anchors[i].IsHeld) {
      node.Position = anchors[i].Place;
    } else {
      if (!IsUniformForce) wind += static_cast<float>(i / row);
      const float wave = flutter * SinF(Angle - 0.2f * static_cast<float>(i));
      const Vector force =
          WindForce * (0.1f * wind) + Gravity + node.Force * 0.1f + node.Direction * wave * (shiver * wind);
      const Vector acceleration = DivideVector3(force, {node.Mass, node.Mass, node.Mass}) * square;
      const Vector moved = position * 2 - node.PrePosition + acceleration;
      node.Position = position + (moved - position) * 0.97f;
    }
    node.PrePosition = position;
    if (!std::isfinite(node.Position.Dot(node.Position)))  // off to nowhere
      node.Position = node.PrePosition = anchors[i].Rest;
  }
}

}  // namespace QV
