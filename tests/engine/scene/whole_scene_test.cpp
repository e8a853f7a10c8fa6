/*
 * Builds one large scene with many shared parts and checks that it survives being copied, saved
 * and taken apart. MakeScene joins what MakeDrawing, MakeSprite and MakeMaterials make, Objects
 * and Classes list what can be reached from a root, and Draw turns the vector shapes into text by
 * asking IsInside for each character. The first test compares a clone, an assigned target and a
 * loaded scene with the original. The second mixes two scenes at random and evaluates what is left
 * while more and more objects are released.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <set>

#include "engine/core/core_classes.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/cameras/camera_switcher_control.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/environment/light.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/environment/scene.h"
#include "engine/scene/environment/sky.h"
#include "engine/scene/environment/terrain.h"
#include "engine/scene/environment/water.h"
#include "engine/scene/materials/combined_materials.h"
#include "engine/scene/materials/height_map_material.h"
#include "engine/scene/materials/image_layer.h"
#include "engine/scene/materials/standard_material.h"
#include "engine/scene/materials/textures.h"
#include "engine/scene/nodes/billboard_node.h"
#include "engine/scene/nodes/element_mask.h"
#include "engine/scene/nodes/node_lite.h"
#include "engine/scene/nodes/object_list.h"
#include "engine/scene/nodes/sprite_node.h"
#include "engine/scene/scene_classes.h"
#include "engine/scene/shapes/group_shape.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/copies.h"

namespace QV {
namespace {

using namespace Testing;

constexpr CColor RED{1, 0, 0, 1}, Blue{0, 0, 1, 1};

template <std::derived_from<CFillStyle> T>
CPointer<CFillStyle> MakeFill(const CColor& color) {
  const auto fill = MakeObject<T>();
  fill->Color = color;
  // Draw reads RtColor, so the color has to reach the runtime values as well.
  fill->ResetRuntimeValues();
  return fill;
}

// A closed path of curves through points around the origin. Their control points lie `bend` times as far out.
CPointer<CEdge> MakeRing(float radius, int corners, float bend, int16_t inside, int16_t outside) {
  // A place counts corners around the circle, so with four corners a step of 1 is 90 degrees.
  const auto point = [&](float place, float distance) {
    const float angle = place * 2 * std::numbers::pi_v<float> / static_cast<float>(corners);
    return CVector2{distance * std::cos(angle), distance * std::sin(angle)};
  };
  const auto edge = MakeObject<CEdge>();
  edge->StartPoint = point(0.5f, radius);
  for (int i = 0; i < corners; ++i) {
    // Control points lie at whole places and anchors halfway between them. The last anchor is at
    // corners + 0.5, one full turn after the start point, which closes the path.
    const float place = static_cast<float>(i) + 1;
    static_cast<void>(edge->SetCurve(i, {point(place, radius * bend), point(place + 0.5f, radius)}));
  }
  edge->FillStyleID0 = inside;
  edge->FillStyleID1 = outside;
  return edge;
}

// A red disc with a blue square in it, large and small.
CPointer<CGroupShape> MakeDrawing() {
  const auto shape = MakeObject<CShape>();
  shape->Plane = EShapePlane::SP_XY;
  // Edges count fill styles from 1, and 0 stands for no fill. No edge uses the third style, so the
  // picture does not show it, but it still has to be copied and saved.
  shape->FillStyles = {MakeFill<CFillStyle>(RED), MakeFill<CGradientFillStyle>(Blue),
                       MakeFill<CBitmapFillStyle>(RED)};
  shape->LineStyles = {MakeObject<CLineStyle>()};
  // Neighboring anchors of the disc are 45 degrees apart. A control point at 1 / cos(22.5 degrees)
  // lies where their tangents meet, which gives a nearly round curve. For the square, cos(45
  // degrees) puts the control point in the middle between two anchors, so the sides are straight.
  // The square has fill 2 inside and fill 1, that of the disc, outside.
  shape->Edges = {MakeRing(1, 8, 1 / std::cos(std::numbers::pi_v<float> / 8), 1, 0),
                  MakeRing(0.7f, 4, std::cos(std::numbers::pi_v<float> / 4), 2, 1)};
  const auto group = MakeObject<CGroupShape>();
  group->Shapes = {shape};
  // The instances keep the default ShapeID, which has to lead to the only shape.
  for (const auto& [x, size] : {std::pair{7.f, 6.f}, {17.f, 3.f}}) {
    const auto instance = MakeObject<CShapeInstance>();
    instance->Basis.Translate = {x, 6, 0};
    instance->Basis.Scale = {size, size, 1};
    static_cast<void>(group->AddShapeInstance(instance));
  }
  return group;
}

// Follows a ray from the point towards larger x and switches between outside and inside at each
// crossing. This works in x and y only, so the shape has to lie in that plane, and its edges must
// not be null.
bool IsInside(const CShape& shape, int16_t fill, const CVector3<float>& point) {
  bool inside = false;
  for (const CEdge* edge : shape.Edges) {
    // An edge with the fill on both sides or on neither is no border of it. For fill 1 both rings
    // count, so a point within the square crosses two borders and is outside; for fill 2 only the
    // square counts.
    if ((edge->FillStyleID0 == fill) == (edge->FillStyleID1 == fill)) continue;
    CVector3<float> from = shape.PlanePointTo3D(edge->RtStartPoint);
    for (const auto& [control, anchor] : edge->RtCurves) {
      const CVector3<float> start = from, middle = shape.PlanePointTo3D(control);
      const CVector3<float> end = shape.PlanePointTo3D(anchor);
      // Each quadratic curve is replaced by eight straight pieces.
      for (int step = 1; step <= 8; ++step) {
        const float t = static_cast<float>(step) / 8, s = 1 - t;
        const CVector3<float> to = start * (s * s) + middle * (2 * s * t) + end * (t * t);
        // For a level piece this divides by zero, but the first condition below is then false and
        // x is not used. That condition takes only one end of a piece as included, so a point
        // shared by two pieces is not counted twice.
        const float x = from.x + (to.x - from.x) * (point.y - from.y) / (to.y - from.y);
        if ((from.y > point.y) != (to.y > point.y) && x > point.x) inside = !inside;
        from = to;
      }
    }
  }
  return inside;
}

// The vector shapes of a scene in characters, which are twice as high as wide.
std::string Draw(CBase& root, int width, int height) {
  std::vector<CBase*> groups;
  root.FindAllByName(groups, {.Class = &CGroupShape::Info});
  std::string picture;
  for (CBase* group : groups) static_cast<void>(dynamic_cast<CGroupShape&>(*group).ComputeBoundingBox());
  for (int y = 0; y < height; ++y) {
    std::string row(static_cast<size_t>(width), '.');
    for (size_t x = 0; x < row.size(); ++x) {
      // The middle of a character, which is half a unit wide and one unit high. Column 8 in row 4
      // stands for (4.25, 4.5).
      const CVector3<float> place{(static_cast<float>(x) + 0.5f) / 2, static_cast<float>(y) + 0.5f, 0};
      for (CBase* object : groups) {
        const auto& group = dynamic_cast<const CGroupShape&>(*object);
        for (const CShapeInstance* instance : group.ShapeInstances) {
          const CShape& shape = *group.GetRefPtrAt(instance->ShapeID);
          // Takes the place back into the shape instead of moving the shape. In the large
          // instance, at (7, 6) with scale 6, (4.25, 4.5) becomes about (-0.46, -0.25). The square
          // reaches 0.7 * cos(45 degrees), about 0.49, to each side, so this is a 'b'.
          const auto point = Vec3TransformCoord(place, MatrixInverse(RtsToMatrix(instance->Basis)));
          for (int16_t fill = 1; fill <= static_cast<int16_t>(shape.FillStyles.size()); ++fill) {
            // Later fills, instances and groups draw over earlier ones. Any color other than red
            // counts as blue.
            if (IsInside(shape, fill, point)) row[x] = shape.FillStyles[fill - 1]->RtColor == RED ? 'r' : 'b';
          }
        }
      }
    }
    picture += row + '\n';
  }
  return picture;
}

CPointer<CSpriteNode> MakeSprite(CSpatial* element) {
  const auto sprite = MakeObject<CSpriteNode>(), child = MakeObject<CSpriteNode>();
  // Pivot 3 is set before CreatePivotNodes and takes the child sprite. This plain node also adds
  // CNode to the classes of the scene.
  sprite->SubPivots[3] = MakeObject<CNode>();
  static_cast<void>(sprite->CreatePivotNodes());
  static_cast<void>(sprite->AddChildSprite(child, 3));
  static_cast<void>(sprite->AddElement(element));
  return sprite;
}

CPointer<CMultiMaterial> MakeMaterials() {
  const auto film = MakeObject<CVideoMap>();
  film->VideoTrack = MakeObject<CVideoTrack>();
  static_cast<void>(film->VideoTrack->AddVideo(MakeObject<CVideo>()));
  // Four holders share this texture: the mixture, the relief, the ground and the mask of the
  // blend.
  const auto picture = MakeObject<CTextureMap>();
  const auto mixture = MakeObject<CBlendTex>();
  mixture->Texture0 = picture;
  mixture->Texture1 = film;
  const auto relief = MakeObject<CNormalBumpTex>();
  relief->BumpTexture = picture;
  const auto standard = MakeObject<CStandardMaterial>();
  standard->Texture[TT_Diffuse] = mixture;
  standard->Texture[TT_Bump] = relief;
  standard->Texture[TT_Refraction] = MakeObject<CRefractionMap>();
  const auto ground = MakeObject<CHeightMapMaterial>();
  ground->MapObject2 = picture;
  const auto blend = MakeObject<CBlendMaterial>();
  blend->BlendMask = picture;
  blend->Material0 = standard;
  blend->Material1 = ground;
  const auto materials = MakeObject<CMultiMaterial>();
  // The standard material is reached twice, here and as Material0 of the blend. The null entry has
  // to keep its place between the others.
  materials->SubMaterials = {standard, nullptr, blend};
  return materials;
}

// One of everything, some of it shared.
CPointer<CScene> MakeScene() {
  const auto camera = MakeObject<CCamera>();
  EXPECT_EQ(camera->SetCameraTarget(MakeObject<CCameraTarget>()), QV_S_OK);
  const auto light = MakeObject<CImageLight>();
  light->AttachedObject = MakeObject<CCubeMap>();
  light->VideoTrack = MakeObject<CVideoTrack>();
  const auto layer = MakeObject<CImageLayer>();
  // The cube map belongs to the light, this layer and a sampler of the post effect, so a copy must
  // not multiply it.
  layer->Image = light->AttachedObject;
  const auto selector = MakeObject<CSelNode>();
  static_cast<void>(selector->AddChild(MakeDrawing()));
  static_cast<void>(selector->ReplaceChild(5, selector->GetChild(0)));  // which shares the shapes
  // Leaves only the drawing at 5, so the scene shows a single group.
  static_cast<void>(selector->RemoveChildByID(0));
  const auto sprite = MakeSprite(selector);
  const auto mask = MakeObject<CElementMask>();
  mask->Value[1] = sprite;

  const auto nodes = MakeObject<CBillboardNode>();
  nodes->SubObject = MakeMaterials();
  for (CSpatial* child : std::initializer_list<CSpatial*>{camera, light, layer, sprite, mask})
    static_cast<void>(nodes->AddChild(child));
  static_cast<void>(nodes->AddChild(MakeObject<CDirectionalLight>()));
  static_cast<void>(nodes->AddChild(MakeObject<CPointLight>()));
  static_cast<void>(nodes->AddChild(MakeObject<CSpotLight>()));

  CCameraSwitcherControl::CCameraKey key;
  key.Camera = camera;
  const auto control = MakeObject<CCameraSwitcherControl>();
  // The camera is a child of the nodes as well as the camera of this key and the selected one of
  // the switcher.
  control->SetKey(key, 60);
  const auto switcher = MakeObject<CCameraSwitcher>();
  switcher->SelectedCamera = camera;
  static_cast<void>(switcher->AddControl(control));

  const auto top = MakeObject<CNodeLite>();
  static_cast<void>(top->AddChild(MakeObject<CNodeLite>()));
  const auto list = MakeObject<CObjectList>();
  // Null entries and repeated objects are kept in the lists of the scene too, where the switcher
  // appears twice in one list and the nodes appear in both.
  list->Elements = {top, nullptr, top, switcher};
  const auto effect = MakeObject<CPostEffect>();
  effect->CustomSamplers.resize(2);
  effect->CustomSamplers[1].Texture = light->AttachedObject;

  const auto scene = MakeObject<CScene>();
  scene->AttachedObjects = {MakeObject<CSky>(),
                            MakeObject<CWater>(),
                            MakeObject<CTerrain>(),
                            switcher,
                            effect,
                            nullptr,
                            switcher,
                            nodes};
  scene->MoreAttachedObjects = {list, nullptr, nodes};
  return scene;
}

class WholeScene : public testing::Test {
 protected:
  WholeScene() {
    RegisterCoreClasses();
    RegisterSceneObjectClasses();
  }

  static std::vector<CPointer<CBase>> Objects(CBase* root) {
    std::vector<CBase*> objects;
    root->FindAllByName(objects, {});
    // Turns the plain pointers into owning ones before the caller can let go of the root.
    // Objects(MakeScene()) relies on this, since the scene itself is a temporary there.
    return {objects.begin(), objects.end()};
  }

  static std::vector<std::string_view> Classes(CBase* root) {
    std::vector<std::string_view> names;
    for (const CPointer<CBase>& object : Objects(root)) names.push_back(object->GetClassInfo().name);
    return names;
  }

  // Set before the body of the constructor runs, so building and listing a scene must not depend
  // on the registration there. The views also outlive the scene they come from, so the names have
  // to belong to the class information and not to the objects.
  const std::vector<std::string_view> classes = Classes(MakeScene());
};

TEST_F(WholeScene, IsTheSameAfterEveryRoad) {
  // The large disc reaches from x = 1 to 13, which is columns 2 to 25 at two characters a unit,
  // and its square fills columns 8 to 19. The small disc has its center at x = 17 and half the
  // size, so its square takes columns 31 to 36 in only two rows.
  constexpr std::string_view picture =
      ".........rrrrrrrrrr.....................\n"
      "......rrrrrrrrrrrrrrrr..................\n"
      "....rrrrrrrrrrrrrrrrrrrr................\n"
      "...rrrrrbbbbbbbbbbbbrrrrr......rrrrrr...\n"
      "..rrrrrrbbbbbbbbbbbbrrrrrr...rrrrrrrrrr.\n"
      "..rrrrrrbbbbbbbbbbbbrrrrrr..rrrbbbbbbrrr\n"
      "..rrrrrrbbbbbbbbbbbbrrrrrr..rrrbbbbbbrrr\n"
      "..rrrrrrbbbbbbbbbbbbrrrrrr...rrrrrrrrrr.\n"
      "...rrrrrbbbbbbbbbbbbrrrrr......rrrrrr...\n"
      "....rrrrrrrrrrrrrrrrrrrr................\n"
      "......rrrrrrrrrrrrrrrr..................\n"
      ".........rrrrrrrrrr.....................\n";
  CPointer<CScene> scene = MakeScene();
  // Taken before anything is assigned or cloned, as the measure for the copies.
  const size_t size = SaveRoot(scene).size();
  EXPECT_EQ(std::set(classes.begin(), classes.end()).size(), 41u);  // with CNode

  const auto clone = CloneOf(*scene);
  const auto target = MakeObject<CScene>();
  ReleaseList released;
  ASSERT_EQ(scene->AssignTo(target, released), QV_S_OK);
  // Replaces the original, so the clone and the target are checked after it has been let go. The
  // target got its parts by assignment and must not need the source any longer.
  scene = SaveAndLoad(scene.Get());
  for (CBase* copy : std::initializer_list<CBase*>{clone, target, scene}) {
    ASSERT_TRUE(copy);
    // Compares the order and the number of objects too, so a shared part that was doubled or lost
    // shows.
    EXPECT_EQ(Classes(copy), classes);
    EXPECT_EQ(SaveRoot(copy).size(), size);
    EXPECT_EQ(Draw(*copy, 40, 12), picture);
  }
}

// Whatever is kept of two scenes can still be evaluated, also when one has given values to the other.
TEST_F(WholeScene, ComesApartInAnyOrder) {
  for (uint32_t seed = 0; seed < 50; ++seed) {
    SCOPED_TRACE(seed);
    // The seed fixes the random numbers, so a failing round can be repeated from the seed in the
    // trace.
    std::mt19937 random(seed);
    std::vector<CPointer<CBase>> objects = Objects(MakeScene());
    std::vector<CPointer<CBase>> targets = Objects(MakeScene());
    for (size_t i = 0; i < objects.size(); ++i) {
      // About one object in four gives its values to its counterpart. Both lists come from scenes
      // built alike, so index i has the same class in each, as AssignTo requires.
      if (random() % 4) continue;
      // Lives for one assignment only, so what the target gave up can go before the next one.
      ReleaseList released;
      EXPECT_EQ(objects[i]->AssignTo(targets[i], released), QV_S_OK);
    }
    objects.insert(objects.end(), targets.begin(), targets.end());
    // Otherwise this list would keep the targets alive, and dropping them from objects would
    // release nothing.
    targets.clear();
    std::ranges::shuffle(objects, random);
    while (!objects.empty()) {
      // Releases the second half of the shuffled objects before each round, so those left may have
      // lost a parent or other objects around them. A single object is halved to none, which ends
      // the loop.
      objects.resize(objects.size() / 2);
      for (CBase* object : objects) {
        auto* spatial = dynamic_cast<CSpatial*>(object);
        if (!spatial) continue;
        DepthCounter depth = 0;
        // Asking for the depth clears Dirty, so it is set again in each round to make the object
        // go through its parents anew.
        spatial->Dirty = true;
        EXPECT_TRUE(spatial->GetDataUpdateDepthWithParent(0, depth).Ok());
        EXPECT_TRUE(spatial->UpdateControls(0).Ok());
        EXPECT_TRUE(spatial->ApplyControls(0).Ok());
        EXPECT_TRUE(spatial->ComputeBoundingBox().Ok());
      }
    }
  }
}

}  // namespace
}  // namespace QV
