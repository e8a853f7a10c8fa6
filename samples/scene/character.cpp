/*
 * Builds a walking figure: a chain of bones with a sprung tail, a skinned body, a neck welded onto
 * it, and sounds at the head. The bones come first, because the later steps look them up by name
 * or hang objects below them. The body's skin, morph, selection and weld all address vertices by
 * the row-by-row numbering of MakeSheet, so a change to the size of the sheet reaches into each of
 * them. The ball must already be in the scene, since the head takes it as its target.
 */
#include "engine/audio/audio_cue.h"
#include "engine/audio/audio_data.h"
#include "engine/audio/audio_instance.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/audio_track.h"
#include "engine/audio/voice_filter_data.h"
#include "engine/controls/deform/bone_skin_control.h"
#include "engine/controls/deform/connect_control.h"
#include "engine/controls/deform/connect_data.h"
#include "engine/controls/deform/mesh_sel_control.h"
#include "engine/controls/deform/morph_control.h"
#include "engine/controls/material/uvw_map_controls.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_offset_control.h"
#include "engine/controls/transform/share_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/core/spatial/bounding_box.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/core/spatial/uvw_map.h"
#include "engine/scene/nodes/bit_array.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

constexpr uint32_t BODY_COLUMNS = 3, BODY_ROWS = 5;

// The hip walks two steps and jumps, the spine sways and bows, and the head watches the ball.
void AddBones(CNode& character, CSpatial& ball) {
  auto& hip = AddChild(character, u"Hip");
  auto& motions = AddControl<CRTSClipControl>(hip);
  Move(AddClip<CKeyframeControl>(motions, 0), 200, {}, {0, 2, 0}, 0.2f);
  // Applies to the clip added last, so it must stand before the next AddClip. Two rounds of 200
  // are over at 400, before the jump starts at 600.
  motions.Clips.back().LoopCount = 2;
  Move(AddClip<CKeyframeControl>(motions, 600), 400, {0, 3, 0}, {0, 5, 4});

  auto& spine = AddChild(hip, u"Spine", {0, 0, 2});
  auto& layers = AddControl<CRTSLayerControl>(spine);
  // This channel repeats the spine's own place in both keys, so that only the angle changes; the
  // bow below carries no translation.
  Move(AddChannel<CKeyframeControl>(layers), END, {0, 0, 2}, {0, 0, 2}, 0.5f);
  Move(AddChannel<CKeyframeControl>(layers), END, {}, {}, 0.6f, Vector::UNIT_X);
  // Weights are reached by channel number, which is the order of the AddChannel calls, so both
  // channels must exist by now. The bow's weight grows from 0 to 1 while its own angle grows too.
  AddKey(layers.ChannelWeights[0], 0).Weight = 1;
  AddKey(layers.ChannelWeights[1], 0).Weight = 0;
  AddKey(layers.ChannelWeights[1], END).Weight = 1;

  auto& head = AddChild(spine, u"Head", {0, 0, 2});
  AddControl<CRTSOffsetControl>(head).RotateOffset = {0, 0.1f, 0};
  auto& look = AddKey(AddControl<CLookAtControl>(head).Keys, 0);
  look.TargetObject = &ball;
  look.LookDir = Vector::UNIT_Y;
  look.UpDir = Vector::UNIT_Z;
  look.Weight = 1;

  auto& share = AddControl<CShareControl>(AddChild(hip, u"Belly", {0, 1, 1})).Shares.emplace_back();
  share.Reference = &spine;
  share.RY = share.RXZ = share.TZ = {true, 0.5f};
}

