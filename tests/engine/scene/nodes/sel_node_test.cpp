/*
 * Tests a node that shows one of its children and keeps everything below the others inactive.
 * Controls attached to the nodes record what gets evaluated or switch their object on, so the
 * tests can see both the work done and the Active flags left behind. Children are known by
 * identifiers that stay with them, while the number of the shown one counts places in the child
 * list. Further tests save, clone and assign selectors, read older levels, and run graphs whose
 * many ways or great depth would overwhelm a plain walk.
 */
#include "engine/scene/nodes/sel_node.h"

#include <gtest/gtest.h>

#include "engine/core/animation/data_control.h"
#include "engine/core/core_classes.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/materials/combined_materials.h"
#include "engine/scene/scene_classes.h"
#include "engine/scene/shapes/group_shape.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;

// Notes whose data is evaluated.
class CNotingControl : public Stored<CNotingControl, CDataControl, "CNotingControl", 1, 0> {
 public:
  // Keeps the pointer without owning the vector, which has to exist whenever the control is
  // evaluated.
  explicit CNotingControl(std::vector<CTamor*>* evaluated) : evaluated(evaluated) {}

  Result ApplyControls(Time) override { return QV_S_OK; }
  Result ApplyData() override {
    // Notes the object that the control is attached to, so one entry stands for one evaluation of
    // that object's data.
    evaluated->push_back(Object);
    return QV_S_OK;
  }
  Time GetEndTime() const override { return 0; }

 private:
  std::vector<CTamor*>* evaluated;
};

// Shows its object, as a visibility track does.
class CShowingControl : public Stored<CShowingControl, CDataControl, "CShowingControl", 1, 0> {
 public:
  Result ApplyControls(Time) override { return QV_S_OK; }
  Result ApplyData() override {
    // Works against the selector: evaluating a hidden object that has this control makes it
    // active, and the selector has to undo that.
    GetTargetAs<CSpatial>()->Active = true;
    return QV_S_OK;
  }
  Time GetEndTime() const override { return 0; }
};

// The selector has a at identifier 0 and b at 1, with a group below a. Each of the three has a
// control that notes it in the shared list.
class SelNode : public testing::Test {
 protected:
  SelNode() {
    RegisterCoreClasses();
    RegisterSceneObjectClasses();
    EXPECT_EQ(selector->AddChild(a), QV_S_OK);
    EXPECT_EQ(selector->AddChild(b), QV_S_OK);
    EXPECT_EQ(a->AddChild(belowA), QV_S_OK);
    for (CTamor* object : std::initializer_list<CTamor*>{a, b, belowA})
      EXPECT_EQ(object->AddControl(MakeObject<CNotingControl>(&evaluated)), QV_S_OK);
  }

  CPointer<CSelNode> selector = MakeObject<CSelNode>();
  const CPointer<CNode> a = MakeObject<CNode>(), b = MakeObject<CNode>();
  const CPointer<CGroupShape> belowA = MakeObject<CGroupShape>();
  // Grows with each evaluation and isn't emptied between calls, so a test either clears it or
  // counts entries over its whole run.
  std::vector<CTamor*> evaluated;
};

