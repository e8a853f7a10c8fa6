/*
 * Builds small trees of nodes and data objects and checks what the object base does with them:
 * sharing and release, searching, marking, cloning, copying, assigning and the numbering of
 * classes. Cloning works in two steps that share a PointerMap: CloneWithMap makes the copies and
 * records them by original, then RemapReferencesInTree leads plain links from originals to copies.
 * Parts are held by counted pointers, so the tests also watch who still holds an object.
 */
#include "engine/core/base.h"

#include <gtest/gtest.h>

#include "engine/core/class_factory.h"
#include "engine/core/records/group_data.h"
#include "engine/core/records/raw_data.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/core/spatial/node.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

// Children may be temporaries, as in nested calls: they live until the whole expression ends, and
// by then the new node has them as children. Failures are reported with EXPECT because ASSERT
// cannot be used in a function that returns a value.
CPointer<CNode> MakeNode(std::u16string name, std::initializer_list<CSpatial*> children = {}) {
  auto node = MakeObject<CNode>();
  node->Name = std::move(name);
  for (CSpatial* child : children) EXPECT_EQ(node->AddChild(child), QV_S_OK);
  return node;
}

TEST(ClassInfo, NumbersClassesByName) {
  static_assert(ClassIdFromName("CBase") == 0x0000000014229050);
  // Case does not count, so names that differ only in case share one number.
  static_assert(ClassIdFromName("cbASE") == 0x0000000014229050);
  static_assert(ClassIdFromName("CVersionData") == 0x05DD986D78B310C0);
  static_assert(ClassIdFromName("CTransitionKey") == 0xC1F20CADD7B210E0);
  static_assert(ClassIdFromName("X") == 16 && ClassIdFromName("") == 0);
  EXPECT_TRUE(CNode::Info.IsKindOf(CTamor::Info));
  EXPECT_FALSE(CTamor::Info.IsKindOf(CNode::Info));
}

TEST(Base, LivesAsLongAsItIsShared) {
  // Each listener reads the name during the notice, so the object must still be whole then. It
  // also removes itself while the object is going through its listeners, which must not keep the
  // other one from being told.
  struct Listener : CBaseListener {
    void OnDestroyed(CBase* object) override {
      name = object->Name;
      object->RemoveListener(this);
    }
    std::u16string name;
  } listener, other;
  auto first = MakeNode(u"node");
  first->AddListener(&listener);
  first->AddListener(&other);
  CPointer<CBase> second = first;
  EXPECT_EQ(first->References(), 2u);
  // One share is left in second, so no notice may come yet.
  first = nullptr;
  EXPECT_EQ(listener.name, u"");
  second = nullptr;
  EXPECT_EQ(listener.name, u"node");
  EXPECT_EQ(other.name, u"node");
}

