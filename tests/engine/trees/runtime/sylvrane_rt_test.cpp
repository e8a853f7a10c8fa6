/*
 * Runs whole trees through the public class: load a model, choose settings, compute, then fetch
 * geometry or save. Models come from SampleTree, often with RareSections joined on. The settings
 * must be made before Compute, and clones are taken before it as well, because a tree is computed
 * just once. Many tests compare geometry or models as bytes, so even the smallest difference
 * between two runs counts.
 */
#include "engine/trees/runtime/sylvrane_rt.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <future>
#include <random>

#include "tests/engine/trees/runtime/sample_tree.h"

namespace Sylvrane {
namespace {

using testing::ElementsAre;
using testing::Not;
using testing::SizeIs;

constexpr SylTexCorners QUARTER{0.5f, 0.5f, 0, 0.5f, 0, 0, 0.5f, 0};
// The four lowest bits, one for each kind of part that can be asked for.
constexpr uint32_t ALL_PARTS = 15;

// Every section that not all models have.
Bytes RareSections() {
  const std::string strText = "by hand";
  const SylVec3 c{1, 2, 3};
  // The sections run on across the streams: the corners that open the second stream belong to the
  // 10004 that ends the first, and the 23000 at its end starts the section filled by the next two.
  // The order of the parts must therefore stay.
  return Join({Stream(10000, 10002, 2, QUARTER, QUARTER, 10003, 2, QUARTER, QUARTER, 10004, 1),
               Stream(QUARTER, 10001, 12000, 12002, c, 4.0f, 12001, 18000, 18002, c, 18001),
               Stream(19000, 19002, strText, 19001, 20000, 20003, true, 20001, 23000),
               Stream(23002, 1.0f, 23003, 2.0f, 23002, 1.0f, 23003, 2.0f, 23002, 1.0f, 23003, 2.0f),
               Stream(23002, 1.0f, 23003, 2.0f, 23001, 24000, 24002, 5.0f, 24003, 6, 24001),
               Stream(71000, 71001, 1, 71002, 71003, strText, 71005, 71006, c, 71011, 71013, 0, 71014, 71015),
               Stream(72000, 7000, 72001, true, 7001, 72004, 73000, 73002, 73004, 7.0f, 73003, 73001),
               Stream(75000, 75002, 1.0f, 75003, 2.0f, 75005, 3.0f, 75001)});
}

// All that there is to draw, as bytes.
Bytes Geometry(CSylvraneRT& cTree) {
  // GetGeometry hands out pointers for branches and fronds. They are followed below without a
  // check, which works because all parts are asked for.
  CSylvraneRT::SGeometry sGeometry;
  cTree.GetGeometry(sGeometry, ALL_PARTS);
  // Bytes compare bit by bit, so 0 and -0 count as different and equal NaNs as the same, unlike a
  // comparison of floats.
  return WriteFields([&](CTreeRecord& record) {
    const auto Plain = [&](auto... values) { (record.Plain(values), ...); };
    for (const auto& [pPart, fValue] : {sGeometry.m_sBranches, sGeometry.m_sFronds}) {
      for (const auto& [vIndices, vLengths] : pPart->m_vLevels) Plain(vIndices, vLengths);
      Plain(pPart->m_vPositions, pPart->m_vFadeValues, pPart->m_vColors, pPart->m_vNormals,
            pPart->m_vBinormals, pPart->m_vTangents, pPart->m_avTexCoords, pPart->m_sWind.m_avWeights,
            pPart->m_sWind.m_avMatrices);
      Plain(fValue);
    }
    for (const auto& sLevel : sGeometry.m_sLeaves.m_sLevels) {
      Plain(sLevel.m_vCardIndices, sLevel.m_vCenters, sLevel.m_vColors, sLevel.m_vNormals, sLevel.m_vDimming);
      for (const SLeafCard& sCard : sLevel.m_vCards) {
        Plain(sCard.m_acCorners, sCard.m_afTexCoords, sCard.m_sMesh.m_vPositions);
      }
    }
    const auto& sBillboard = sGeometry.m_sBillboard;
    Plain(sBillboard.m_fWidth, sBillboard.m_fHeight, sBillboard.m_fValue, sBillboard.m_vTexCoords);
  });
}

bool Holds(const Bytes& vModel, const Bytes& vPart) {
  // The part may start at any byte. An empty part would count as not held, since the search then
  // returns an empty range.
  return !std::ranges::search(vModel, vPart).empty();
}

TEST(SylvraneTest, GrowsATree) {
  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(SampleTree()));
  // Branch levels are known once the model is loaded, whereas frond levels read 0 until Compute
  // has run.
  EXPECT_EQ(cTree.GetNumBranchLodLevels(), 6);
  EXPECT_EQ(cTree.GetNumFrondLodLevels(), 0);
  ASSERT_TRUE(cTree.Compute(nullptr, 1, false)) << cTree.GetCurrentError();
  EXPECT_EQ(cTree.GetNumFrondLodLevels(), 4);

