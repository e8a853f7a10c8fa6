#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/base.h"
#include "engine/core/math/angle.h"
#include "engine/core/math/matrix.h"
#include "engine/core/math/random.h"

namespace QV {

// Both as they are stored.
struct FlexiSpring {
  float LengthRest = 0;
  float SpringConstant = 0;  // nothing uses it
  int32_t NodeIndex1 = 0;
  int32_t NodeIndex2 = 0;
  float LengthCurrent = 0;

  void DescribeMembers(CMemberVisitor& visitor);
};
struct FlexiMassNode {
  float Mass = 0;  // 0 for a node that is fixed to its object
  CVector3<float> Position;
  CVector3<float> Direction;  // the surface's normal
  CVector3<float> PrePosition;
  CVector3<float> Velocity;  // nothing uses it
  CVector3<float> Force;
  CMatrix4 InitFlexiMat;  // at rest, below the parent of the node's object

  void DescribeMembers(CMemberVisitor& visitor);
};
static_assert(sizeof(FlexiSpring) == 20 && sizeof(FlexiMassNode) == 128);

// What the scene says of a node.
struct FlexiAnchor {
  CVector3<float> Place;  // where the node's object is
  CVector3<float> Rest;   // where the node starts
  bool IsHeld = false;    // as a fixed node: others move the object
};

// A sheet or a strand of masses between springs, in the wind. Its nodes are rows of a grid, one after the
// other. Steps are of a fixed length, whatever the time that goes by; that only moves the wind.
struct FlexiNetwork {
  // The wind's shiver: it swings up and down, and is drawn anew now and then.
  struct Shiver {
    float AmplitudeValue = 0;
    float ForceStepValue = 0;  // its speed
    float OldAmplitude = 0;
    float OldForceStep = 0;
    float CurrForceStep = 0;  // nothing uses these three
    float Base = TWO_PI;
    float Offset = 0;
    bool ShiverForward = true;
    bool IsDrawn = false;
  };

  std::vector<FlexiSpring> Springs;
  std::vector<FlexiMassNode> Nodes;
  float TimeStep = 0.008f;
  int32_t NodeMass = 1;  // nothing uses it
  int32_t StretchK = 6500;
  int32_t ForceStep = 2;            // how fast the shiver may be
  int32_t Consistency = 0;          // pushes the sheet against its normal
  int32_t ConsistencyOnRotate = 0;  // the same while its first object turns
  int32_t Amplitude = 100;          // how strong the shiver may be
  Unassigned<float> Angle = 0;      // of the wind
  bool IsUniformForce = true;       // else the wind grows from row to row
  CVector3<float> WindForce;
  CVector3<float> Gravity{0, 0, -9.8f};
  std::array<int32_t, 2> Dimension{};  // how long a row is: for the normals, and for all else
  float LastTime = 0;                  // in seconds
  float CurrAmplitude = 0;             // where the shiver is
  Unassigned<CVector3<float>> LastAngle;
  Personal<Shiver> WindShiver;
  CRandom Random;  // for the shiver

  // Puts the nodes where they start, without tension.
  void Place(std::span<const FlexiAnchor> anchors);

  // Goes on to a time in milliseconds, while the first node's object has turned to some angles. The anchors
  // are those of the nodes. After more than a second the nodes start anew.
  void Step(float time, std::span<const FlexiAnchor> anchors, const CVector3<float>& angles);

  // How long a row is, where the objects' rotations follow the rows.
  size_t GetRowLength() const;

  float GetReach() const;  // the length at which the longest spring tears

  static constexpr float TEARS_AT = 5;  // times its length at rest

 private:
  bool HasBothNodes(const FlexiSpring& spring) const;
  void Reset(std::span<const FlexiAnchor> anchors);
  void MoveShiver();
  void ComputeNormals();
  void ApplyForces(std::span<const FlexiAnchor> anchors, float turn);
  void ApplySprings(std::span<const FlexiAnchor> anchors);
  void Integrate(std::span<const FlexiAnchor> anchors);
};

}  // namespace QV
