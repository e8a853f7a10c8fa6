/*
 * Checks how the branch levels of a tree go to and from the model's sections, and how gaps in them
 * are filled. The same Transfer functions read and write, depending on the record they get, so the
 * tests run them through Read and Write over bytes built by Stream. TransferBranchData sets the
 * number of levels; the later sections add to those levels by position and have no count of their
 * own. CRootSupport holds one more level outside that list and gathers the same fields into its
 * own section.
 */
#include "engine/trees/runtime/model/branch_info.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/trees/runtime/model/root_support.h"
#include "tests/engine/trees/runtime/model_bytes.h"

namespace Sylvrane {
namespace {

using BranchInfos = std::vector<SSylBranchInfo>;
using Transfer = bool(CTreeRecord&, BranchInfos&);

// What a curve without points looks like in the model; it stands for each curve that a default
// level writes.
const std::string NO_CURVE = stBezierSpline().Save();

std::string Read(Transfer* pTransfer, BranchInfos& vBranchInfos, const Bytes& vBytes) {
  // The transfer's own result is dropped, since a failure shows up in the text that ReadFields
  // returns.
  return ReadFields(vBytes, [&](CTreeRecord& record) { pTransfer(record, vBranchInfos); });
}

// Takes the levels by value because a transfer wants them changeable even when it writes.
Bytes Write(Transfer* pTransfer, BranchInfos vBranchInfos) {
  return WriteFields([&](CTreeRecord& record) { pTransfer(record, vBranchInfos); });
}

TEST(BranchInfoTest, LevelsAreWrittenInFull) {
  const std::string& c = NO_CURVE;
  EXPECT_EQ(Write(TransferBranchData, BranchInfos(1)),
            Stream(1014, 1, 1016, 6000, c, 6001, c, 6002, c, 6003, c, 6004, c, 6005, c, 6006, c, 6007, c,
                   6008, 6, 6009, 3, 6010, 0.3f, 6011, 1.0f, 6012, 0.3f, 6013, 1.0f, 6014, 1.0f, 6015, true,
                   6016, false, 6017, c, 1017, 1015));
  EXPECT_EQ(Write(TransferBranchData, {}), Stream(1014, 0, 1015));
  // Here a level is just a pair of fields with no marks around it, so the order of the pairs alone
  // tells the levels apart.
  EXPECT_EQ(Write(TransferTextureControls, BranchInfos(2)),
            Stream(15000, 15002, false, 15003, 0.0f, 15002, false, 15003, 0.0f, 15001));
  EXPECT_EQ(Write(TransferFlareInfo, BranchInfos(1)),
            Stream(16000, 16002, 1.0f, 16003, 0, 16004, 1.0f, 16005, 30.0f, 16006, 10.0f, 16007, 1.0f, 16008,
                   0.5f, 16009, 0.25f, 16010, 0.3f, 16011, 0.1f, 16012, 1.0f, 16001));
  // Fields are written in a fixed order that doesn't follow their numbers: 26015 comes after
  // 26004, and 26021 after 26022. The whole sequence is compared, so moving a field fails here.
  EXPECT_EQ(
      Write(TransferSupplementalBranchInfo, BranchInfos(1)),
      Stream(26000, 26002, 26004, 0.0f, 26015, 30.0f, 26016, 5.0f, 26017, 0.0f, 26005, 1.0f, 26006, 1.0f,
             26007, 0.0f, 26008, 0, 26009, false, 26010, 1.0f, 26011, 0.0f, 26012, 1, 26013, c, 26014, c,
             26018, c, 26019, c, 26020, c, 26022, c, 26021, 0.0f, 26023, false, 26003, 26001));
}

TEST(BranchInfoTest, ReadsLevelsInAnyOrderOfFields) {
  const std::string strCurve = "BezierSpline 2 4 0 { 2 0 1 1 0 0.1 1 1 1 0 0.1 }";
  // More levels than the model has; the count of 2 must shrink the list.
  BranchInfos vInfos(5);
  // 6009 appears twice in the first level, and the later 8 replaces the 7. Sides are not mentioned
  // and keep their default of 6.
  ASSERT_EQ(Read(TransferBranchData, vInfos,
                 Stream(1014, 2, 1016, 6013, 4.0f, 6009, 7, 6009, 8, 1017, 1016, 6005, strCurve, 1017, 1015)),
            "");
  ASSERT_EQ(vInfos.size(), 2u);
  EXPECT_EQ(vInfos[0].m_nSegments, 8);
  EXPECT_EQ(vInfos[0].m_nSides, 6);
  EXPECT_EQ(vInfos[0].m_asTexLayers[0].m_fUScale, 4.0f);
  EXPECT_EQ(vInfos[1].m_nSegments, 3);
  EXPECT_FLOAT_EQ(vInfos[1].m_cRadius.Evaluate(0.5f), 4.0f);

  // The first level is empty here, which this section allows, so the values must land in the
  // second. The byte 5 reads as true although it isn't 1.
  ASSERT_EQ(Read(TransferSupplementalBranchInfo, vInfos,
                 Stream(26000, 26002, 26003, 26002, 26021, 3.0f, 26009, uint8_t{5}, 26003, 26001)),
            "");
  EXPECT_TRUE(vInfos[1].m_bKnotChildren);
  EXPECT_EQ(vInfos[1].m_fSpin, 3.0f);
}

TEST(BranchInfoTest, RefusesMalformedLevels) {
  const Bytes vLevel = Stream(1016, 6009, 1, 1017);
  const Bytes vFlares = Stream(16002, 1.0f, 16003, 0, 16004, 1.0f, 16005, 1.0f, 16006, 1.0f, 16007, 1.0f,
                               16008, 1.0f, 16009, 1.0f, 16010, 1.0f, 16011, 1.0f, 16012, 1.0f);
  // 257 complete levels, matching their count, are still refused. The huge count below fails
  // likewise, with an error and not an attempt to make that many levels.
  Bytes vManyLevels = Stream(1014, 257);
  for (int n = 0; n < 257; ++n) vManyLevels = Join({vManyLevels, vLevel});

  const struct {
    Transfer* m_pTransfer;
    Bytes m_vBytes;
    std::string m_strError;
  } asCases[] = {
      {TransferBranchData, Stream(1014, -3, 1015), ""},
      {TransferBranchData, Stream(1014, 0, 1016), "malformed branch data []"},
      {TransferBranchData, Stream(1014, 1, 6009, 1), "malformed branch data []"},
      {TransferBranchData, Stream(1014, 2000000000, 1016), "malformed branch data []"},
      {TransferBranchData, Join({vManyLevels, Stream(1015)}), "malformed branch data []"},
      {TransferBranchData, Stream(1014, 1, 1016, 1017, 1015), "malformed general branch information []"},
      {TransferBranchData, Stream(1014, 1, 1016, 6018, 1), "malformed general branch information []"},
      {TransferTextureControls, Stream(15000, 15002, true, 15003, 1.0f, 15001), ""},
      {TransferTextureControls, Stream(15000, 15003, 1.0f, 15002, true, 15001),
       "malformed texture controls []"},
      {TransferTextureControls, Stream(15000, 15001), "malformed texture controls []"},
      {TransferFlareInfo, Join({Stream(16000), vFlares, Stream(16001)}), ""},
      {TransferFlareInfo, Join({Stream(16000), vFlares, vFlares, Stream(16001)}), "malformed flare info []"},
      {TransferFlareInfo, Stream(16000, 16002, 1.0f, 16004, 1.0f), "malformed flare info []"},
      {TransferLightSeamReduction, Stream(23000, 23001), "malformed light seam reduction info []"},
      {TransferSupplementalBranchInfo, Stream(26000, 26001), "malformed supplemental branch info []"},
      {TransferSupplementalBranchInfo, Stream(26000, 26002, 26024), "malformed supplemental branch info []"},
      {TransferSupplementalBranchInfo, Stream(26000, 26002, 26003, 26002),
       "malformed supplemental branch info []"},
  };
  for (const auto& sCase : asCases) {
    // Each case starts with one level. That is why a second set of flares or a second supplemental
    // level has no place to go and is malformed, while a count of -3 simply means none.
    BranchInfos vInfos(1);
    EXPECT_EQ(Read(sCase.m_pTransfer, vInfos, sCase.m_vBytes), sCase.m_strError);
  }
}

TEST(BranchInfoTest, LightSeamsComeBackOnlyIfTheModelHadThem) {
  BranchInfos vInfos(2);
  // Levels that never read this section write nothing, not even an empty one. Once it has been
  // read, it comes back for both levels.
  EXPECT_EQ(Write(TransferLightSeamReduction, vInfos), Bytes());
  const Bytes vBytes = Stream(23000, 23002, 1.0f, 23003, 1.0f, 23002, 0.5f, 23003, 0.25f, 23001);
  ASSERT_EQ(Read(TransferLightSeamReduction, vInfos, vBytes), "");
  EXPECT_EQ(Write(TransferLightSeamReduction, vInfos), vBytes);
}

TEST(BranchInfoTest, TexCoordControlsEndWithTheRootSupport) {
  // The inner function holds references to the caller's levels, which must outlive it. Reading and
  // writing can thus use one function for different targets.
  const auto Transfer = [](BranchInfos& vInfos, SSylBranchInfo& sRoots) {
    return [&](CTreeRecord& record) { TransferTexCoordControls(record, vInfos, sRoots); };
  };
  // Every field of every layer differs from its default and from its like.
  BranchInfos vInfos(1);
  SSylBranchInfo sRoots;
  float f = 2.0f;
  for (SSylBranchInfo* pInfo : {&vInfos[0], &sRoots}) {
    for (SBranchTexLayer& s : pInfo->m_asTexLayers) {
      // Values go in the order in which the struct declares them, which isn't the order of the
      // tokens: f + 3 is written under 50017, after f + 4 under 50010. The largest offset is 8, so
      // steps of 10 keep the numbers of two layers apart.
      s = {f, f + 1, false, true, true, f + 2, f + 3, f + 4, true, true, f + 5, f + 6, f + 7, f + 8, false};
      f += 10.0f;
    }
  }
  const Bytes vBytes = WriteFields(Transfer(vInfos, sRoots));
  // Ends with the 50002 that opens the next layer, to show that nothing stands between two layers.
  const Bytes vFirstLayer =
      Stream(50000, 50002, 50004, 2.0f, 50005, 3.0f, 50006, false, 50007, true, 50009, true, 50008, 4.0f,
             50010, 6.0f, 50017, 5.0f, 50011, true, 50012, true, 50013, 7.0f, 50014, 8.0f, 50015, 9.0f, 50016,
             10.0f, 50018, false, 50003, 50002);
  EXPECT_EQ(Bytes(vBytes.begin(), vBytes.begin() + vFirstLayer.size()), vFirstLayer);

  BranchInfos vRead(1), vTwo(2);
  SSylBranchInfo sRootsRead;
  ASSERT_EQ(ReadFields(vBytes, Transfer(vRead, sRootsRead)), "");
  EXPECT_EQ(WriteFields(Transfer(vRead, sRootsRead)), vBytes);
  // Seven layers of the level and six of the roots come before this one, so its f is 2 + 13 * 10 =
  // 132, and its last number is 132 + 8 = 140.
  EXPECT_EQ(sRootsRead.m_asTexLayers[6].m_fVEnd, 140.0f);
  // The section holds one level and the roots. Asked for two levels and the roots, the reader runs
  // out of layers and must report it.
  EXPECT_EQ(ReadFields(vBytes, Transfer(vTwo, sRootsRead)), "malformed tex coord controls []");
}

TEST(BranchInfoTest, FillsWhatTheModelLeftOut) {
  SSylBranchInfo sInfo;
  sInfo.m_cChildDensity.Parse("BezierSpline 0 1 0 { 2 0 0.5 1 0 0.1 1 0.5 1 0 0.1 }");
  // A curve with a range but no points, which would give its maximum of 5 if it were left as it
  // is.
  sInfo.m_cSpinProfile.Parse("BezierSpline 3 5 1 { 0 }");
  // Curves without points become a steady 1, whatever their range was, and curves with points are
  // kept. The length is not among those filled and stays empty.
  sInfo.FillDefaultCurves();
  EXPECT_FLOAT_EQ(sInfo.m_cChildDensity.Evaluate(0.3f), 0.5f);
  for (float f : {0.0f, 0.4f, 1.0f}) {
    EXPECT_FLOAT_EQ(sInfo.m_cSpinProfile.Evaluate(f), 1.0f);
    EXPECT_FLOAT_EQ(sInfo.m_cJointBlend.Evaluate(f), 1.0f);
  }
  EXPECT_FALSE(sInfo.m_cLength.HasPoints());

  sInfo.m_asTexLayers[0].m_fUScale = 4.0f;
  sInfo.m_asTexLayers[3].m_bSyncWithBase = false;
  // Layers that follow the base copy layer 0. Layer 3 was taken out above and keeps its own scale
  // of 1.
  sInfo.SyncTexLayers();
  EXPECT_EQ(sInfo.m_asTexLayers[6].m_fUScale, 4.0f);
  EXPECT_EQ(sInfo.m_asTexLayers[3].m_fUScale, 1.0f);
}

TEST(RootSupportTest, HoldsABranchLevelOfItsOwn) {
  CRootSupport sSupport;
  ASSERT_EQ(Read(sSupport, Stream(40000, 40001)), "");
  // Fields of four sections stand mixed between 40007 and 40008 without the marks of their own
  // sections, and the part for general branch data may come after them.
  ASSERT_EQ(Read(sSupport, Stream(40000, 40007, 40008, 23003, 0.5f, 15003, 2.0f, 16003, 5, 26021, 9.0f, 40008,
                                  40006, 1016, 6008, 4, 1017, 40004, 0.3f, 40003, 0.1f, 40001)),
            "");
  EXPECT_EQ(sSupport.m_fRootRangeStart, 0.1f);
  EXPECT_EQ(sSupport.m_fRootRangeEnd, 0.3f);
  EXPECT_EQ(sSupport.m_sBranchInfo.m_nSides, 4);
  EXPECT_EQ(sSupport.m_sBranchInfo.m_asTexLayers[0].m_fTwist, 2.0f);

  const std::string& c = NO_CURVE;
  const Bytes vBytes =
      Join({Stream(40000, 40002, 1, 40003, 0.1f, 40004, 0.3f, 40005, 0.2f, 40006, 1016, 6000, c, 6001, c,
                   6002, c, 6003, c, 6004, c, 6005, c, 6006, c, 6007, c, 6008, 4, 6009, 3, 6010, 0.3f, 6011,
                   1.0f, 6012, 0.3f, 6013, 1.0f, 6014, 1.0f, 6015, true, 6016, false, 6017, c, 1017),
            Stream(40007, 15003, 2.0f, 15002, false, 16002, 1.0f, 16003, 5, 16004, 1.0f, 16005, 30.0f, 16006,
                   10.0f, 16007, 1.0f, 16008, 0.5f, 16009, 0.25f, 16010, 0.3f, 16011, 0.1f, 16012, 1.0f,
                   23002, 1.0f, 23003, 0.5f),
            Stream(26004, 0.0f, 26015, 30.0f, 26016, 5.0f, 26017, 0.0f, 26005, 1.0f, 26006, 1.0f, 26007, 0.0f,
                   26008, 0, 26009, false, 26010, 1.0f, 26011, 0.0f, 26012, 1, 26013, c, 26014, c, 26018, c,
                   26019, c, 26020, c, 26022, c, 26021, 9.0f, 26023, false, 40008, 40001)});
  EXPECT_EQ(Write(sSupport), vBytes);
  // Every cut must give an error. Steps of 7 bytes also cut inside the 4-byte tokens, not just
  // between them.
  for (size_t n = 0; n < vBytes.size(); n += 7) {
    EXPECT_NE(Read(sSupport, Bytes(vBytes.begin(), vBytes.begin() + n)), "") << n << " bytes";
  }

  // The error names the innermost part that failed: the section itself, the branch data, or the
  // mixed fields.
  EXPECT_EQ(Read(sSupport, Stream(40000, 40008)), "malformed root support info []");
  EXPECT_EQ(Read(sSupport, Stream(40000, 40006, 6008, 4)), "malformed branch data []");
  EXPECT_EQ(Read(sSupport, Stream(40000, 40007, 6008, 4)), "malformed supplemental branch information []");
}

}  // namespace
}  // namespace Sylvrane
