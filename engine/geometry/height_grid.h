#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>

#include "engine/core/math/vector.h"

namespace QV {

// The ground of a height map: a square grid of heights, of which each cell is two triangles.
struct HeightGrid {
  static constexpr int32_t SIDE = 513;  // samples in a row, and rows
  static constexpr float SPACING = 50;

  // A triangle as a plane: the height at the point that was asked for, and the slopes along x and y.
  struct Slope {
    float Height, X, Y;

    CVector3<float> Normal() const {
      CVector3<float> normal{-X, -Y, 1};
      normal.Normalize();
      return normal;
    }
  };

  const float* Heights;    // SIDE * SIDE, row by row
  CVector3<float> Origin;  // of the first sample; its z is added to every height
  bool FallingDiagonal;    // cells are cut from the start of their next row, not from their own start

  // Nothing outside of the grid.
  std::optional<Slope> At(float x, float y) const {
    constexpr float last = SIDE - 1;
    const float column = (x - Origin.x) / SPACING, row = (y - Origin.y) / SPACING;
    if (!(column >= 0 && column <= last && row >= 0 && row <= last)) return std::nullopt;
    const auto cellColumn = static_cast<int32_t>(std::min(column, last - 1));
    const auto cellRow = static_cast<int32_t>(std::min(row, last - 1));
    const float u = column - static_cast<float>(cellColumn), v = row - static_cast<float>(cellRow);

    // Where the triangle has its right angle. Told without branches: no processor could guess the next
    // triangle.
    const bool isLower = (FallingDiagonal ? 1 - u : u) > v;
    const int32_t angleColumn = isLower != FallingDiagonal, angleRow = !isLower;
    const float* corner = Heights + cellRow * SIDE + cellColumn;
    const float* edgeX = corner + angleRow * SIDE;
    const float* edgeY = corner + angleColumn;
    const float alongX = edgeX[1] - edgeX[0], alongY = edgeY[SIDE] - edgeY[0];
    const float height = edgeX[angleColumn] + alongX * (u - static_cast<float>(angleColumn)) +
                         alongY * (v - static_cast<float>(angleRow));
    return Slope{height + Origin.z, alongX / SPACING, alongY / SPACING};
  }
};

}  // namespace QV
