#include "engine/controls/deform/vertex_math.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace QV {
namespace {

using Float2 [[gnu::vector_size(8)]] = float;
using Float4 [[gnu::vector_size(16)]] = float;

// Most vertices have this many weights: for them the loops are written out.
constexpr uint32_t USUAL_WEIGHTS = 4;

Float4 ToFloat4(const CVector3<float>& v) {
  return Float4{v.x, v.y, v.z, 0};
}

void StorePosition(CVector3<float>& position, Float4 v) {
  const Float2 front{v[0], v[1]};
  std::memcpy(static_cast<void*>(&position), &front, sizeof front);
  position.z = v[2];
}

struct alignas(sizeof(CMatrix4)) MatrixRows {
  Float4 x, y, z, w;

  MatrixRows operator*(float s) const { return {x * s, y * s, z * s, w * s}; }
  MatrixRows operator+(const MatrixRows& m) const { return {x + m.x, y + m.y, z + m.z, w + m.w}; }
};

[[gnu::always_inline]] inline void SkinPosition(CVector3<float>& position, const float* weights,
                                                const uint8_t* bones, uint32_t count,
                                                const MatrixRows* palette, const MatrixRows& unskinned) {
  MatrixRows blend{};
  float sum = 0;
  if (count != 0) {
    blend = palette[bones[0]] * weights[0];
    sum = weights[0];
  }
#pragma GCC unroll 3
  for (uint32_t i = 1; i < count; ++i) {
    blend = blend + palette[bones[i]] * weights[i];
    sum += weights[i];
  }
  // Without a branch: rounding decides at random whether the weights reach 1.
  const Float4 lack = 1 - Float4{sum, sum, sum, sum};
  const Float4 rest = lack > 0 ? lack : Float4{};
  const Float4 point = position.x * (blend.x + unskinned.x * rest) +
                       position.y * (blend.y + unskinned.y * rest) +
                       position.z * (blend.z + unskinned.z * rest) + (blend.w + unskinned.w * rest);
  StorePosition(position, point / point[3]);
}

[[gnu::always_inline]] inline Float2 SumPoints(const float* weights, const CVector2* points, size_t count) {
  Float2 sum{};
#pragma GCC unroll 4
  for (size_t i = 0; i < count; ++i) sum += Float2{points[i].x, points[i].y} * weights[i];
  return sum;
}

}  // namespace

[[gnu::target_clones("avx2", "default")]] void SkinPositions(Positions positions, const SkinWeights& weights,
                                                             std::span<const CMatrix4> bones,
                                                             const CMatrix4& unskinned) {
  std::array<MatrixRows, MOST_SKIN_BONES> palette;  // every number has a matrix, so none needs a check
  for (size_t bone = 0; bone < palette.size(); ++bone)
    palette[bone] = std::bit_cast<MatrixRows>(bone < bones.size() ? bones[bone] : unskinned);
  const auto rest = std::bit_cast<MatrixRows>(unskinned);

  const std::span<const uint32_t> ends = weights.Ends().first(std::min(weights.size(), positions.size()));
  const float* shares = weights.All<float>().data();
  const uint8_t* numbers = weights.All<uint8_t>().data();
  CVector3<float>* position = positions.data();
  uint32_t start = 0;
  for (const uint32_t end : ends) {
    if (end - start == USUAL_WEIGHTS)
      SkinPosition(*position, shares + start, numbers + start, USUAL_WEIGHTS, palette.data(), rest);
    else SkinPosition(*position, shares + start, numbers + start, end - start, palette.data(), rest);
    start = end;
    ++position;
  }
  for (CVector3<float>& other : positions.subspan(ends.size())) other = Vec3TransformCoord(other, unskinned);
}

CVector2 SumLatticePoints(std::span<const float> weights, std::span<const CVector2> points) {
  const Float2 sum = SumPoints(weights.data(), points.data(), std::min(weights.size(), points.size()));
  return {sum[0], sum[1]};
}

[[gnu::target_clones("avx2", "default")]] void BendPositions(Positions positions,
                                                             const LatticeWeights& weights,
                                                             std::span<const CVector2> points) {
  const float* shares = weights.All<float>().data();
  CVector3<float>* position = positions.data();
  uint32_t start = 0;
  for (const uint32_t end : weights.Ends().first(std::min(weights.size(), positions.size()))) {
    const size_t count = std::min<size_t>(end - start, points.size());
    const Float2 sum = count == USUAL_WEIGHTS ? SumPoints(shares + start, points.data(), USUAL_WEIGHTS)
                                              : SumPoints(shares + start, points.data(), count);
    *position++ = {sum[0], 0, sum[1]};
    start = end;
  }
}

// All coordinates fare alike, so they go four at once whichever vertices they belong to.
void AddOffsets(Positions positions, std::span<const CVector3<float>> offsets, float weight) {
  const size_t count = std::min(positions.size(), offsets.size());
  const size_t grouped = count / 4 * 4;
  std::byte* to = std::as_writable_bytes(positions).data();
  const std::byte* from = std::as_bytes(offsets).data();
#pragma GCC unroll 3
  for (size_t place = 0; place < grouped * sizeof(CVector3<float>); place += sizeof(Float4)) {
    Float4 sum, offset;
    std::memcpy(&sum, to + place, sizeof sum);
    std::memcpy(&offset, from + place, sizeof offset);
    sum += offset * weight;
    std::memcpy(to + place, &sum, sizeof sum);
  }
  for (size_t i = grouped; i < count; ++i) positions[i] += offsets[i] * weight;
}

void AddOffsets(Positions positions, std::span<const CVector3<float>> offsets, const CMatrix3& map,
                float weight) {
  const Float4 x = ToFloat4(map.Row(0)), y = ToFloat4(map.Row(1)), z = ToFloat4(map.Row(2));
  const size_t count = std::min(positions.size(), offsets.size());
  for (size_t i = 0; i < count; ++i) {
    const Float4 offset = offsets[i].x * x + offsets[i].y * y + offsets[i].z * z;
    StorePosition(positions[i], ToFloat4(positions[i]) + offset * weight);
  }
}

}  // namespace QV
