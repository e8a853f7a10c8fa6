/*
 * Checks lattices and what they bend. The lattice points come from keyed controls, from clips that
 * play such controls one after another, or from a layer that adds up weighted channels;
 * CFFDControl then sets the vertices of a mesh from these points, and CShapeFFDControl the edges
 * of a shape. Points are given in units of the lattice's box. The tests work out times by hand and
 * check that a frame depends on its time alone, also after loading and cloning.
 */
#include "engine/controls/deform/ffd_data_clip_control.h"
#include "engine/controls/deform/ffd_data_layer_control.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/shapes/group_shape.h"
#include "tests/engine/controls/deform/fixture.h"

namespace QV::Testing {
namespace {

// Keys whose points all lie at one x.
CPointer<CFFDDataControl> MakeKeys(std::initializer_list<std::pair<Time, float>> keys, size_t points = 4) {
  const auto control = MakeObject<CFFDDataControl>();
  for (const auto& [time, x] : keys) {
    auto& key = control->ControlKeys.emplace_back();
    key.Time = time;
    key.Points.assign(points, {x, 0, 1});
  }
  return control;
}

void AddClip(CFFDDataClipControl& control, Time time, int32_t source) {
  CClipKey& clip = control.Clips.emplace_back();
  clip.Time = time;
  clip.ClipID = source;
}

class Lattice : public Deform {
 protected:
  // Reads the first point alone, which is enough because MakeKeys gives all points of a key one x.
  static float XAt(CFFDDataControl& control, Time time) {
    EXPECT_EQ(control.ApplyControls(time), QV_S_OK);
    return control.CurrentPoints.at(0).x;
  }

