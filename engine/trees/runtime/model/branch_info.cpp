/*
 * Carries the settings of all branch levels between memory and a tree record, with the same code
 * for reading and writing. The settings are spread over several sections, each with a function of
 * its own. When reading, TransferBranchData has to run first, as it alone creates the levels; the
 * others walk the levels that exist and match them by order. FillDefaultCurves and SyncTexLayers
 * then complete what the record left open.
 */
#include "engine/trees/runtime/model/branch_info.h"

#include <algorithm>

namespace Sylvrane {

// A number ties a value to its field, so it has to stay with its member. The calls don't follow
// the numbers: 50009 comes before 50008, and 50017 before 50011.
void SBranchTexLayer::Transfer(CTreeRecord& record) {
  record.Value(50004, m_fUScale);
  record.Value(50005, m_fVScale);
  record.Value(50006, m_bUAbsolute);
  record.Value(50007, m_bVAbsolute);
  record.Value(50009, m_bRandomVOffset);
  record.Value(50008, m_fTwist);
  record.Value(50010, m_fVOffset);
  record.Value(50017, m_fUOffset);
  record.Value(50011, m_bUSector);
  record.Value(50012, m_bVClamp);
  record.Value(50013, m_fUStart);
  record.Value(50014, m_fUEnd);
  record.Value(50015, m_fVStart);
  record.Value(50016, m_fVEnd);
  record.Value(50018, m_bSyncWithBase);
}

void SSylBranchInfo::Transfer(CTreeRecord& record) {
  record.Value(6000, m_cDisturbance);
  record.Value(6001, m_cGravityScale);
  record.Value(6002, m_cFlexibilityScale);
  record.Value(6003, m_cFlexibility);
  record.Value(6004, m_cLength);
  record.Value(6005, m_cRadius);
  record.Value(6006, m_cRadiusProfile);
  record.Value(6007, m_cAngle);
  record.Value(6008, m_nSides);
  record.Value(6009, m_nSegments);
  record.Value(6010, m_fChildStart);
  record.Value(6011, m_fChildEnd);
  record.Value(6012, m_fChildFrequency);
  // The base layer is spread over three sections: its scales and absolute flags are here, its
  // random offset and twist in TransferTextureControls, and all of its values in
  // TransferTexCoordControls. When reading, the section that is transferred last decides.
  record.Value(6013, m_asTexLayers[0].m_fUScale);
  record.Value(6014, m_asTexLayers[0].m_fVScale);
  record.Value(6015, m_asTexLayers[0].m_bUAbsolute);
  record.Value(6016, m_asTexLayers[0].m_bVAbsolute);
  record.Value(6017, m_cGravity);
}

void SSylBranchInfo::TransferFlares(CTreeRecord& record) {
  record.Value(16002, m_fSegmentExponent);
  record.Value(16003, m_nNumFlares);
  record.Value(16004, m_fFlareSpacing);
  record.Value(16005, m_fFlareWidth);
  record.Value(16006, m_fFlareWidthVariance);
  record.Value(16007, m_fFlareAngularExponent);
  record.Value(16008, m_fFlareRadius);
  record.Value(16009, m_fFlareRadiusVariance);
  record.Value(16010, m_fFlareLength);
  record.Value(16011, m_fFlareLengthVariance);
  record.Value(16012, m_fFlareLengthExponent);
}

void SSylBranchInfo::TransferLightSeam(CTreeRecord& record) {
  // Either field is enough to mark the level, and the mark is what makes
  // TransferLightSeamReduction write its section.
  if (record.Value(23002, m_afLightSeam[0])) m_bLightSeam = true;
  if (record.Value(23003, m_afLightSeam[1])) m_bLightSeam = true;
}

void SSylBranchInfo::TransferSupplement(CTreeRecord& record) {
  record.Value(26004, m_fRoughness);
  record.Value(26015, m_fRoughnessLengthFrequency);
  record.Value(26016, m_fRoughnessRadialFrequency);
  record.Value(26017, m_fRoughnessNoise);
  record.Value(26005, m_fMinSegmentFraction);
  record.Value(26006, m_fMinSideFraction);
  record.Value(26007, m_fPruneThreshold);
  record.Value(26008, m_nPruneDepth);
  record.Value(26009, m_bKnotChildren);
  record.Value(26010, m_fKnotProbability);
  record.Value(26011, m_fKnotMinBend);
  record.Value(26012, m_nKnotMaxChildren);
  record.Value(26013, m_cSideProfile);
  record.Value(26014, m_cJointBlendProfile);
  record.Value(26018, m_cRoughnessProfile);
  record.Value(26019, m_cChildDensity);
  record.Value(26020, m_cJointBlend);
  record.Value(26022, m_cSpinProfile);
  record.Value(26021, m_fSpin);
  record.Value(26023, m_bSpinFixedSign);
}

void SSylBranchInfo::FillDefaultCurves() {
  // A flat curve from (0, 1) to (1, 1) with the range 0 to 1 and no variance, so it evaluates to 1
  // everywhere. It is parsed once, and the copies share its table.
  static const stBezierSpline ONE("BezierSpline 0 1 0 { 2 0 1 1 0 0.1 1 1 1 0 0.1 }");
  for (stBezierSpline* p : {&m_cSideProfile, &m_cJointBlendProfile, &m_cRoughnessProfile, &m_cChildDensity,
                            &m_cJointBlend, &m_cSpinProfile}) {
    // These six are the curves of TransferSupplement. One that has points stays as it is; one
    // without is replaced whole, its range and variance included. So this belongs after reading,
    // not before.
    if (!p->HasPoints()) *p = ONE;
  }
}

void SSylBranchInfo::SyncTexLayers() {
  // Starts at 1 because layer 0 is the base. The copy takes over the whole layer, including the
  // base's own m_bSyncWithBase.
  for (size_t n = 1; n < m_asTexLayers.size(); ++n) {
    if (m_asTexLayers[n].m_bSyncWithBase) m_asTexLayers[n] = m_asTexLayers[0];
  }
}

bool TransferBranchData(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos) {
  static constexpr SSylSection LEVELS{1014, 1015, SylEnd::InOrder, "malformed branch data"};
  return record.Section(LEVELS, [&] {
    const size_t nLevels = record.Count(vBranchInfos.size(), 12, SylNegative::IsNone);
    if (record.Reading()) {
      // The count comes from the record, so it is checked before any level is made.
      if (nLevels > CTreeRecord::MAX_LEVELS) record.Fail(1014);
      // Fresh levels keep nothing of an earlier tree: a field that the record lacks stays at its
      // default. When writing, the levels are left alone.
      vBranchInfos = std::vector<SSylBranchInfo>(nLevels);
    }
    for (SSylBranchInfo& sInfo : vBranchInfos) record.Section(sInfo);
  });
}

bool TransferTextureControls(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos) {
  static constexpr SSylSection LEVELS{15000, 15001, SylEnd::InOrder, "malformed texture controls"};
  return record.Section(LEVELS, [&] {
    // Only the base layer has these two fields here; further layers have theirs in
    // TransferTexCoordControls.
    for (SSylBranchInfo& sInfo : vBranchInfos) {
      record.Value(15002, sInfo.m_asTexLayers[0].m_bRandomVOffset);
      record.Value(15003, sInfo.m_asTexLayers[0].m_fTwist);
    }
  });
}

bool TransferFlareInfo(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos) {
  static constexpr SSylSection LEVELS{16000, 16001, SylEnd::InOrder, "malformed flare info"};
  return record.Section(LEVELS, [&] {
    // One section holds the flares of all levels with no section per level, so only the order
    // tells whose values they are.
    for (SSylBranchInfo& sInfo : vBranchInfos) sInfo.TransferFlares(record);
  });
}

bool TransferLightSeamReduction(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos) {
  static constexpr SSylSection LEVELS{23000, 23001, SylEnd::InOrder, "malformed light seam reduction info"};
  // When writing, the section is left out if no level is marked. If one of four is, all four are
  // still transferred, which keeps their order meaningful. When reading, the marks aren't known
  // yet, so the section is always tried.
  if (!record.Reading() && std::ranges::none_of(vBranchInfos, &SSylBranchInfo::m_bLightSeam)) return false;
  return record.Section(LEVELS, [&] {
    for (SSylBranchInfo& sInfo : vBranchInfos) sInfo.TransferLightSeam(record);
  });
}

bool TransferSupplementalBranchInfo(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos) {
  static constexpr const char* MALFORMED = "malformed supplemental branch info";
  static constexpr SSylSection LEVELS{26000, 26001, SylEnd::InOrder, MALFORMED};
  static constexpr SSylSection LEVEL{26002, 26003, SylEnd::Anywhere, MALFORMED};
  return record.Section(LEVELS, [&] {
    for (SSylBranchInfo& sInfo : vBranchInfos) {
      // Here each level has a section of its own inside the common one, which keeps its fields
      // apart from those of the next level.
      record.Section(LEVEL, [&] { sInfo.TransferSupplement(record); });
    }
  });
}

bool TransferTexCoordControls(CTreeRecord& record, std::vector<SSylBranchInfo>& vBranchInfos,
                              SSylBranchInfo& sRootSupport) {
  static constexpr SSylSection LEVELS{50000, 50001, SylEnd::InOrder, "malformed tex coord controls"};
  const auto Layers = [&](SSylBranchInfo& sInfo) {
    for (SBranchTexLayer& sLayer : sInfo.m_asTexLayers) record.Section(sLayer);
  };
  return record.Section(LEVELS, [&] {
    std::ranges::for_each(vBranchInfos, Layers);
    // The root support comes after the last level: with three levels, its layers follow those of
    // the third. Reading therefore needs the same number of levels as writing had, or the layers
    // would go to the wrong owner.
    Layers(sRootSupport);
  });
}

}  // namespace Sylvrane