  const auto& [cMin, cMax] = cTree.GetBoundingBox();
  // The bounds are wide because branch angles and lengths vary at random; they check the size of
  // the tree, not its exact shape.
  EXPECT_NEAR(cMin.z, 0, 0.01);
  EXPECT_NEAR(cMax.z, 50, 10);
  EXPECT_NEAR(cMax.x - cMin.x, 40, 10);
  EXPECT_NEAR(cMax.y - cMin.y, 40, 10);

  CSylvraneRT::SGeometry sGeometry;
  cTree.GetGeometry(sGeometry, ALL_PARTS);
  const auto& vLevels = sGeometry.m_sBranches.m_pGeometry->m_vLevels;
  ASSERT_THAT(vLevels, SizeIs(6));
  // Vertex 0 belongs to the trunk, so its presence shows that the coarsest level still draws it.
  EXPECT_EQ(std::ranges::min(vLevels[5].m_vIndices), 0);  // the trunk stays
  for (size_t i = 1; i < 6; ++i) {
    // All levels draw the first of the same branches.
    EXPECT_LT(vLevels[i].m_vLengths.size(), vLevels[i - 1].m_vLengths.size());
    EXPECT_TRUE(std::ranges::equal(vLevels[i].m_vIndices,
                                   std::span(vLevels[i - 1].m_vIndices).first(vLevels[i].m_vIndices.size())));
  }
  const auto sLeaves = sGeometry.m_sLeaves.m_sLevels;
  ASSERT_THAT(sLeaves, SizeIs(4));
  EXPECT_GT(sLeaves[0].m_vCenters.size(), 3000u);
  for (size_t i = 1; i < 4; ++i) {
    // Each level has between a quarter and a half of the leaves of the one before: after 4000
    // leaves, more than 1000 and fewer than 2000.
    EXPECT_LT(sLeaves[i].m_vCenters.size(), sLeaves[i - 1].m_vCenters.size() / 2);
    EXPECT_GT(sLeaves[i].m_vCenters.size(), sLeaves[i - 1].m_vCenters.size() / 4);
  }
}

TEST(SylvraneTest, SavingLosesNothing) {
  const SSampleOptions asOptions[] = {{.m_fDensity = 0.5f},
                                      {.m_bFronds = true, .m_fDensity = 0.5f},
                                      {.m_bOwnLeaves = true, .m_fDensity = 0.5f}};
  for (const SSampleOptions& sOptions : asOptions) {
    for (const Bytes& vRare : {Bytes(), RareSections()}) {
      CSylvraneRT cFirst(true, 10), cSecond(true, 10);
      ASSERT_TRUE(cFirst.LoadTree(Join({SampleTree(sOptions), vRare}))) << cFirst.GetCurrentError();
      // Loading fills in what the sample leaves out, so the saved bytes differ from the loaded
      // ones. The second save is compared with this one, not with the sample.
      const Bytes vModel = cFirst.SaveTree();
      EXPECT_EQ(Holds(vModel, Stream(1001, 7000, 2, 7002)), sOptions.m_bOwnLeaves);
      for (const Bytes& vPart :
           {Stream(12000, 12002, SylVec3{1, 2, 3}, 4.0f, 12001), Stream(19002, std::string("by hand")),
            Stream(23000, 23002, 1.0f, 23003, 2.0f), Stream(24000, 24002, 5.0f, 24003, 6, 24001),
            Stream(73000, 73002, 73004, 7.0f)}) {
        // These sections must be present when the rare ones were joined on and absent otherwise,
        // so a default written without need fails too.
        EXPECT_EQ(Holds(vModel, vPart), !vRare.empty());
      }
      ASSERT_TRUE(cSecond.LoadTree(vModel)) << cSecond.GetCurrentError();
      EXPECT_EQ(cSecond.SaveTree(), vModel);
      // Taken before any tree is computed, so the clone goes through Compute itself.
      const auto pThird = cSecond.Clone();

      std::vector<Bytes> vGeometries;
      for (CSylvraneRT* pTree : {&cFirst, &cSecond, pThird.get()}) {
        // Matrices also bring wind weights and indices into the geometry that is compared.
        pTree->SetBranchWindMethod(TWM_MATRICES);
        ASSERT_TRUE(pTree->Compute(nullptr, 1, true)) << pTree->GetCurrentError();
        vGeometries.push_back(Geometry(*pTree));
      }
      // The loaded, the reloaded and the cloned tree must agree in every byte, which also means
      // that saving and cloning do not change the random sequence.
      EXPECT_EQ(vGeometries[1], vGeometries[0]);
      EXPECT_EQ(vGeometries[2], vGeometries[0]);
    }
  }
}

TEST(SylvraneTest, TreesDoNotDisturbEachOther) {
  const auto Grow = [](int32_t nSeed) {
    CSylvraneRT cTree;
    cTree.LoadTree(SampleTree({.m_bFronds = true, .m_fDensity = 0.5f}));
    // A failed computation gives no bytes. The comparison of the two seeds below would then find
    // two equal results and fail.
    return cTree.Compute(nullptr, nSeed, true) ? Geometry(cTree) : Bytes();
  };
  const std::array avAlone{Grow(5), Grow(6)};
  EXPECT_NE(avAlone[0], avAlone[1]);
  std::array<std::future<Bytes>, 4> aTogether;
  // The seeds run 5, 6, 5, 6, so each seed grows twice at once beside the other. Random numbers or
  // scratch memory shared between trees would change some result.
  for (int i = 0; i < 4; ++i) aTogether[i] = std::async(std::launch::async, Grow, 5 + i % 2);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(aTogether[i].get(), avAlone[i % 2]) << i;
}

TEST(SylvraneTest, FillsWhatAModelLeavesOut) {
  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(Join({SampleTree(), Stream(9000, 9002, 2, 9001, 99999, 8000)})));
  const Bytes vModel = cTree.SaveTree();
  // The model gave 2 for 9002, but the saved one has 1.
  EXPECT_TRUE(Holds(vModel, Stream(9000, 9002, 1)));
  EXPECT_TRUE(Holds(vModel, Stream(16014, 0.5f)));
  // The map bank was not in the model; its names come from the bark text and the leaf textures,
  // here two of them.
  EXPECT_TRUE(Holds(vModel, Stream(60002, 70000, 70002, std::string("bark.tga"))));
  EXPECT_TRUE(Holds(vModel, Stream(60003, 60007, 2, 70000, 70002, std::string("leaf.tga"))));

