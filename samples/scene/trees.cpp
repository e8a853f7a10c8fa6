#include "engine/core/pointer.h"
#include "engine/geometry/grass.h"
#include "engine/trees/tree.h"
#include "engine/trees/tree_instance.h"
#include "engine/trees/wind.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"
#include "tests/engine/core/content.h"
#include "tests/engine/trees/runtime/sample_tree.h"

namespace QV::Sample {
namespace {

// Models are made by a program of their own: the engine gets one only from a file.
CPointer<CTree> LoadSapling() {
  const Testing::Bytes model = Sylvrane::SampleTree({.m_fDensity = 0.1f});
  Testing::ByteWriter levels, root;
  levels << CTamor::Info.major << CTamor::Info.minor << std::array<ObjectID, 3>{};
  levels << CTree::Info.major << CTree::Info.minor << static_cast<uint32_t>(model.size()) << model;
  levels << 7 << 20.0f << 0.0f << std::array<ObjectID, 10>{};  // the seed, the size and its variance
  root.Name("_Root") << Testing::MakeRecord("CTree", 1, levels.bytes);
  const auto tree = Testing::LoadRoot<CTree>(Testing::MakeFile({}, {}, {}, root.bytes));
  Check(tree ? QV_S_OK : QV_E_BADFORMAT);
  return tree;
}

void AddLawn(CNode& garden) {
  const auto lawn = MakeObject<CGrass>();
  lawn->Name = u"Lawn";
  lawn->WindDir = Vector::UNIT_X;
  lawn->NumRegionCols = lawn->NumRegionRows = 1;
  lawn->Regions.resize(1);
  for (const float x : {0.25f, 0.5f, 0.75f})
    lawn->Regions[0].Blades.push_back({.Pos = {x, x, 0}, .Normal = Vector::UNIT_Z, .Throw = 0.25f});
  Check(garden.AddChild(lawn));
}

}  // namespace

// Two of one kind, of which the second is being felled.
void AddTrees(CNode& scene) {
  auto& garden = AddChild(scene, u"Garden", {0, 40, 0});
  auto& wind = AddHeld<CWind>(garden, u"Breeze");
  wind.Definition.m_fMaxBendAngle = 20;
  wind.Definition.m_fGustFrequency = 2;
  wind.RockAngles = wind.RustleAngles = {0};

  const CPointer<CTree> sapling = LoadSapling();
  AddChild<CTreeInstance>(garden, u"Standing tree", {-20, 0, 0}).Tree = sapling;
  auto& falling = AddChild<CTreeInstance>(garden, u"Falling tree");
  falling.Tree = sapling;
  falling.WindMatrixOffset = 1;
  Move(KeysOf(falling), END, {20, 0, 0}, {20, 0, 0}, 1.2f, Vector::UNIT_Y);
  AddLawn(garden);
}

}  // namespace QV::Sample
