/*
 * Tests how nodes, controls, materials and records may be linked, and that saving, loading,
 * cloning and editing refuse rings and runaway repetition while keeping valid links right. Small
 * builders such as Stack, Nest and MakeColumn make the shapes, and the tests ask IsStorable, a
 * stream or an operation whether it accepts them. Some links are written straight into fields, so
 * that a check meets a structure no operation has approved. Comparing the lists from ListBelow
 * before and after shows that a refused operation changed nothing.
 */
#include <gtest/gtest.h>

#include <ctime>
#include <functional>

#include "engine/audio/audio_instance.h"
#include "engine/controls/data/data_classes.h"
#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/morph/morph_classes.h"
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/core/records/lua_raw_data.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/geometry/geometry_classes.h"
#include "engine/geometry/particles.h"
#include "engine/scene/cameras/camera.h"
#include "engine/scene/environment/scene.h"
#include "engine/scene/materials/combined_materials.h"
#include "engine/scene/nodes/element_mask.h"
#include "engine/scene/nodes/node_lite.h"
#include "engine/scene/nodes/sprite_node.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"

// How objects of all families may hang together: in operations, in files and in copies.
namespace QV::Testing {
namespace {

class Hierarchy : public testing::Test {
 protected:
  Hierarchy() {
    RegisterCoreClasses();
    RegisterGeometryClasses();
    RegisterTransformClasses();
    RegisterDataControlClasses();
    RegisterMorphClasses();
  }
};

// So many levels of a list control, each of which lists the one below so many times.
template <typename List, typename Control>
CPointer<List> Stack(const CPointer<Control>& bottom, size_t levels, size_t width) {
  // Built from the bottom up, and each level lists one shared object `width` times. So 60 levels
  // of width 2 are only 60 lists, yet 2^60 paths lead down to the bottom. Zero levels give a null
  // pointer.
  CPointer<List> top;
  while (levels-- > 0) {
    const auto list = MakeObject<List>();
    if (top) list->ChannelList.assign(width, top);
    else list->ChannelList.assign(width, bottom);
    top = list;
  }
  return top;
}

// The same with clips, all of which play the level below.
template <typename ClipControl, typename Control>
CPointer<ClipControl> Nest(const CPointer<Control>& bottom, size_t levels, size_t clips, size_t listed = 1) {
  const auto top = Stack<ClipControl>(bottom, levels, listed);
  // Follows channel 0 down and ends where the cast fails, so the bottom must not be a ClipControl
  // itself or its clips would be replaced too.
  for (auto* control = top.Get(); control; control = dynamic_cast<ClipControl*>(control->GetChannel(0))) {
    control->Clips.resize(clips);
    // The remainder keeps each ClipID inside the channel list: with one channel all clips get 0,
    // with 140 channels and 140 clips each gets its own.
    for (size_t i = 0; i < clips; ++i) control->Clips[i].ClipID = static_cast<int32_t>(i % listed);
  }
  return top;
}

// Unlike in Stack, the channels are separate objects, so 300 channels really are 300 controls.
CPointer<CMorphWeightLayerControl> MakeExpression(size_t channels) {
  const auto layer = MakeObject<CMorphWeightLayerControl>();
  while (channels-- > 0) EXPECT_EQ(layer->AddChannel(MakeObject<CMorphWeightKeyControl>()), QV_S_OK);
  return layer;
}

TEST_F(Hierarchy, ATimelineLoadsHoweverOftenItReplaysItsSources) {
  const auto face = MakeObject<CMorphWeightClipControl>();
  for (int i = 0; i < 15; ++i) ASSERT_EQ(face->AddSource(MakeExpression(20), false), QV_S_OK);
  // Clips go round the 15 sources, so clip 17 plays source 2 and each source is replayed more than
  // 1,400 times.
  for (int32_t i = 0; i < 22'000; ++i) face->Clips.emplace_back().ClipID = i % 15;
  const auto data = MakeObject<CDataSwitcherControl>();
  const auto move = MakeMove({{0, 1}});
  const auto wide = Stack<CRTSLayerControl>(move, 1, 300);

  // The bare product of clips does not decide. Six levels of 100 clips give 10^12 ways down and
  // pass here, but the next test has the same nest refused below a selector. Three levels of 140
  // clips, 2,744,000 ways, pass even there.
  const CPointer<CControl> timelines[] = {
      Nest<CMorphWeightClipControl>(MakeExpression(300), 1, 200),
      face,
      Nest<CDataClipControl>(data, 4, 40),
      Nest<CDataClipControl>(data, 3, 140),
      Stack<CDataSelectorControl>(Nest<CDataClipControl>(data, 50, 40), 1, 1),
      Nest<CRTSClipControl>(move, 6, 100),
      Nest<CRTSClipControl>(move, 200, 1),
      Stack<CRTSSelectorControl>(Nest<CRTSClipControl>(wide, 1, 22'000), 1, 1),
      Stack<CRTSSelectorControl>(Nest<CRTSClipControl>(move, 3, 140), 1, 1),
      Stack<CRTSLayerControl>(move, 60, 1),
      Stack<CRTSLayerControl>(move, 2, 1000)};
  // The distance from the start of the array puts the index of the failing case into the message.
  for (const auto& timeline : timelines) EXPECT_TRUE(IsStorable(timeline)) << &timeline - timelines;

  // Old files list a source once for each of its clips.
  EXPECT_TRUE(LoadRoot<CControl>(SaveUnchecked(Nest<CRTSClipControl>(move, 4, 140, 140))));
}

TEST_F(Hierarchy, WhatMultipliesLayerUponLayerIsNeitherSavedNorLoaded) {
  const auto move = MakeMove({{0, 1}});
  // Two objects with 4,000,000 ways to the bottom. The cases below put 200 levels on top, each of
  // which multiplies or repeats that work.
  const auto shared = Stack<CRTSLayerControl>(move, 2, 2000);
  const auto repeating = Stack<CRTSSwitcherControl>(shared, 200, 1);
  // Sets every switcher to wrap; the loop ends at the layer control, where the cast gives null.
  for (auto* list = repeating.Get(); list; list = dynamic_cast<CRTSSwitcherControl*>(list->GetChannel(0)))
    list->Repeat = ERepeatType::RT_WRAP;

  const CPointer<CControl> controls[] = {
      Stack<CRTSLayerControl>(move, 60, 2),
      Stack<CRTSSelectorControl>(move, 60, 2),
      Nest<CRTSClipControl>(move, 60, 2),                                     // each blends two
      Stack<CRTSSelectorControl>(Nest<CRTSClipControl>(move, 6, 100), 1, 1),  // asks them all
      Nest<CRTSClipControl>(shared, 200, 1),                                  // each asks for the end
      repeating};
  for (const auto& control : controls) EXPECT_FALSE(IsStorable(control)) << &control - controls;
}

// A chain of `height` nodes, one child each, built from the bottom up and returned by its top. The
// height must be at least 1, since 0 would wrap around in the decrement.
CPointer<CNode> MakeColumn(size_t height) {
  auto top = MakeObject<CNode>();
  while (--height > 0) {
    const auto parent = MakeObject<CNode>();
    EXPECT_EQ(parent->AddChild(top), QV_S_OK);
    top = parent;
  }
  return top;
}

TEST_F(Hierarchy, ASaveFailsBeforeItWritesWhatWouldNotLoad) {
  // The greatest depth that may be stored: 4096 nodes pass, and 4097 are among the failures below.
  EXPECT_TRUE(IsStorable(MakeColumn(4096)));
  const auto ring = MakeObject<CNode>();
  ring->SubObject = ring;
  const auto particles = MakeObject<CParticles>();
  // Each of these calls succeeds, yet together they leave an object that a save must refuse.
  ASSERT_EQ(particles->SetSingleGeometryData(MakeObject<CGeometryData>()), QV_S_OK);
  ASSERT_EQ(particles->SetMaxQuantity(10), QV_S_OK);
  ASSERT_EQ(particles->AddGeometryData(MakeObject<CGeometryData>()), QV_S_OK);
  const auto hull = MakeObject<CBoundingMesh>();  // fails behind more bytes than a save holds back
  ASSERT_EQ(hull->XYZTriIndex.Set(4), QV_S_OK);
  hull->Name.resize(100'000);

  const auto expectFailure = [](CStream& stream) {
    // Four MiB leave ample room, so that a failure does not come from a full buffer. The count of
    // written bytes must stay at zero, not merely end early.
    Bytes bytes(1 << 22);
    uint64_t written = 0;
    CMemoryIo io(bytes, written);
    stream.SetIo(&io);
    EXPECT_TRUE(stream.Save(PARSE_ALL).Failed());
    EXPECT_EQ(written, 0u);
  };
  // The list holds owning pointers because nothing else keeps the column of 4097 nodes alive
  // during the loop.
  for (CBase* root : std::initializer_list<CPointer<CBase>>{ring, MakeColumn(4097), particles, hull}) {
    SCOPED_TRACE(root->StoredName());
    CStream stream;
    ASSERT_EQ(stream.AddRoot(root), QV_S_OK);
    expectFailure(stream);
    EXPECT_FALSE(IsStorable(root));
  }
  // Opens the ring again, or the node would go on holding a reference to itself.
  ring->SubObject = nullptr;

  CStream twice;
  // One record entered twice in the same stream must also fail before the first byte.
  twice.AddRecord(MakeObject<CRawData>());
  twice.AddRecord(twice.GetRecord(0));
  expectFailure(twice);
}

CPointer<CSpriteNode> MakeSprite() {
  // A sprite ready for AddChildSprite(x, 3): pivot 3 is filled by hand and hung below the holder
  // of the pivots.
  const auto sprite = MakeObject<CSpriteNode>();
  EXPECT_EQ(sprite->CreatePivotNodes(), QV_S_OK);
  (sprite->SubPivots[3] = MakeObject<CNode>())->SetParent(sprite->SubPivotHolder);
  return sprite;
}

// What an operation would change.
std::vector<CBase*> ListBelow(CBase& root) {
  std::vector<CBase*> objects;
  // The root itself comes first in the result. The pointers do not own, so the structure must
  // outlive the list.
  root.FindAllByName(objects, {});
  return objects;
}

TEST_F(Hierarchy, NoOperationPutsAnObjectBelowItself) {
  const auto top = MakeSprite(), sprite = MakeSprite();
  const auto node = MakeObject<CNode>();
  const auto selector = MakeObject<CSelNode>();
  const auto camera = MakeObject<CCamera>();
  const auto scene = MakeObject<CScene>();
  const auto sound = MakeObject<CAudioInstance>();
  const auto lite = MakeObject<CNodeLite>(), lower = MakeObject<CNodeLite>();
  const auto first = MakeMove({}), second = MakeMove({});
  const auto record = MakeObject<CRawData>(), next = MakeObject<CRawData>();
  // Elements of a braced list are evaluated from left to right, so each link can build on those
  // before it. The column of 1000 nodes goes in first and lies beside the path to the later parts.
  for (const Result built :
       {top->AddElement(MakeColumn(1000)), top->AddElement(node), top->AddChildSprite(sprite, 3),
        sprite->AddChildSprite(MakeSprite(), 3), node->AddChild(selector), node->AddChild(camera),
        node->AddChild(sound), selector->AddChild(MakeObject<CNode>()), sound->SetPlayedObject(scene),
        lite->AddChild(lower), first->SetNextControl(second), record->SetNextRecord(next)})
    ASSERT_EQ(built, QV_S_OK);
  const std::vector<CBase*> before = ListBelow(*top);

  // Each call would close a ring, directly or through a camera target, an attached object, a
  // played object or a record. All of them run before the first result is checked.
  const Result results[] = {
      node->AddChild(top),          node->InsertChild(0, top),       selector->AddChild(top),
      sprite->AddElement(top),      sprite->AddChildSprite(top, 3),  sprite->SpriteSelector->AddChild(top),
      camera->SetCameraTarget(top), camera->SetCameraTarget(camera), scene->SetAttachedObject(0, top),
      sound->SetPlayedObject(top),  lower->AddChild(lite),           second->SetNextControl(first),
      next->SetNextRecord(record),  record->SetNextRecord(record)};
  for (const Result& result : results) EXPECT_EQ(result, QV_E_INVALIDARG) << &result - results;
  for (CNode* parent : std::initializer_list<CNode*>{node, selector, sprite})
    EXPECT_FALSE(parent->ReplaceChild(0, top));
  EXPECT_EQ(ListBelow(*top), before);
  // A refused call must not leave a link back to the would-be parent either.
  EXPECT_FALSE(top->Parent || lite->Parent || second->NextControl || next->NextRecord);

  RegisterClasses<CCamera>();
  const auto tall = MakeObject<CNode>();
  // Children is set directly, and the copies get their links from loading or cloning. The camera
  // must still be found below the root, behind a column of 1000 nodes.
  tall->Children = {MakeColumn(1000), MakeObject<CCamera>()};
  for (const CPointer<CNode>& root : {SaveAndLoad(tall.Get()), CloneOf(*tall)})
    EXPECT_EQ(static_cast<CCamera*>(root->GetChild(1))->SetCameraTarget(root), QV_E_INVALIDARG);

  const auto script = MakeObject<CLuaRawData>();
  script->ExtraObjects.emplace_back(record);  // a link that no operation has seen
  EXPECT_EQ(record->SetNextRecord(script), QV_E_INVALIDARG);
}

// Assigning an object to one below it would hand the lower one a list that contains itself. The
// call must therefore fail before it copies a name, moves a link or puts anything on the release
// list.
template <typename T>
void ExpectNoAssignmentDownward(CPointer<T> upper, const std::function<void(T&, T*)>& hang) {
  const auto lower = MakeObject<T>();
  hang(*upper, lower);
  // Named only after hanging, so that a name on the lower object can come from nothing but a
  // partial assignment.
  upper->Name = u"upper";
  const std::vector<CBase*> before = ListBelow(*upper);
  ReleaseList released;
  EXPECT_EQ(upper->AssignTo(lower, released), QV_E_INVALIDARG) << T::Info.name;
  EXPECT_TRUE(ListBelow(*upper) == before && lower->Name.empty() && released.empty()) << T::Info.name;
}

TEST_F(Hierarchy, NothingIsAssignedToWhatHangsBelowIt) {
  const auto addChild = [](auto& upper, auto* lower) { EXPECT_EQ(upper.AddChild(lower), QV_S_OK); };
  ExpectNoAssignmentDownward<CNode>(new CNode, addChild);
  ExpectNoAssignmentDownward<CSelNode>(new CSelNode, addChild);
  ExpectNoAssignmentDownward<CNodeLite>(new CNodeLite, addChild);
  ExpectNoAssignmentDownward<CRTSLayerControl>(
      new CRTSLayerControl, [](auto& upper, auto* lower) { EXPECT_EQ(upper.AddChannel(lower), QV_S_OK); });
  // Here, and for the raw data, the link is a plain field write, so the check cannot rely on what
  // an operation recorded.
  ExpectNoAssignmentDownward<CMultiMaterial>(new CMultiMaterial,
                                             [](auto& upper, auto* lower) { upper.SubMaterials = {lower}; });
  ExpectNoAssignmentDownward<CRawData>(new CRawData,
                                       [](auto& upper, auto* lower) { upper.NextRecord = lower; });

  const auto sprite = MakeSprite();
  ExpectNoAssignmentDownward<CSpriteNode>(sprite, [](auto& upper, auto* lower) {
    EXPECT_TRUE(upper.AddChildSprite(lower, 3).Ok() && lower->CreatePivotNodes().Ok());
  });
  // The lower sprite must still have its own pivot in place after the refusal.
  EXPECT_TRUE(static_cast<CSpriteNode*>(sprite->GetChild(0))->PivotNode->Parent);
}

// Were all below searched each time, this would take minutes.
TEST_F(Hierarchy, GrowsInLinearTimeFromTheTopAndFromTheBottom) {
  constexpr size_t count = 50'000;
  // Measures processor time, not time on the wall. The nodes die inside the loop, so taking the
  // chains down is counted as well.
  const std::clock_t start = std::clock();
  for (const bool fromTop : {true, false}) {
    std::vector<CPointer<CNode>> nodes(count);
    for (CPointer<CNode>& node : nodes) node = MakeObject<CNode>();
    for (size_t step = 1; step < count; ++step) {
      // From the top, a single node joins an ever longer line of ancestors; from the bottom, a new
      // parent takes an ever taller chain. A check that walks only up or only down would be slow
      // in one of the two.
      const size_t index = fromTop ? step : count - step;
      ASSERT_EQ(nodes[index - 1]->AddChild(nodes[index]), QV_S_OK);
    }
    // Speed must not cost the check: the lowest node may still not take the highest.
    EXPECT_EQ(nodes.back()->AddChild(nodes.front()), QV_E_INVALIDARG);
  }
  EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
}

TEST_F(Hierarchy, AnObjectTakesAChainOfControlsWholeOrNotAtAll) {
  const auto node = MakeObject<CNode>();
  const auto a = MakeMove({}), b = MakeMove({}), c = MakeMove({}), d = MakeMove({{0, 7}});
  ASSERT_TRUE(a->SetNextControl(b).Ok() && c->SetNextControl(d).Ok());
  ASSERT_EQ(node->AddControl(c), QV_S_OK);
  // Puts the whole chain a, b in front of c, which makes the order a, b, c, d.
  ASSERT_EQ(node->InsertControlBefore(c, a), QV_S_OK);
  EXPECT_EQ(ListBelow(*node), (std::vector<CBase*>{node, a, b, c, d}));
  // Only a and c were passed in, but the controls behind them must know their object too.
  EXPECT_TRUE(b->Object == node && d->Object == node);
  ASSERT_EQ(node->UpdateControls(0), QV_S_OK);
  // The 7 comes from d, the last in the chain, so the update ran through to the end.
  EXPECT_EQ(node->Local.Translate.x, 7);

  const auto material = MakeObject<CStandardMaterial>();
  const auto fade = MakeObject<CMaterialAttributeControl>();
  ASSERT_EQ(fade->SetNextControl(MakeMove({})), QV_S_OK);  // which needs a place in the scene
  // The first control alone would fit a material. The second does not, and then the first must not
  // stay attached.
  EXPECT_EQ(material->AddControl(fade), QV_E_BADFORMAT);
  EXPECT_FALSE(material->Controls || fade->Object);
}

template <typename T>
CPointer<T> CloneWith(PointerMap& map, const CPointer<T>& object) {
  // The map carries the pairs of source and copy from one call to the next, so parts cloned
  // earlier are found again, not cloned twice.
  CPointer<CBase> clone;
  EXPECT_EQ(object->CloneWithMap(clone, map), QV_S_OK);
  return static_cast<T*>(clone.Get());
}

TEST_F(Hierarchy, APartThatWasClonedEarlierGetsItsNewOwners) {
  const auto node = MakeObject<CNode>(), child = MakeObject<CNode>();
  const auto first = MakeObject<CRTSClipControl>(), second = MakeObject<CRTSClipControl>();
  const auto source = MakeMove({{0, 1}});
  for (const Result built : {node->AddChild(child), node->AddControl(first), node->AddControl(second),
                             first->AddSource(source, false), second->AddSource(source, false)})
    ASSERT_EQ(built, QV_S_OK);

  PointerMap map;
  // Parts come before their owners, and the second control before the first. When the node is
  // cloned last, it has to claim copies that already exist.
  const auto childCopy = CloneWith(map, child);
  const auto secondCopy = CloneWith(map, second), firstCopy = CloneWith(map, first);
  const auto nodeCopy = CloneWith(map, node);
  CControl* sourceCopy = firstCopy->GetChannel(0);
  EXPECT_EQ(childCopy->Parent.Get(), nodeCopy.Get());
  for (CControl* control : std::initializer_list<CControl*>{firstCopy, secondCopy, sourceCopy})
    EXPECT_EQ(control->Object.Get(), nodeCopy.Get());
  // The shared source is cloned with the second control and found in the map for the first, so its
  // owners stand in the order of cloning.
  EXPECT_EQ(std::vector<CControl*>(sourceCopy->ParentObject.begin(), sourceCopy->ParentObject.end()),
            (std::vector<CControl*>{secondCopy, firstCopy}));
  // Cloning must not enter the copies as owners of the original source.
  EXPECT_EQ(source->ParentObject.size(), 2u);
}

TEST_F(Hierarchy, ACopiedSubtreeHasItsChildrenInTheirPlaces) {
  const auto sprite = MakeSprite(), child = MakeSprite();
  const auto shown = MakeObject<CNode>(), mask = CPointer<CNode>(new CElementMask), other = CopyOf(*mask);
  ReleaseList released;
  for (const Result built :
       {sprite->AddChildSprite(child, 3), sprite->AddElement(other), sprite->AddElement(mask),
        mask->AddChild(new CNode), mask->AssignTo(other, released)})
    ASSERT_EQ(built, QV_S_OK);
  // One node in two slots: the selector holds it in 7 and notes 9 as a reference to 7, as the map
  // at the end shows.
  ASSERT_TRUE(sprite->SpriteSelector->ReplaceChild(7, shown) &&
              sprite->SpriteSelector->ReplaceChild(9, shown));

  PointerMap map;
  CPointer<CNode> top;
  ASSERT_EQ(sprite->CopySubtreeWithMap(map, top), QV_S_OK);
  // Exactly one copy for each object, with nothing left out and nothing copied twice.
  ASSERT_EQ(map.size(), ListBelow(*sprite).size());
  for (const auto& [source, copy] : map) {
    const CSpatial* parent = static_cast<const CSpatial*>(source)->Parent;
    // The parent of a copy is the copy of the parent. A parent missing from the map would make
    // at() throw, and only the top has none.
    EXPECT_EQ(static_cast<CSpatial*>(copy)->Parent.Get(), parent ? map.at(parent) : nullptr);
  }
  const auto& copy = static_cast<CSpriteNode&>(*top);
  EXPECT_EQ(copy.GetChild(0), map.at(child));
  // The link back to the previous sprite must lead into the copy, not to the source.
  EXPECT_EQ(static_cast<CSpriteNode*>(map.at(child))->PreviousSprite.Get(), &copy);
  EXPECT_EQ(copy.SpriteSelector->GetChild(7), map.at(shown));
  EXPECT_EQ(copy.SpriteSelector->ReferenceMapInfo, (std::map<uint32_t, int32_t>{{9, 7}}));
  for (CNode* sharing : {mask, other})
    EXPECT_EQ(static_cast<CNode*>(map.at(sharing))->GetChild(0), map.at(mask->GetChild(0)));
}

}  // namespace
}  // namespace QV::Testing