  // Without a model there is nothing to grow, and Compute still succeeds.
  ASSERT_TRUE(CSylvraneRT().Compute(nullptr, 1, true));  // no model at all
}

TEST(SylvraneTest, RefusesWhatIsNoModel) {
  const std::string strHeader = "__SylSyt_02_";
  const std::string strUnknown = " - threw an unknown system exception";
  // In turn: no bytes, a wrong start token, another header text, no wind section, no closing 1001,
  // and a wind section without fields. Each differs in one point from the smallest model that
  // loads, shown after the loop.
  for (const Bytes& vModel : {Bytes(), Stream(1001, strHeader, 1011, 5005, 1.0f, 1012, 1001),
                              Stream(1000, std::string("__SylSyt_01_"), 1011, 5005, 1.0f, 1012, 1001),
                              Stream(1000, strHeader, 1001), Stream(1000, strHeader, 1011, 5005, 1.0f, 1012),
                              Stream(1000, strHeader, 1011, 1012, 1001)}) {
    CSylvraneRT cTree;
    EXPECT_FALSE(cTree.LoadTree(vModel));
    EXPECT_EQ(cTree.GetCurrentError(), "CSylvraneRT::LoadTree(Memory block)" + strUnknown);
  }
  EXPECT_TRUE(CSylvraneRT().LoadTree(Stream(1000, strHeader, 1011, 5005, 1.0f, 1012, 1001)));

  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(Join({SampleTree(), Stream(13000, 13003, 5, 13001)})));  // no type of fronds
  // The odd value in 13003 passes loading and is refused only when the fronds are computed.
  EXPECT_FALSE(cTree.Compute(nullptr, 1, true));
  EXPECT_EQ(cTree.GetCurrentError(), "CSylvraneRT::Compute" + strUnknown);
  // A failed Compute does not count as done: a second call fails again, while after a success it
  // would return true.
  EXPECT_FALSE(cTree.Compute(nullptr, 1, true));
}

