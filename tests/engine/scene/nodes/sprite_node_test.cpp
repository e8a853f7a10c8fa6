/*
 * Tests a sprite made of pivot nodes, elements and child sprites that hang from numbered
 * sub-pivots. One helper checks the complete set of links, and the tests call it after saving,
 * cloning, assigning and editing, so each of these has to restore the same hierarchy. A child
 * sprite is listed by the sprite above it but has a sub-pivot as its Parent, so both links have to
 * change together. Other tests cover the order of walks and files in which one node has several
 * places.
 */
#include "engine/scene/nodes/sprite_node.h"

#include <gtest/gtest.h>

#include <utility>

#include "engine/core/core_classes.h"
#include "engine/scene/scene_classes.h"
#include "engine/scene/shapes/shape_instance.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;

// The order matters: the sub-pivots are set before CreatePivotNodes links them below their holder,
// and the child can only be added at a number that exists, here 2.
class SpriteNode : public testing::Test {
 protected:
  SpriteNode() {
    RegisterCoreClasses();
    RegisterSceneObjectClasses();
    for (const uint32_t number : {1, 2}) sprite->SubPivots[number] = MakeObject<CNode>();
    EXPECT_EQ(sprite->CreatePivotNodes(), QV_S_OK);
    EXPECT_EQ(sprite->AddChildSprite(child, 2), QV_S_OK);
    EXPECT_EQ(sprite->AddElement(element), QV_S_OK);
  }

  // The chain goes from the sprite to PivotNode, then SubPivotHolder, which has the selector and
  // the sub-pivots. Elements hang directly from the sprite. The child sprite names sub-pivot 2 as
  // its Parent and the sprite as its PreviousSprite.
  static void ExpectHierarchy(CSpriteNode* top) {
    ASSERT_TRUE(top);
    ASSERT_TRUE(top->PivotNode && top->SubPivotHolder && top->SpriteSelector);
    EXPECT_EQ(top->PivotNode->Parent, top);
    EXPECT_EQ(top->SubPivotHolder->Parent, top->PivotNode);
    EXPECT_EQ(top->SpriteSelector->Parent, top->SubPivotHolder);
    ASSERT_EQ(top->SubPivots.size(), 2u);
    EXPECT_EQ(top->SubPivots[1]->Parent, top->SubPivotHolder);
    ASSERT_EQ(top->Elements.size(), 1u);
    EXPECT_EQ(top->Elements[0]->Parent, top);
    ASSERT_EQ(top->Children.size(), 1u);
    const auto* below = dynamic_cast<CSpriteNode*>(top->GetChild(0));
    ASSERT_TRUE(below);
    EXPECT_EQ(below->Parent, top->SubPivots[2]);
    EXPECT_EQ(below->PreviousSprite, top);
    EXPECT_EQ(below->AttachingSubPivotID, 2u);
  }

  CPointer<CSpriteNode> sprite = MakeObject<CSpriteNode>();
  const CPointer<CSpriteNode> child = MakeObject<CSpriteNode>();
  const CPointer<CShapeInstance> element = MakeObject<CShapeInstance>();
};

TEST_F(SpriteNode, KeepsItsHierarchy) {
  ExpectHierarchy(sprite);
  ExpectHierarchy(SaveAndLoad(sprite.Get()));
  CPointer<CBase> clone, copy;
  PointerMap map;
  ASSERT_EQ(sprite->CloneWithMap(clone, map), QV_S_OK);
  ExpectHierarchy(dynamic_cast<CSpriteNode*>(clone.Get()));
  ASSERT_EQ(sprite->CreateCopy(copy), QV_S_OK);
  EXPECT_FALSE(copy->HasContent());
  // Dropping the empty copy must not cut any links of the sprite it was made from.
  copy = nullptr;
  ExpectHierarchy(sprite);

  // Held here so that the pivot outlives the sprite and its Parent can still be read. The fixture
  // does the same for the element and the child.
  const CPointer<CSpatial> pivot = sprite->PivotNode.Get();
  sprite = nullptr;
  EXPECT_FALSE(pivot->Parent || element->Parent || child->Parent || child->PreviousSprite);
}

