#include <stdexcept>

#include "engine/trees/runtime/sylvrane_rt.h"
#include "tests/engine/trees/runtime/sample_tree.h"
#include "tools/draw/view.h"

namespace QV {
namespace {

using namespace Sylvrane;

SceneView::Point ToPoint(const SylVec3& v) {
  return {v.x, v.y, v.z};
}

void AddStrips(SceneView& view, const CIndexedGeometry& geometry, const CColor& color) {
  const auto& [indices, lengths] = geometry.m_vLevels.at(0);
  auto strip = indices.begin();
  for (const int32_t length : lengths) {
    const auto corner = [&](int32_t i) { return ToPoint(geometry.m_vPositions[strip[i]]); };
    for (int32_t i = 2; i < length; ++i)
      view.AddFace({corner(i - 2), corner(i - 1), corner(i)}, ToPoint(geometry.m_vNormals[strip[i]]), color);
    strip += length;
  }
}

void AddLeaves(SceneView& view, const CLeafGeometry::SLodGeometry& level) {
  constexpr CColor colors[] = {{0.35f, 0.7f, 0.25f, 1}, {1, 0.75f, 0.8f, 1}};  // leaves and blossoms
  for (size_t leaf = 0; leaf < level.m_vCenters.size(); ++leaf) {
    std::vector<SceneView::Point> corners;
    for (const SylVec3& corner : level.m_vCards[level.m_vCardIndices[leaf]].m_acCorners)
      corners.push_back(ToPoint(level.m_vCenters[leaf] + corner));
    const auto [r, g, b, a] = colors[level.m_vMapIndices[leaf] / 2];
    const float light = level.m_vDimming[leaf];
    view.AddFace(corners, ToPoint(level.m_vNormals[leaf][0]), {r * light, g * light, b * light, a});
  }
}

// The wind bends each part of the tree by a little more than the one before.
void Bend(CWindMatrices& matrices, float degrees) {
  for (int32_t i = 0; i < matrices.m_nNumMatrices; ++i) {
    const float part = 0.7f + 0.2f * static_cast<float>(i);
    const auto [x, y, z] = SylFrame::Rotation({1, 0, 0}, degrees * part).m_acRows;
    matrices.m_acMatrices[i].m = {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1};
  }
}

}  // namespace

SvgPicture DrawTree() {
  CSylvraneRT tree;
  const bool isLoaded = tree.LoadTree(SampleTree({.m_bFronds = true, .m_fDensity = 0.6f}));
  tree.SetBranchWindMethod(TWM_RUNTIME);
  tree.SetFrondWindMethod(TWM_RUNTIME);
  tree.SetLeafWindMethod(TWM_RUNTIME);
  if (!isLoaded || !tree.Compute(nullptr, 1, false)) throw std::runtime_error(tree.GetCurrentError());

  SvgPicture picture(1100, 600);
  for (const auto& [place, degrees] : {std::pair{CVector2{290, 580}, 0.0f}, {{790, 580}, 10.0f}}) {
    Bend(tree.WindMatrices(), degrees);
    CSylvraneRT::SGeometry geometry;
    tree.GetGeometry(geometry, CSylvraneRT::Branches | CSylvraneRT::Fronds | CSylvraneRT::Leaves);
    SceneView view(0, 0);
    AddStrips(view, *geometry.m_sBranches.m_pGeometry, {0.6f, 0.45f, 0.32f, 1});
    AddStrips(view, *geometry.m_sFronds.m_pGeometry, {0.5f, 0.65f, 0.2f, 1});
    AddLeaves(view, geometry.m_sLeaves.m_sLevels[0]);
    view.Draw(picture, place, 10.5f);
  }
  return picture;
}

}  // namespace QV
