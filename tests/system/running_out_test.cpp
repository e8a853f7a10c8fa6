/*
 * Cuts loads and scene operations short and checks that the objects they leave can still be saved,
 * loaded and evaluated. A load is stopped by a record of an unknown class or, like the operations,
 * by a lack of memory. For the latter a test sets allocationsLeft, and refusalsLeft where the
 * shortage should pass again, runs one call, and lifts the limits before it looks at the result,
 * since looking allocates too. It then grants more and starts over until the call has enough.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <new>

#include "base/files.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/image/animated_image.h"
#include "engine/image/image.h"
#include "engine/scene/environment/light.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/nodes/node_lite.h"
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/nodes/sprite_node.h"
#include "plugins/repacker/engine_classes.h"
#include "tests/engine/controls/scene.h"
#include "tests/libs/blockstore/temporary_folder.h"
#include "tests/system/allocations.h"
#include "tests/system/host.h"
#include "tests/system/playing.h"
#include "tests/system/stored_records.h"

// What doesn't come to its end leaves objects that can be used.
namespace QV::Testing {
namespace {

// An empty save passes as it is, but one with bytes has to load again without an error. The
// evaluation's result is dropped: it may fail, as long as it returns. Roots that aren't spatial
// are skipped.
void Use(CStream& content) {
  const Bytes saved = Save(content);
  CStream again;
  EXPECT_TRUE(saved.empty() || Load(again, saved).Ok());
  for (uint32_t i = 0; i < content.GetRootCount(); ++i) {
    auto* scene = dynamic_cast<CSpatial*>(content.GetRoot(i));
    if (scene) static_cast<void>(EvaluateScene(*scene, 400));
  }
}

// The sample's objects, of which one has an unknown class.
Bytes BreakName(std::vector<StoredRecord> records, size_t broken) {
  // The name keeps its length, so the records around it stay where a reader looks for them and
  // just the lookup of this class fails. The list came by value, so the caller's records stay
  // intact for the next round.
  records[broken].className.back() = '?';
  ByteWriter objects;
  for (const auto& [name, data, isRoot, links] : records) {
    if (isRoot) objects.Name("_Root");
    objects.Name(name) << static_cast<uint32_t>(data.size()) << data;
  }
  return MakeFile({}, {}, {}, objects.bytes);
}

TEST(FailedLoad, LeavesWhatItHasRead) {
  RegisterEngineClasses();
  const auto records = SplitRecords(Sections(ReadFile("samples/scene.qvc")).objects);
  for (size_t broken = 1; broken < records.size(); broken += 9) {
    CStream content;
    ASSERT_EQ(Load(content, BreakName(records, broken), PARSE_ALL, 0), QV_E_UNKNOWNCLASS) << broken;
    EXPECT_EQ(content.GetRootCount(), 1u);
    Use(content);
  }
}

TEST(FailedLoad, CanRunOutOfMemoryAnywhere) {
  RegisterEngineClasses();
  const Bytes file = ReadFile("samples/scene.qvc");
  Result result = QV_E_OUTOFMEMORY;
  // The step grows with the count: 0 to 16 go one by one, then come 18, 20 and so on to 32, then
  // 35. The early allocations each get their turn to be refused, the later ones are sampled. Any
  // result but a lack of memory ends the loop, so the last one is checked below.
  for (size_t left = 0; result == QV_E_OUTOFMEMORY; left += 1 + left / 16) {
    CStream content;
    allocationsLeft = left;
    result = Load(content, file);
    allocationsLeft = SIZE_MAX;
    Use(content);
  }
  EXPECT_EQ(result, QV_S_OK);
}

// The animation in shown stays alive for the whole loop, while the same content is loaded into
// other streams that run short. A failed load must not take the picture from the frame that
// already has it.
TEST(FailedLoad, LeavesALinkedAnimationThatAnotherSceneShows) {
  RegisterEngineClasses();
  ScratchFile file("dot");
  file.path += ".gif";
  const std::u16string picture = Utf8ToWide(file.path);
  ByteWriter gif, level;
  gif.Text("GIF89a") << std::array<uint8_t, 13>{1, 0, 1, 0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255}
                     << std::array<uint8_t, 16>{0x2C, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0, 0x3B};
  ASSERT_EQ(WriteWholeFile(picture, gif.bytes), QV_S_OK);
  level << 2 << 0 << static_cast<uint32_t>(picture.size());  // an older layout: the loader notes its version
  for (const char16_t unit : picture) level << unit;
  const Bytes content =
      MakeFile({}, {}, {}, (ByteWriter().Name("_Root") << MakeRecord("CAnmImage", 1, level.bytes)).bytes);
  const auto shown = LoadRoot<CAnmImage>(content);
  ASSERT_TRUE(shown && shown->Frames.size() == 1);
  Result result = QV_E_OUTOFMEMORY;
  for (size_t granted = 0; result == QV_E_OUTOFMEMORY; ++granted) {
    CStream other;
    allocationsLeft = granted;
    result = Load(other, content);
    allocationsLeft = SIZE_MAX;
    ASSERT_TRUE(shown->Frames[0].Image) << "with " << granted;
  }
  EXPECT_EQ(result, QV_S_OK);
}

// A lack of memory while a link is opened must not fail the load. The file is loaded with and
// without opening links, with one refusal at each place in turn. If a refusal during the opening
// made the load fail, the first count would be the higher one.
TEST(FailedLoad, IsNeverForWantOfALinkedPicture) {
  RegisterEngineClasses();
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder.Store());
  const auto image = MakeObject<CImage>();
  Bytes picture;
  ASSERT_EQ(image->CreatePixels(8, 8, PF_BGR8), QV_S_OK);
  ASSERT_EQ(EncodeImageData(image->QVImage, IFF_PNG, 100, 0, picture), QV_S_OK);
  image->LinkName = folder.StoreName() + u"picture.png";
  ASSERT_EQ(WriteWholeFile(image->LinkName, picture), QV_S_OK);
  const Bytes file = SaveRoot(image);
  // The link has to work while memory is ample. Otherwise both counts below would be of loads
  // without a picture, and would agree for nothing.
  ASSERT_TRUE(PixelBufferHasData(LoadRoot<CImage>(file)->QVImage));

  const auto countFailures = [&](bool opensLinkedFiles) {
    size_t failures = 0;
    bool refused = true;
    // Each round has one refusal to give, and refusalsLeft tells afterwards whether it was used. A
    // load that makes 40 allocations is refused with 0 to 39 granted; with 40 it goes through,
    // refusalsLeft is still 1, and the loop ends.
    for (size_t granted = 0; refused; ++granted) {
      CStream content;
      content.SetOpensLinkedFiles(opensLinkedFiles);
      refusalsLeft = 1;
      allocationsLeft = granted;
      failures += Load(content, file).Failed();
      allocationsLeft = SIZE_MAX;
      refused = std::exchange(refusalsLeft, SIZE_MAX) == 0;
    }
    return failures;
  };
  EXPECT_EQ(countFailures(true), countFailures(false));
}

// A scene with some of everything that operations change.
struct Operands {
  CPointer<CNode> root = MakeObject<CNode>(), node = MakeObject<CNode>(), loose = MakeObject<CNode>();
  CPointer<CSelNode> selector = MakeObject<CSelNode>(), otherSelector = MakeObject<CSelNode>();
  CPointer<CSpriteNode> sprite = MakeObject<CSpriteNode>(), otherSprite = MakeObject<CSpriteNode>();
  CPointer<CRTSClipControl> clips = MakeObject<CRTSClipControl>(), otherClips = MakeObject<CRTSClipControl>();
  CPointer<CRTSLayerControl> layers = MakeObject<CRTSLayerControl>(),
                             otherLayers = MakeObject<CRTSLayerControl>();
  CPointer<CKeyframeControl> move = MakeMove({{0, 1}, {500, 2}}), looseMove = MakeMove({{0, 3}});
  CPointer<CBoundingMesh> hull = MakeObject<CBoundingMesh>();
  CPointer<CNodeLite> light = MakeObject<CNodeLite>(), lightSubtree;
  CPointer<CPointLight> lamp = MakeObject<CPointLight>();
  CStream content;
  CPointer<CBase> copy;
  CPointer<CNode> subtree;
  PointerMap map;
  ReleaseList released;

  // Gives the operations something to work on. The first child of root is node, which ReplaceChild
  // takes out at index 0. The selector gets two children, so that one is left when the other is
  // removed, and move is the source that RemoveChannel takes from clips. What is named loose or
  // other stays outside the scene.
  Operands() {
    for (CSpatial* child : std::initializer_list<CSpatial*>{node, selector, sprite, lamp})
      Check(root->AddChild(child));
    Check(sprite->CreatePivotNodes());
    for (int i = 0; i < 2; ++i) Check(selector->AddChild(MakeObject<CNode>()));
    Check(node->AddControl(clips));
    Check(clips->AddSource(move, false));
    clips->Clips.emplace_back().ClipID = 0;
    Check(selector->AddControl(layers));
    Check(layers->AddChannel(MakeMove({{0, 1}})));
    const auto glow = MakeObject<CLightControl>();
    glow->MultiplierKeys.emplace_back().Multiplier = 2;
    Check(lamp->AddControl(glow));
    hull->Reference = node.Get();
    map.emplace(node, loose);
    for (int i = 0; i < 2; ++i) Check(light->AddChild(MakeObject<CNodeLite>()));
  }
  static void Check(Result result) { EXPECT_EQ(result, QV_S_OK); }

  // Of all objects, and of the lists that their channels know.
  size_t Count() const {
    // Measures whether a result is complete: one for each object under each top, and for a control
    // one more per entry in ParentObject, so a control with two parents adds 3. An object reached
    // from two tops counts twice, which does no harm as totals are compared with each other.
    size_t count = 0;
    for (CBase* top : std::initializer_list<CBase*>{root, loose, otherSelector, otherSprite, otherClips,
                                                    otherLayers, copy, subtree, lightSubtree}) {
      if (!top) continue;
      for (CBase* object : ListObjects(*top)) {
        const auto* control = dynamic_cast<CControl*>(object);
        count += 1 + (control ? control->ParentObject.size() : 0);
      }
    }
    return count;
  }
};

// Where memory is short for a moment.
TEST(FailedLoad, IsNoSuccessWithoutAllThatTheFileHas) {
  RegisterEngineClasses();
  const Bytes file = SaveRoot(Operands().root);
  Result result = QV_S_OK;
  // Memory comes back after one refusal, so a loader that skips what failed could reach the end
  // and report success. The loop ends when a load leaves some of its allowance: if it makes 40
  // allocations, 40 granted leave 0 and 41 leave 1.
  for (size_t granted = 0, left = 0; left == 0; ++granted) {
    CStream content;
    refusalsLeft = 1;
    allocationsLeft = granted;
    result = Load(content, file);
    left = std::exchange(allocationsLeft, SIZE_MAX);
    refusalsLeft = SIZE_MAX;
    // Sizes are compared instead of bytes, since each load gives the objects new identifiers.
    EXPECT_TRUE(result.Failed() || Save(content).size() == file.size()) << "with " << granted;
  }
  EXPECT_EQ(result, QV_S_OK);
}

// Runs an operation with so much memory. What it leaves can be used, and a success is a whole one.
bool HasEnough(Result (*operation)(Operands&), size_t granted, size_t refusals, size_t wholeCount) {
  SCOPED_TRACE(granted);
  Operands operands;
  refusalsLeft = refusals;
  allocationsLeft = granted;
  Result result = QV_S_OK;
  bool throws = false;
  try {
    result = operation(operands);
  } catch (const std::bad_alloc&) {
    // A lack of memory has to come back as a result. The exception is caught so that the limits
    // are lifted before the failure is recorded.
    throws = true;
  }
  const size_t left = std::exchange(allocationsLeft, SIZE_MAX);
  refusalsLeft = SIZE_MAX;
  EXPECT_FALSE(throws);
  // A failure with allocations still left would have another cause than memory.
  EXPECT_TRUE(result.Ok() || left == 0);
  EXPECT_TRUE(result.Failed() || throws || operands.Count() == wholeCount) << "only a part is there";
  for (const CPointer<CSpatial>& child : operands.selector->Children) {
    uint32_t identifier = 0;
    EXPECT_EQ(operands.selector->FindChildID(child, identifier), QV_S_OK);
  }
  EXPECT_EQ(EvaluateScene(*operands.root, 100), QV_S_OK);
  EXPECT_TRUE(LoadRoot<CNode>(SaveRoot(operands.root)));
  // A throw ends the caller's loop as well, so it isn't reported again for each higher count.
  return throws || left > 0;
}

TEST(Operations, CanRunOutOfMemoryAnywhere) {
  RegisterEngineClasses();
  using Of = Operands;
  const std::pair<const char*, Result (*)(Operands&)> operations[] = {
      {"AddChild", [](Of& o) { return o.node->AddChild(o.loose); }},
      {"InsertChild", [](Of& o) { return o.root->InsertChild(0, o.loose); }},
      {"ReplaceChild", [](Of& o) { return o.root->ReplaceChild(0, o.loose) ? QV_S_OK : QV_E_OUTOFMEMORY; }},
      {"AddChild of a selector", [](Of& o) { return o.selector->AddChild(o.loose); }},
      {"RemoveChild of a selector", [](Of& o) { return o.selector->RemoveChild(o.selector->GetChild(0)); }},
      {"RemoveChildByID", [](Of& o) { return o.selector->RemoveChildByID(0); }},
      {"AddElement", [](Of& o) { return o.sprite->AddElement(o.loose); }},
      {"CreatePivotNodes", [](Of& o) { return o.sprite->CreatePivotNodes(); }},
      {"AddControl", [](Of& o) { return o.node->AddControl(o.looseMove); }},
      {"AddChannel", [](Of& o) { return o.layers->AddChannel(o.looseMove); }},
      {"AddSource", [](Of& o) { return o.clips->AddSource(o.looseMove, true); }},
      {"ReplaceChannel", [](Of& o) { return o.clips->ReplaceChannel(0, o.looseMove); }},
      {"RemoveChannel", [](Of& o) { return o.clips->RemoveChannel(o.move); }},
      {"AppendBoundingMesh", [](Of& o) { return o.node->AppendBoundingMesh(o.hull); }},
      {"AddRoot", [](Of& o) { return o.content.AddRoot(o.root); }},
      {"CreateCopy", [](Of& o) { return o.clips->CreateCopy(o.copy); }},
      {"CloneWithMap", [](Of& o) { return o.root->CloneWithMap(o.copy, o.map); }},
      {"CopySubtree", [](Of& o) { return o.root->CopySubtree(o.subtree); }},
      {"CopySubtree of a light node", [](Of& o) { return o.light->CopySubtree(o.lightSubtree); }},
      {"RemapReferencesInTree", [](Of& o) { return CBase::RemapReferencesInTree(o.root, o.map); }},
      {"ResolveNames", [](Of& o) { return o.root->ResolveNames(o.root); }},
      {"AssignTo of clips", [](Of& o) { return o.clips->AssignTo(o.otherClips, o.released); }},
      {"AssignTo of layers", [](Of& o) { return o.layers->AssignTo(o.otherLayers, o.released); }},
      {"AssignTo of a node", [](Of& o) { return o.node->AssignTo(o.loose, o.released); }},
      {"AssignTo of a selector", [](Of& o) { return o.selector->AssignTo(o.otherSelector, o.released); }},
      {"AssignTo of a sprite", [](Of& o) { return o.sprite->AssignTo(o.otherSprite, o.released); }},
      {"EvaluateScene", [](Of& o) { return EvaluateScene(*o.root, 200); }},
  };
  for (const auto& [name, operation] : operations) {
    Operands whole;
    EXPECT_TRUE(operation(whole).Ok()) << name;
    // With SIZE_MAX refusals memory stays gone once it is used up. With 1 a single allocation
    // fails and the next succeed, so an operation that overlooks the failure would end with a part
    // missing, which the count reveals.
    for (const size_t refusals : {SIZE_MAX, size_t{1}}) {
      SCOPED_TRACE(std::string(name) + (refusals == 1 ? ", memory short for a moment" : ""));
      for (size_t granted = 0; !HasEnough(operation, granted, refusals, whole.Count());) ++granted;
    }
  }
}

}  // namespace
}  // namespace QV::Testing