void AddTail(CNode& hip) {
  // One object is shared by both springs: each control points to it, and it lists each control as
  // a member.
  const auto springs = MakeObject<CSpringData>();
  springs->Name = u"Tail";
  springs->ActiveWeight = 1;
  CNode* bone = &hip;
  for (const auto* name : {u"Tail root", u"Tail tip"}) {
    // The new bone becomes the parent of the next, so the places add up: the tip rests at y = -2
    // from the hip.
    bone = &AddChild(*bone, name, {0, -1, 0});
    auto& spring = AddControl<CSpringControl>(*bone);
    // Assigns only the settings part of the control, leaving its other members alone; settings not
    // named here take their defaults.
    static_cast<SpringSettings&>(spring) = {
        .Gravity = 1, .MaxLength = 2, .K = 20, .Damp = 2, .Mass = 1, .nMoveActivity = 100};
    spring.SpringData = springs;
    springs->AddMember(&spring);
  }
}

// Every second row lies at a bone; those between follow two.
void AddSkin(CTriMesh& body, CNode& character) {
  auto& skin = AddControl<CBoneSkinControl>(body);
  CRts rest;
  for (const auto* name : {u"Hip", u"Spine", u"Head"}) {
    auto& bone = Find<CNode>(character, name);
    // Each bone's place is relative to its parent, so the running sum gives its rest place in the
    // character: z = 0, 2 and 4. This holds only while the names follow the chain from the hip
    // upwards and the bones rest unturned.
    rest.Translate += bone.Basis.Translate;
    skin.ReferenceBone.emplace_back(&bone);
    skin.BonePose.push_back(RtsToMatrix(rest));
    // The three lists run in parallel by bone number, so each bone adds one entry to each.
    skin.SkinPose.emplace_back();
  }
  SkinWeights& weights = skin.SkinWeightSet.emplace_back();
  for (uint32_t vertex = 0; vertex < BODY_COLUMNS * BODY_ROWS; ++vertex) {
    const auto row = static_cast<uint8_t>(vertex / BODY_COLUMNS);
    weights.AddVertex();
    // Row 2 belongs wholly to bone 1, while row 3 is split evenly between bones 1 and 2. With 5
    // rows the highest bone used is 2; a sixth row would ask for bone 3, which is not in the list.
    weights.Add(row % 2 ? 0.5f : 1.0f, row / 2);
    if (row % 2) weights.Add(0.5f, row / 2 + 1);
  }
  // Comes last, when bones, poses and weights are complete.
  skin.PrepareSkin();
}

// The pattern of the shirt creeps upwards.
void AddPattern(CTriMeshData& data) {
  const auto map = MakeObject<CUvwMap>();
  map->UVW = data.XYZ;
  // The texture coordinates are a copy of the positions, one per vertex, so the triangles can use
  // the same indices for both.
  Put<CUvwMapData>(map->UvwMapData).UVWTriIndex = data.XYZTriIndex;
  Check(data.AddUvwMap(map));
  auto& creep = AddClip<CUvwMapControl>(AddControl<CUvwMapClipControl>(*map), 0);
  creep.UVWTime = {0, END};
  creep.TransitionType.resize(2);
  for (const float shift : {0.0f, 1.0f}) {
    // Both keys lie end to end in one list, 15 points for time 0 and then 15 for END. The divisors
    // fit a sheet of 3 by 5: the last vertex {2, 0, 4} gives {1, 1} first and {1, 2} later.
    for (const Vector& point : data.XYZ) creep.UVWData.push_back({point.x / 2, point.z / 4 + shift, 0});
  }
}