// Asking for a child that isn't there falls back to the first one and writes its number back: 5
// and INT32_MAX both become 0. The value -1 shows nothing and stays as it is.
TEST_F(SelNode, EvaluatesOnlyTheChildThatItShows) {
  const struct {
    int32_t wanted, used;
    std::vector<CTamor*> evaluated;
  } cases[] = {
      {0, 0, {a, belowA}}, {1, 1, {b}}, {-1, -1, {}}, {5, 0, {a, belowA}}, {INT32_MAX, 0, {a, belowA}},
  };
  for (const auto& [wanted, used, expected] : cases) {
    SCOPED_TRACE(wanted);
    evaluated.clear();
    selector->SelNodeNo = wanted;
    ASSERT_EQ(selector->ApplyControls(0), QV_S_OK);
    EXPECT_EQ(selector->SelNodeNo, used);
    // Compared as sets, so neither the order nor a repeated evaluation matters here.
    EXPECT_EQ(std::set(evaluated.begin(), evaluated.end()), std::set(expected.begin(), expected.end()));
    EXPECT_EQ(a->Active, used == 0);
    EXPECT_EQ(belowA->Active, used == 0);
    EXPECT_EQ(b->Active, used == 1);
  }

  selector->SelNodeNo = 0;
  // This takes a away. Then b is at place 0 but still has identifier 1, and the unchanged number 0
  // shows it: the number goes by place, not by identifier.
  EXPECT_EQ(selector->RemoveChildByID(0), QV_S_OK);
  ASSERT_EQ(selector->ApplyControls(0), QV_S_OK);
  EXPECT_TRUE(b->Active);  // the next one
  EXPECT_EQ(selector->SelNodeNo, 0);
  selector->RemoveAllChildren();
  ASSERT_EQ(selector->ApplyControls(0), QV_S_OK);
  // With no children left there is nothing to fall back to, so 0 turns into -1.
  EXPECT_EQ(selector->SelNodeNo, -1);
}

TEST_F(SelNode, ShowsOneChildBelowAnotherSelector) {
  const auto outer = MakeObject<CSelNode>();
  ASSERT_EQ(outer->AddChild(selector), QV_S_OK);
  // Neither selector has been given a number, so both show their first child.
  ASSERT_EQ(outer->ApplyControls(0), QV_S_OK);
  EXPECT_TRUE(a->Active);
  EXPECT_FALSE(b->Active);
}

// The hidden ones aren't looked at in each frame, but a host may have changed them.
TEST_F(SelNode, KeepsWhatIsHiddenInactiveWhateverHappensToIt) {
  const auto root = MakeObject<CNode>(), added = MakeObject<CNode>(), visible = MakeObject<CNode>();
  const auto inner = MakeObject<CSelNode>();
  const CPointer<CNode> drawings[] = {MakeObject<CNode>(), MakeObject<CNode>()};
  // The first child leads to belowA, the second to another selector with two drawings. That inner
  // selector shows its first drawing, so the second one stays hidden whichever child the outer
  // selector shows.
  for (const auto& [parent, child] : std::initializer_list<std::pair<CNode*, CNode*>>{
           {root, selector}, {root, visible}, {b, inner}, {inner, drawings[0]}, {inner, drawings[1]}})
    ASSERT_EQ(parent->AddChild(child), QV_S_OK);
  ReleaseList released;
  // The changes build on each other, in this order: added goes below belowA, is taken out again,
  // and can then go below a drawing, because a node that has a parent is refused elsewhere.
  const std::pair<const char*, std::function<Result()>> changes[] = {
      {"nothing", [] { return QV_S_OK; }},
      {"a child of its own", [&] { return belowA->AddChild(added); }},
      {"the values of a visible object", [&] { return visible->AssignTo(drawings[0], released); }},
      {"a frame of its own", [&] { return EvaluateScene(*inner, 0); }},
      {"another place", [&] { return belowA->RemoveChild(added); }},
      {"another place", [&] { return drawings[1]->AddChild(added); }},
  };
  for (const auto& [what, change] : changes) {
    // The change is made in the first pass, while b and all below it are hidden. The second pass
    // makes none and checks that the changed parts come out right once b is shown.
    for (const int32_t shown : {0, 1}) {
      SCOPED_TRACE(std::string(what) + (shown ? " below the second" : " below the first"));
      selector->SelNodeNo = shown;
      ASSERT_EQ(EvaluateScene(*root, 0), QV_S_OK);
      ASSERT_TRUE((shown ? QV_S_OK : change()).Ok());
      ASSERT_EQ(EvaluateScene(*root, 0), QV_S_OK);
      EXPECT_EQ(belowA->Active, shown == 0);
      EXPECT_EQ(inner->Active, shown == 1);
      EXPECT_EQ(drawings[0]->Active, shown == 1);
      EXPECT_FALSE(drawings[1]->Active);
      // A node in the tree follows its parent. Without a parent it keeps what it had: it is taken
      // out while belowA is shown, so it stays active.
      EXPECT_EQ(added->Active, !added->Parent || added->Parent->Active);
    }
  }
}