  CPointer<CFFDData> lattice = MakeObject<CFFDData>();
};

TEST_F(Lattice, KeysAreBlendedInRepeatedTime) {
  const auto keys = MakeKeys({{100, 0}, {1000, 9}});
  // Without a target the control refuses to run.
  EXPECT_EQ(keys->ApplyControls(500), QV_E_INVALIDARG);
  ASSERT_EQ(lattice->AddControl(keys), QV_S_OK);
  // 225 of the 900 between the keys is a quarter, and a quarter of 9 is 2.25. Past the last key
  // its points stay.
  EXPECT_FLOAT_EQ(XAt(*keys, 325), 2.25f);
  EXPECT_EQ(XAt(*keys, 5000), 9);
  EXPECT_EQ(keys->ApplyControls(99), QV_S_FALSE);
  // Before the first key there is nothing to show, so the points of the previous call are cleared.
  EXPECT_TRUE(keys->CurrentPoints.empty());

  keys->Repeat = ERepeatType::RT_WRAP;
  keys->Frequency = 2;
  // 600 * 2 = 1200 wraps at the end time 1000 to 200, not by the 900 between the keys. That is 1/9
  // of the way to 9.
  EXPECT_FLOAT_EQ(XAt(*keys, 600), 1);
  // The transition of the key ahead decides. 275 * 2 = 550 is halfway, which easing in makes 0.5 *
  // 0.5 = 0.25.
  keys->ControlKeys[1].TransitionType = ETransitionType::TT_EASE_IN;
  keys->ControlKeys[1].Points.resize(1);
  EXPECT_FLOAT_EQ(XAt(*keys, 275), 2.25f);
  // The second key now has one point; the others have no partner to blend with and stay as in the
  // first key.
  EXPECT_EQ(keys->CurrentPoints.at(3), (CVector3<float>{0, 0, 1}));
}

TEST_F(Lattice, LayerAddsFourPointsOfEachWeightedChannel) {
  const auto layer = AddNew<CFFDDataLayerControl>(*lattice);
  for (const auto& channel : {MakeKeys({{0, 8}}, 6), MakeKeys({{0, 100}}), MakeKeys({{0, 1}}, 2)})
    ASSERT_EQ(layer->AddChannel(channel), QV_S_OK);
  // Two keys of the default weight 1, of which the first becomes 0 and the second moves to 1000.
  // The channel of 100 keeps an empty list and so adds nothing.
  layer->ChannelWeights[0].resize(2);
  layer->ChannelWeights[0][0].Weight = 0;
  layer->ChannelWeights[0][1].Time = 1000;
  layer->ChannelWeights[2].resize(1);
  layer->Frequency = 2;

  EXPECT_EQ(lattice->ApplyControls(250), QV_S_FALSE);
  // A lattice without stored points gets no current ones either.
  EXPECT_TRUE(lattice->CurrentPoints.empty());
  lattice->StoredPoints.resize(1);
  lattice->Active = false;
  EXPECT_EQ(lattice->ApplyControls(250), QV_S_FALSE);
  // At 250 * 2 = 500 the first channel weighs 0.5 and gives x = 4 and z = 0.5. The third adds 1 to
  // both, but for its two points only. There are four points although the first channel has six
  // and the lattice stores one.
  EXPECT_EQ(lattice->CurrentPoints, (Points{{5, 0, 1.5f}, {5, 0, 1.5f}, {4, 0, 0.5f}, {4, 0, 0.5f}}));

  layer->ChannelList[1]->Object = nullptr;
  EXPECT_EQ(lattice->ApplyControls(500), QV_E_INVALIDARG);
  // At 500 the first channel would weigh 1 and x would be 8 + 1 = 9. The 5 shows that the points
  // of the earlier call stay when a channel has no control, even one without weights.
  EXPECT_EQ(layer->CurrentPoints[0].x, 5);
  EXPECT_EQ(layer->RemoveAllChannels(), QV_S_OK);
  EXPECT_TRUE(layer->ChannelWeights.empty());
}

TEST_F(Lattice, ClipsTakeOverAtTheirTimes) {
  const auto clips = AddNew<CFFDDataClipControl>(*lattice);
  ASSERT_EQ(clips->AddSource(MakeKeys({{0, 0}, {100, 10}}), false), QV_S_OK);
  ASSERT_EQ(clips->AddSource(MakeKeys({{0, 50}, {100, 60}}), true), QV_S_OK);
  AddClip(*clips, 100, 1);
  // There is no source 7, so nothing is shown from 300 to 400.
  AddClip(*clips, 300, 7);
  AddClip(*clips, 400, 0);
  EXPECT_EQ(clips->ApplyControls(99), QV_S_FALSE);
  // A source runs on time counted from the start of its clip: 150 - 100 = 50, halfway from 50 to
  // 60. At 299 it is past its last key and holds 60.
  EXPECT_EQ(XAt(*clips, 150), 55);
  EXPECT_EQ(XAt(*clips, 299), 60);
  EXPECT_EQ(clips->ApplyControls(350), QV_S_FALSE);
  EXPECT_EQ(XAt(*clips, 425), 2.5f);
  clips->Repeat = ERepeatType::RT_WRAP;
  // The clips end at 500, when the last one has played its source of 100 from 400 on. 650 wraps to
  // 150, which is 55 as above.
  EXPECT_EQ(XAt(*clips, 650), 55);
}

TEST_F(Lattice, AtRestLeavesItsMeshAndBendsItTheSameAfterLoadingAndCloning) {
  const Points flat{{-1, 0, -1}, {0.5f, 0, 0}, {0, 0, 0.25f}};
  const auto mesh = MakeMesh(flat);
  BindToLattice(*mesh, *lattice);
  EXPECT_EQ(Evaluate(*mesh), flat);

  const auto keys = MakeKeys({{0, 0}, {100, 0}});
  keys->ControlKeys[0].Points = keys->ControlKeys[1].Points = lattice->StoredPoints;
  // Pulls one corner from x = 1 to x = 3, so it stands at 2 halfway.
  keys->ControlKeys[1].Points[3].x = 3;
  const auto clips = MakeObject<CFFDDataClipControl>();
  const auto layer = AddNew<CFFDDataLayerControl>(*lattice);
  ASSERT_EQ(clips->AddSource(keys, false), QV_S_OK);
  AddClip(*clips, 0, 0);
  ASSERT_EQ(layer->AddChannel(clips), QV_S_OK);
  layer->ChannelWeights[0].resize(1);

  // The copies are made before the original is evaluated below.
  for (const CPointer<CTriMesh>& each : {SaveAndLoad(mesh.Get()), CloneOf(*mesh), mesh}) {
    ASSERT_TRUE(each);
    // The corner is out by 1 unit, or 2 in a box that is 2 wide. The second vertex takes 0.375 of
    // that and moves by 0.75 to 1.25; the third takes 0.3125 and moves by 0.625. The first has no
    // weight there.
    EXPECT_EQ(Evaluate(*each, 50), (Points{{-1, 0, -1}, {1.25f, 0, 0}, {0.625f, 0, 0.25f}}));
    EXPECT_EQ(Evaluate(*each, 0), flat);
  }
}

TEST_F(Lattice, BendsItsMeshByTheTimeAlone) {
  const Points flat{{-1, 0, -1}, {0.5f, 0, 0}, {0, 0, 0.25f}};
  const auto mesh = MakeMesh(flat);
  BindToLattice(*mesh, *lattice);
  const auto layer = AddNew<CFFDDataLayerControl>(*lattice);
  const auto clips = MakeObject<CFFDDataClipControl>();
  ASSERT_EQ(clips->AddSource(MakeKeys({{100, 1}, {200, 2}}), false), QV_S_OK);
  AddClip(*clips, 200, 0);
  AddClip(*clips, 500, 7);
  ASSERT_EQ(layer->AddChannel(clips), QV_S_OK);
  layer->ChannelWeights[0].resize(1);

  // Times go back and forth, across the gaps on either side, so that anything left over from the
  // previous time would differ from a freshly loaded mesh.
  for (const Time time : {0, 350, 199, 400, 250, 350, 600, 299, 300}) {
    const Points shown = Evaluate(*mesh, time);
    EXPECT_EQ(shown, Evaluate(*SaveAndLoad(mesh.Get()), time)) << time;
    // The clip starts at 200 and its first key is 100 later, so the lattice rests until 300. From
    // 500 a clip without a source has taken over.
    EXPECT_EQ(shown == flat, time < 300 || time > 500) << time;
  }
}

TEST_F(Lattice, MeshTakesWeightsAsTheyAre) {
  const auto mesh = MakeMesh(Points(5, {7, 7, 7}));
  const auto control = BindToLattice(*mesh, *lattice);
  lattice->Bounding.SetFromMinMax({-1, 5, -2}, {3, 9, 2});
  control->ParentLocal = Shift(10, 0, 0);
  control->VertexWeight = {};
  for (const std::vector<float>& weights : {std::vector(4, 0.25f), {0, 2}, {}, {0, 0, 0, 1, 50}})
    control->VertexWeight.AddVertex(weights);
  // Each point is placed in the box, here 4 wide from x = -1, and then weighted, without dividing
  // by the sum: 2 * 3 = 6 and 2 * -2 = -4. No weights give the origin, a fifth weight is ignored,
  // and a vertex without an entry stays. The box's lower y of 5 isn't added, and ParentLocal has
  // no effect on a mesh.
  EXPECT_EQ(Evaluate(*mesh), (Points{{1, 0, 0}, {6, 0, -4}, {0, 0, 0}, {3, 0, 2}, {7, 7, 7}}));
  for (int i = 0; i < 3; ++i) control->VertexWeight.AddVertex({1});
  // The last vertex now has an entry, for point 0 alone; the entries beyond the mesh are passed
  // over.
  EXPECT_EQ(Evaluate(*mesh)[4], (CVector3<float>{-1, 0, -2}));
  EXPECT_EQ(mesh->UpdateControls(0), QV_S_OK);
  EXPECT_TRUE(mesh->IsDynamic);

  const auto other = MakeObject<CFFDData>();
  EXPECT_EQ(control->ResolveNames(other), QV_S_OK);
  EXPECT_EQ(control->FFDData.Get(), other.Get());
  // A mesh control accepts a lattice without points, but has nothing to do once the lattice is
  // gone.
  EXPECT_EQ(control->ApplyControls(0), QV_S_OK);
  control->FFDData = nullptr;
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
}

TEST_F(Lattice, ShapeIsBentEdgeByEdgeInItsOwnSpace) {
  const auto shape = MakeObject<CShapeInstance>();
  const auto first = MakeObject<CEdge>(), second = MakeObject<CEdge>();
  first->Curves = second->Curves = {{{7, 7}, {7, 7}}};
  shape->InstanceEdges = {first, second};
  const auto control = AddNew<CShapeFFDControl>(*shape);
  control->FFDData = lattice;
  control->ParentLocal = Shift(10, 0, 0);
  // Weights run through the edges in turn: start, control point, anchor, then the next edge. Five
  // of them end before the anchor of the second edge, which therefore stays at 7.
  for (const float weight : {1, 2, 3, 4, 5}) control->VertexWeight.AddVertex({weight});
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);

