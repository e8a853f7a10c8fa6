/*
 * Builds a heavy character in memory, a sheet mesh that is both morphed and skinned, with keys for
 * the weights and the bones. The constructor makes the sheet first, because the morph targets and
 * the skin weights are laid out by its columns and rows.
 */
#pragma once

#include <cmath>

#include "engine/controls/deform/bone_skin_control.h"
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/morph/morpher_control.h"
#include "samples/scene/building.h"

namespace QV::Testing {

// A sheet of 50,000 vertices along 100 bones, each with 30 keys and below the one before. A vertex follows
// the four nearest bones. Of 50 morph targets, each of which moves a tenth of the vertices, 10 act.
class AnimatedCharacter {
 public:
  // Must stay above Mesh, which is created as a child of this node during initialization.
  CPointer<CNode> Root = MakeObject<CNode>();
  CTriMesh& Mesh = Sample::AddChild<CTriMesh>(*Root, u"Mesh");

  AnimatedCharacter() {
    Sample::MakeSheet(Mesh, COLUMNS, ROWS);
    AddMorphs();
    AddSkin();
  }

 private:
  static constexpr uint32_t COLUMNS = 100, ROWS = 500, BONES = 100, ROWS_PER_BONE = ROWS / BONES;

  void AddMorphs() {
    constexpr uint32_t targets = 50, side = 50;
    auto& morpher = Sample::AddControl<CMorpherControl>(Mesh);
    auto& weights = Sample::AddControl<CMorphWeightKeyControl>(morpher).WeightKeys;
    Sample::Check(morpher.Weights.Set(targets));
    for (uint32_t i = 0; i < targets; ++i) {
      auto& target = Sample::Append<CMorphData>(morpher.ChannelMorphData);
      Sample::Check(target.DeltaVertices.Set(COLUMNS * ROWS));
      // Target i covers 100 rows from row 8 * i and 50 columns from column i, which makes 5,000
      // vertices. The last target, 49, ends before row 492 and column 99, so it stays within the
      // sheet.
      for (uint32_t row = i * 8; row < i * 8 + 2 * side; ++row)
        std::fill_n(target.DeltaVertices.data() + row * COLUMNS + i, side, Sample::Vector{0.1f, 1, 0.1f});
      Sample::Check(target.CompactDeltas());
      weights.emplace_back();
      // Every fifth target grows from 0.25 to 1, and the others keep a weight of 0 at both keys.
      Sample::AddKey(weights.back(), 0).Weight = i % 5 ? 0 : 0.25f;
      Sample::AddKey(weights.back(), Sample::END).Weight = i % 5 ? 0 : 1.0f;
    }
  }

  void AddSkin() {
    auto& skin = Sample::AddControl<CBoneSkinControl>(Mesh);
    CNode* bone = Root;
    CRts rest;
    for (uint32_t i = 0; i < BONES; ++i) {
      bone = &Sample::AddChild(*bone, u"Bone", {0, 0, ROWS_PER_BONE});
      for (int frame = 0; frame < 30; ++frame) {
        // Dividing by 29 puts the first of the 30 keys at 0 and the last exactly at END.
        auto& key = Sample::AddKey(Sample::KeysOf(*bone).RtsKeys, frame * Sample::END / 29);
        key.Translate = bone->Basis.Translate;
        key.Rotate =
            CQuaternion::MakeRotationAxis({0.6f, 0, 0.8f}, std::sin(static_cast<float>(frame + i)) / 8);
      }
      // The rest pose adds up the translations alone, without the rotations of the keys.
      rest.Translate += bone->Basis.Translate;
      skin.ReferenceBone.emplace_back(bone);
      skin.BonePose.push_back(RtsToMatrix(rest));
      skin.SkinPose.emplace_back();
    }
    SkinWeights& set = skin.SkinWeightSet.emplace_back();
    for (uint32_t vertex = 0; vertex < COLUMNS * ROWS; ++vertex) {
      // The limit leaves room for four bones in a row: row 499 would begin at bone 99, but begins
      // at 96 and ends at 99. The four weights add up to 1.
      auto nearest = static_cast<uint8_t>(std::min(vertex / COLUMNS / ROWS_PER_BONE, BONES - 4));
      set.AddVertex();
      for (const float weight : {0.125f, 0.5f, 0.25f, 0.125f}) set.Add(weight, nearest++);
    }
    skin.PrepareSkin();
  }
};

}  // namespace QV::Testing