TEST(SylvraneTest, SettingsHoldUntilCompute) {
  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(SampleTree({.m_fDensity = 0.2f})));
  // A size of 0 is refused with a text, and the valid size set next still takes effect.
  cTree.SetTreeSize(0, 1);
  EXPECT_EQ(cTree.GetCurrentError(), "SetTreeSize() is only valid for size values greater than 0.0");
  cTree.SetTreeSize(5, 0);
  cTree.SetBranchLightingMethod(TLM_STATIC);
  cTree.SetBranchWindMethod(TWM_MATRICES);
  ASSERT_TRUE(cTree.Compute(nullptr, 1, true));
  // The model is made for a height of 50; the size set above replaces it.
  EXPECT_NEAR(cTree.GetBoundingBox().m_cMax.z, 5, 1);
  CSylvraneRT::SGeometry sGeometry;
  cTree.GetGeometry(sGeometry, CSylvraneRT::Branches);
  // Parts that were not asked for have a null pointer.
  EXPECT_EQ(sGeometry.m_sFronds.m_pGeometry, nullptr);
  // Static light is already in the colors, so no normals are kept; the matrix method needs weights
  // for each vertex.
  EXPECT_THAT(sGeometry.m_sBranches.m_pGeometry->m_vNormals, SizeIs(0));
  EXPECT_THAT(sGeometry.m_sBranches.m_pGeometry->m_sWind.m_avWeights[0], Not(SizeIs(0)));

  // Saved before the late setter calls, to show below that none of them changes the model.
  const Bytes vModel = cTree.SaveTree();
  const std::pair<std::string, void (CSylvraneRT::*)(int32_t)> aSetters[] = {
      {"SetBranchLightingMethod", &CSylvraneRT::SetBranchLightingMethod},
      {"SetLeafLightingMethod", &CSylvraneRT::SetLeafLightingMethod},
      {"SetFrondLightingMethod", &CSylvraneRT::SetFrondLightingMethod},
      {"SetBranchWindMethod", &CSylvraneRT::SetBranchWindMethod},
      {"SetLeafWindMethod", &CSylvraneRT::SetLeafWindMethod},
      {"SetFrondWindMethod", &CSylvraneRT::SetFrondWindMethod}};
  for (const auto& [strName, pSetter] : aSetters) {
    (cTree.*pSetter)(5);
    EXPECT_EQ(cTree.GetCurrentError(), strName + "() has no effect after Compute() has been called");
  }
  EXPECT_EQ(cTree.SaveTree(), vModel);
  // A second call returns true and leaves the tree alone; only the text tells that it was ignored.
  EXPECT_TRUE(cTree.Compute(nullptr, 1, true));
  EXPECT_EQ(cTree.GetCurrentError(), "Compute() called more than once for single tree model (ignored)");
}

