#include "engine/controls/deform/vertex_math.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace QV {
namespace {

using Float2 [[gnu::vector_size(8)]] = float;
using Float8 [[gnu::vector_size(32)]] = float;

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

// A matrix in pieces of one row, or of two.
template <typename Piece>
struct alignas(sizeof(CMatrix4)) WideMatrix {
  static constexpr size_t PIECES = sizeof(CMatrix4) / sizeof(Piece);
  Piece pieces[PIECES];

  [[gnu::always_inline]] void Set(const WideMatrix& matrix, float weight) {
#pragma GCC unroll 4
    for (size_t i = 0; i < PIECES; ++i) pieces[i] = matrix.pieces[i] * weight;
  }
  [[gnu::always_inline]] void Add(const WideMatrix& matrix, float weight) {
#pragma GCC unroll 4
    for (size_t i = 0; i < PIECES; ++i) pieces[i] += matrix.pieces[i] * weight;
  }
  template <size_t Index>
  [[gnu::always_inline]] Float4 Row() const {
    constexpr size_t first = 4 * Index % (sizeof(Piece) / sizeof(float));
    const Piece& piece = pieces[Index * PIECES / 4];
    return __builtin_shufflevector(piece, piece, first, first + 1, first + 2, first + 3);
  }
};

template <typename Matrix>
[[gnu::always_inline]] inline void SkinPosition(CVector3<float>& position, const float* weights,
                                                const uint8_t* bones, uint32_t count, const Matrix* palette,
                                                const Matrix& unskinned) {
  Matrix blend{};
  float sum = 0;
  if (count != 0) {
    blend.Set(palette[bones[0]], weights[0]);
    sum = weights[0];
  }
#pragma GCC unroll 3
  for (uint32_t i = 1; i < count; ++i) {
    blend.Add(palette[bones[i]], weights[i]);
    sum += weights[i];
  }
  // Without a branch: rounding decides at random whether the weights reach 1.
  const Float4 lack = 1 - Float4{sum, sum, sum, sum};
  blend.Add(unskinned, (lack > 0 ? lack : Float4{})[0]);
  const Float4 point = position.x * blend.template Row<0>() + position.y * blend.template Row<1>() +
                       position.z * blend.template Row<2>() + blend.template Row<3>();
  StorePosition(position, point / point[3]);
}

template <typename Matrix>
[[gnu::always_inline]] inline void SkinWith(Positions positions, const SkinWeights& weights,
                                            std::span<const CMatrix4> bones, const CMatrix4& unskinned) {
  std::array<Matrix, MOST_SKIN_BONES> palette;  // every number has a matrix, so none needs a check
  for (size_t bone = 0; bone < palette.size(); ++bone)
    palette[bone] = std::bit_cast<Matrix>(bone < bones.size() ? bones[bone] : unskinned);
  const auto rest = std::bit_cast<Matrix>(unskinned);

  const float* shares = weights.All<float>().data();
  const uint8_t* numbers = weights.All<uint8_t>().data();
  const uint32_t* end = weights.Ends().data();
  uint32_t start = 0;
  for (CVector3<float>& position : positions) {
    const uint32_t count = *end - start;
    if (count == USUAL_WEIGHTS)
      SkinPosition(position, shares + start, numbers + start, USUAL_WEIGHTS, palette.data(), rest);
    else SkinPosition(position, shares + start, numbers + start, count, palette.data(), rest);
    start = *end++;
  }
}

// The processor decides which of these runs. They round alike.
[[gnu::target("default")]] void SkinWeighted(Positions positions, const SkinWeights& weights,
                                             std::span<const CMatrix4> bones, const CMatrix4& unskinned) {
  SkinWith<WideMatrix<Float4>>(positions, weights, bones, unskinned);
}
[[gnu::target("avx2"), maybe_unused]] void SkinWeighted(Positions positions, const SkinWeights& weights,
                                                        std::span<const CMatrix4> bones,
                                                        const CMatrix4& unskinned) {
  SkinWith<WideMatrix<Float8>>(positions, weights, bones, unskinned);
}

[[gnu::always_inline]] inline Float2 SumPoints(const float* weights, const CVector2* points, size_t count) {
  Float2 sum{};
#pragma GCC unroll 4
  for (size_t i = 0; i < count; ++i) sum += Float2{points[i].x, points[i].y} * weights[i];
  return sum;
}

}  // namespace

void SkinPositions(Positions positions, const SkinWeights& weights, std::span<const CMatrix4> bones,
                   const CMatrix4& unskinned) {
  const size_t weighted = std::min(weights.size(), positions.size());
  SkinWeighted(positions.first(weighted), weights, bones, unskinned);
  for (CVector3<float>& other : positions.subspan(weighted)) other = Vec3TransformCoord(other, unskinned);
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
