#pragma once

#include <cstdint>

#include "engine/core/math/world_parts.h"
#include "engine/core/time.h"

namespace QV {

enum class ESpringType : int32_t { ST_Position, ST_Angle };

// How a spring swings, as it is stored.
struct SpringSettings {
  float Gravity = 0;    // along -Z
  float MaxLength = 0;  // how far an ST_Position spring leaves its place at rest
  float K = 0;
  float Damp = 0;
  float Mass = 0;      // a spring without any stays at rest
  float MaxSpeed = 0;  // of an ST_Angle spring
  float fNotUsed = 0;
  int32_t nMoveActivity = 0;  // how much of the time counts, in per cent
  ESpringType SpringType = ESpringType::ST_Position;
};
static_assert(sizeof(SpringSettings) == 36);

// An object on a damped spring. With ST_Position it trails behind its place at rest, with ST_Angle it turns
// about its parent.
struct Spring : SpringSettings {
  float SpringRatio = 1;  // these scale K, Damp and Mass
  float DampRatio = 1;
  float MassRatio = 1;

  CVector3<float> Fs, Fd;     // zero at rest, and nothing else
  CVector3<float> vVelocity;  // of ST_Angle in radians
  CVector3<float> vTarget;    // where an ST_Position spring has the object
  CVector3<float> a;          // acceleration
  CVector3<float> vPrePos;    // where an ST_Angle spring had the object
  CRts SpringRts;             // the outcome, below the parent
};

// What a spring hangs from: its object's transform at rest, and the parent as it is now.
struct SpringMount {
  CRts Basis;
  CWorldParts Parent;
  int32_t Inherited = 0;
};

// Stops the spring: the object goes to its place at rest, or with `hold` stays below the parent as it is.
// Answers where it is in the world then.
CWorldParts ResetSpring(Spring& spring, const SpringMount& mount, bool hold = false);

// The same after it has swung for some milliseconds. A spring that flies off to nowhere starts again at rest.
CWorldParts StepSpring(Spring& spring, const SpringMount& mount, Time interval);

}  // namespace QV
