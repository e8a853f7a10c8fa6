#include "engine/trees/runtime/geometry/leaf_reducer.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <utility>

#include "engine/trees/runtime/geometry/lighting_engine.h"

namespace Sylvrane {
namespace {

// Finds near leaves. Those that follow one another in the list mostly grow on the same branch, so boxes
// around 1, 2, 4, 8 ... of them rule out nearly all leaves at once.
class CLeafFinder {
 public:
  explicit CLeafFinder(std::span<const SylLeafLodRecord> sLeaves) : m_vvBoxes(1) {
    for (const SylLeafLodRecord& sLeaf : sLeaves) {
      m_vvBoxes[0].push_back({sLeaf.m_cPosition, sLeaf.m_cPosition});
    }
    while (m_vvBoxes.back().size() > 1) {
      const std::vector<SylRegion>& vHalves = m_vvBoxes.back();
      std::vector<SylRegion> vBoxes((vHalves.size() + 1) / 2);
      for (size_t i = 0; i < vHalves.size(); ++i) vBoxes[i / 2] = vBoxes[i / 2].Union(vHalves[i]);
      m_vvBoxes.push_back(std::move(vBoxes));
    }
  }

  // The first of the nearest leaves between the given one and nEnd, or nEnd if none is below the distance.
  size_t FindNearest(size_t nLeaf, size_t nEnd, float fDistance, CWorkBudget& cBudget) const {
    const SylVec3& cPosition = m_vvBoxes[0][nLeaf].m_cMin;
    size_t nNearest = nEnd;
    size_t nTests = 0;
    for (size_t i = nLeaf + 1; i < nEnd;) {
      auto nLevel = static_cast<size_t>(std::countr_zero(i));
      float f = Distance(cPosition, m_vvBoxes[nLevel][i >> nLevel]);
      for (++nTests; f < fDistance && nLevel > 0; ++nTests) {
        --nLevel;
        f = Distance(cPosition, m_vvBoxes[nLevel][i >> nLevel]);
      }
      if (f < fDistance) {
        nNearest = i;
        fDistance = f;
      }
      i += size_t{1} << nLevel;
    }
    cBudget.Spend(nTests, TEST_COST);
    return nNearest;
  }

 private:
  static constexpr uint64_t TEST_COST = 1;

  // Never more than to any point of the box, also after all rounding.
  static float Distance(const SylVec3& c, const SylRegion& cBox) {
    const auto Gap = [](double f, double fMin, double fMax) { return std::max({fMin - f, f - fMax, 0.0}); };
    const double x = Gap(c.x, cBox.m_cMin.x, cBox.m_cMax.x);
    const double y = Gap(c.y, cBox.m_cMin.y, cBox.m_cMax.y);
    const double z = Gap(c.z, cBox.m_cMin.z, cBox.m_cMax.z);
    return FastSqrt(static_cast<float>(x * x + y * y + z * z));
  }

  std::vector<std::vector<SylRegion>> m_vvBoxes;
};

}  // namespace

std::vector<SylLeafLodRecord> CLeafLodReducer::Reduce(std::span<const SylLeafLodRecord> sLeaves,
                                                      SComputeContext& sContext) const {
  sContext.m_cBudget.Spend(sLeaves.size());
  const CLeafFinder cFinder(sLeaves);
  std::vector<SylLeafLodRecord> vMerged;
  vMerged.reserve(sLeaves.size() / 2);
  // A leaf looks no further than the next one that is taken, so each that it takes stands before all others.
  std::vector<size_t> vTaken{sLeaves.size()};
  for (size_t i = 0; i < sLeaves.size(); ++i) {
    if (vTaken.back() == i) vTaken.pop_back();
    const size_t nEnd = vTaken.back();
    const size_t nNearest = cFinder.FindNearest(i, nEnd, m_fMaxDistance, sContext.m_cBudget);
    if (nNearest == nEnd) continue;
    vTaken.push_back(nNearest);
    if (sContext.m_cRandom.Range(0.0f, 1.0f) > m_fMergeThreshold) {
      vMerged.push_back(Merge(sLeaves[i], sLeaves[nNearest]));
    }
  }
  return vMerged;
}

SylLeafLodRecord CLeafLodReducer::Merge(const SylLeafLodRecord& sFirst,
                                        const SylLeafLodRecord& sSecond) const {
  SylLeafLodRecord sLeaf = sFirst;
  sLeaf.m_cPosition = (sFirst.m_cPosition + sSecond.m_cPosition) * 0.5f;
  // Makes up for the larger card, which reaches further from its origin.
  const SSylLeafTexture& sTexture = m_sLeafInfo.m_vLeafTextures[sFirst.m_ucMapIndex / 2];
  const double fRise = (sTexture.m_vOrigin.y - 0.5) * (0.5 * m_fScale * sTexture.m_vDimensions.y);
  sLeaf.m_cPosition.z = static_cast<float>(sLeaf.m_cPosition.z + fRise);
  for (size_t i = 0; i < sLeaf.m_aulColors.size(); ++i) {
    const SylVec3 cSum =
        SylUnpackLeafColor(sFirst.m_aulColors[i]) + SylUnpackLeafColor(sSecond.m_aulColors[i]);
    sLeaf.m_aulColors[i] = SylScaleClampColor(cSum * 0.5f, sFirst.m_ucDimming);
  }
  return sLeaf;
}

}  // namespace Sylvrane
