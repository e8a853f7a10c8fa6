/*
 * Builds small graphs of masks, light nodes and object lists, then saves, clones, assigns or
 * resolves them and checks which pointers lead where. Two relations are kept apart throughout: who
 * holds a child, and whom the child names as its Parent. The fixtures hold pointers of their own
 * to the nodes, so a node outlives its owner and its Parent can still be read afterwards. The
 * classes have to be registered before anything is loaded.
 */
#include <gtest/gtest.h>

#include "engine/core/core_classes.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/nodes/element_mask.h"
#include "engine/scene/nodes/node_lite.h"
#include "engine/scene/nodes/object_list.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

CPointer<CNode> MakeNode(std::u16string name) {
  auto node = MakeObject<CNode>();
  node->Name = std::move(name);
  return node;
}

// The mask refers to a, b and an empty place by number, but has only a as a child. The tests rely
// on this difference: what is reached through Children is treated differently from what Value
// alone refers to.
class ElementMask : public testing::Test {
 protected:
  ElementMask() {
    mask->Value[7] = a;
    mask->Value[3] = b;
    mask->Value[5] = nullptr;
    EXPECT_EQ(mask->AddChild(a), QV_S_OK);
  }

  const CPointer<CNode> a = MakeNode(u"a"), b = MakeNode(u"b");
  CPointer<CElementMask> mask = MakeObject<CElementMask>();
};

TEST_F(ElementMask, StoresItsNodesByNumber) {
  const Bytes saved = SaveRoot(mask);
  ByteWriter level;
  // Three entries follow in rising order of their numbers, not in the order in which the fixture
  // set them: 3 with b, 5 with a zero identifier for the empty place, 7 with a.
  level << 1 << 0 << 3 << 3 << b->KestID << 5 << uint64_t{0} << 7 << a->KestID;
  const auto& bytes = level.bytes;
  EXPECT_NE(std::search(saved.begin(), saved.end(), bytes.begin(), bytes.end()), saved.end());

  RegisterSceneObjectClasses();
  const auto loaded = SaveAndLoad(mask.Get());
  ASSERT_TRUE(loaded);
  ASSERT_EQ(loaded->Value.size(), 3u);
  // The number and the child list have to lead to the same loaded object, not to two copies of a.
  EXPECT_EQ(loaded->Value[7], loaded->GetChild(0));
  EXPECT_FALSE(loaded->Value[3]);  // which the file doesn't have
}

TEST_F(ElementMask, IsClonedWithoutChildren) {
  CPointer<CBase> clone;
  PointerMap map;
  // Cloning b first puts it into the map, which the remapping below needs.
  ASSERT_EQ(b->CloneWithMap(clone, map), QV_S_OK);
  const CPointer<CBase> bClone = clone;
  ASSERT_EQ(mask->CloneWithMap(clone, map), QV_S_OK);
  auto& copy = dynamic_cast<CElementMask&>(*clone);
  EXPECT_TRUE(copy.Children.empty());
  // Cloning alone leaves the references at the originals. The remapping then exchanges those that
  // the map knows: b becomes bClone, while a, which was not cloned along with the mask, stays.
  EXPECT_EQ(copy.Value[3], b);
  ASSERT_EQ(CBase::RemapReferencesInTree(&copy, map), QV_S_OK);
  EXPECT_EQ(copy.Value[3], bClone);
  EXPECT_EQ(copy.Value[7], a);
}

TEST_F(ElementMask, IsNoParentOfAChildThatAnotherOwnerHadCloned) {
  const auto camera = MakeObject<CCamera>();
  // The camera reaches a directly and also through the mask. Its clone gets a new target, and
  // since the mask's clone takes no children, that target must not name a parent.
  camera->Target = a;
  camera->SubObject = mask;
  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(camera->CloneWithMap(clone, map), QV_S_OK);
  EXPECT_NE(dynamic_cast<CCamera&>(*clone).Target, a);
  EXPECT_FALSE(dynamic_cast<CCamera&>(*clone).Target->Parent);
}

