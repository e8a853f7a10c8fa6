#include "engine/controls/deform/vertex_math.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace QV {
namespace {

using Float2 [[gnu::vector_size(8)]] = float;
using Float8 [[gnu::vector_size(32)]] = float;
using Count4 [[gnu::vector_size(16)]] = uint32_t;
using Bounds = SkinWeights::Bounds;

// Most vertices have this many weights or fewer: for them the loops are written out.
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

// A bit for each vertex of a block that has so many weights.
constexpr size_t SKIN_BLOCK = 64;
[[gnu::always_inline]] inline uint64_t FindWithWeights(const uint32_t* bounds, uint32_t count) {
  uint64_t found = 0;
#pragma GCC unroll 16
  for (size_t i = 0; i < SKIN_BLOCK; i += 4) {
    Count4 starts, ends;
    std::memcpy(&starts, bounds + i, sizeof starts);
    std::memcpy(&ends, bounds + i + 1, sizeof ends);
    found |= static_cast<uint64_t>(__builtin_ia32_movmskps(std::bit_cast<Float4>(ends - starts == count)))
             << i;
  }
  return found;
}

template <typename Matrix>
struct Skinner {
  std::array<Matrix, MOST_SKIN_BONES> palette;  // every number has a matrix, so none needs a check
  Matrix rest;
  const float* shares;
  const uint8_t* numbers;

  [[gnu::always_inline]] void Skin(CVector3<float>& position, uint32_t start, uint32_t count) const {
    SkinPosition(position, shares + start, numbers + start, count, palette.data(), rest);
  }

  // Vertices with equally many weights go together, since a branch on their number may be taken at random.
  template <uint32_t Count = USUAL_WEIGHTS>
  [[gnu::always_inline]] void SkinBlock(CVector3<float>* positions, const uint32_t* bounds,
                                        uint64_t left) const {
    const uint64_t chosen = Count == 0 ? left : FindWithWeights(bounds, Count);
    for (uint64_t bits = chosen; bits; bits &= bits - 1) {
      const int i = std::countr_zero(bits);
      Skin(positions[i], bounds[i], Count == 0 ? bounds[i + 1] - bounds[i] : Count);
    }
    if constexpr (Count > 0) {
      if (left != chosen) SkinBlock<Count - 1>(positions, bounds, left & ~chosen);
    }
  }

  [[gnu::always_inline]] void SkinRow(CVector3<float>* positions, Bounds bounds) const {
    size_t i = 0;
    for (; i + SKIN_BLOCK < bounds.size(); i += SKIN_BLOCK)
      SkinBlock(positions + i, &bounds[i], ~uint64_t{0});
    for (; i + 1 < bounds.size(); ++i) Skin(positions[i], bounds[i], bounds[i + 1] - bounds[i]);
  }
};

template <typename Matrix>
[[gnu::always_inline]] inline void SkinWith(Positions positions, const SkinWeights& weights,
                                            std::span<const CMatrix4> bones, const CMatrix4& unskinned) {
  Skinner<Matrix> skinner;
  for (size_t bone = 0; bone < MOST_SKIN_BONES; ++bone)
    skinner.palette[bone] = std::bit_cast<Matrix>(bone < bones.size() ? bones[bone] : unskinned);
  skinner.rest = std::bit_cast<Matrix>(unskinned);
  skinner.shares = weights.All<float>().data();
  skinner.numbers = weights.All<uint8_t>().data();

  const auto skin = [&](size_t first, Bounds bounds) __attribute__((always_inline)) {
    skinner.SkinRow(&positions[first], bounds);
  };
  const auto leave = [&](size_t first, size_t end) {
    for (; first < end; ++first) positions[first] = Vec3TransformCoord(positions[first], unskinned);
  };
  weights.Visit(positions.size(), skin, leave);
  leave(weights.size(), positions.size());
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
  SkinWeighted(positions, weights, bones, unskinned);
}

CVector2 SumLatticePoints(std::span<const float> weights, std::span<const CVector2> points) {
  const Float2 sum = SumPoints(weights.data(), points.data(), std::min(weights.size(), points.size()));
  return {sum[0], sum[1]};
}

[[gnu::target_clones("avx2", "default")]] void BendPositions(Positions positions,
                                                             const LatticeWeights& weights,
                                                             std::span<const CVector2> points) {
  const float* shares = weights.All<float>().data();
  const auto bend = [=](size_t first, Bounds bounds) __attribute__((always_inline)) {
    CVector3<float>* position = &positions[first];
    uint32_t start = bounds[0];
    for (const uint32_t end : bounds.subspan(1)) {
      const size_t count = std::min<size_t>(end - start, points.size());
      const Float2 sum = count == USUAL_WEIGHTS ? SumPoints(shares + start, points.data(), USUAL_WEIGHTS)
                                                : SumPoints(shares + start, points.data(), count);
      *position++ = {sum[0], 0, sum[1]};
      start = end;
    }
  };
  weights.Visit(positions.size(), bend, [=](size_t first, size_t end) {
    std::ranges::fill(positions.subspan(first, end - first), CVector3<float>{});
  });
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
