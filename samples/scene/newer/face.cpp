/*
 * Adds a face and an eye below the character's head, so the character must be built first. The
 * face is a sheet of 3 by 3 vertices with two morph targets, whose weights come from a layered
 * control with one channel for speech and one for the smile; records for talking and a description
 * are attached to it as well. The eye is a separate sheet that closes by pairs of vertices.
 */
#include "engine/controls/data/data_description_control.h"
#include "engine/controls/deform/blink_morph_control.h"
#include "engine/controls/morph/morph_data.h"
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/morph/morpher_control.h"
#include "engine/data/character/morph_target_data.h"
#include "engine/data/talk/talk_data.h"
#include "engine/data/talk/talk_template.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

constexpr uint32_t FACE_SIDE = 3;

void AddTarget(CTriMesh& face, CMorpherControl& morpher, std::u16string_view name,
               std::initializer_list<size_t> vertices, const Vector& delta) {
  auto& target = Append<CMorphData>(face.MorphData);
  target.Name = name;
  target.VertexQuantity = FACE_SIDE * FACE_SIDE;
  Check(target.DeltaVertices.Set(target.VertexQuantity));
  for (const size_t vertex : vertices) target.DeltaVertices.data()[vertex] = delta;
  Check(target.CompactDeltas());
  morpher.ChannelMorphData.emplace_back(&target);
  // Keeps one weight per target. The order of calls numbers the targets, Open 0 and Smile 1, and
  // the constraint and BeginChannel rely on these numbers.
  Check(morpher.Weights.Set(static_cast<size_t>(++morpher.Quantity)));
}

// It says two syllables, and begins to smile.
void AddMorphs(CTriMesh& face) {
  auto& morpher = AddControl<CMorpherControl>(face);
  // Vertices 0 to 2 are the lowest row; 3 and 5 below are the two ends of the middle one.
  AddTarget(face, morpher, u"Open", {0, 1, 2}, {0, 0, -0.5f});
  AddTarget(face, morpher, u"Smile", {3, 5}, {0, 0.1f, 0.3f});
  morpher.Constraints.push_back({.Channel = 1, .TargetChannel = 0, .Maximum = 1.25f});

  auto& layers = AddControl<CMorphWeightLayerControl>(morpher);
  auto& speech = AddChannel<CMorphWeightClipControl>(layers);
  auto& syllable = AddClip<CMorphWeightKeyControl>(speech, 0).WeightKeys.emplace_back();
  AddKey(syllable, 0).Weight = 0;
  AddKey(syllable, 100).Weight = 1;
  AddKey(syllable, MIDDLE).Weight = 0;
  // A syllable lasts 500, so two rounds fill the time up to END.
  speech.Clips.back().LoopCount = 2;

  auto& smile = AddChannel<CMorphWeightKeyControl>(layers).WeightKeys.emplace_back();
  AddKey(smile, 0).Weight = 0;
  AddKey(smile, END).Weight = 1;
  // One entry per layer, in the order they were added: speech starts at target 0, the smile at
  // target 1.
  layers.BeginChannel = {0, 1};
}

void AddEyelids(CTriMesh& eye) {
  // The reference pair is used as an index, so the sheet needs at least one column more than its
  // number.
  constexpr int32_t pairs = CBlinkMorphControl::REFERENCE_PAIR + 1;
  MakeSheet(eye, pairs, 2);
  auto& blink = AddControl<CBlinkMorphControl>(eye);
  blink.MorphOffset.resize(pairs);
  for (int32_t pair = 0; pair < pairs; ++pair) {
    blink.DownGroupVertexIndexs.push_back(pair);
    // The upper row starts after all vertices of the lower one, so a pair is two vertices of the
    // same column.
    blink.UpGroupVertexIndexs.push_back(pairs + pair);
  }
  blink.WeightTime = {0, 700};
  blink.WeightData = {0, 1};
  blink.TransitionType.resize(2);
}

void AddSpeech(CTriMesh& face) {
  auto& clip = Append<CTalkClip>(AddRecord<CTalkLayer>(face).FirstObjects);
  AddKey(Append<CTalkData>(clip.ClipObjects).CExtendKeys, 100).fVar1 = 1;
  // Times, ClipIDs and Loops describe the clips by position and must grow together.
  clip.Times = {0};
  clip.ClipIDs = {0};
  clip.Loops = {2};
  Append<CTalkTemplate>(AddRecord<CTalkTemplateCollection>(face).Templates).MorphWeight = {1, 0};
  AddRecord<CMorphTargetData>(face).WeightData = {{1, 0}, {0, 1}};
  AddKey(AddControl<CDataDescriptionControl>(face).Keys, 0).Description = u"Ha, ha!";
}

}  // namespace

void AddFace(CNode& scene) {
  auto& head = Find<CNode>(scene, u"Head");
  auto& face = AddChild<CTriMesh>(head, u"Face", {0, 0, 1.25f});
  MakeSheet(face, FACE_SIDE, FACE_SIDE);
  AddMorphs(face);
  AddSpeech(face);
  AddEyelids(AddChild<CTriMesh>(head, u"Eye", {0, 0.1f, 2.5f}));
}

}  // namespace QV::Sample