// After the assignment both masks hold a, but a can name one Parent and keeps the first mask. The
// target's former child is let go.
TEST_F(ElementMask, SharesItsChildrenWhenAssigned) {
  const auto target = MakeObject<CElementMask>();
  const auto former = MakeNode(u"former");
  ASSERT_EQ(target->AddChild(former), QV_S_OK);
  ReleaseList released;
  ASSERT_EQ(mask->AssignTo(target, released), QV_S_OK);
  EXPECT_FALSE(former->Parent);
  EXPECT_EQ(target->Value, mask->Value);
  EXPECT_EQ(target->GetChild(0), a);
  EXPECT_EQ(mask->GetChild(0), a);
  const auto third = MakeObject<CElementMask>();
  ASSERT_EQ(mask->AssignTo(third, released), QV_S_OK);
  // The third mask gives a up without being its Parent, so a must go on naming the first one.
  EXPECT_EQ(third->ReplaceChild(0, former), a);
  EXPECT_EQ(a->Parent, mask);
  {
    // A file has to keep the sharing too: both loaded masks list the same child object. The list
    // also holds the mask, so it has to be gone at the end of this block, before the mask is
    // dropped below.
    RegisterCoreClasses();
    RegisterSceneObjectClasses();
    const auto both = MakeObject<CObjectList>();
    both->Elements = {mask, target};
    const auto loaded = SaveAndLoad(both.Get());
    const auto &first = dynamic_cast<CNode&>(*loaded->Elements[0]),
               &second = dynamic_cast<CNode&>(*loaded->Elements[1]);
    ASSERT_EQ(first.Children.size(), 1u);
    EXPECT_EQ(first.Children, second.Children);
  }
  mask = nullptr;
  // The Parent is cleared with the mask it names, although the target still holds the child.
  EXPECT_FALSE(a->Parent);
  EXPECT_EQ(target->GetChild(0), a);
}

// Each reference is looked up by the name of its node below the root. The root has another node
// called a, which takes place 7; it has no b, so place 3 becomes empty, as place 5 was.
TEST_F(ElementMask, FindsItsNodesByName) {
  const auto root = MakeNode(u"root"), other = MakeNode(u"a");
  ASSERT_EQ(root->AddChild(other), QV_S_OK);
  EXPECT_EQ(mask->ResolveNames(root), QV_S_OK);
  EXPECT_EQ(mask->Value[7], other);
  EXPECT_FALSE(mask->Value[3] || mask->Value[5]);
}

TEST_F(ElementMask, KeepsItsNodesWhereNamesAreNotResolved) {
  const auto list = MakeObject<CObjectList>();
  list->Elements = {mask};
  const auto switcher = MakeObject<CCameraSwitcher>();
  switcher->OwnCamera = switcher->SubObject = mask;
  const auto light = MakeObject<CImageLight>();
  light->AttachedObject = light->SubObject = mask;
  light->BoundingMeshes = MakeObject<CBoundingMesh>();
  light->BoundingMeshes->Reference = a;
  // None of these owners passes the call on to the mask. The root given here has no node called a,
  // so a mask that was asked would lose its entry at 7.
  for (CBase* owner : std::initializer_list<CBase*>{list, switcher, light}) {
    EXPECT_EQ(owner->ResolveNames(MakeNode(u"root")), QV_S_OK);
    EXPECT_EQ(mask->Value[7], a);
  }
}

// A tree of four: the root has two children, and the second of them has the named leaf. The leaf's
// name tells the loaded and copied trees apart from ones with their branches mixed up.
class NodeLite : public testing::Test {
 protected:
  NodeLite() {
    EXPECT_EQ(root->AddChild(first), QV_S_OK);
    EXPECT_EQ(root->AddChild(second), QV_S_OK);
    EXPECT_EQ(second->AddChild(leaf), QV_S_OK);
    leaf->Name = u"leaf";
  }

  // The leaf below the second child, reached through nodes that name their parents.
  static void ExpectTree(CNodeLite* top) {
    // A failed ASSERT leaves this function but not the test that called it.
    ASSERT_EQ(top->Children.size(), 2u);
    EXPECT_EQ(top->Children[0]->Parent, top);
    ASSERT_EQ(top->Children[1]->Children.size(), 1u);
    EXPECT_EQ(top->Children[1]->Children[0]->Name, u"leaf");
    EXPECT_EQ(top->Children[1]->Children[0]->Parent, top->Children[1]);
  }