CTriMesh& AddBody(CNode& character) {
  auto& body = AddChild<CTriMesh>(character, u"Body");
  AddPattern(MakeSheet(body, BODY_COLUMNS, BODY_ROWS));
  auto& breath = AddControl<CMorphControl>(body);
  breath.MorphOffset.resize(BODY_COLUMNS * BODY_ROWS);
  // The middle vertices of rows 2 and 3: 2 * 3 + 1 = 7 and 3 * 3 + 1 = 10. The selection below
  // marks the same two.
  breath.MorphOffset[7] = breath.MorphOffset[10] = {0, 0.5f, 0};
  breath.WeightTime = {0, MIDDLE, END};
  breath.WeightData = {0, 1, 0};
  AddSkin(body, character);

  CBitArray& chest = AddControl<CMeshSelControl>(body).XYZSelBit;
  chest.BitCount = BODY_COLUMNS * BODY_ROWS;
  // One word holds 32 bits, enough for the 15 vertices; a sheet of more than 32 would need a
  // second word.
  Fill(chest.Words, {1u << 7 | 1u << 10});

  auto& hull = Put<CBoundingMesh>(body.BoundingMeshes);
  hull.Reference = &Find<CNode>(character, u"Spine");
  hull.TriangleQuantity = 1;
  Check(hull.SetVertexQuantity(3));
  Fill(hull.XYZ, {{0, 0, -2}, {2, 0, -2}, {1, 0, 2}});
  Fill(hull.XYZTriIndex, {0u, 1u, 2u});
  return body;
}

// Its lowest row is welded to the highest of the body.
void AddNeck(CNode& head, CTriMesh& body) {
  auto& neck = AddChild<CTriMesh>(head, u"Neck", {0, 0, 0.25f});
  MakeSheet(neck, BODY_COLUMNS, 2);
  const auto seam = MakeObject<CConnectData>();
  seam->Mesh0 = &body;
  seam->Mesh1 = &neck;
  for (uint32_t column = 0; column < BODY_COLUMNS; ++column) {
    // The body's last row, 12 to 14, meets vertices 0 to 2 of the neck. Entries at the same
    // position in the two lists form a pair.
    seam->XYZIDs0.push_back((BODY_ROWS - 1) * BODY_COLUMNS + column);
    seam->XYZIDs1.push_back(column);
    // Normals share the numbering of the vertices here, so each welded vertex lists just one
    // normal.
    seam->NormalIDs0.push_back({seam->XYZIDs0.back()});
    seam->NormalIDs1.push_back({column});
  }
  for (CTriMesh* mesh : {&body, &neck}) AddControl<CConnectControl>(*mesh).ConnectData = seam;
}

void AddVoice(CNode& head) {
  const auto vowel = MakeObject<CAudioData>();
  vowel->Format = WaveFormat::Pcm(8000, 16, 1);
  std::vector<int16_t> samples(800);
  // A sawtooth that climbs from -8000 to 7600 and starts anew after 40 samples, 200 times a second
  // at this rate. The 800 samples last a tenth of a second.
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int16_t>(i % 40 * 400 - 8000);
  Check(vowel->SetPcmData(std::as_bytes(std::span(samples))));

  const auto sentence = MakeObject<CAudioTrack>();
  for (const Time start : {TIME_ZERO, MIDDLE}) {
    const auto cue = MakeObject<CAudioCue>();
    cue->AudioData = vowel;
    cue->StartTime = start;
    Check(sentence->AddCue(cue, false));
  }
  auto& voice = AddChild<CAudioSource>(head, u"Voice");
  Check(voice.AddCue(sentence));
  auto& filter = AddRecord<CQVVoiceFilterData>(voice);
  filter.UsingPitch = true;
  filter.PitchScale = 1.25f;

  auto& echo = AddChild<CAudioInstance>(head, u"Echo", {0, 50, 0});
  Check(echo.SetPlayedObject(vowel));
  echo.DelayTime = 300;
  echo.Volume = 0.25f;
}

}  // namespace

void AddCharacter(CNode& scene) {
  auto& character = AddChild(scene, u"Character");
  Put<CBoundingBox>(character.SubObject).SetCorners({0, -2, 0}, {2, 1, 8});
  AddBones(character, Find<CSpatial>(scene, u"Ball"));
  AddTail(Find<CNode>(character, u"Hip"));
  auto& head = Find<CNode>(character, u"Head");
  // The body is made as an argument, so it is complete, skin included, before the neck refers to
  // it.
  AddNeck(head, AddBody(character));
  AddVoice(head);
}

}  // namespace QV::Sample
