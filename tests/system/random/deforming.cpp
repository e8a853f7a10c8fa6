/*
 * Builds a small random scene of geometry that bends: a drawing, a board and two meshes that may
 * share a seam. Each helper makes one kind of control with the dice and adds it to the object it
 * is handed, while AddDeforming creates the objects and decides which helpers run. Tables that go
 * by vertex are sized by CORNERS, so the geometry has to have that many vertices. The order of the
 * dice rolls decides the scene, so moving a call changes what a seed gives.
 */
#include "engine/controls/deform/blink_morph_control.h"
#include "engine/controls/deform/connect_control.h"
#include "engine/controls/deform/ffd_control.h"
#include "engine/controls/deform/ffd_data_clip_control.h"
#include "engine/controls/deform/ffd_data_layer_control.h"
#include "engine/controls/deform/morph_control.h"
#include "engine/controls/deform/physics_soft_control.h"
#include "engine/geometry/billboard.h"
#include "engine/scene/shapes/group_shape.h"
#include "tests/system/random/random_scenes.h"

namespace QV::Testing {
namespace {

constexpr uint32_t SIDE = 2, CORNERS = SIDE * SIDE;

// Every key carries a whole set of CORNERS points, as many as the lattice has StoredPoints.
CPointer<CFFDDataControl> MakePoints(Dice& dice) {
  const auto control = dice.Control<CFFDDataControl>();
  dice.Fill(control->ControlKeys, [&](auto& key) {
    for (uint32_t i = 0; i < CORNERS; ++i) key.Points.push_back(dice.Vector());
  });
  return control;
}

// Bends a geometry, or an instance of a drawing.
template <typename Control>
void AddLattice(CSpatial& target, Dice& dice) {
  const auto lattice = dice.Control<CFFDData>();
  lattice->Bounding.SetFromMinMax({}, {1, 0, 1});
  lattice->StoredPoints = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {1, 0, 1}};
  // The return type is spelled out because the two returns give pointers to different types, from
  // which a lambda can't deduce one.
  const auto makeChannel = [&]() -> CPointer<CFFDDataControl> {
    if (dice.OneIn(2)) return dice.Clips<CFFDDataClipControl>([&] { return MakePoints(dice); });
    return MakePoints(dice);
  };
  Sample::Check(lattice->AddControl(dice.Channels<CFFDDataLayerControl>(makeChannel)));
  Sample::Check(target.AddControl(lattice));

  const auto bend = dice.Control<Control>();
  bend->FFDData = lattice;
  // Bilinear weights in the order of StoredPoints. At u = 1, v = 0 they are {0, 1, 0, 0}, so that
  // corner hangs on the point {1, 0, 0} alone.
  for (const auto& [u, v] : {CVector2{0, 0}, {1, 0}, {0, 1}, {1, 1}})
    bend->VertexWeight.AddVertex({(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v});
  Sample::Check(target.AddControl(bend));
}

void AddMorph(CGeometry& mesh, Dice& dice) {
  dice.Animate(mesh, [&] {
    const auto control = dice.Control<CMorphControl>();
    for (uint32_t i = 0; i < CORNERS; ++i) control->MorphOffset.push_back(dice.Vector());
    control->WeightTime = {200, 700};
    control->WeightData = {dice.Share(), dice.Share()};
    return control;
  });
}

void AddRecording(CTriMesh& mesh, Dice& dice) {
  const auto control = dice.Control<CPhysicsSoftControl>();
  control->RecordMode = true;
  control->Times = {200, 700};
  control->XYZUpdate = {1, 2};
  control->UpdateType = static_cast<EUpdateType>(dice.Below(2));
  // The assignment in the loop header runs once: it replaces the list with two empty frames, one
  // for each of Times, which the loop then fills.
  for (auto& frame : control->LocalXYZ = decltype(control->LocalXYZ)(2)) {
    for (uint32_t i = 0; i < CORNERS; ++i) frame.push_back(dice.Vector());
  }
  Sample::Check(mesh.AddControl(control));
}

void AddDrawing(CNode& scene, Dice& dice) {
  auto& group = Sample::AddChild<CGroupShape>(scene, u"Drawing");
  auto& edge = Sample::Append<CEdge>(Sample::Append<CShape>(group.Shapes).Edges);
  edge.Curves = {{{0.5f, 1}, {1, 0.5f}}, {{0.5f, 0.25f}, {0, 0.5f}}};
  const auto instance = MakeObject<CShapeInstance>();
  Sample::Place(*instance, u"Instance");
  Sample::Check(group.AddShapeInstance(instance));
  if constexpr (!OLDER_REVISION) AddLattice<CShapeFFDControl>(*instance, dice);
}

}  // namespace

// Two meshes with a seam between them, a board and a drawing.
void AddDeforming(CNode& scene, Dice& dice) {
  AddDrawing(scene, dice);
  auto& board = Sample::AddChild<CBillboard>(scene, u"Board", dice.Vector());
  Sample::MakeCard(board);
  AddMorph(board, dice);

  const auto seam = MakeObject<CConnectData>();
  for (CLink<CTriMesh>* side : {&seam->Mesh0, &seam->Mesh1}) {
    auto& mesh = Sample::AddChild<CTriMesh>(scene, side == &seam->Mesh0 ? u"Left" : u"Right", dice.Vector());
    Sample::MakeSheet(mesh, SIDE, SIDE);
    if (dice.OneIn(2)) Sample::Move(Sample::KeysOf(mesh), 700, dice.Vector(), dice.Vector(), dice.Share());
    AddMorph(mesh, dice);
    // A call in a discarded branch needs no definition to link, so AddMorpher may be absent from a
    // build where OLDER_REVISION is true.
    if constexpr (!OLDER_REVISION) {
      if (dice.OneIn(3)) AddLattice<CFFDControl>(mesh, dice);
      if (dice.OneIn(3)) AddMorpher(mesh, dice);
      if (dice.OneIn(3)) AddRecording(mesh, dice);
    }
    *side = &mesh;
  }
  if (dice.OneIn(2)) return;
  // Both controls below share this one seam. The normal lists name the same corners as the
  // position lists, each in a group of its own.
  seam->XYZIDs0 = {1, 3};
  seam->XYZIDs1 = {0, 2};
  seam->NormalIDs0 = {{1}, {3}};
  seam->NormalIDs1 = {{0}, {2}};
  for (CTriMesh* mesh : {seam->Mesh0.Get(), seam->Mesh1.Get()}) {
    const auto connect = dice.Control<CConnectControl>();
    connect->ConnectData = seam;
    Sample::Check(mesh->AddControl(connect));
  }
}

}  // namespace QV::Testing