// A host draws a hidden child for itself, or sets what is Active: the next frame hides all of it again.
TEST_F(SelNode, HidesAgainWhatAPreviewHasShown) {
  const auto root = MakeObject<CNode>(), part = MakeObject<CNode>(), drawing = MakeObject<CNode>(),
             other = MakeObject<CNode>();
  const auto inner = MakeObject<CSelNode>();
  // Below b, the inner selector shows other and hides drawing, which is therefore hidden on two
  // levels.
  for (const auto& [parent, child] : std::initializer_list<std::pair<CNode*, CNode*>>{
           {root, selector}, {b, part}, {b, inner}, {inner, other}, {inner, drawing}})
    ASSERT_EQ(parent->AddChild(child), QV_S_OK);
  // Evaluating any of these three sets it active, so a preview leaves visible traces that the next
  // frame has to remove.
  for (CNode* shown : {b, part, drawing})
    ASSERT_EQ(shown->AddControl(MakeObject<CShowingControl>()), QV_S_OK);
  // The same work as a frame, but in two steps: find the order below the object, then evaluate it.
  const auto previewInOrder = [](CSpatial& object) {
    SceneOrder order;
    const Result result = order.Find(object, 0);
    return result.Ok() ? order.Evaluate(0) : result;
  };
  const auto runControls = [](CSpatial& object) {
    const Result result = object.UpdateControls(0);
    return result.Ok() ? object.ApplyControls(0) : result;
  };
  const auto activate = [](CSpatial& object) {
    object.Active = true;
    return QV_S_OK;
  };
  const std::pair<const char*, std::function<Result(CSpatial&)>> previews[] = {
      {"a frame of its own", [](CSpatial& object) { return EvaluateScene(object, 0); }},
      {"an order of its own", previewInOrder},
      {"controls run alone", runControls},
      {"Active being set", activate},
  };
  const std::pair<const char*, CNode*> hidden[] = {
      {"the child", b}, {"a part", part}, {"a selector below", inner}, {"what that one hides", drawing}};
  // Found once, before any preview. Evaluating it later must hide everything as well, without a
  // new search to notice what has changed.
  SceneOrder kept;
  ASSERT_EQ(kept.Find(*root, 0), QV_S_OK);
  for (const auto& [how, preview] : previews) {
    for (const auto& [what, object] : hidden) {
      // Comparing the pointers is enough, since how refers to the table's own entry. Three of the
      // sixteen pairs are left out, so 13 remain, each run with and without the kept order: 26
      // rounds.
      if (how == previews[3].first && object != b) continue;  // nothing tells that one has been set
      for (const bool keepsOrder : {false, true}) {
        // Shows b once, so that its parts really were active, then hides it. The second frame with
        // 0 starts from parts that are hidden already, which is the state that the preview is to
        // disturb.
        for (const int32_t shown : {1, 0, 0}) {
          selector->SelNodeNo = shown;
          ASSERT_EQ(EvaluateScene(*root, 0), QV_S_OK);
        }
        ASSERT_EQ(preview(*object), QV_S_OK);
        ASSERT_EQ(keepsOrder ? kept.Evaluate(0) : EvaluateScene(*root, 0), QV_S_OK);
        EXPECT_TRUE(a->Active && belowA->Active);
        // All four are checked, not just the one previewed, because evaluating b reaches the
        // others as well.
        for (const auto& [name, other] : hidden)
          EXPECT_FALSE(other->Active) << name << " after " << how << " for " << what;
      }
    }
  }
}

