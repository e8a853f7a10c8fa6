#include "engine/controls/particle/particle_dynamics.h"

#include <algorithm>
#include <bit>

#include "engine/core/math/rounding.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

// Between which two keys a point of a life lies.
struct LifePlace {
  size_t from;
  size_t to;
  float fraction;
};

// The end of the first interval that holds a point, or 0. Lists that are too long to be gone through for each
// particle are trusted to ascend.
inline size_t FindIntervalEnd(std::span<const float> positions, float life) {
  constexpr size_t few = 16;
  size_t first = 0, last = positions.size();
  while (last - first > few) {
    const size_t middle = first + (last - first) / 2;
    if (positions[middle] <= life) first = middle;
    else last = middle + 1;
  }
  // Neighbours in the pool are of any age: a branch here would be guessed wrong every other time. So each
  // position that has been reached sets a bit, and an interval ends at a clear bit behind a set one.
  uint32_t reached = 0;
  for (size_t i = last; i-- > first;) reached = reached * 2 + (positions[i] <= life);
  const size_t end = first + static_cast<size_t>(std::countr_zero(reached * 2 & ~reached));
  return end < last ? end : 0;
}

inline LifePlace FindLifePlace(std::span<const float> positions, float life) {
  if (life == 0) return {0, 0, 0};
  if (life == 1) return {SIZE_MAX, SIZE_MAX, 0};
  const size_t to = FindIntervalEnd(positions, life);
  if (to == 0) return {0, 1, -1};  // stored effects have this look outside of their keys
  return {to - 1, to, (life - positions[to - 1]) / (positions[to] - positions[to - 1])};
}

template <auto Lerp, typename T>
inline T ValueAt(const LifePlace& place, std::span<const T> keys) {
  if (keys.empty()) return {};
  const size_t last = keys.size() - 1;
  return Lerp(keys[std::min(place.from, last)], keys[std::min(place.to, last)], place.fraction);
}

// From 0 to 0.99.
float DrawShare(CRandom& random) {
  return static_cast<float>(random.Next() % 100) / 100.0f;
}

float DrawBetween(CRandom& random, float low, float high) {
  return low + (high - low) * DrawShare(random);
}

Vector DrawPoint(CRandom& random, const Vector& centre, const Vector& size) {
  const auto draw = [&](float middle, float edge) { return middle + edge * (DrawShare(random) - 0.5f); };
  return {draw(centre.x, size.x), draw(centre.y, size.y), draw(centre.z, size.z)};
}

Vector DrawDirection(CRandom& random, const Vector& low, const Vector& high) {
  Vector direction{DrawBetween(random, low.x, high.x), DrawBetween(random, low.y, high.y),
                   DrawBetween(random, low.z, high.z)};
  direction.Normalize();
  return direction;
}

Vector DrawJitter(CRandom& random, int32_t range) {
  const auto sign = [&] { return random.Next() % 2 == 0 ? 1.0f : -1.0f; };
  const float z = sign(), y = sign(), x = sign();
  return Vector{x, y, z} * (static_cast<float>(random.Next() % range) / 1024.0f);
}

// A particle keeps its jitter for a good second.
inline void Jitter(CParticle& particle, CRandom& random, int32_t range, float elapsed) {
  if (particle.RandomnessUpdateTime == 0)
    particle.UpdatePointLinearSpeed = particle.PointLinearSpeed + DrawJitter(random, range);
  particle.RandomnessUpdateTime += elapsed;
  if (particle.RandomnessUpdateTime >= 1024) particle.RandomnessUpdateTime = 0;
}

inline void ClearSlot(CParticle& particle, Vector& position) {
  const float totalLife = particle.TotalLife;
  particle = {};
  particle.TotalLife = totalLife;
  position = {};
}

}  // namespace

void CParticleDynamics::TransferForcesAndEmitter(Record& record) {
  record.Value(Gravity);
  record.Value(GravityDir);
  record.Value(Wind);
  record.Value(WindDir);
  record.Value(EmitRate);
  record.Value(EmitterPos);
  record.Value(EmitterSize);
}