  lattice->Bounding.SetFromMinMax({0, 0, 0}, {22, 9, 4});
  lattice->CurrentPoints = {{0.5f, 1, 0.5f}};
  EXPECT_EQ(control->ApplyControls(0), QV_S_OK);
  // The point lies at x = 0.5 * 22 = 11 and z = 0.5 * 4 = 2. Taking ParentLocal's shift of 10 off
  // gives (1, 2), with z as the second coordinate, and that is multiplied by each weight.
  EXPECT_EQ(first->RtStartPoint, (CVector2{1, 2}));
  EXPECT_EQ(first->RtCurves.at(0).ControlPoint, (CVector2{2, 4}));
  EXPECT_EQ(first->Curves[0].AnchorPoint, (CVector2{3, 6}));
  EXPECT_EQ(second->StartPoint, (CVector2{4, 8}));
  EXPECT_EQ(second->RtCurves.at(0).AnchorPoint, (CVector2{7, 7}));
  EXPECT_TRUE(first->Modified);
}

TEST_F(Lattice, BentShapeLiesWithinItsBounds) {
  const auto group = MakeObject<CGroupShape>();
  const auto shape = MakeObject<CShape>();
  const auto instance = MakeObject<CShapeInstance>();
  const auto edge = MakeObject<CEdge>();
  edge->Curves = {{{1, 0}, {1, 1}}};
  shape->Edges = {edge};
  group->Shapes = {shape};
  ASSERT_EQ(group->AddShapeInstance(instance), QV_S_OK);
  instance->Inherited = false;
  const auto control = AddNew<CShapeFFDControl>(*instance);
  control->FFDData = lattice;
  for (const float weight : {0, 3, 2}) control->VertexWeight.AddVertex({weight});
  lattice->Bounding.SetFromMinMax({0, 0, 0}, {4, 0, 4});
  // The point lies at (2, 0, 4), so the weights 0, 3 and 2 put the start at (0, 0), the control
  // point at (6, 12) and the anchor at (4, 8).
  lattice->CurrentPoints = {{0.5f, 0, 1}};

  ASSERT_EQ(EvaluateScene(*group, 0), QV_S_OK);
  CBound collected, framed;
  ASSERT_EQ(group->CollectChildBounds(collected, true), QV_S_OK);
  ASSERT_EQ(group->ComputeBoundInFrame({}, framed), QV_S_OK);
  for (const CBound& bound : {instance->WorldBound, group->WorldBound, collected, framed}) {
    EXPECT_EQ(bound.Minimum, CVector3<float>());
    // The bounds take in the control point, which lies beyond both ends of the curve.
    EXPECT_EQ(bound.Maximum, (CVector3<float>{6, 0, 12}));
  }
}

TEST_F(Lattice, StoredLayouts) {
  const CBound box{{1, {2, 3, 4}, {5, 6, 7}, {8, 9, 10}}};
  const auto old = LoadControl<CFFDData>((DeformLevels(1, 0) << box << 3 << 4).bytes);
  ASSERT_TRUE(old);
  EXPECT_EQ(std::tuple(old->Bounding, old->LatticeWidth, old->LatticeHeight), std::tuple(box, 3, 4));
  EXPECT_EQ(
      LoadUnchanged<CFFDData>(DeformLevels(1, 1) << box << 3 << 4 << 1 << 1.f << 2.f << 3.f)->StoredPoints,
      (Points{{1, 2, 3}}));

  const Bytes key = (ByteWriter() << 1 << 0 << 40 << 1 << 0 << 1 << 50.f << 1 << 0).bytes;
  const Bytes keyed = (DeformLevels(1, 0) << 1 << key << 1 << 1.f << 2.f << 3.f).bytes;
  const auto layer = LoadUnchanged<CFFDDataLayerControl>(ByteWriter() << keyed << 1 << 0 << 1 << uint64_t{0}
                                                                      << 1 << 1 << key << 0.5f);
  EXPECT_EQ(layer->ControlKeys.at(0).Points, (Points{{1, 2, 3}}));
  EXPECT_EQ(layer->ChannelWeights.at(0).at(0).Weight, 0.5f);
  EXPECT_EQ(layer->ApplyControls(0), QV_S_OK);

  const Bytes sources = (ByteWriter() << 2 << uint64_t{0} << uint64_t{0} << 0).bytes;
  const auto oldClips = LoadControl<CFFDDataClipControl>((ByteWriter() << keyed << 1 << 0 << sources).bytes);
  ASSERT_TRUE(oldClips);
  // The older layout has no flags, so each source gets a 0.
  EXPECT_THAT(oldClips->ControlStatic, testing::ElementsAre(0, 0));
  const auto clips =
      LoadUnchanged<CFFDDataClipControl>(ByteWriter() << keyed << 1 << 1 << sources << 2 << false << true);
  EXPECT_THAT(clips->ControlStatic, testing::ElementsAre(0, 1));

  // Both kinds of control share this layout: a link, a matrix and a list of weights for each
  // vertex, here none and two.
  const ByteWriter bending = DeformLevels(1, 0)
                             << uint64_t{0} << Shift(1, 2, 3) << 2 << 0 << 2 << 0.25f << 0.75f;
  EXPECT_EQ(LoadUnchanged<CFFDControl>(bending)->VertexWeight.Of<float>(1)[1], 0.75f);
  EXPECT_EQ(LoadUnchanged<CShapeFFDControl>(bending)->ParentLocal, Shift(1, 2, 3));
  // A negative count of weights makes the load fail.
  EXPECT_FALSE(
      LoadControl<CFFDControl>((DeformLevels(1, 0) << uint64_t{0} << CMatrix4() << 2 << -1 << 0).bytes));
}

}  // namespace
}  // namespace QV::Testing
