/*
 * Builds a random tree of nodes, meshes and drawings whose transform controls refer to other
 * objects of the same tree. The constructor of MovingObjects does all the work: Add picks a kind
 * of object, Move gives it controls, and Other picks what those refer to from the list of objects
 * already placed. An object joins that list only after its own controls are made, so references
 * point backwards and can't form a cycle. The three functions at the end differ just in the two
 * flags they pass.
 */
#include "engine/controls/deform/bone_skin_control.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/controls/transform/blink_control.h"
#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_offset_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "engine/controls/transform/share_control.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/shapes/group_shape.h"
#include "tests/system/random/random_scenes.h"

namespace QV::Testing {
namespace {

// Nodes and meshes that follow others, in and out of selectors where there are any. Steady ones each follow
// one other object all the time.
class MovingObjects {
 public:
  // The path goes into the list first, so that Other has something to pick for the very first
  // object; with an empty list it would ask for a number below zero choices. Three trees follow,
  // each two or three levels deep at most, since a leaf can come up at any level.
  MovingObjects(CNode& scene, Dice& dice, bool hasSelectors, bool isSteady)
      : dice(dice),
        hasSelectors(hasSelectors),
        isSteady(isSteady),
        path(Sample::AddChild<CPath>(scene, u"Path")) {
    path.CtrlXYZ = {{0, 0, 0}, {0, 2, 1}, {3, 0, 0}};
    path.CtrlUp.resize(path.CtrlXYZ.size());
    Sample::Check(path.Update());
    placed.push_back(&path);
    for (int i = 0; i < 3; ++i) Add(scene, dice.OneIn(4) ? 3 : 2);
  }

 private:
  void Add(CNode& parent, int levels) {
    // The letter goes by the count of placed objects. The path has taken one place, so the first
    // name ends in B, and a drawing takes two places, for group and instance, so a letter is
    // skipped after it. Names stay distinct either way.
    const std::u16string name = u"Object " + std::u16string(1, static_cast<char16_t>(u'A' + placed.size()));
    // At level 0 no dice are rolled and a leaf is made, which ends the recursion.
    switch (levels ? dice.Below(hasSelectors ? 4 : 3) : 0) {
      case 0: {
        if (dice.OneIn(4)) return AddDrawing(Sample::AddChild<CGroupShape>(parent, name, dice.Vector()));
        auto& mesh = Sample::AddChild<CTriMesh>(parent, name, dice.Vector());
        Sample::MakeSheet(mesh, 2, 2);
        // Skin and hull are made before Move lists the mesh, so neither can refer to the mesh
        // itself. No object is being followed at this point, so even in a steady scene each bone
        // is picked anew.
        if (dice.OneIn(2)) Sample::Check(mesh.AddControl(MakeSkin()));
        if (dice.OneIn(3)) AddHull(mesh);
        return Move(mesh);
      }
      case 3: {
        auto& selector = Sample::AddChild<CSelNode>(parent, name, dice.Vector());
        // Sel is -1, 0 or 1. AddBelow gives the selector two children, so -1 is the one value that
        // isn't the index of a child.
        const auto choice = dice.Keyed<CNodeSelControl>(
            [this](CNodeSelKey& key) { key.Sel = static_cast<int32_t>(dice.Below(3)) - 1; });
        choice->Mask = UINT32_MAX;
        Sample::Check(selector.AddControl(choice));
        return AddBelow(selector, levels);
      }
      default:
        return AddBelow(Sample::AddChild<CNode>(parent, name, dice.Vector()), levels);
    }
  }

  // The group is listed before the instance gets its controls, so the instance may follow its
  // group but not the other way round.
  void AddDrawing(CGroupShape& group) {
    const auto instance = MakeObject<CShapeInstance>();
    Sample::Place(*instance, group.Name + u" instance", dice.Vector());
    Sample::Check(group.AddShapeInstance(instance));
    Move(group);
    Move(*instance);
  }

  // The node is moved before its children exist: they may follow it, but it can't follow them.
  void AddBelow(CNode& node, int levels) {
    Move(node);
    for (int i = 0; i < 2; ++i) Add(node, levels - 1);
  }

  // Adds none to three controls. The pick is rolled in both modes, but only a steady scene holds
  // to it for all of the object's controls. Level 0 keeps steady controls free of clips, layers,
  // selectors and switchers, which could change what is followed over time.
  void Move(CSpatial& object) {
    followed = Other();
    for (uint32_t count = dice.Below(4); count; --count)
      Sample::Check(object.AddControl(MakeControl(isSteady ? 0 : dice.Below(2) + 2)));
    followed = nullptr;
    placed.push_back(&object);
  }

  CSpatial* Other() {
    return isSteady && followed ? followed : placed[dice.Below(static_cast<uint32_t>(placed.size()))];
  }

  // Fill puts keys at time 0 or later and makes at least one, so the first key exists and stays
  // the earliest when it is moved: keys at 200 and 500 become -1000 and 500.
  template <typename T>
  CPointer<CRTSControl> MakeFollower(auto set) {
    const auto control = dice.Keyed<T>(set);
    if (isSteady) control->Keys.front().Time = -1000;
    return control;
  }

