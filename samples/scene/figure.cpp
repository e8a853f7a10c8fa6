/*
 * Builds a sprite figure whose selector switches between a drawn shape and a cut-out mesh, with a
 * second sprite, the arm, attached at its sub-pivot. MakeSprite prepares the nodes of either
 * sprite, and the pictures are then added below its selector, where the order of adding gives each
 * picture its number. Styles, edge and poses get controls whose keys run from 0 to END at the
 * latest. The names given here are also search keys for AddFigureRig, so renaming a node makes its
 * lookup throw.
 */
#include "engine/controls/node/node_attribute_control.h"
#include "engine/controls/node/node_clip_controls.h"
#include "engine/controls/node/node_layer_control.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/controls/style/color_controls.h"
#include "engine/controls/style/fill_transform_controls.h"
#include "engine/controls/style/shape_morph_controls.h"
#include "engine/core/pointer.h"
#include "engine/geometry/group_tri_mesh.h"
#include "engine/scene/nodes/element_mask.h"
#include "engine/scene/nodes/node_lite.h"
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/nodes/sprite_node.h"
#include "engine/scene/shapes/edge.h"
#include "engine/scene/shapes/fill_style.h"
#include "engine/scene/shapes/group_shape.h"
#include "engine/scene/shapes/line_style.h"
#include "engine/scene/shapes/shape.h"
#include "engine/scene/shapes/shape_instance.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

template <typename Control>
void TurnPattern(Control& control) {
  for (const auto& [time, angle] : {std::pair(TIME_ZERO, 0.0f), {END, 1.0f}}) {
    auto& key = AddKey(control.Keys, time);
    key.Rotation = CQuaternion::MakeRotationAxis(Vector::UNIT_Z, angle);
    key.Scale = Vector::ONE;
  }
}

// Answers the control so that the caller can add the offsets, which the two keys blend in from
// nothing to full strength.
template <typename Control>
Control& MorphFully(CTamor& target) {
  auto& control = AddControl<Control>(target);
  AddKey(control.Keys, 0).Weight = 0;
  AddKey(control.Keys, END).Weight = 1;
  return control;
}

void AddStyles(CShape& shape) {
  auto& stroke = AddControl<CLineStyleControl>(Append<CLineStyle>(shape.LineStyles));
  AddKey(stroke.Keys, 0).Width = 1;
  AddKey(stroke.Keys, END).Width = 3;

  auto& tint = AddControl<CFillStyleControl>(Append<CFillStyle>(shape.FillStyles));
  AddKey(tint.Keys, 0).Color = CColor::WHITE;
  AddKey(tint.Keys, END).Color = {1, 0, 0, 1};

  auto& gradient = Append<CGradientFillStyle>(shape.FillStyles);
  gradient.GradientRecs = {{0, {0, 0, 0, 1}}, {0.5f, CColor::WHITE}};
  // The offsets match the gradient's records by position and are differences, not targets: at full
  // weight the first record turns from black to red, and the second moves from 0.5 to 1.
  MorphFully<CGradientMorphControl>(gradient).Offsets = {{0, {1, 0, 0, 0}}, {0.5f, CColor::CLEAR}};
  TurnPattern(AddControl<CGradientFillStyleControl>(gradient));

  auto& bitmap = Append<CBitmapFillStyle>(shape.FillStyles);
  bitmap.Bitmap = MakePicture({1, 1, 0, 1});
  TurnPattern(AddControl<CBitmapFillStyleControl>(bitmap));
}