TEST(SylvraneTest, FollowsTheWind) {
  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(SampleTree({.m_bFronds = true})));
  cTree.SetBranchWindMethod(TWM_RUNTIME);
  cTree.SetFrondWindMethod(TWM_RUNTIME);
  cTree.SetLeafWindMethod(TWM_RUNTIME);
  ASSERT_TRUE(cTree.Compute(nullptr, 1, true));
  // Taken before the matrices are touched, as the state to which the tree must return.
  const Bytes vAtRest = Geometry(cTree);
  const auto Shift = [&](float f) {
    // Element 12 moves points along x, as in the matrix with 100 in the next test.
    for (SylMatrix& cMatrix : cTree.WindMatrices().m_acMatrices) cMatrix.m[12] = f;
  };
  Shift(10);
  CSylvraneRT::SGeometry s;
  cTree.GetGeometry(s, ALL_PARTS);
  const auto FarthestX = [](const std::vector<SylVec3>& v) { return std::ranges::max(v, {}, &SylVec3::x).x; };
  // The rest bounds are the yardstick: with a shift of 10, some point of each part must pass the
  // farthest x of the tree at rest.
  const float fRest = cTree.GetBoundingBox().m_cMax.x;
  EXPECT_GT(FarthestX(s.m_sBranches.m_pGeometry->m_vPositions), fRest);
  EXPECT_GT(FarthestX(s.m_sFronds.m_pGeometry->m_vPositions), fRest);
  EXPECT_GT(FarthestX(s.m_sLeaves.m_sLevels[0].m_vCenters), fRest);
  Shift(0);
  // Equal bytes show that wind is applied to the rest positions each time. If shifts were added to
  // the last positions, rounding would leave a difference.
  EXPECT_EQ(Geometry(cTree), vAtRest);
}

TEST(SylvraneTest, MovesWithAllItHas) {
  // Doubles all sizes and then moves 100 along x. Points are rows, so the movement stands in the
  // last four numbers.
  const SylMatrix cMatrix{{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 100, 0, 0, 1}};
  CSylvraneRT cPlain(true), cMoved(true);
  for (CSylvraneRT* pTree : {&cPlain, &cMoved}) {
    ASSERT_TRUE(pTree->LoadTree(Join({SampleTree(), RareSections()})));
    ASSERT_TRUE(pTree->Compute(pTree == &cMoved ? &cMatrix : nullptr, 1, false));
  }
  const auto& [cMin, cMax] = cPlain.GetBoundingBox();
  EXPECT_NEAR(cMoved.GetBoundingBox().m_cMin.x, 2 * cMin.x + 100, 0.01);
  EXPECT_NEAR(cMoved.GetBoundingBox().m_cMax.z, 2 * cMax.z, 0.01);
  // The sphere from the rare sections at 1, 2, 3 with radius 4 goes to 2 * 1 + 100, 4, 6 with
  // radius 8.
  EXPECT_TRUE(Holds(cMoved.SaveTree(), Stream(12002, SylVec3{102, 4, 6}, 8.0f)));

  CSylvraneRT::SGeometry s;
  cPlain.GetGeometry(s, ALL_PARTS);
  EXPECT_GT(s.m_sBranches.m_pGeometry->m_vLevels[0].m_vLengths.size(), 100u);
  // The shadow layer needs one pair of coordinates for each vertex, no matter how many vertices
  // the tree has.
  EXPECT_THAT(s.m_sBranches.m_pGeometry->m_avTexCoords[CProjectedShadow::TEX_LAYER],
              SizeIs(s.m_sBranches.m_pGeometry->NumVertices()));
  EXPECT_EQ(s.m_sBranches.m_fPartValue, 1.0f);
  EXPECT_EQ(s.m_sBillboard.m_fHeight, cMax.z);
  EXPECT_THAT(s.m_sBillboard.m_vTexCoords, ElementsAre(FlipTexCorners(QUARTER)));
  ASSERT_TRUE(s.m_sBillboard.m_oHorizontal);
  // The horizontal picture lies halfway up the bounds; the corner checked is the one at least x
  // and greatest y.
  EXPECT_EQ(s.m_sBillboard.m_oHorizontal->m_acCorners[1], (SylVec3{cMin.x, cMax.y, (cMin.z + cMax.z) / 2}));
}