TEST_F(SpriteNode, IsStoredInThisOrder) {
  ByteWriter level;
  // After the two numbers that open the level come the sub-pivot's number 5, three empty
  // references, one sub-pivot 7 without a node and one empty element. The empty element still
  // counts as a place.
  level << 1 << 0 << 5 << uint64_t{0} << uint64_t{0} << uint64_t{0} << 1 << 7 << uint64_t{0} << 1
        << uint64_t{0};
  const auto loaded = LoadLevel<CSpriteNode>(44, level);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->AttachingSubPivotID, 5u);
  EXPECT_TRUE(loaded->SubPivots.contains(7));
  EXPECT_EQ(loaded->Elements.size(), 1u);
}

TEST_F(SpriteNode, HandsEverythingOverWhenAssigned) {
  const auto target = MakeObject<CSpriteNode>(), former = MakeObject<CSpriteNode>();
  // Gives the target parts of its own, under a number that the source doesn't use. The assignment
  // has to replace them all and detach the former child.
  target->SubPivots[5] = MakeObject<CNode>();
  ASSERT_EQ(target->CreatePivotNodes(), QV_S_OK);
  ASSERT_EQ(target->AddChildSprite(former, 5), QV_S_OK);
  ReleaseList released;
  ASSERT_EQ(sprite->AssignTo(target, released), QV_S_OK);
  EXPECT_FALSE(sprite->HasContent());
  // Dropped before the check: a part that still named the old sprite would show up in the
  // hierarchy below.
  sprite = nullptr;
  ExpectHierarchy(target);
  EXPECT_EQ(target->GetChild(0), child);
  EXPECT_FALSE(former->Parent || former->PreviousSprite);

  // Assigning to a sprite that hangs somewhere changes its contents but not its place. The child
  // stays at sub-pivot 2 of the target, although former was attached at 5.
  ASSERT_EQ(former->AssignTo(child, released), QV_S_OK);
  ExpectHierarchy(target);
}

TEST_F(SpriteNode, TakesSpritesAtItsSubPivots) {
  const auto other = MakeObject<CSpriteNode>();
  const auto node = MakeObject<CNode>();
  // The refusals come first, and the hierarchy is checked after them: a plain node is no sprite,
  // there is no sub-pivot 3, child is attached already, other isn't attached at all, and there is
  // no child at place 1.
  EXPECT_EQ(sprite->AddChild(node), QV_S_FALSE);
  EXPECT_EQ(sprite->InsertChild(0, node), QV_S_FALSE);
  EXPECT_EQ(sprite->AddChildSprite(other, 3), QV_E_INVALIDARG);
  EXPECT_EQ(sprite->AddChildSprite(child, 1), QV_E_BADFORMAT);
  EXPECT_EQ(sprite->RemoveChild(other), QV_E_BADFORMAT);
  EXPECT_FALSE(sprite->ReplaceChild(0, node));
  EXPECT_FALSE(sprite->ReplaceChild(1, other));
  ExpectHierarchy(sprite);

  // Inserting at place 0 moves child to place 1; once other is removed, child is back at 0 for the
  // replacement below.
  EXPECT_EQ(sprite->InsertChildSprite(0, other, 1), QV_S_OK);
  EXPECT_EQ(sprite->GetChild(0), other);
  EXPECT_EQ(sprite->RemoveChild(other), QV_S_OK);
  // The replacement takes over the sub-pivot as well, so other is now at 2 and passes the same
  // check as child did.
  EXPECT_EQ(sprite->ReplaceChild(0, other), child);
  EXPECT_FALSE(child->Parent || child->PreviousSprite);
  ExpectHierarchy(sprite);
  sprite->RemoveAllChildren();
  EXPECT_FALSE(other->Parent || other->PreviousSprite);

  EXPECT_EQ(sprite->AddElement(element), QV_E_INVALIDARG);
  // PivotNode names the sprite as its Parent just as an element does, but it isn't in the list of
  // elements, so it must not be detached.
  EXPECT_EQ(sprite->RemoveElement(sprite->PivotNode), QV_S_FALSE);
  EXPECT_EQ(sprite->PivotNode->Parent, sprite);
  EXPECT_EQ(sprite->RemoveElement(element), QV_S_OK);
  EXPECT_FALSE(element->Parent);
}

