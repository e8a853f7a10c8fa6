#pragma once

#include <cstdint>
#include <span>

#include "engine/controls/deform/vertex_lists.h"
#include "engine/controls/vertex_offsets.h"
#include "engine/core/math/matrix.h"

namespace QV {

// The loops over all vertices of a mesh. They allocate nothing, and stop at the end of the shorter array.

// The bones that move each vertex: their weights and their numbers.
using SkinWeights = VertexLists<float, uint8_t>;
inline constexpr size_t MOST_SKIN_BONES = 256;

// Transforms each position by the weighted sum of its bones' matrices. `unskinned` stands in for what the
// weights lack of 1, for bones that aren't there, and for vertices without weights.
void SkinPositions(Positions positions, const SkinWeights& weights, std::span<const CMatrix4> bones,
                   const CMatrix4& unskinned);

// The weights that each vertex has for the points of a lattice, in their order.
using LatticeWeights = VertexLists<float>;

// The weighted sum of a lattice's points, and that of each vertex as a position in the X-Z plane.
CVector2 SumLatticePoints(std::span<const float> weights, std::span<const CVector2> points);
void BendPositions(Positions positions, const LatticeWeights& weights, std::span<const CVector2> points);

// Adds a share of each offset to its position, after a linear map.
void AddOffsets(Positions positions, std::span<const CVector3<float>> offsets, const CMatrix3& map,
                float weight);

// From a at t = 0 to b at t = 1, by a share of each.
constexpr CVector3<float> MixPositions(const CVector3<float>& a, const CVector3<float>& b, float t) {
  return a * (1 - t) + b * t;
}

}  // namespace QV