TEST(SylvraneTest, ATreeWithoutBoundsFails) {
  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(SampleTree({.m_fDensity = 0.2f})));
  // Stretches z by 3e38, so any height above about 1.2 is past the range of a float and becomes
  // infinite.
  const SylMatrix cHuge{{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 3e38f, 0, 0, 0, 0, 1}};
  EXPECT_FALSE(cTree.Compute(&cHuge, 1, true));
  // The failed computation must not leave infinite bounds behind for callers to read.
  EXPECT_TRUE(cTree.GetBoundingBox().IsFinite());
}

TEST(SylvraneTest, LeavesAreLitAboutTheCentreOfANewTree) {
  CSylvraneRT cTree;
  ASSERT_TRUE(cTree.LoadTree(Join({SampleTree({.m_fDensity = 0.3f}), Stream(8000, 8004, 1, 8007, 2, 8001)})));
  const auto pPlain = cTree.Clone();
  // The clone keeps light out of its colors and so supplies the plain color and the dimming, from
  // which the lit color of the other tree is worked out. It must be set up before either is
  // computed.
  pPlain->SetLeafLightingMethod(TLM_DYNAMIC);
  CSylvraneRT::SGeometry sLit, sPlain;
  ASSERT_TRUE(cTree.Compute(nullptr, 1, true) && pPlain->Compute(nullptr, 1, true));
  cTree.GetGeometry(sLit, CSylvraneRT::Leaves);
  pPlain->GetGeometry(sPlain, CSylvraneRT::Leaves);

  const auto& sLeaves = sPlain.m_sLeaves.m_sLevels[0];
  ASSERT_GT(sLeaves.m_vCenters.size(), 20u);
  // The light is reckoned from this fixed point and not from the middle of the grown tree, which
  // is about 50 high.
  const SylVec3 cCenter{0.5f, 0.5f, 0.5f};
  for (size_t i = 0; i < sLeaves.m_vCenters.size(); ++i) {
    const float fCosine = Dot(Normalize(sLeaves.m_vCenters[i] - cCenter), Normalize(SylVec3() - cCenter));
    const float fRed = static_cast<float>(sLeaves.m_vColors[i][0] & 255) * sLeaves.m_vDimming[i];
    // The factor runs from 0.5 for a leaf on the far side from the origin to 1 on the near side: a
    // red of 200 at cosine 0 becomes 150. The tolerance allows for one step of rounding in a byte.
    EXPECT_NEAR(sLit.m_sLeaves.m_sLevels[0].m_vColors[i][0] & 255, fRed * (0.75f + fCosine / 4), 1.1);
  }
}

