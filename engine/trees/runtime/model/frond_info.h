#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// One picture that fronds show, and the shape of the fronds that show it.
struct SFrondTexture {
  static constexpr SSylSection SECTION{0, 14001, SylEnd::AfterField,
                                       "malformed frond texture information (token %d)"};
  void Transfer(CTreeRecord& record);

  std::string m_strFilename;
  float m_fAspectRatio = 0.5f;  // width for each unit of length
  float m_fSizeScale = 1.0f;
  float m_fMinAngle = 0.0f;  // of a frond about its spine, in degrees
  float m_fMaxAngle = 0.0f;
};

// Which branches are fronds, what shape fronds have, and how many each level of detail draws.
struct SSylFrondInfo {
  static constexpr SSylSection SECTION{13000, 13001, SylEnd::AfterField, "malformed frond info (token %d)"};
  void Transfer(CTreeRecord& record);

  bool m_bEnabled = false;
  int32_t m_nFrondLevel = 1;  // the first branch level that can be fronds
  int32_t m_nFrondType = 1;   // 0: flat blades, 1: a profile along the spine
  int32_t m_nNumBlades = 2;
  stBezierSpline m_cProfile{
      "BezierSpline 0.0 1.0 0.0 { 3 0 0.00138887 0.337009 0.941501 0.132767 0.493215 0.998903 1 0.00102074 "
      "0.23702 1 -6.24607e-008 0.307222 -0.951638 0.126974 }"};
  int32_t m_nProfileSegments = 4;  // samples on each side of the midline
  std::vector<SFrondTexture> m_vTextures;

  int32_t m_nNumLodLevels = 4;
  float m_fLodStartFraction = 1.0f;  // share of all fronds, by size, that the first level draws
  float m_fLodEndFraction = 0.0f;    // share that the last level draws
  float m_fLodRandomBlend = 0.0f;
  float m_fLodLargeTolerance = 0.05f;  // fronds this near to the largest come before all others
  int32_t m_nLodMinLengthSegments = 2;
  int32_t m_nLodMinProfileSegments = 1;
};

// How a branch chooses between two kinds by the place of an ancestor.
struct SSylSupplementalFrondInfo {
  static constexpr SSylSection SECTION{25000, 25001, SylEnd::AfterField,
                                       "malformed supplemental frond info (token %d)"};
  void Transfer(CTreeRecord& record);

  int32_t m_nSupplementalDepth = 0;  // levels up to that ancestor
  float m_fSupplementalThreshold = 0.0f;
  int32_t m_nSupplementalTypeA = 0;
  int32_t m_nSupplementalTypeB = 0;
  int32_t m_nSupplementalSegments = 1;  // segments of a branch, if the flag is set
  bool m_bSupplementalFlag = false;
};

}  // namespace Sylvrane