  CPointer<CNodeLite> root = MakeObject<CNodeLite>();
  const CPointer<CNodeLite> first = MakeObject<CNodeLite>(), second = MakeObject<CNodeLite>(),
                            leaf = MakeObject<CNodeLite>();
};

// An empty child is passed over without an error. The leaf is refused because it already hangs
// below the second child, and it can't be removed here because the root is not its direct parent.
TEST_F(NodeLite, KeepsItsChildren) {
  EXPECT_EQ(root->AddChild(nullptr), QV_S_FALSE);
  EXPECT_EQ(root->AddChild(leaf), QV_E_INVALIDARG);
  EXPECT_EQ(root->RemoveChild(leaf), QV_E_INVALIDARG);
  EXPECT_EQ(root->RemoveChild(first), QV_S_OK);
  EXPECT_FALSE(first->Parent);
  root = nullptr;
  EXPECT_FALSE(second->Parent);
}

TEST_F(NodeLite, IsLoadedClonedAndCopiedAsATree) {
  RegisterSceneObjectClasses();
  const auto loaded = SaveAndLoad(root.Get());
  ASSERT_TRUE(loaded);
  ExpectTree(loaded);

  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(root->CloneWithMap(clone, map), QV_S_OK);
  ExpectTree(dynamic_cast<CNodeLite*>(clone.Get()));

  CPointer<CNodeLite> copy, again;
  // Emptied, so that the four entries counted below are those of this copy: the root, its two
  // children and the leaf. The second call finds the root in the map and gives back the same copy.
  map.clear();
  EXPECT_EQ(root->CopySubtreeWithMap(map, copy), QV_S_OK);
  EXPECT_EQ(map.size(), 4u);
  ExpectTree(copy);
  EXPECT_EQ(root->CopySubtreeWithMap(map, again), QV_S_OK);
  EXPECT_EQ(again, copy);
}

TEST_F(NodeLite, HandsItsChildrenOverWhenAssigned) {
  const auto target = MakeObject<CNodeLite>(), former = MakeObject<CNodeLite>();
  ASSERT_EQ(target->AddChild(former), QV_S_OK);
  ReleaseList released;
  // Assigning a node to itself must leave its children alone, or the next line would have none to
  // hand over. It also releases nothing, since the list holds a single entry in the end.
  EXPECT_EQ(root->AssignTo(root, released), QV_S_OK);
  EXPECT_EQ(root->AssignTo(target, released), QV_S_OK);
  ExpectTree(target);
  EXPECT_TRUE(root->Children.empty());
  EXPECT_FALSE(former->Parent);
  // The child that was displaced goes into the list, which keeps it until the caller is done.
  ASSERT_EQ(released.size(), 1u);
  EXPECT_EQ(released[0].Object(), former);
}

TEST(ObjectList, KeepsEmptyPlaces) {
  RegisterSceneObjectClasses();
  const auto list = MakeObject<CObjectList>();
  const auto node = MakeObject<CNodeLite>();
  // The same node stands at both ends with an empty place between them. After loading or cloning,
  // there must still be three places, with one new object at the first and the last.
  list->Elements = {node, nullptr, node};
  const auto loaded = SaveAndLoad(list.Get());
  CPointer<CBase> clone, copy;
  PointerMap map;
  ASSERT_EQ(list->CloneWithMap(clone, map), QV_S_OK);
  for (const auto* other : {loaded.Get(), dynamic_cast<CObjectList*>(clone.Get())}) {
    ASSERT_TRUE(other);
    ASSERT_EQ(other->Elements.size(), 3u);
    EXPECT_TRUE(other->Elements[0]);
    EXPECT_NE(other->Elements[0], node);
    EXPECT_FALSE(other->Elements[1]);
    EXPECT_EQ(other->Elements[2], other->Elements[0]);
  }
  // CreateCopy makes an object without the elements, unlike CloneWithMap above.
  ASSERT_EQ(list->CreateCopy(copy), QV_S_OK);
  EXPECT_FALSE(copy->HasContent());
}

}  // namespace
}  // namespace QV