// Each new record takes the chain so far as its next, so first ends up as the head of 500,000
// records. Cloning, saving, loading and releasing must not go one call deeper per record, or the
// stack could run out.
TEST(Base, ReleasesChainsOfAnyLength) {
  CPointer<CCustomData> first;
  for (int i = 0; i < 500'000; ++i) {
    const auto record = MakeObject<CRawData>();
    ASSERT_EQ(record->SetNextRecord(first), QV_S_OK);
    first = record;
  }
  CPointer<CBase> clone;
  PointerMap map;
  EXPECT_EQ(first->CloneWithMap(clone, map), QV_S_OK);
  // One entry for each record, so none was skipped or cloned twice.
  EXPECT_EQ(map.size(), 500'000u);
  const Bytes saved = SaveRoot(first);
  EXPECT_TRUE(LoadRoot<CRawData>(saved));
}

TEST(Base, FindsObjectsBelow) {
  const auto leaf = MakeNode(u"leaf"), twin = MakeNode(u"leaf");
  const auto root = MakeNode(u"root", {MakeNode(u"branch", {leaf}), twin});
  const auto data = MakeObject<CRawData>();
  data->Name = u"leaf";
  root->CustomData = data;

  // An empty query fits every object, and the search begins with the object itself.
  EXPECT_EQ(root->FindByName({}), root);
  EXPECT_EQ(root->FindByName({.Name = u"leaf"}), data);
  EXPECT_EQ(root->FindByName({.Name = u"leaf", .Class = &CSpatial::Info}), leaf);
  // Without KindOf the class must be exactly CSpatial, and the leaves are CNode.
  EXPECT_EQ(root->FindByName({.Name = u"leaf", .Class = &CSpatial::Info, .KindOf = false}), nullptr);
  EXPECT_EQ(root->FindByName({.Name = u"Leaf"}), nullptr);
  std::vector<CBase*> found;
  root->FindAllByName(found, {.Name = u"leaf"});
  // Custom data comes before children, and a branch is finished before the next child: leaf, two
  // levels down, precedes twin.
  EXPECT_EQ(found, (std::vector<CBase*>{data, leaf, twin}));

  twin->CustomID = 7;
  EXPECT_EQ(root->FindByNameWithCustomID(7, {.Name = u"leaf", .Class = &CNode::Info}), twin);
}

// Marking a found object also marks the owners on the way to it, here branch and root, but not the
// sibling. The result tells whether anything was found, so an empty set gives false.
TEST(Base, MarksObjectsAndTheirOwners) {
  const auto leaf = MakeNode(u"leaf"), other = MakeNode(u"other");
  const auto branch = MakeNode(u"branch", {leaf});
  const auto root = MakeNode(u"root", {branch, other});
  EXPECT_TRUE(root->MarkIfInIdSet({leaf->KestID}));
  EXPECT_TRUE(leaf->Marked && branch->Marked && !other->Marked);
  EXPECT_EQ(root->FindByName({.Name = u"other", .OnlyMarked = true}), nullptr);
  root->ClearMarked();
  EXPECT_FALSE(root->Marked || leaf->Marked);
  EXPECT_FALSE(root->MarkIfInIdSet({}));
}

TEST(Base, MeetsSharedObjectsOnceAndRingsWithoutEnd) {
  const auto shared = MakeObject<CRawData>();
  const auto a = MakeNode(u"a"), b = MakeNode(u"b");
  a->SubObject = shared;
  b->SubObject = shared;
  const auto root = MakeNode(u"root", {a, b});
  std::vector<CBase*> found;
  root->FindAllByName(found, {});
  // The root, a, b and the shared record, which counts once though two nodes own it.
  EXPECT_EQ(found.size(), 4u);
  EXPECT_TRUE(root->MarkIfInIdSet({shared->KestID}));
  // Visiting the shared record only once must not leave its second owner unmarked.
  EXPECT_TRUE(a->Marked && b->Marked);

  shared->NextRecord = shared;
  found.clear();
  root->FindAllByName(found, {});
  EXPECT_EQ(found.size(), 4u);
  // A record holds a share in its next one, so this ring would keep the record alive for good if
  // it were not opened.
  shared->NextRecord = nullptr;
}

TEST(Base, ClonesTreesWithTheirLinks) {
  const auto inside = MakeNode(u"inside"), outside = MakeNode(u"outside");
  const auto shared = MakeObject<CRawData>();
  inside->SubObject = shared;
  const auto group = MakeObject<CGroupData>();
  // Members are plain links: one leads to a node inside the cloned tree, the other to a node
  // outside it.
  group->Members = {inside, outside};
  const auto root = MakeNode(u"root", {inside});
  root->SubObject = shared;
  root->ExtraSubObject = CPointer<CBase>(group);

  CPointer<CBase> clone, again;
  PointerMap map;
  ASSERT_EQ(root->CloneWithMap(clone, map), QV_S_OK);
  // The map already has a copy of root, so that copy is handed out again and the result is
  // QV_S_FALSE.
  EXPECT_EQ(root->CloneWithMap(again, map), QV_S_FALSE);
  EXPECT_EQ(again, clone);
  const auto& copy = dynamic_cast<CNode&>(*clone);
  CSpatial* child = copy.GetChild(0);
  ASSERT_TRUE(child && child != inside);
  EXPECT_EQ(child->Parent, &copy);
  EXPECT_NE(copy.SubObject, shared);
  // The part shared by root and inside is cloned once, and the copies share it in the same way.
  EXPECT_EQ(copy.SubObject, child->SubObject);

  // Plain links still lead to the originals, until they are told.
  const auto& members = dynamic_cast<CGroupData&>(*copy.ExtraSubObject).Members;
  EXPECT_EQ(members[0], inside);
  EXPECT_EQ(CBase::RemapReferencesInTree(clone, map), QV_S_OK);
  EXPECT_EQ(members[0], child);
  // A member without an entry in the map keeps its link, and this is no failure for a group.
  EXPECT_EQ(members[1], outside);
  EXPECT_EQ(CBase::RemapReferencesInTree(nullptr, map), QV_S_OK);
}

TEST(Base, CopiesWithoutPartsAndAssignsThemShared) {
  const auto part = MakeObject<CRawData>(), old = MakeObject<CRawData>(), kept = MakeObject<CRawData>();
  const auto source = MakeNode(u"source", {MakeNode(u"child")});
  source->SubObject = part;
  source->Inherited = 5;
  CPointer<CBase> copy;
  ASSERT_EQ(source->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(copy->Name, u"source");
  EXPECT_EQ(dynamic_cast<CNode&>(*copy).Inherited, 5);
  // Plain values such as Inherited are copied, but children and parts are left out.
  EXPECT_FALSE(copy->HasContent());

  const auto target = MakeNode(u"target");
  target->SubObject = old;
  target->ExtraSubObject = CPointer<CBase>(kept);
  // AssignTo hands the parts it replaces to this list instead of dropping them at once, so they
  // live at least as long as the list holds them.
  ReleaseList released;
  ASSERT_EQ(source->AssignTo(target, released), QV_S_OK);
  EXPECT_EQ(target->Name, u"source");
  EXPECT_EQ(target->SubObject, part);
  // The source has no such part, so the target keeps its own.
  EXPECT_EQ(target->ExtraSubObject, kept);
  EXPECT_EQ(old->References(), 2u);  // here and in the release list
  EXPECT_EQ(source->AssignTo(part, released), QV_E_BADFORMAT);

  CPointer<CBase> clone;  // whose child is its own, though the target's still has its old parent
  PointerMap map;
  ASSERT_EQ(target->CloneWithMap(clone, map), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CNode&>(*clone).GetChild(0)->Parent, clone);
}

// While a WholeObjects scope lives, the wrappers treat a copy as part of copying a whole object
// and apply their own rules. Outside such a scope they copy like plain values.
TEST(Members, FollowRulesOfTheirOwnOnlyWithTheirObject) {
  struct Members {
    Unassigned<int32_t> unassigned = 1;
    Uncopied<int32_t, 1> uncopied;
    Renewed<std::vector<int32_t>> renewed;
    Personal<int32_t, 1> personal;

    std::vector<int32_t> Values() const {
      // An emptied vector reads as 1, which tells it apart from the 2 of the source and the 3 of
      // the target.
      return {unassigned, uncopied, renewed.empty() ? 1 : renewed[0], personal};
    }
  };
  Members source, target, alone;
  source.unassigned = source.uncopied = source.personal = 2;
  source.renewed = {2};
  target.unassigned = target.uncopied = target.personal = 3;
  target.renewed = {3};
  {
    const WholeObjects scope;
    // A new object takes only the unassigned value. The others start afresh: 1, empty and 1.
    EXPECT_EQ(Members(source).Values(), (std::vector{2, 1, 1, 1}));
    target = source;
    // Assignment is the other way round for the first two: unassigned keeps 3 and uncopied takes
    // 2. The vector is emptied, and personal keeps 3.
    EXPECT_EQ(target.Values(), (std::vector{3, 2, 1, 3}));
  }
  const Members& constant = source;
  const auto copy = constant.renewed;
  EXPECT_EQ(copy, std::vector{2});
  alone.unassigned = constant.unassigned;
  alone.uncopied = constant.uncopied;
  alone.renewed = constant.renewed;
  alone.personal = constant.personal;
  EXPECT_EQ(alone.Values(), (std::vector{2, 2, 2, 2}));

  const auto hull = MakeObject<CBoundingMesh>(), other = MakeObject<CBoundingMesh>();
  hull->IsHide = false;
  ReleaseList released;
  ASSERT_EQ(hull->AssignTo(other, released), QV_S_OK);
  // The false of hull does not pass over with the whole object, but it does when the member is
  // assigned by itself below.
  EXPECT_TRUE(other->IsHide);
  other->IsHide = hull->IsHide;
  EXPECT_FALSE(other->IsHide);
}

TEST(Base, RemapsAllLinksThoughOneFails) {
  const auto inside = MakeNode(u"inside"), outside = MakeNode(u"outside");
  const auto root = MakeNode(u"root", {inside});
  std::vector<CPointer<CBoundingMesh>> hulls;
  for (CSpatial* reference : {inside.Get(), outside.Get(), inside.Get()}) {
    hulls.push_back(MakeObject<CBoundingMesh>());
    hulls.back()->Reference = reference;
    ASSERT_EQ(root->AppendBoundingMesh(hulls.back()), QV_S_OK);
  }
  const auto copy = MakeNode(u"copy");
  // The second hull refers to outside, which has no entry in the map, so the call fails. The third
  // hull comes after it and must still be led to the copy.
  EXPECT_EQ(CBase::RemapReferencesInTree(root, {{inside, copy}}), QV_E_NOTFOUND);
  for (const size_t i : {0, 2}) EXPECT_EQ(hulls[i]->Reference, copy);
}

TEST(ClassInfo, KeepsTheFirstNameOfANumber) {
  RegisterClass<CNode>();
  // The number is taken by CSpatial already, so the second name is refused and the first one
  // stays.
  EXPECT_FALSE(RegisterClassId("cspatial", ClassIdFromName("cspatial")));
  EXPECT_STREQ(ClassRegistry().at(CSpatial::Info.id), "CSpatial");
  EXPECT_TRUE(RegisterClassId("CNobody", ClassIdFromName("CNobody")));
}

TEST(Node, CopiesItsSubtreeButForNodesOfOtherKinds) {
  const auto leaf = MakeNode(u"leaf"), other = MakeNode(u"other", {MakeNode(u"below")});
  const auto root = MakeNode(u"root", {other, MakeNode(u"middle", {leaf})});
  other->CustomID = 7;
  root->SubObject = MakeNode(u"part");
  CPointer<CNode> all, some;
  ASSERT_EQ(root->CopySubtree(all), QV_S_OK);
  // Nodes at all depths are copied, but the part in SubObject is not.
  EXPECT_TRUE(all->Children.size() == 2 && all->FindByName({.Name = u"below"}) && !all->SubObject);
  PointerMap map;
  ASSERT_EQ(root->CopySubtreeWithMap(map, some, 0), QV_S_OK);
  // Only nodes with the CustomID 0 are followed, so other is left out together with below. That
  // leaves root, middle and leaf.
  ASSERT_EQ(map.size(), 3u);
  EXPECT_EQ(static_cast<CNode*>(map.at(leaf))->Parent, some->GetChild(0));
  EXPECT_EQ(some->GetChild(0)->Parent, some);
  // The map still has the copy of root, so this call returns it and makes no new tree, even
  // without the restriction to one kind.
  ASSERT_EQ(root->CopySubtreeWithMap(map, all), QV_S_OK);
  EXPECT_EQ(all, some);
}

}  // namespace
}  // namespace QV