void CParticleDynamics::TransferRanges(Record& record) {
  record.Value(MaxSpeed);
  record.Value(MinSpeed);
  record.Value(MaxLife);
  record.Value(MinLife);
  record.Value(MaxAngle);
  record.Value(MinAngle);
  record.Value(StartAngle);
  record.Value(DirRandomness);
}

CVector3<float> CParticleLooks::SizeAtLife(float life) const {
  return ValueAt<LerpVector3>(FindLifePlace(PosRateKey, life), std::span(SizeKey));
}

CColor CParticleLooks::ColorAtLife(float life) const {
  return ValueAt<LerpColor>(FindLifePlace(PosRateKey, life), std::span(ColorKey));
}

void ParticleSimulation::Emit(size_t count, const CMatrix3& rotation, const CMatrix4& world) const {
  CMatrix4 unscaled = world;
  Matrix4SetRotation3(unscaled, rotation);
  const auto [slowest, fastest] = std::minmax({Dynamics.MinSpeed.Length(), Dynamics.MaxSpeed.Length()});
  const Vector size = Looks.SizeAtLife(0);
  const CColor color = Looks.ColorAtLife(0);

  for (size_t i = 0; i < Particles.size() && count > 0; ++i) {
    CParticle& particle = Particles[i];
    if (particle.LeftLife > 0) continue;
    Positions[i] = Vec3TransformCoord(DrawPoint(Random, Dynamics.EmitterPos, Dynamics.EmitterSize), unscaled);
    particle.LeftLife = particle.TotalLife = DrawBetween(Random, Dynamics.MinLife, Dynamics.MaxLife);
    const Vector direction = DrawDirection(Random, Dynamics.MinSpeed, Dynamics.MaxSpeed);
    const float speed = DrawBetween(Random, slowest, fastest);
    particle.PointLinearSpeed = MultiplyVector3Matrix3(direction, rotation) * speed;
    particle.Size = size;
    particle.Color = color;
    particle.PointAngleChange = DrawBetween(Random, Dynamics.MinAngle, Dynamics.MaxAngle);
    particle.Angle = Dynamics.StartAngle;
    particle.AccGravity = Dynamics.Gravity;
    particle.RandomnessUpdateTime = 0;
    --count;
  }
}

int32_t ParticleSimulation::Advance(float elapsed) const {
  const float steps = elapsed / PARTICLE_STEP;
  const Vector wind = Dynamics.WindDir * (Dynamics.Wind * steps), down = Dynamics.GravityDir;
  const float fallGain = Dynamics.Gravity / 4.0f * steps;
  const auto jitterRange = static_cast<int32_t>(ClampToInt32(Dynamics.DirRandomness));
  const std::span lifePositions(Looks.PosRateKey);
  const std::span sizes(Looks.SizeKey);
  const std::span colors(Looks.ColorKey);

  int32_t alive = 0;
  for (size_t i = 0; i < Particles.size(); ++i) {
    CParticle& particle = Particles[i];
    particle.LeftLife -= elapsed;
    if (!(particle.LeftLife > 0)) {
      ClearSlot(particle, Positions[i]);
      continue;
    }
    const float life = (particle.TotalLife - particle.LeftLife) / particle.TotalLife;
    const LifePlace place = FindLifePlace(lifePositions, life);
    particle.Size = ValueAt<LerpVector3>(place, sizes);
    particle.Color = ValueAt<LerpColor>(place, colors);
    particle.Angle += particle.PointAngleChange * steps;

    const Vector fall = down * (particle.AccGravity * steps);
    particle.AccGravity += fallGain;
    if (jitterRange > 0) Jitter(particle, Random, jitterRange, elapsed);
    else particle.UpdatePointLinearSpeed = particle.PointLinearSpeed;
    Positions[i] = Positions[i] + particle.UpdatePointLinearSpeed * steps + wind + fall;
    ++alive;
  }
  return alive;
}

}  // namespace QV