TEST_F(SelNode, GivesDeformedInstancesTheirEdgesFirst) {
  const auto instance = MakeObject<CShapeInstance>();
  belowA->Shapes = {MakeObject<CShape>()};
  belowA->Shapes[0]->Edges = {MakeObject<CEdge>()};
  // Without its control the group gives no cause for evaluation, so the edges can only come from
  // the control that the instance gets below.
  belowA->Controls = nullptr;
  ASSERT_EQ(belowA->AddShapeInstance(instance), QV_S_OK);
  ASSERT_EQ(selector->ApplyControls(0), QV_S_OK);
  EXPECT_TRUE(instance->InstanceEdges.empty());
  ASSERT_EQ(instance->AddControl(MakeObject<CNotingControl>(&evaluated)), QV_S_OK);
  ASSERT_EQ(selector->ApplyControls(0), QV_S_OK);
  // One shape with one edge makes one entry. It appears only once the instance has a control of
  // its own; before that, the list stays empty.
  EXPECT_EQ(instance->InstanceEdges.size(), 1u);
  // The instance has to lie deeper than the group's data update.
  EXPECT_GT(instance->CSpatial::Depth, belowA->DataUpdateDepth);
}

TEST_F(SelNode, KnowsItsChildrenByIdentifiers) {
  const auto parent = MakeObject<CNode>(), c = MakeObject<CNode>();
  ASSERT_EQ(parent->AddChild(c), QV_S_OK);
  // All three calls are refused and leave the two entries alone: c still has a parent, also when
  // it is offered for the free identifier 7, and identifier 0 is taken.
  EXPECT_EQ(selector->AddChild(c), QV_E_INVALIDARG);
  EXPECT_FALSE(selector->ReplaceChild(7, c));
  EXPECT_EQ(selector->InsertChild(0, MakeObject<CNode>()), QV_S_FALSE);
  EXPECT_EQ(selector->MapInfo.size(), 2u);

  ASSERT_EQ(parent->RemoveChild(c), QV_S_OK);
  // Only b is left, with identifier 1. Numbering by the count of children would give c that same
  // 1, so it gets 2.
  EXPECT_EQ(selector->RemoveChild(a), QV_S_OK);
  EXPECT_EQ(selector->AddChild(c), QV_S_OK);  // doesn't take the place of b, the only child
  EXPECT_EQ(selector->GetChild(1), b);
  EXPECT_EQ(selector->GetChild(2), c);

  // The new child takes over the identifier of the one it replaces, which is returned without a
  // parent and can't be found any more.
  EXPECT_EQ(selector->ReplaceChild(2, a), c);
  EXPECT_FALSE(c->Parent);
  EXPECT_EQ(selector->Children.size(), 2u);
  uint32_t identifier = 0;
  EXPECT_EQ(selector->FindChildID(a, identifier), QV_S_OK);
  EXPECT_EQ(identifier, 2u);
  EXPECT_EQ(selector->FindChildID(c, identifier), QV_E_FAIL);
}

TEST_F(SelNode, ShowsAChildAgainAsACopyThatSharesItsShapes) {
  belowA->Shapes = {MakeObject<CShape>()};
  // Since a is already a child, identifier 4 gets a copy of it. The nodes are new down to the
  // group, but the group's shapes are the same objects, and the entry 4 to 0 records which child
  // is shown again.
  EXPECT_EQ(selector->ReplaceChild(4, a), a);
  auto* copy = dynamic_cast<CNode*>(selector->GetChild(4));
  ASSERT_TRUE(copy);
  EXPECT_NE(copy, a);
  EXPECT_EQ(copy->Parent, selector);
  const auto* shown = dynamic_cast<CGroupShape*>(copy->GetChild(0));
  ASSERT_TRUE(shown);
  EXPECT_NE(shown, belowA);
  EXPECT_EQ(shown->Shapes, belowA->Shapes);
  EXPECT_EQ(selector->ReferenceMapInfo, (std::map<uint32_t, int32_t>{{4, 0}}));

  // A copy of the copy shows the same child; another one in that child's place drops nothing else.
  EXPECT_EQ(selector->ReplaceChild(1, copy), b);
  EXPECT_EQ(selector->ReferenceMapInfo, (std::map<uint32_t, int32_t>{{1, 0}, {4, 0}}));
  EXPECT_EQ(selector->ReplaceChild(4, b), copy);
  EXPECT_EQ(selector->ReferenceMapInfo, (std::map<uint32_t, int32_t>{{1, 0}}));
  EXPECT_EQ(selector->Children.size(), 3u);

  EXPECT_EQ(selector->RemoveChildByID(1), QV_S_OK);
  EXPECT_TRUE(selector->ReferenceMapInfo.empty());
  EXPECT_EQ(selector->RemoveChild(b), QV_S_OK);
  EXPECT_FALSE(b->Parent);
  // Removing a child that is gone already succeeds and changes nothing.
  EXPECT_EQ(selector->RemoveChild(b), QV_S_OK);
  EXPECT_EQ(selector->Children, (std::vector<CPointer<CSpatial>>{a}));
}