TEST(SylvraneTest, KeepsToItsBudget) {
  const auto Grow = [](const Bytes& vModel, CWorkBudget& cBudget) {
    CSylvraneRT cTree;
    EXPECT_TRUE(cTree.LoadTree(vModel));
    return cTree.Compute(nullptr, 1, true, &cBudget);
  };
  const Bytes vModel = SampleTree({.m_bFronds = true, .m_fDensity = 0.3f});
  CWorkBudget cAmple;
  ASSERT_TRUE(Grow(vModel, cAmple));
  // The cost of a model is the same in each run, so the amount measured once is exactly enough and
  // one unit less is too little.
  CWorkBudget cExact(cAmple.Spent()), cShort(cAmple.Spent() - 1);
  EXPECT_TRUE(Grow(vModel, cExact));
  EXPECT_FALSE(Grow(vModel, cShort));
  EXPECT_TRUE(cShort.WasTooSmall());

  // Each of 1000 twigs has a strip of a few indices, at one level of detail or at 256.
  CTreeEngine cEngine;
  // The trunk alone gets children, so there are 1000 twigs and no leaves to add to the cost.
  cEngine.m_vBranchInfos.assign(3, SampleBranches(Slope(1, 1), 0.01f, Slope(45, 45), 0, 3, 1));
  cEngine.m_vBranchInfos[0].m_fChildFrequency = 1000;
  const Bytes vTwigs = WriteFields([&](CTreeRecord& record) { cEngine.TransferHead(record); });
  CWorkBudget cOne, cMany;
  ASSERT_TRUE(Grow(Join({vTwigs, Stream(9000, 9005, 9007, 1, 9006, 9001)}), cOne));
  ASSERT_TRUE(Grow(Join({vTwigs, Stream(9000, 9005, 9007, 256, 9008, 1.0f, 9006, 9001)}), cMany));
  // The 255 further levels repeat the index lists. With 10 indices of 4 bytes for each of 1000
  // twigs that is 10,200,000, which the budget must count although the twigs are grown once.
  EXPECT_GT(cMany.Spent() - cOne.Spent(), 255 * 1000 * 10 * sizeof(int32_t));
}

// Whatever loads can also be saved, loaded again and computed, or refused.
TEST(SylvraneTest, SurvivesDamagedModels) {
  CSylvraneRT cWhole;
  ASSERT_TRUE(cWhole.LoadTree(Join({SampleTree({.m_bFronds = true, .m_fDensity = 0.2f}), RareSections()})));
  // Damage is done to a saved model, so it reaches the sections that are filled in as well.
  const Bytes vWhole = cWhole.SaveTree();
  constexpr uint32_t DAMAGES[] = {0,          1,          256,        0xFFFFFFFF, 0x7FFFFFFF,
                                  0x80000000, 0x7F800000, 0x7FC00000, 0x3F800000, 0x461C4000};
  // A fixed seed makes the damage the same in every run, so a failure at some i can be repeated.
  std::mt19937 cRandom(1);
  int nLoaded = 0;
  for (int i = 0; i < 200; ++i) {
    Bytes vModel = vWhole;
    // Counts up to and including 2, so a model gets one to three damages: a start of 0 gives
    // three, a start of 2 gives one.
    for (auto n = cRandom() % 3; n <= 2; ++n) {
      const uint32_t nDamage = DAMAGES[cRandom() % std::size(DAMAGES)];
      // Any byte offset may be hit, so one damage can span two values. The limit of size less 4
      // keeps all four bytes inside the model.
      std::memcpy(&vModel[cRandom() % (vModel.size() - 4)], &nDamage, 4);
    }
    // Every eighth model is also cut short, possibly to nothing.
    if (i % 8 == 0) vModel.resize(cRandom() % vModel.size());
    CSylvraneRT cTree;
    if (!cTree.LoadTree(vModel)) continue;
    ++nLoaded;
    const auto pClone = cTree.Clone();
    // A model that loaded must be clonable, whatever values it holds.
    ASSERT_TRUE(pClone) << i;
    // Compute may refuse the tree. The test asks only that neither it nor the reading of the
    // geometry breaks down.
    if (pClone->Compute(nullptr, 1, true)) Geometry(*pClone);
  }
  // If nearly all models were refused on loading, the loop would pass without testing clones or
  // computation.
  EXPECT_GT(nLoaded, 20);
}

}  // namespace
}  // namespace Sylvrane