TEST_F(SpriteNode, PassesWalksOnToAllItsParts) {
  std::vector<CSpatial*> objects;
  ASSERT_EQ(sprite->CollectObjects(objects), QV_S_OK);
  // The sprite comes first, then its elements, then the pivots from the top down. The sub-pivots
  // follow in the order of their numbers, and the child comes after sub-pivot 2, from which it
  // hangs.
  const std::vector<CSpatial*> expected{sprite,
                                        element,
                                        sprite->PivotNode,
                                        sprite->SubPivotHolder,
                                        sprite->SpriteSelector,
                                        sprite->SubPivots[1],
                                        sprite->SubPivots[2],
                                        child};
  EXPECT_EQ(objects, expected);

  // Only the element is given a box, so the sprite's bound has to come out equal to it.
  element->WorldBound.SetFromMinMax({0, 0, 0}, {1, 1, 1});
  ASSERT_EQ(sprite->ComputeBoundingBox(), QV_S_OK);
  EXPECT_EQ(sprite->WorldBound, element->WorldBound);
}

// A file can give a node two places in the hierarchy: it must not come to hang below itself.
TEST_F(SpriteNode, SurvivesNodesThatHangBelowThemselves) {
  // Now the same node is both the pivot and the holder that belongs below it, so linking the two
  // without a check would make it its own parent. The old holder is kept alive here.
  const auto holder = std::exchange(sprite->SubPivotHolder, sprite->PivotNode);
  const auto inner = MakeObject<CNode>();
  sprite->PivotNode->Children.push_back(inner.Get());
  // The inner node is a child of the pivot and a sub-pivot too, which gives it two places.
  sprite->SubPivots[1] = inner.Get();
  const auto loaded = SaveAndLoad(sprite.Get());
  ASSERT_TRUE(loaded);
  for (auto& [number, node] : loaded->SubPivots) {
    size_t steps = 0;
    // Follows the parents up to the top. In a ring this would not end, so the walk is limited to
    // fewer than ten steps.
    for (const CSpatial* place = node; place; place = place->Parent) ASSERT_LT(++steps, 10u);
  }
}

TEST_F(SpriteNode, KeepsTheSubPivotsOfAHolderThatIsLoadedFirst) {
  // The holder lists the sub-pivots as its own children, and the root leads to it without going
  // through the sprite. The sprite must still find both sub-pivots linked below the holder after
  // loading.
  sprite->SubPivotHolder->Children = {sprite->SubPivots[1], sprite->SubPivots[2]};
  const auto root = MakeObject<CNode>();
  root->SubObject = sprite->SubPivotHolder;
  ASSERT_EQ(root->AddChild(sprite), QV_S_OK);
  const auto loaded = SaveAndLoad(root.Get());
  ExpectHierarchy(dynamic_cast<CSpriteNode*>(loaded->GetChild(0)));
}

TEST_F(SpriteNode, KeepsASubPivotUnderAllItsNumbers) {
  // Both numbers now lead to one node. After loading there must still be two entries with one
  // object between them, and the child has to hang from it.
  sprite->SubPivots[1] = sprite->SubPivots[2];
  const auto loaded = SaveAndLoad(sprite.Get());
  ExpectHierarchy(loaded);
  EXPECT_EQ(loaded->SubPivots[1], loaded->SubPivots[2]);
}

TEST_F(SpriteNode, EnumeratesItsPartsAsTheyMoveWithEachOther) {
  // Notes each object with the depth at which it is visited. Empty places are skipped, so they
  // don't appear in the expected list.
  struct : CSubObjectVisitor {
    std::vector<std::pair<int, CBase*>> shown;
    int level = 0;
    void Visit(CBase* object, bool) override {
      if (object) shown.emplace_back(level, object);
    }
    void OpenLevel() override { ++level; }
    void CloseLevel() override { --level; }
  } visitor;
  sprite->SubObject = MakeObject<CNode>();
  sprite->EnumerateSubObjects(visitor);
  // The depth follows the links between the parts: the child is at 3, right after sub-pivot 2,
  // which is at 2. The sub-pivots come with the higher number first here, unlike in the collected
  // list above, and the sprite itself isn't visited.
  const decltype(visitor.shown) expected{{0, sprite->PivotNode},
                                         {1, sprite->SubPivotHolder},
                                         {2, sprite->SpriteSelector},
                                         {2, sprite->SubPivots[2]},
                                         {3, child},
                                         {2, sprite->SubPivots[1]},
                                         {0, element},
                                         {0, sprite->SubObject}};
  EXPECT_EQ(visitor.shown, expected);
}

}  // namespace
}  // namespace QV
