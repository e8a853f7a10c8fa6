/*
 * Checks morphing all the way from stored deltas to the vertices of a mesh. Weight controls, which
 * are keys, layers or clips that can be nested, compute a row of weights in MorphOffset. The
 * morpher fits that row to its channels, applies its constraints and adds the deltas of each
 * target, scaled by the weight, to the mesh's vertices. Helpers build such graphs, and WeightsAt
 * and VerticesAt evaluate them at a time. Other tests load hand-written levels, damaged files and
 * graphs that share heavily, which have to be refused or stay usable.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/controls/morph/morph_classes.h"
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/morph/morpher_control.h"
#include "engine/core/core_classes.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/allocations.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::FloatNear;
using testing::IsEmpty;
using testing::Pointwise;
using Point = CVector3<float>;
using Runs = std::vector<CMorphData::CIndexData>;
using Floats = std::vector<float>;
using Track = std::vector<std::pair<Time, float>>;
using Weights = CPointer<CMorphWeightBaseControl>;

constexpr size_t DATA_LEVEL = 20;
constexpr Point A{1, 2, 3}, B{4, 5, 6}, C{7, 8, 9}, STILL{};

template <typename Range>
auto ListOf(const Range& range) {
  return std::vector(range.begin(), range.end());
}

CPointer<CMorphData> MakeTarget(const std::vector<Point>& deltas) {
  auto data = MakeObject<CMorphData>();
  // The deltas go in one for each vertex. CompactDeltas then drops those that don't move and
  // describes the rest by runs of a first vertex and a count.
  EXPECT_EQ(data->DeltaVertices.Set(deltas.size(), deltas.data()), QV_S_OK);
  EXPECT_EQ(data->CompactDeltas(), QV_S_OK);
  return data;
}

CPointer<CMorpherControl> MakeMorpher(const std::vector<CPointer<CMorphData>>& channels) {
  auto morpher = MakeObject<CMorpherControl>();
  morpher->ChannelMorphData = channels;
  EXPECT_EQ(morpher->Weights.Set(channels.size()), QV_S_OK);
  return morpher;
}

CPointer<CTriMesh> MakeMesh(size_t vertices, CControl* control) {
  auto mesh = MakeObject<CTriMesh>();
  auto data = MakeObject<CTriMeshData>();
  // The vertices start at the origin, so what the tests read from the mesh is the morph alone.
  EXPECT_EQ(data->XYZ.Set(vertices), QV_S_OK);
  EXPECT_EQ(mesh->SetSingleGeometryData(data), QV_S_OK);
  EXPECT_EQ(mesh->AddControl(control), QV_S_OK);
  return mesh;
}

CPointer<CMorphWeightKeyControl> MakeKeys(const std::vector<Track>& tracks) {
  auto control = MakeObject<CMorphWeightKeyControl>();
  for (const Track& track : tracks) {
    auto& keys = control->WeightKeys.emplace_back();
    for (const auto& [time, weight] : track) keys.push_back({{{time}}, weight});
  }
  return control;
}

Weights Hold(const Floats& weights) {
  std::vector<Track> tracks;
  // The second key changes no weight but gives the control a length of 1000, from which a clip
  // gets its end.
  for (const float weight : weights) tracks.push_back({{0, weight}, {1000, weight}});
  return MakeKeys(tracks);
}

CPointer<CMorphWeightLayerControl> MakeLayer(const std::vector<Weights>& channels) {
  auto layer = MakeObject<CMorphWeightLayerControl>();
  for (const Weights& channel : channels) EXPECT_EQ(layer->AddChannel(channel), QV_S_OK);
  return layer;
}

// A clip for each source, a second apart.
CPointer<CMorphWeightClipControl> MakeClips(const std::vector<Weights>& sources) {
  auto control = MakeObject<CMorphWeightClipControl>();
  for (const Weights& source : sources) {
    CClipKey clip;
    // A clip refers to its source by position, so both lists have to grow together.
    clip.ClipID = static_cast<int32_t>(control->Clips.size());
    clip.Time = 1000 * clip.ClipID;
    control->Clips.push_back(clip);
    EXPECT_EQ(control->AddSource(source, clip.ClipID == 1), QV_S_OK);
  }
  return control;
}

Floats WeightsAt(CMorphWeightBaseControl* control, Time time) {
  EXPECT_EQ(control->ApplyControls(time), QV_S_OK);
  return control->MorphOffset;
}

std::vector<Point> VerticesAt(CTriMesh* mesh, Time time) {
  EXPECT_EQ(mesh->ApplyControls(time), QV_S_OK);
  return ListOf(mesh->WorldXYZ);
}

// Clips of different widths on channels 0 and 1, and keys at half strength on channel 2.
CPointer<CTriMesh> MakeFace() {
  const auto layer = MakeLayer(
      {MakeClips({MakeKeys({{{0, 0}, {1000, 1}}}), Hold({0, 1})}), MakeKeys({{{0, 0}, {1800, 2}}})});
  layer->BeginChannel[1] = 2;
  layer->ChannelWeights[1] = 0.5f;
  const auto morpher =
      MakeMorpher({MakeTarget({{10, 0, 0}, STILL, STILL}), MakeTarget({{0, 10, 0}, STILL, {0, 20, 0}}),
                   MakeTarget({STILL, {0, 0, 10}, STILL})});
  // Channel 1 may reach 0.75 at most, although the second clip asks for 1.
  morpher->Constraints.push_back({1, 1, 0.75f});
  EXPECT_EQ(morpher->AddControl(layer), QV_S_OK);
  const auto mesh = MakeMesh(3, morpher);
  // The mesh and the morpher share the same target objects, and a clone has to keep it that way.
  mesh->MorphData.assign(morpher->ChannelMorphData.begin(), morpher->ChannelMorphData.end());
  return mesh;
}

Bytes WeightLevels(uint64_t target = 0) {
  return (ByteWriter() << ControlLevels(1, target) << 2 << 0 << 1 << 0 << 0).bytes;
}

// One track with one key.
Bytes KeyRecord(uint64_t identifier, float weight) {
  ByteWriter levels;
  levels << WeightLevels() << 1 << 0 << 1 << 1;
  // The key lies at time 40, which the layer and clip tests find again in their end times.
  levels << 1 << 0 << 40 << 1 << 0 << 3 << 25.f << 1 << 0 << weight;
  return MakeRecord("CMorphWeightKeyControl", identifier, levels.bytes);
}

class Morph : public testing::Test {
  void SetUp() override {
    RegisterCoreClasses();
    RegisterMorphClasses();
  }
};

TEST_F(Morph, DataLoadsEveryLayout) {
  // A delta is dropped while its coordinates stay below 1e-5 in size, so tiny goes and least,
  // right at the limit, stays.
  const Point tiny{9.9e-6f, -9.9e-6f, 0}, least{0, -1e-5f, 0};
  // Layouts 1.0 and 1.1 store a delta for each of five vertices. From 1.2 on only the three that
  // move are stored, with the runs {1, 2} and {4, 1} for vertices 1, 2 and 4, and then the vertex
  // count. The 77 isn't kept.
  const ByteWriter layouts[] = {
      ByteWriter() << 1 << 0 << 5 << tiny << A << least << STILL << C,
      ByteWriter() << 1 << 1 << 5 << tiny << A << least << STILL << C << 77,
      ByteWriter() << 1 << 2 << 3 << A << least << C << 77 << 2 << 1 << 2 << 4 << 1 << 5,
      ByteWriter() << 1 << 3 << 3 << A << least << C << 77 << 2 << 1 << 2 << 4 << 1 << 5,
      ByteWriter() << 1 << 4 << 3 << A << least << C << 2 << 1 << 2 << 4 << 1 << 5,
  };
  const Bytes& newest = layouts[4].bytes;
  for (const ByteWriter& layout : layouts) {
    const auto data = LoadLevel<CMorphData>(DATA_LEVEL, layout);
    ASSERT_TRUE(data);
    EXPECT_THAT(ListOf(data->DeltaVertices), ElementsAre(A, least, C));
    EXPECT_EQ(ListOf(data->IndexRuns), (Runs{{1, 2}, {4, 1}}));
    EXPECT_EQ(data->CompactDeltas(), QV_S_FALSE);
    // The class's own level ends the file, so the tail has to equal the newest layout whichever
    // one was loaded.
    EXPECT_THAT(ListOf(std::span<const std::byte>(SaveRoot(data)).last(newest.size())),
                ElementsAreArray(newest));
  }
  const auto still = LoadLevel<CMorphData>(DATA_LEVEL, ByteWriter() << 1 << 0 << 2 << STILL << tiny);
  ASSERT_TRUE(still);
  EXPECT_TRUE(still->DeltaVertices.empty() && still->IndexRuns.empty());
  EXPECT_EQ(still->VertexQuantity, 2u);
}

TEST_F(Morph, DataRefusesCountsWithoutDeltas) {
  // The third level has runs for two deltas but stores one. In the fourth the lengths -1 and 2 add
  // up to 1 in 32 bits, which equals the number of deltas, so comparing that sum isn't enough.
  const std::pair<ByteWriter, Result> cases[] = {
      {ByteWriter() << 1 << 5 << 0 << 0 << 0, QV_E_VERSION},
      {ByteWriter() << 1 << 4 << 0x15555556 << A << 0 << 0, QV_E_STREAM},  // 8 bytes, counted in 32 bits
      {ByteWriter() << 1 << 4 << 1 << A << 1 << 0 << 2 << 9, QV_E_STREAM},
      {ByteWriter() << 1 << 4 << 1 << A << 2 << 0 << -1 << 0 << 2 << 9, QV_E_STREAM},
  };
  for (const auto& [level, failure] : cases) {
    CStream stream;
    EXPECT_EQ(Load(stream, FileWithLevel<CMorphData>(DATA_LEVEL, level)), failure);
  }
}

TEST_F(Morph, LargeDeltasLieInTheStoreAndAnAssignmentHandsThemOver) {
  // A few deltas need no block in the store and have handle 0. The 50000 points below take 600000
  // bytes and get one.
  EXPECT_EQ(MakeTarget({A, B})->DeltaVertices.Handle(), 0u);
  const std::vector<Point> deltas(50000, A);
  const auto data = SaveAndLoad<CMorphData>(MakeTarget(deltas));
  const CMmfHandle block = data->DeltaVertices.Handle();
  EXPECT_NE(block, 0u);
  CPointer<CBase> copy;
  ASSERT_EQ(data->CreateCopy(copy), QV_S_OK);

  const auto target = MakeTarget({B});
  ReleaseList released;
  data->VertexQuantity = 50000;
  EXPECT_EQ(data->AssignTo(MakeObject<CNode>(), released), QV_E_BADFORMAT);
  // Assigning to itself must not empty the data, which the next assignment still has to hand over.
  EXPECT_EQ(data->AssignTo(data, released), QV_S_OK);
  EXPECT_EQ(data->AssignTo(target, released), QV_S_OK);
  EXPECT_TRUE(data->DeltaVertices.empty() && data->IndexRuns.empty());
  EXPECT_EQ(target->DeltaVertices.Handle(), block);
  EXPECT_EQ(ListOf(target->IndexRuns), (Runs{{0, 50000}}));
  EXPECT_EQ(target->VertexQuantity, 50000u);
  // The copy made earlier has to keep its deltas after the target lets go of the block.
  target->DeltaVertices.Free();
  EXPECT_EQ(ListOf(static_cast<CMorphData&>(*copy).DeltaVertices), deltas);
}

TEST_F(Morph, WeightsAreFittedAndConstrainedInOrder) {
  const struct {
    Floats source;
    // A constraint holds two channels and a limit. The same channel twice caps that weight. With
    // two channels the first gives way until the sum keeps the limit, but not below 0: 0.7 beside
    // 0.6 under a limit of 1 becomes 0.4.
    std::vector<CMorpherControl::CConstraintData> constraints;
    Floats expected;
  } cases[] = {
      {{1, 2, 3, 4, 5}, {}, {1, 2, 0, 4}},
      {{1}, {}, {1, 0, 0, 0}},
      {{}, {}, {0, 0, 0, 0}},
      {{0.8f, 0.3f}, {{0, 0, 0.5f}, {1, 1, 0.5f}}, {0.5f, 0.3f, 0, 0}},
      {{0.7f, 0.6f}, {{0, 1, 1}}, {0.4f, 0.6f, 0, 0}},
      {{0.2f, 1.3f}, {{0, 1, 1}}, {0, 1.3f, 0, 0}},
      {{0.7f, 0.6f}, {{1, 1, 0.4f}, {0, 1, 1}}, {0.6f, 0.4f, 0, 0}},
      {{0.7f, 0, 0.9f}, {{0, 2, 1}, {2, 2, -1}}, {0.7f, 0, 0, 0}},
      {{1, 1}, {{}, {0, -1, 0}, {4, 0, 0}, {0, 4, 0}}, {1, 1, 0, 0}},
  };
  const auto data = MakeTarget({A});
  // Channel 2 has no target, so its weight is 0 before the constraints run. In the case with 0.9
  // there, channel 0 thus keeps 0.7 instead of dropping to 0.1.
  const auto morpher = MakeMorpher({data, data, nullptr, data});
  for (const auto& [source, constraints, expected] : cases) {
    // The order counts: capping channel 1 at 0.4 first leaves 0.6 for channel 0. Constraints with
    // an index of -1 or 4 lie outside the four channels and do nothing.
    morpher->Constraints = constraints;
    morpher->SetWeights(source);
    EXPECT_THAT(ListOf(morpher->Weights), Pointwise(FloatNear(1e-6f), expected));
  }
  EXPECT_TRUE(morpher->Modified);

  morpher->Constraints = {{0, 3, 0}, {3, 0, 0}};
  // With two weights for four channels, the constraints on channel 3 have to be skipped although
  // that channel exists.
  ASSERT_EQ(morpher->Weights.Set(2), QV_S_OK);
  morpher->ChannelMorphData[1] = nullptr;
  morpher->SetWeights(Floats{1, 1, 1, 1});
  EXPECT_THAT(ListOf(morpher->Weights), ElementsAre(1, 0));
  morpher->ChannelMorphData.clear();
  morpher->SetWeights(Floats{1, 1});
  EXPECT_THAT(ListOf(morpher->Weights), ElementsAre(0, 0));
}

TEST_F(Morph, MorpherAddsWhatWeighsEnoughToTheVerticesThatThereAre) {
  // Ten deltas meet seven vertices: the run that starts at vertex 1 is cut after vertex 6, and the
  // delta for vertex 9 falls away.
  const auto morpher = MakeMorpher({MakeTarget({STILL, A, B, C, A, B, C, A, STILL, B}), MakeTarget({C})});
  const auto mesh = MakeMesh(7, morpher);
  mesh->ReCaculateNormal = false;
  // A weight this close to 0 and one that is not a number add nothing. No vertex moves, so new
  // normals aren't asked for.
  morpher->SetWeights(Floats{0.000005f, NAN});
  EXPECT_THAT(VerticesAt(mesh, 0), testing::Each(STILL));
  EXPECT_FALSE(mesh->ReCaculateNormal);

  morpher->SetWeights(Floats{-0.5f, 2});
  EXPECT_THAT(VerticesAt(mesh, 0),
              ElementsAre(C * 2, A * -0.5f, B * -0.5f, C * -0.5f, A * -0.5f, B * -0.5f, C * -0.5f));
  EXPECT_TRUE(mesh->ReCaculateNormal);
  morpher->Active = false;
  EXPECT_THAT(VerticesAt(mesh, 0), testing::Each(STILL));
}

TEST_F(Morph, RunsOfAnyLengthMoveWhatTheUnpackedDeltasWould) {
  std::mt19937 random;
  // One still delta in 2 makes short runs, one in 40 long ones. The generator keeps its default
  // seed, so a failure can be repeated.
  for (const uint32_t oneIn : {2, 7, 40}) {
    // The last 679 deltas lie behind the end of the positions and have to be ignored.
    std::vector<Point> deltas(5000), expected(4321, B);
    for (size_t i = 0; i < deltas.size(); ++i)
      deltas[i] = random() % oneIn ? A * static_cast<float>(i) : STILL;
    std::vector<Point> positions = expected;
    for (size_t i = 0; i < expected.size(); ++i) expected[i] += deltas[i] * 0.3f;
    const auto data = MakeTarget(deltas);
    data->AddTo(positions, 0.3f);
    EXPECT_EQ(positions, expected);

    ASSERT_EQ(data->DeltaVertices.Set(1000), QV_S_OK);  // fewer than the runs have
    // Nothing at all is added now, not even the runs that the 1000 deltas would cover.
    data->AddTo(positions, 1);
    EXPECT_EQ(positions, expected);
  }
}

TEST_F(Morph, RunsMayBeEmptyOverlapAndComeInAnyOrder) {
  // A run uses up its deltas even where no vertex exists. {UINT32_MAX, 1} takes the second B, so
  // {2, 1} gets C. {3, 2} then adds A to vertex 3, and its B falls behind the end.
  const Runs runs{{3, 1}, {2, 0}, {0, 2}, {1, 1}, {UINT32_MAX, 1}, {2, 1}, {3, 2}};
  const std::vector deltas{A, B, C, A, B, C, A, B};
  const auto data = MakeObject<CMorphData>();
  ASSERT_EQ(data->IndexRuns.Set(runs.size(), runs.data()), QV_S_OK);
  ASSERT_EQ(data->DeltaVertices.Set(deltas.size(), deltas.data()), QV_S_OK);
  std::vector<Point> positions(4);
  data->AddTo(positions, 1);
  EXPECT_THAT(positions, ElementsAre(B, C + A, C, A + A));
}

TEST_F(Morph, ControlsWriteOnlyIntoTargetsOfTheirClass) {
  const auto morpher = MakeMorpher({MakeTarget({A})});
  const Weights keys = Hold({1});
  // Having no object yet and having one of the wrong class are told apart by the result.
  EXPECT_EQ(morpher->ApplyControls(0), QV_E_INVALIDARG);
  EXPECT_EQ(keys->ApplyData(), QV_E_INVALIDARG);
  const auto node = MakeObject<CNode>();
  ASSERT_EQ(node->AddControl(morpher), QV_S_OK);
  ASSERT_EQ(node->AddControl(keys), QV_S_OK);
  EXPECT_EQ(morpher->ApplyControls(0), QV_E_BADFORMAT);
  EXPECT_EQ(keys->ApplyData(), QV_E_BADFORMAT);
}

TEST_F(Morph, KeysEaseByTheLaterKeyAndReachTheMorpherWhileActive) {
  const Track rise{{100, 1}, {500, 3}};
  const auto keys = MakeKeys({rise, rise, rise, {}, {{700, 5}}});
  // The transition of the later key shapes the way to it, so this ease-out has no effect. At 200,
  // a quarter of the way from 1 to 3, linear gives 1.5, ease-in 1 + 2 / 16 = 1.125 and a step
  // still 1.
  keys->WeightKeys[1][0].TransitionType = ETransitionType::TT_EASE_OUT;
  keys->WeightKeys[1][1].TransitionType = ETransitionType::TT_EASE_IN;
  keys->WeightKeys[2][1].TransitionType = ETransitionType::TT_STEP;
  EXPECT_EQ(keys->GetEndTime(), 700);
  EXPECT_THAT(WeightsAt(keys, 500), ElementsAre(3, 3, 3, 0, 5));
  EXPECT_THAT(WeightsAt(keys, 200), Pointwise(FloatNear(1e-5f), Floats{1.5f, 1.125f, 1, 0, 5}));
  EXPECT_THAT(WeightsAt(keys, 0), ElementsAre(1, 1, 1, 0, 5));

  const auto morpher = MakeMorpher({MakeTarget({A})});
  const auto mesh = MakeMesh(1, morpher);
  ASSERT_EQ(morpher->AddControl(keys), QV_S_OK);
  morpher->Modified = false;
  EXPECT_THAT(VerticesAt(mesh, 300), ElementsAre(A * 2));
  EXPECT_FALSE(morpher->Modified);
  // Inactive keys are still evaluated into MorphOffset but no longer reach the morpher, so the
  // vertices stay as they were at 300.
  keys->Active = false;
  EXPECT_THAT(VerticesAt(mesh, 500), ElementsAre(A * 2));
  EXPECT_EQ(keys->MorphOffset[0], 3);
}

TEST_F(Morph, ATrackThatIsTakenOutLeavesNoWeight) {
  const auto keys = MakeKeys({{{0, 1}}, {{0, 2}}, {{0, 3}}});
  keys->MorphOffset = {0, 0, 0, 8, 9};  // a host has set more than there are tracks
  EXPECT_THAT(WeightsAt(keys, 0), ElementsAre(1, 2, 3, 8, 9));
  // The slot of the removed track is cleared once, by the next evaluation. A 7 written there
  // afterwards is left alone, as are the values behind the tracks.
  keys->WeightKeys.pop_back();
  EXPECT_THAT(WeightsAt(keys, 0), ElementsAre(1, 2, 0, 8, 9));
  keys->MorphOffset[2] = 7;
  EXPECT_THAT(WeightsAt(keys, 0), ElementsAre(1, 2, 7, 8, 9));
  keys->WeightKeys.clear();
  EXPECT_THAT(WeightsAt(keys, 0), ElementsAre(0, 0, 7, 8, 9));
}

TEST_F(Morph, LayerAddsScaledRangesThatFollowTheirChannels) {
  const auto layer = MakeLayer({Hold({1, 2, 3}), Hold({100}), Hold({10, 20, 30})});
  layer->BeginChannel = {0, 7, 2};
  layer->ChannelWeights = {1, 9, 0.5f};
  // The begin and the weight of the removed channel have to go with it. Index 2 then adds up to 3
  // + 10 * 0.5 = 8.
  ASSERT_EQ(layer->RemoveChannel(layer->GetChannel(1)), QV_S_OK);
  EXPECT_THAT(WeightsAt(layer, 0), ElementsAre(1, 2, 8, 10, 15));
  // The layer itself isn't in the set, so the result is false, but the channel must have been
  // marked all the same.
  EXPECT_FALSE(layer->MarkIfInIdSet({layer->GetChannel(0)->KestID}));
  EXPECT_TRUE(layer->GetChannel(0)->Marked);

  const auto target = MakeLayer({Hold({7})});
  ReleaseList released;
  // The channels move to the target. The layer keeps its last weights until it gets a channel
  // again, and then its row shrinks to that channel's width.
  ASSERT_EQ(layer->AssignTo(target, released), QV_S_OK);
  EXPECT_THAT(WeightsAt(target, 0), ElementsAre(1, 2, 8, 10, 15));
  EXPECT_THAT(WeightsAt(layer, 0), ElementsAre(1, 2, 8, 10, 15)) << "kept without channels";
  ASSERT_EQ(layer->AddChannel(Hold({4})), QV_S_OK);
  EXPECT_THAT(WeightsAt(layer, 0), ElementsAre(4));

  // A channel without a begin starts at 0, and one without a weight counts once, so the first sum
  // is 2 * 1 + 10 = 12. The null channel is skipped.
  target->BeginChannel.clear();
  target->ChannelWeights = {2};
  target->ChannelList.emplace_back();
  EXPECT_THAT(WeightsAt(target, 0), ElementsAre(12, 24, 36));
  // From this begin the end of the range doesn't fit into 32 bits, and it is refused instead of
  // wrapped.
  target->BeginChannel = {UINT32_MAX};
  EXPECT_EQ(target->ApplyControls(0), QV_E_OUTOFRANGE);
}

TEST_F(Morph, ClipsFadeIntoTheNextOnesFirstFrame) {
  const auto clips = MakeClips({Hold({1, 1}), MakeKeys({{{0, 0}, {1000, 4}}, {}, {{0, 2}}})});
  CClipKey& next = clips->Clips[1];
  const auto expect = [&](Time time, const Floats& weights) {
    EXPECT_THAT(WeightsAt(clips, time), Pointwise(FloatNear(1e-5f), weights)) << "at " << time;
  };
  expect(-50, {1, 1});
  expect(700, {1, 1});
  // Half of the fade to the next clip's first frame, {0, 0, 2}, is done. The shorter row counts as
  // 0 in the third channel. From 1000 on the second clip runs on its own time, so 1250 reads as
  // 250.
  expect(900, {0.5f, 0.5f, 1});
  expect(1000, {0, 0, 2});
  expect(1250, {1, 0, 2});
  EXPECT_EQ(clips->GetEndTime(), 2000);
  next.TransitionRange = 5000;  // over the whole of the first clip
  expect(250, {0.75f, 0.75f, 0.5f});
  next.TransitionType = ETransitionType::TT_EASE_IN;  // 1 - (3/4)^2
  expect(250, {0.5625f, 0.5625f, 0.875f});

  next.TransitionType = ETransitionType::TT_LINEAR;
  clips->Clips[0].ClipID = 1;  // one source fades into its own start
  // The source is needed at two times at once: {2, 0, 2} at 500 and {0, 0, 2} at its start, which
  // mix to {1, 0, 2}.
  expect(500, {1, 0, 2});
  // A clip without a source fades to nothing and then gives no weights.
  next.ClipID = -1;
  expect(500, {1, 0, 1});
  EXPECT_THAT(WeightsAt(clips, 1500), IsEmpty());

  clips->MorphOffset = {3, 3};
  clips->Clips.clear();
  EXPECT_EQ(clips->ApplyControls(0), QV_S_FALSE);
  EXPECT_THAT(clips->MorphOffset, ElementsAre(0, 0));
}

TEST_F(Morph, MeshGivesTheSameVerticesWhenLoadedAndWhenCloned) {
  const auto mesh = MakeFace();
  const auto loaded = SaveAndLoad<CTriMesh>(mesh);
  ASSERT_TRUE(loaded);
  PointerMap map;
  CPointer<CBase> copy;
  ASSERT_EQ(mesh->CloneWithMap(copy, map), QV_S_OK);
  auto* clone = static_cast<CTriMesh*>(copy.Get());
  EXPECT_NE(clone->MorphData[0].Get(), mesh->MorphData[0].Get());
  EXPECT_EQ(clone->MorphData[0].Get(),
            static_cast<CMorpherControl&>(*clone->Controls).ChannelMorphData[0].Get());

  const std::vector<Point> fading = VerticesAt(mesh, 900);
  // The first clip has reached 0.9 and is half faded out, so channel 0 weighs 0.45 and moves its
  // vertex by 4.5. Channels 1 and 2 both weigh 0.5.
  EXPECT_NEAR(fading[0].x, 4.5f, 1e-5);
  EXPECT_THAT(fading, ElementsAre(Point{fading[0].x, 5, 0}, Point{0, 0, 5}, Point{0, 10, 0}));
  // The constraint holds channel 1 at 0.75, which gives 7.5 and 15.
  EXPECT_THAT(VerticesAt(mesh, 1800), ElementsAre(Point{0, 7.5f, 0}, Point{0, 0, 10}, Point{0, 15, 0}));
  for (Time time = -100; time < 2200; time += 50) {
    EXPECT_EQ(VerticesAt(loaded, time), VerticesAt(mesh, time));
    EXPECT_EQ(VerticesAt(clone, time), VerticesAt(mesh, time));
  }
}

TEST_F(Morph, PlayingAgainAllocatesNothing) {
  if (!CanCountAllocations()) GTEST_SKIP();
  const auto mesh = MakeFace();
  const auto play = [&] {
    // Rows may grow during the first round; the second goes through the same times and has to
    // manage with that memory.
    for (Time time = 0; time < 2000; time += 50) static_cast<void>(mesh->ApplyControls(time));
  };
  EXPECT_GT(CountAllocations(play), 0u);
  EXPECT_EQ(CountAllocations(play), 0u);
}

TEST_F(Morph, MorpherLoadsEveryLayout) {
  // The first channel names record 2, a key control and no morph data. It loads as null but keeps
  // its place and its weight.
  const Bytes fields =
      (ByteWriter() << 1 << uint64_t{2} << 2 << uint64_t{2} << uint64_t{3} << 2 << 0.25f << 0.5f << 9).bytes;
  const Bytes others =
      (ByteWriter() << KeyRecord(2, 0)
                    << MakeRecord("CMorphData", 3,
                                  (ByteWriter() << 2 << 3 << uint64_t{0} << 1 << 4 << 0 << 0 << 6).bytes))
          .bytes;
  for (const int32_t minor : {0, 1, 2}) {
    ByteWriter levels;
    levels << ControlLevels() << 2 << 0 << 1 << minor;
    if (minor == 0) levels << uint64_t{3};
    levels << fields;
    if (minor == 2) levels << 1 << 1 << 0 << 4 << 5 << 0.75f;
    const auto morpher = LoadControl<CMorpherControl>(levels.bytes, others);
    ASSERT_TRUE(morpher);
    EXPECT_THAT(morpher->OwnedObjects, ElementsAre(testing::IsTrue()));
    ASSERT_THAT(morpher->ChannelMorphData, ElementsAre(testing::IsFalse(), testing::IsTrue()));
    EXPECT_EQ(morpher->ChannelMorphData[1]->VertexQuantity, 6u);
    EXPECT_THAT(ListOf(morpher->Weights), ElementsAre(0.25f, 0.5f));
    EXPECT_EQ(morpher->Quantity, 9);
    EXPECT_EQ(morpher->Constraints.size(), minor == 2 ? 1u : 0u);
    EXPECT_THAT(morpher->Constraints, testing::Each(testing::FieldsAre(4, 5, 0.75f)));
  }
}

TEST_F(Morph, LayerLoadsEveryLayout) {
  const Bytes channels = (ByteWriter() << KeyRecord(2, 1) << KeyRecord(3, 4)).bytes;
  // The two channels weigh 1 and 4. Without begins both land in index 0 and give 5. Begins of 1
  // and 0 part them into {4, 1}, and weights of 3 and 0.5 turn that into {2, 3}.
  const Floats expected[] = {{5}, {5}, {4, 1}, {2, 3}};
  for (const int32_t minor : {0, 1, 2, 3}) {
    ByteWriter levels;
    levels << WeightLevels(2) << 1 << minor << 2 << uint64_t{2} << uint64_t{3};
    if (minor >= 2) levels << 2 << 1 << 0;
    if (minor >= 3) levels << 2 << 3.f << 0.5f;
    const auto layer = LoadControl<CMorphWeightLayerControl>(levels.bytes, channels);
    ASSERT_TRUE(layer);
    EXPECT_EQ(layer->BeginChannel.size(), 2u);
    EXPECT_EQ(layer->ChannelWeights.size(), 2u);
    EXPECT_EQ(WeightsAt(layer, 0), expected[minor]);
    // Just layout 1.0 gives the second channel the layer's own target.
    EXPECT_EQ(layer->GetChannel(1)->Object == layer->Object, minor == 0);
    EXPECT_EQ(layer->GetEndTime(), 40);
  }
}

TEST_F(Morph, ClipsLoadEveryLayout) {
  for (const int32_t minor : {0, 1}) {
    ByteWriter levels;
    levels << WeightLevels() << 1 << minor << 1 << uint64_t{2} << 1;
    levels << 1 << 0 << 300 << 1 << 0 << 0 << 50.f << 1 << 2;
    levels << 200.f << 0 << 1 << 0 << 0 << 0 << 1.f << false << 0.f << false << 0 << 50.f << -1;
    if (minor == 1) levels << 1 << uint8_t{2};
    const auto clips = LoadControl<CMorphWeightClipControl>(levels.bytes, KeyRecord(2, 6));
    ASSERT_TRUE(clips);
    EXPECT_THAT(WeightsAt(clips, 0), ElementsAre(6));
    // The clip starts at 300 and its source ends at 40, hence 340. A stored flag of 2 is saved
    // again as 1, and layout 1.0 has none and gets 0.
    EXPECT_EQ(clips->GetEndTime(), 340);
    EXPECT_EQ(SaveAndLoad<CMorphWeightClipControl>(clips)->ControlStatic,
              std::vector<uint8_t>(1, minor == 1));
  }
}

TEST_F(Morph, SharingThatMultipliesTheWorkIsRefusedButNotACrowd) {
  const auto data = MakeTarget(std::vector<Point>(50000, A));
  // One evaluation would go through 60000 * 50000 = 3 billion deltas, although the file stores
  // them once.
  EXPECT_FALSE(SaveAndLoad<CMorpherControl>(MakeMorpher(std::vector(60000, data))));

  Weights top = MakeKeys(std::vector<Track>(10000));
  // Each level doubles the ways down to the 10000 tracks, so 2^15 of them lead to over 300 million
  // evaluations.
  for (int level = 0; level < 15; ++level) top = MakeLayer({MakeLayer({top}), MakeLayer({top})});
  EXPECT_FALSE(SaveAndLoad<CMorphWeightBaseControl>(top));

  std::vector<CPointer<CMorphData>> targets;
  for (int i = 0; i < 300; ++i) targets.push_back(MakeTarget(std::vector<Point>(1000, A)));
  const auto crowd = MakeObject<CNode>();
  // The morphers share 300 targets of 1000 deltas, 150 million in all. Here the work grows with
  // the number of stored objects, so it has to load.
  for (int i = 0; i < 500; ++i) {
    const auto morpher = MakeMorpher(targets);
    ASSERT_EQ(morpher->AddControl(MakeLayer({MakeClips({MakeLayer({Hold({1})}), Hold({2})})})), QV_S_OK);
    ASSERT_EQ(crowd->AddChild(MakeMesh(1, morpher)), QV_S_OK);
  }
  EXPECT_TRUE(SaveAndLoad<CNode>(crowd));

  // A long film of nested clips, with hardly a key to pay for them.
  const auto many = [](size_t count, const auto& make) {
    std::vector<Weights> controls(count);
    std::ranges::generate(controls, make);
    return controls;
  };
  const auto take = [&] { return MakeLayer(many(20, [] { return MakeKeys(std::vector<Track>(300)); })); };
  const auto actor = MakeMorpher(targets);
  // Ten scenes of 20 clips, each with 20 controls of 300 tracks, make 1.2 million tracks, none of
  // them shared.
  const auto film = MakeClips(many(10, [&] { return MakeLayer({MakeClips(many(20, take))}); }));
  ASSERT_EQ(actor->AddControl(film), QV_S_OK);
  EXPECT_TRUE(SaveAndLoad<CMorpherControl>(actor));
}

TEST_F(Morph, AMorpherOfAnyWidthIsDrivenButNotWithoutEnd) {
  constexpr uint32_t channels = 40000;
  const auto morpher = MakeMorpher(std::vector(channels, MakeTarget({A})));
  const auto layer = MakeLayer({Hold({2})});
  // One weight at the far end makes the row 40000 wide, but only the last channel moves the
  // vertex.
  layer->BeginChannel[0] = channels - 1;
  ASSERT_EQ(morpher->AddControl(MakeClips({layer, Hold({1})})), QV_S_OK);
  const auto mesh = MakeMesh(1, morpher);
  const auto loaded = SaveAndLoad<CTriMesh>(mesh);
  ASSERT_TRUE(loaded);
  EXPECT_THAT(VerticesAt(loaded, 0), ElementsAre(A * 2));

  // The controls of a much shared channel write into the morpher each time.
  Weights top = Hold({1});
  top->Controls = Hold({1});
  top->Controls->Object = morpher;
  for (int level = 0; level < 2; ++level) {
    const auto sharing = MakeLayer({});
    // The two levels make 250 * 250 = 62500 visits, each writing to a morpher of 40000 channels,
    // 2.5 billion weights in all.
    sharing->ChannelList.assign(250, top);
    top = sharing;
  }
  morpher->OwnedObjects.push_back(top);
  EXPECT_FALSE(SaveAndLoad<CTriMesh>(mesh));
}

TEST_F(Morph, ADamagedFaceIsRefusedOrCanBeEvaluated) {
  const Bytes sound = SaveRoot(MakeFace());
  size_t loaded = 0;
  // The number is laid over four bytes at each offset in turn, so counts, identifiers and times
  // are hit as well as plain values.
  for (size_t place = 0; place + 4 <= sound.size(); ++place) {
    for (const int32_t odd : {-1, 2}) {
      Bytes file = sound;
      std::memcpy(&file[place], &odd, sizeof odd);
      const auto mesh = LoadRoot<CTriMesh>(file);
      if (!mesh) continue;
      ++loaded;
      // The results don't matter, only that the calls return. The times lie before the first key,
      // within the fade and at the start of the second clip.
      for (const Time time : {-1, 900, 1000}) static_cast<void>(mesh->ApplyControls(time));
    }
  }
  // Without this the test could pass because hardly any file loads.
  EXPECT_GT(loaded, sound.size() / 2);
}

}  // namespace
}  // namespace QV::Testing