TEST_F(SelNode, IsSavedClonedAndAssignedWithItsIdentifiers) {
  selector->SelNodeNo = 1;
  selector->ReferenceNode = b;
  // Identifier 9 is free, so this adds a third child. It is at place 2, which keeps identifiers
  // and places apart in the checks below.
  selector->ReplaceChild(9, MakeObject<CNode>());
  // The noting controls point to a vector that no Transfer of theirs stores, so the nodes are
  // saved without them.
  for (CTamor* object : std::initializer_list<CTamor*>{a, b, belowA}) object->Controls = nullptr;
  const auto expectChildren = [](CSelNode* node) {
    ASSERT_TRUE(node);
    ASSERT_EQ(node->MapInfo.size(), 3u);
    EXPECT_EQ(node->GetChild(0), node->Children[0]);
    EXPECT_EQ(node->GetChild(9), node->Children[2]);
    EXPECT_EQ(node->GetChild(9)->Parent, node);
  };
  const auto loaded = SaveAndLoad(selector.Get());
  expectChildren(loaded);
  // The reference has to lead to the loaded counterpart of b, at place 1, and not to a second
  // object.
  EXPECT_EQ(loaded->ReferenceNode, loaded->Children[1]);

  CPointer<CBase> copy;
  ASSERT_EQ(selector->CreateCopy(copy), QV_S_OK);
  EXPECT_FALSE(copy->HasContent());
  PointerMap map;
  ASSERT_EQ(selector->CloneWithMap(copy, map), QV_S_OK);
  auto* clone = dynamic_cast<CSelNode*>(copy.Get());
  expectChildren(clone);
  EXPECT_NE(clone->GetChild(0), a);
  EXPECT_EQ(clone->SelNodeNo, 1);

  const auto target = MakeObject<CSelNode>(), former = MakeObject<CSelNode>();
  ASSERT_EQ(target->AddChild(former), QV_S_OK);
  ReleaseList released;
  // Assigning moves the children and their identifiers over and leaves the source empty. The
  // number of the shown child stays behind: the target has 0, though the source has 1, which the
  // clone did take over.
  ASSERT_EQ(selector->AssignTo(target, released), QV_S_OK);
  expectChildren(target);
  EXPECT_EQ(target->GetChild(0), a);
  EXPECT_EQ(target->SelNodeNo, 0);
  EXPECT_FALSE(former->Parent);
  EXPECT_TRUE(selector->Children.empty() && selector->MapInfo.empty());
}

