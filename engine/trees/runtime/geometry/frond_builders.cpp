/*
 * Turns one frond, a spine of framed points, into vertices and into the triangle strips that join
 * them. A frond is either a set of flat blades that cross at the spine, or a profile swept along
 * it. The vertex methods lay vertices down in a fixed order, and the strip methods know that order
 * only by arithmetic on counts and m_nFirstVertex. A change to one therefore needs the same change
 * in its partner and in CountVerticesPerPoint, and a frond's vertices must be in the geometry
 * before its strips are added.
 */
#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/trees/runtime/geometry/frond_engine.h"

namespace Sylvrane {
namespace {

// The turn is multiplied onto the left of a spine frame, so it acts in the frond's own axes: the
// first row, along the spine, stays as it is and the two others turn. At 90 degrees the second row
// becomes the frame's third.
SylFrame TurnAboutSpine(float fDegrees) {
  const float c = std::cos(fDegrees / DEGREES_PER_RADIAN);
  const float s = std::sin(fDegrees / DEGREES_PER_RADIAN);
  return {{{{1.0f, 0.0f, 0.0f}, {0.0f, c, s}, {0.0f, -s, c}}}};
}

// Makes second texture coordinates follow the length of the edges along each column. Rows follow one another.
void MapByLength(std::span<SFrondVertex> sVertices, size_t nColumns) {
  // The first row is skipped and must already hold 0. The first pass stores running lengths, the
  // second divides them by the column's total: edges of 1 and 3 give 1 and 4, then 0.24975 and
  // 0.999.
  for (size_t nColumn = 0; nColumn < nColumns; ++nColumn) {
    float fLength = 0.0f;
    for (size_t i = nColumn + nColumns; i < sVertices.size(); i += nColumns) {
      const SylVec3 cEdge = sVertices[i].m_cPosition - sVertices[i - nColumns].m_cPosition;
      fLength += FastSqrt(Dot(cEdge, cEdge));
      sVertices[i].m_cTexCoord.y = fLength;
    }
    for (size_t i = nColumn + nColumns; i < sVertices.size(); i += nColumns) {
      float& t = sVertices[i].m_cTexCoord.y;
      t = t / fLength * 0.999f;
    }
  }
}

struct SProfilePoint {
  SylVec3 m_cPosition;
  SylVec3 m_cNormal;
  SylVec3 m_cTangent;
};

// The cross-section of a frond from its one edge over the midline, at height 0, to the other.
std::vector<SProfilePoint> ComputeProfile(const SSylFrondInfo& sInfo, float fWidth,
                                          SylRandomSource& cRandom) {
  // Three profile segments give nMiddle 2 and five points, at -1, -0.5, 0, 0.5 and 1 times the
  // width. At least two segments are needed, or the division by nMiddle fails; Compute returns
  // early for fewer.
  const size_t nMiddle = sInfo.m_nProfileSegments - 1;
  const size_t nLast = 2 * nMiddle;
  const auto Height = [&](float f) {
    return sInfo.m_cProfile.EvaluateWithVariance(f, false, cRandom) * fWidth;
  };
  std::vector<SProfilePoint> vProfile(nLast + 1);
  // Taking the height at the midline off the others lets the profile sit on the spine itself.
  const float fBase = Height(0.0f);
  for (size_t i = 0; i <= nMiddle; ++i) {
    const float fOut = 1.0f - static_cast<float>(i) / static_cast<float>(nMiddle);
    // One evaluation serves both sides, so the two halves mirror each other even where the
    // variance draws random numbers.
    const float fHeight = Height(fOut) - fBase;
    vProfile[i].m_cPosition = {0.0f, -fOut * fWidth, fHeight};
    vProfile[nLast - i].m_cPosition = {0.0f, fOut * fWidth, fHeight};
  }

  // The angle of the edge from point i to the next, so i may be nLast - 1 at most.
  const auto Slope = [&](size_t i) {
    const SylVec3 cEdge = vProfile[i + 1].m_cPosition - vProfile[i].m_cPosition;
    return std::atan2(cEdge.z, cEdge.y);
  };
  for (size_t i = 0; i <= nLast; ++i) {
    // A point takes the mean slope of its two edges. At the ends the clamps pick the one edge
    // there is, twice; at the midline the mirrored slopes would cancel, so it is set to 0.
    const float fSlope =
        i == nMiddle ? 0.0f : 0.5f * (Slope(std::min(i, nLast - 1)) + Slope(std::max<size_t>(i, 1) - 1));
    const float fUp = c_fHalfPi + fSlope;
    vProfile[i].m_cNormal = Normalize({0.0f, std::cos(fUp), std::sin(fUp)});
    // A quarter turn beyond the normal, negated, points along the profile towards positive y. On a
    // flat profile the normal is (0, 0, 1) and the tangent (0, 1, 0).
    vProfile[i].m_cTangent = Normalize({0.0f, -std::cos(fUp + c_fHalfPi), -std::sin(fUp + c_fHalfPi)});
  }
  return vProfile;
}

// Which of nPoints stands at place i, if only nDrawn of them are drawn.
int32_t Thinned(int32_t i, int32_t nDrawn, int32_t nPoints) {
  // The last place is pinned to the last point so that a thinned frond keeps its full extent. Five
  // of nine points have a step of 2.25 and give 0, 2, 4, 6 and 8; nine of nine give every point.
  // nDrawn must be at least 2.
  if (i == nDrawn - 1) return nPoints - 1;
  const float fStep = static_cast<float>(nPoints) / static_cast<float>(nDrawn - 1);
  return std::min(TruncateToInt(static_cast<float>(i) * fStep), nPoints - 1);
}

}  // namespace

std::vector<SFrondVertex> CFrondEngine::ComputeBlades(const SFrond& sFrond) const {
  // FinishFrond has dropped spines of fewer than two points, which the index size() - 2 below
  // relies on.
  const std::span sSpine = Spine(sFrond);
  const size_t nBladeSize = 2 * sSpine.size();
  // A blade reaches to both sides of the spine, so half a circle holds them all: three blades
  // stand at 0, 60 and 120 degrees, plus the frond's own angle.
  const float fStep = 180.0f / static_cast<float>(m_sInfo.m_nNumBlades);
  std::vector<SFrondVertex> vVertices;
  vVertices.reserve(nBladeSize * m_sInfo.m_nNumBlades);
  for (int32_t nBlade = 0; nBlade < m_sInfo.m_nNumBlades; ++nBlade) {
    const SylFrame cTurn = TurnAboutSpine(fStep * static_cast<float>(nBlade) + sFrond.m_fAngle);
    SylVec3 cEdgeBefore;
    for (size_t i = 0; i < sSpine.size(); ++i) {
      // The tip lies as the point before it.
      const SylFrame cFrame = cTurn * sSpine[std::min(i, sSpine.size() - 2)].m_cFrame;
      const SylVec3& cAcross = cFrame.m_acRows[1];
      const SylVec3 cEdge = cAcross * sFrond.m_fWidth;
      if (i == 0) cEdgeBefore = cEdge;
      const SylVec3& cPoint = sSpine[i].m_cPosition;
      // The direction from the base of the spine to this point. The base borrows that of the
      // second point, since its own would be a zero vector.
      const SylVec3 cNormal = Normalize(sSpine[std::max<size_t>(i, 1)].m_cPosition - sSpine[0].m_cPosition);
      // Averaging the edge offsets of this point and the one before softens the twist between
      // neighbouring frames.
      const SylVec3 cLeft = ((cPoint + cEdgeBefore) + (cPoint + cEdge)) * 0.5f;
      const SylVec3 cRight = ((cPoint - cEdgeBefore) + (cPoint - cEdge)) * 0.5f;
      vVertices.push_back({cLeft, {1.0f, 0.0f}, cNormal, cAcross, &sSpine[i]});
      vVertices.push_back({cRight, {0.0f, 0.0f}, cNormal, cAcross, &sSpine[i]});
      cEdgeBefore = cEdge;
    }
  }

  // The first blade measures for all.
  const std::span sFirst = std::span(vVertices).first(nBladeSize);
  MapByLength(sFirst, 2);
  // The tip gets exactly 1 in place of the 0.999 from MapByLength.
  for (SFrondVertex& sVertex : sFirst.last(2)) sVertex.m_cTexCoord.y = 1.0f;
  // The blades differ only by a turn about the spine; copying from the blade before passes the
  // first one's coordinates on to the last.
  for (size_t i = nBladeSize; i < vVertices.size(); ++i) {
    vVertices[i].m_cTexCoord = vVertices[i - nBladeSize].m_cTexCoord;
  }
  return vVertices;
}

void CFrondEngine::ComputeBladeStrips(size_t nLevel, const SFrond& sFrond, CIndexedGeometry& cGeometry,
                                      CWorkBudget& cBudget) const {
  std::vector<int32_t> vStrip(2 * sFrond.m_nPointCount);
  cBudget.Spend(vStrip.size() * m_sInfo.m_nNumBlades);
  // ComputeBlades stores left and right in turn, so consecutive numbers already form a strip. With
  // three points and first vertex 10, the blades use 10 to 15, then 16 to 21. The level only picks
  // the list: blades are not thinned.
  std::iota(vStrip.begin(), vStrip.end(), sFrond.m_nFirstVertex);
  for (int32_t nBlade = 0; nBlade < m_sInfo.m_nNumBlades; ++nBlade) {
    cGeometry.AddStrip(nLevel, vStrip);
    for (int32_t& nVertex : vStrip) nVertex += static_cast<int32_t>(vStrip.size());
  }
}

std::vector<SFrondVertex> CFrondEngine::ComputeExtrusion(const SFrond& sFrond,
                                                         SylRandomSource& cRandom) const {
  const std::span sSpine = Spine(sFrond);
  // Computed once for the frond, so its rings share one shape whatever the variance drew.
  const std::vector<SProfilePoint> vProfile = ComputeProfile(m_sInfo, sFrond.m_fWidth, cRandom);
  std::vector<SFrondVertex> vVertices;
  vVertices.reserve(sSpine.size() * vProfile.size());
  const SylFrame cTurn = TurnAboutSpine(sFrond.m_fAngle);
  SylFrame cFrameBefore = cTurn * sSpine[0].m_cFrame;
  for (const SFrondPoint& sPoint : sSpine) {
    const SylFrame cFrame = cTurn * sPoint.m_cFrame;
    // The mean of the profile as placed by this frame and by the one before. It can shorten
    // vectors, so normals and tangents are normalized again.
    const auto Place = [&](const SylVec3& c) { return (c * cFrame + c * cFrameBefore) * 0.5f; };
    for (size_t i = 0; i < vProfile.size(); ++i) {
      const auto& [cPosition, cNormal, cTangent] = vProfile[i];
      const float fAcross = static_cast<float>(i) / static_cast<float>(vProfile.size() - 1);
      vVertices.push_back({sPoint.m_cPosition + Place(cPosition),
                           {fAcross, 0.0f},
                           Normalize(Place(cNormal)),
                           Normalize(Place(cTangent)),
                           &sPoint});
    }
    cFrameBefore = cFrame;
  }
  MapByLength(vVertices, vProfile.size());
  return vVertices;
}

// One strip covers the frond, row by row, from left to right and back.
void CFrondEngine::ComputeExtrusionStrips(size_t nLevel, const SFrond& sFrond, CIndexedGeometry& cGeometry,
                                          CWorkBudget& cBudget) const {
  // Must equal the size of the profile that ComputeProfile makes, as it is the distance between
  // rows of vertices.
  const int32_t nProfilePoints = 2 * m_sInfo.m_nProfileSegments - 1;
  const auto nSpinePoints = static_cast<int32_t>(sFrond.m_nPointCount);
  // From all points at the first level down to the fewest at the last.
  const auto Drawn = [&, nLevels = m_sInfo.m_nNumLodLevels](int32_t nPoints, float fFewest) {
    if (m_bSupplementalRead || nLevels == 1) return nPoints;
    // With three levels, nine points and a fewest of 3, the levels draw 9, 6 and 3. A single level
    // would divide by zero here and has returned above.
    const float fDetail = 1.0f - static_cast<float>(nLevel) / static_cast<float>(nLevels - 1);
    return TruncateToInt(fFewest + (static_cast<float>(nPoints) - fFewest) * fDetail);
  };
  const int32_t nColumns =
      Drawn(nProfilePoints, 2.0f * static_cast<float>(m_sInfo.m_nLodMinProfileSegments) + 1.0f);
  const int32_t nRows = Drawn(nSpinePoints, static_cast<float>(m_sInfo.m_nLodMinLengthSegments) + 1.0f);
  if (nColumns < 2 || nRows < 2) return;

  // A row takes two indices per column, and one more links it to the next: three columns and three
  // rows make 6 + 1 + 6 = 13.
  const size_t nIndices = (2 * size_t(nColumns) + 1) * (size_t(nRows) - 1) - 1;
  cBudget.Spend(nIndices);
  std::vector<int32_t> vStrip;
  vStrip.reserve(nIndices);
  for (int32_t nRow = 0; nRow < nRows - 1; ++nRow) {
    // The next row starts at the vertex this one ended on, so one repeat gives only triangles
    // without area. It also starts that row at an odd place, which offsets the reversed direction
    // and keeps the triangles facing the same way.
    if (nRow > 0) vStrip.push_back(vStrip.back());
    const int32_t nLower = sFrond.m_nFirstVertex + Thinned(nRow, nRows, nSpinePoints) * nProfilePoints;
    const int32_t nUpper = sFrond.m_nFirstVertex + Thinned(nRow + 1, nRows, nSpinePoints) * nProfilePoints;
    for (int32_t i = 0; i < nColumns; ++i) {
      const int32_t nColumn = Thinned(nRow % 2 == 0 ? i : nColumns - 1 - i, nColumns, nProfilePoints);
      vStrip.push_back(nLower + nColumn);
      vStrip.push_back(nUpper + nColumn);
    }
  }
  cGeometry.AddStrip(nLevel, vStrip);
}

}  // namespace Sylvrane