  // Numbers 0 to 6 make a single control, with 6 falling to keyframes, and 7 to 10 arrange
  // controls made one level lower. At level 0 only the first seven can come up, so the nesting
  // ends there.
  CPointer<CRTSControl> MakeControl(int levels) {
    const auto channel = [=, this] { return MakeControl(levels - 1); };
    switch (dice.Below(levels ? 11 : 7)) {
      case 0:
        return MakeLook();
      case 1:
        return MakeFollower<CLinkControl>([this](auto& key) {
          key.LinkObject = Other();
          key.Adjust.Translate = dice.Vector();
        });
      case 2:
        return MakeFollower<CPathControl>([this](auto& key) {
          key.RefPath = &path;
          key.PathTime = dice.Share();
          key.Follow = dice.OneIn(2);
        });
      case 3:
        return MakeBlink();
      case 4:
        return MakeShare();
      case 5: {
        const auto offset = dice.Control<CRTSOffsetControl>();
        offset->RotateOffset = dice.Vector();
        return offset;
      }
      case 7:
        return dice.Clips<CRTSClipControl>(channel);
      case 8:
        return dice.Channels<CRTSLayerControl>(channel);
      case 9:
        return dice.Channels<CRTSSelectorControl>(channel);
      case 10:
        return dice.Channels<CRTSSwitcherControl>(channel);
      default:
        return MakeKeyframes();
    }
  }

  CPointer<CRTSControl> MakeKeyframes() {
    const auto control = dice.Control<CKeyframeControl>();
    dice.Fill(control->RtsKeys, [this](auto& key) {
      key.Translate = dice.Vector();
      key.Rotate = dice.Turn();
    });
    if (dice.OneIn(4)) dice.Fill(control->StickyKeys, [this](auto& key) { key.Enable = dice.OneIn(2); });
    return control;
  }

  CPointer<CRTSControl> MakeLook() {
    return MakeFollower<CLookAtControl>([this](auto& key) {
      key.TargetObject = Other();
      if (dice.OneIn(4)) key.RefObject = Other();
      key.LookDir = Sample::Vector::UNIT_Y;
      key.UpDir = Sample::Vector::UNIT_Z;
      key.Weight = dice.Share();
    });
  }

  // The keys vary only the weight; the destination is picked once for the whole control.
  CPointer<CRTSControl> MakeBlink() {
    const auto control = dice.Keyed<CBlinkControl>([this](auto& key) { key.Weight = dice.Share(); });
    control->Dst = Other();
    return control;
  }

  CPointer<CRTSControl> MakeShare() {
    const auto control = dice.Control<CShareControl>();
    auto& share = control->Shares.emplace_back();
    share.Reference = Other();
    // One roll serves all three: they get the same weight.
    share.RY = share.RXZ = share.TX = {true, dice.Share()};
    return control;
  }

  CPointer<CBoneSkinControl> MakeSkin() {
    const auto skin = dice.Control<CBoneSkinControl>();
    SkinWeights& weights = skin->SkinWeightSet.emplace_back();
    // Vertices 0 and 1 hang wholly on bone 0, and 2 and 3 on bone 1, which makes four, one for
    // each corner of the 2 by 2 sheet. PrepareSkin is called once bones, poses and weights are all
    // in.
    for (uint8_t bone = 0; bone < 2; ++bone) {
      skin->ReferenceBone.emplace_back(Other());
      skin->BonePose.emplace_back();
      skin->SkinPose.emplace_back();
      for (int i = 0; i < 2; ++i) {
        weights.AddVertex();
        weights.Add(1, bone);
      }
    }
    skin->PrepareSkin();
    return skin;
  }

  void AddHull(CTriMesh& mesh) {
    auto& hull = Sample::Put<CBoundingMesh>(mesh.BoundingMeshes);
    hull.Reference = Other();
    hull.TriangleQuantity = 1;
    Sample::Check(hull.SetVertexQuantity(3));
    Sample::Fill(hull.XYZ, {{0, 0, -2}, {2, 0, -2}, {1, 0, 2}});
    Sample::Fill(hull.XYZTriIndex, {0u, 1u, 2u});
  }

  Dice& dice;
  bool hasSelectors;
  bool isSteady;
  CPath& path;
  // In the order of building, without owning; it never shrinks.
  std::vector<CSpatial*> placed;
  // Set only while Move makes controls; null in between, which lets the next call of Other pick
  // afresh.
  CSpatial* followed = nullptr;
};

}  // namespace

void AddMoving(CNode& scene, Dice& dice) {
  const MovingObjects objects(scene, dice, false, false);
}

void AddMovingSteadily(CNode& scene, Dice& dice) {
  const MovingObjects objects(scene, dice, false, true);
}

void AddMovingInSelectors(CNode& scene, Dice& dice) {
  const MovingObjects objects(scene, dice, true, false);
}

}  // namespace QV::Testing