TEST_F(SelNode, LoadsAllVersions) {
  ByteWriter level;
  // The second number, 2, marks an older level that ends after the layer and the mask.
  level << 1 << 2 << 3 << 4;
  const auto loaded = LoadLevel<CSelNode>(36, level);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->Layer, 3u);
  EXPECT_EQ(loaded->Mask, 4u);
  // The fields that a newer level adds: one identifier, 7, without an object, a zero reference,
  // one relative layer, 5, and one pair, 7 and 3. A count of 1 stands before each of the three
  // lists.
  level << 1 << 7 << uint64_t{0} << uint64_t{0} << 1 << 5 << 1 << 7 << 3;
  // Bytes 4 to 7 hold the second number. Changing the lowest one turns 2 into 4, so the added
  // fields are read.
  level.bytes[4] = std::byte{4};
  const auto present = LoadLevel<CSelNode>(36, level);
  ASSERT_TRUE(present);
  EXPECT_TRUE(present->MapInfo.contains(7));
  EXPECT_EQ(present->RelativeLayer, (std::vector<int32_t>{5}));
  EXPECT_EQ(present->ReferenceMapInfo, (std::map<uint32_t, int32_t>{{7, 3}}));

  // Without identifiers in the file, the children's places are theirs.
  for (CTamor* object : std::initializer_list<CTamor*>{a, b, belowA}) object->Controls = nullptr;
  // A level without identifiers gets them from the places, here 0 and 1 for the two children.
  selector->MapInfo.clear();
  const auto old = SaveAndLoad(selector.Get());
  ASSERT_TRUE(old);
  ASSERT_EQ(old->MapInfo.size(), 2u);
  EXPECT_EQ(old->GetChild(1), old->Children[1]);
}

// Each selector comes to the next one through its child and through a material.
TEST_F(SelNode, EvaluatesEachOneBelowItOnce) {
  CPointer<CSelNode> top = selector;
  for (int level = 0; level < 60; ++level) {
    const auto above = MakeObject<CSelNode>();
    const auto material = MakeObject<CMultiMaterial>();
    // Gives each selector a second way to the one below it. With 60 levels that makes 2^60 ways
    // down to a, so following every way would not end in any useful time; a must be noted once.
    material->SubMaterials = {top};
    above->SubObject = material;
    ASSERT_EQ(above->AddChild(top), QV_S_OK);
    top = above;
  }
  ASSERT_EQ(top->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(std::ranges::count(evaluated, a.Get()), 1);
}

// Each selector bounds all that lies below it, here on 2^18 ways.
TEST_F(SelNode, IsNotNestedDeeplyAboveNodesThatShareLayerUponLayer) {
  // Builds from the bottom up: first layers of two nodes that each have both nodes of the layer
  // below, then selectors one above the other. Children are set directly, as AddChild refuses a
  // node that already has a parent.
  const auto load = [](int selectors, int layers) {
    std::vector<CPointer<CSpatial>> below;
    for (int layer = 0; layer < layers + selectors; ++layer) {
      std::vector<CPointer<CSpatial>> nodes(layer < layers ? 2 : 1);
      for (CPointer<CSpatial>& place : nodes) {
        CNode* node = layer < layers ? new CNode : new CSelNode;
        node->Children = below;
        place = node;
      }
      below = nodes;
    }
    CStream stream;
    return Load(stream, SaveUnchecked(below[0]));
  };
  // Here 1000 selectors times 2^18 ways would come to about 262 million steps, and the file is
  // refused. Neither number is too much by itself: 3 selectors over 18 layers load, and so do 3000
  // over a single layer.
  EXPECT_EQ(load(1000, 18), QV_E_BADFORMAT);
  EXPECT_EQ(load(3, 18), QV_S_OK);
  EXPECT_EQ(load(3000, 1), QV_S_OK);
}

// Each shows a switcher that follows a camera, which has the next selector.
TEST_F(SelNode, MayLeadToOthersInALongRow) {
  std::vector<CPointer<CCamera>> cameras(20'000);
  CPointer<CSelNode> top = selector;
  for (CPointer<CCamera>& camera : cameras) {
    (camera = MakeObject<CCamera>())->SubObject = std::exchange(top, MakeObject<CSelNode>());
    const auto switcher = MakeObject<CCameraSwitcher>();
    switcher->SelectedCamera = switcher->FollowCamera = camera;
    const auto shown = MakeObject<CNode>();
    shown->SubObject = switcher;
    ASSERT_EQ(top->AddChild(shown), QV_S_OK);
  }
  // The way down passes 20,000 selectors with several objects between each two, so calls nested
  // once per link would need a very deep stack. The lowest selector must still be reached, and a
  // evaluated once.
  ASSERT_EQ(top->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(std::ranges::count(evaluated, a.Get()), 1);
}

}  // namespace
}  // namespace QV
