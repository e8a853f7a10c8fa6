#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/trees/runtime/model/vector.h"
#include "engine/trees/runtime/model/wind_info.h"

namespace Sylvrane {

// How a part of a tree follows the wind. Branches, fronds and leaves each keep a method of their own.
enum TreeWindMethod : int32_t {
  TWM_MATRICES = 0,  // the caller applies the matrices to points that stay at rest
  TWM_RUNTIME = 1,   // the runtime applies them
  TWM_NONE = 2,      // the points have no wind data
};

// The matrices that bend a tree. There is one for every index that a point can hold, so none needs a test.
struct CWindMatrices {
  static constexpr int32_t MOST = 256;

  // All of them start as the identity.
  explicit CWindMatrices(int32_t nNumMatrices = 4);

  int32_t m_nNumMatrices;  // in use; 1 at least
  alignas(16) std::array<SylMatrix, MOST> m_acMatrices;
};

// What lets the points of a geometry sway: for each, two matrices and how far it follows them. A weight of 0
// holds a point in place.
struct SSylWindPoints {
  // With a fourth float, the compiler moves a point as one value.
  struct alignas(16) SPlace {
    std::array<float, 4> m_af;
  };

  void Transform(const SylMatrix& cMatrix);

  int32_t m_nMethod = TWM_NONE;  // to be set before points are added
  std::array<std::vector<float>, 2> m_avWeights;
  std::array<std::vector<uint8_t>, 2> m_avMatrices;
  std::vector<SPlace> m_vRest;  // where no wind moves the points; only for TWM_RUNTIME
};

// Moves the vertices and leaf cards of one tree.
class CWindEngine {
 public:
  // The matrices outlive the engine. Their owner may change them at any time.
  explicit CWindEngine(const CWindMatrices& cMatrices) : m_cMatrices(cMatrices) {}

  // The matrices that the points of this tree use.
  void SetMatrixRange(int32_t nFirst, int32_t nCount);
  void SetStrengthFromModel(const SSylGeneralWindInfo& sInfo);

  // Adds a point with the weights and matrices of its branch, frond or leaf: there, a weight of 1 holds it in
  // place, and any number stands for a matrix.
  void AddPoint(SSylWindPoints& sWind, const SylVec3& cPosition, const std::array<float, 2>& afWeights,
                const std::array<int32_t, 2>& anMatrices) const;
  // Moves the points from their places at rest by their first and then by their second matrix; those without
  // such a place stay as they are.
  void Bend(const SSylWindPoints& sWind, std::span<SylVec3> sPoints) const;

  // The orientation of a leaf card: turned by the two angles in degrees and by those of its number, and
  // rocked by the wind at a phase in radians.
  SylFrame OrientLeafCard(float fAngleA, float fAngleB, size_t nCard, float fPhase) const;
  // The same for a leaf mesh, which the wind only rocks.
  SylFrame RockLeaf(size_t nCard, float fPhase) const;

  // The angles in degrees that set one card apart from the next. They repeat after 30 cards.
  static float LeafAngleA(size_t nCard);
  static float LeafAngleB(size_t nCard);

  bool m_bWindOption = true;  // leaves rock by the model's strength, else only by a trace
  float m_fRockX = 1.0f;
  float m_fRockRate = 0.0f;       // only kept
  float m_fRockAmplitude = 0.0f;  // degrees

  // Angles in degrees that take the place of the formula, if there are any. The cards take them in turn.
  struct SLeafAngles {
    float m_fX, m_fZ;
  };
  std::vector<SLeafAngles> m_vLeafAngles;
  float m_fLeafAngleScaleX = 1.0f;
  float m_fLeafAngleScaleZ = 1.0f;

 private:
  SLeafAngles LeafAngles(size_t nCard, float fPhase) const;

  const CWindMatrices& m_cMatrices;
  uint8_t m_nFirstMatrix = 0;
  int32_t m_nNumMatrices = 4;
};

}  // namespace Sylvrane
