#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/math/matrix.h"
#include "engine/core/math/random.h"
#include "engine/geometry/particles.h"

namespace QV {

// Speeds, spins and the wind are given for a step of so many milliseconds.
inline constexpr float PARTICLE_STEP = 7;

// How particles are born and how they move.
struct CParticleDynamics {
  float Gravity = 0;  // how fast a new particle falls; each step adds a quarter of it
  CVector3<float> GravityDir = -CVector3<float>::UNIT_Z;
  float Wind = 0;
  CVector3<float> WindDir;
  float EmitRate = 1;          // particles in a millisecond
  CVector3<float> EmitterPos;  // the centre of a box in the system's own space
  CVector3<float> EmitterSize;
  CVector3<float> MaxSpeed{2, 10, 2};   // corners of the box from which directions are drawn;
  CVector3<float> MinSpeed{-2, 0, -2};  // a speed lies between their lengths
  float DirRandomness = 0;              // bounds the jitter of the speeds, in 1024ths
  float MaxLife = 150;                  // milliseconds
  float MinLife = 30;
  float MaxAngle = 0;  // of the spin
  float MinAngle = 0;
  float StartAngle = 0;

  // They are stored in two runs.
  void TransferForcesAndEmitter(Record& record);
  void TransferRanges(Record& record);
};

// How particles look in the course of their life, from 0 at their birth to 1 at their death. A list that is
// too short holds its last value.
struct CParticleLooks {
  std::vector<CVector3<float>> SizeKey = std::vector<CVector3<float>>(4);
  std::vector<CColor> ColorKey = std::vector<CColor>(4);
  std::vector<float> PosRateKey = std::vector<float>(4);  // where the keys stand, ascending

  CVector3<float> SizeAtLife(float life) const;
  CColor ColorAtLife(float life) const;
};

// Emits and moves the particles of a pool. The order in which it draws its numbers is what makes a run
// repeat.
struct ParticleSimulation {
  const CParticleDynamics& Dynamics;
  const CParticleLooks& Looks;
  CRandom& Random;
  std::span<CParticle> Particles;
  std::span<CVector3<float>> Positions;  // in the world, one for each particle

  // Into the first places that are free, so far as there are any.
  void Emit(size_t count, const CMatrix3& rotation, const CMatrix4& world) const;

  // Lets so many milliseconds pass, and answers how many particles are alive then.
  int32_t Advance(float elapsed) const;
};

}  // namespace QV