// Two curves, of which the lower one sinks.
void AddMouth(CGroupShape& group) {
  auto& shape = Append<CShape>(group.Shapes);
  AddStyles(shape);
  auto& lips = Append<CEdge>(shape.Edges);
  lips.StartPoint = {0, 0.5f};
  // Each curve is a control point and an end point, starting where the last one ended. The second
  // returns to {0, 0.5}, which closes the outline.
  lips.Curves = {{{0.5f, 1}, {1, 0.5f}}, {{0.5f, 0.25f}, {0, 0.5f}}};
  lips.FillStyleID0 = lips.LineStyleID = 1;
  // One entry per curve, in the same order. Only the control point of the second curve moves, from
  // y = 0.25 down to 0.
  MorphFully<CEdgeMorphControl>(lips).Offsets = {{}, {{0, -0.25f}, {}}};

  const auto instance = MakeObject<CShapeInstance>();
  Place(*instance, u"Lips");
  Check(group.AddShapeInstance(instance));
}

// With one sub-pivot, number 0.
CPointer<CSpriteNode> MakeSprite(const std::u16string& name, const Vector& place) {
  const auto sprite = MakeObject<CSpriteNode>();
  Place(*sprite, name, place);
  // Must precede the lines below, which use the pivot, holder, selector and sub-pivot slot as
  // existing.
  Check(sprite->CreatePivotNodes());
  Move(Place(*sprite->PivotNode, name + u" pivot"), END, {}, {}, 0.3f, Vector::UNIT_Y);
  Place(*sprite->SubPivotHolder, name + u" holder");
  // The suffix is part of a search key: AddFigureRig looks for "Figure poses" and "Arm poses".
  Place(*sprite->SpriteSelector, name + u" poses");
  auto& joint = Put<CNode>(sprite->SubPivots[0]);
  Place(joint, name + u" joint", {1, 0, 0});
  // Put only fills the slot and sets no parent, so the joint is tied to the holder here.
  joint.SetParent(sprite->SubPivotHolder);
  return sprite;
}

// The drawing gives way to a cut-out, which comes to the front, while both fade.
void ChangePoses(CSelNode& poses) {
  auto& choice = AddClip<CNodeSelControl>(AddControl<CNodeSelDataClipControl>(poses), 0);
  AddKey(choice.Keys, 0).Sel = 0;
  // No child has the number -1, so neither picture is chosen between 700 and 800. The layer
  // changes at 800 as well, together with the arrival of the cut-out.
  AddKey(choice.Keys, 700).Sel = -1;
  AddKey(choice.Keys, 800).Sel = 1;
  auto& layer = AddClip<CNodeLayerControl>(AddControl<CNodeLayerClipControl>(poses), 0);
  AddKey(layer.Keys, 0).Layer = 1;
  AddKey(layer.Keys, 800).Layer = 5;
  auto& fade = AddControl<CNodeAttributeControl>(poses);
  AddKey(fade.Keys, 0).Opacity = 1;
  AddKey(fade.Keys, END).Opacity = 0.5f;
}

}  // namespace

void AddFigure(CNode& scene) {
  // The smart pointer keeps the sprite alive until the scene takes it as a child.
  const CPointer<CSpriteNode> figure = MakeSprite(u"Figure", {15, 0, 0});
  Check(scene.AddChild(figure));
  // The drawing must be added first: ChangePoses selects it as 0 and the cut-out as 1.
  AddMouth(AddChild<CGroupShape>(*figure->SpriteSelector, u"Drawing"));
  MakeSheet(AddChild<CGroupTriMesh>(*figure->SpriteSelector, u"Cut-out"), 2, 2);
  ChangePoses(*figure->SpriteSelector);

  const CPointer<CSpriteNode> arm = MakeSprite(u"Arm", {});
  // The 0 is the number of the sub-pivot for which MakeSprite made a joint.
  Check(figure->AddChildSprite(arm, 0));
  MakeSheet(AddChild<CGroupTriMesh>(*arm->SpriteSelector, u"Sleeve"), 2, 2);

  const auto mask = MakeObject<CElementMask>();
  Place(*mask, u"Mask");
  mask->Value[1] = arm->SpriteSelector;
  Check(figure->AddElement(mask));

  auto& outline = Put<CNodeLite>(figure->SubObject);
  outline.Name = u"Outline of the figure";
  Check(outline.AddChild(MakeObject<CNodeLite>()));
}

}  // namespace QV::Sample
