#include "engine/scene/scene_classes.h"

#include "engine/core/class_factory.h"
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
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/nodes/sprite_node.h"
#include "engine/scene/shapes/edge.h"
#include "engine/scene/shapes/fill_style.h"
#include "engine/scene/shapes/group_shape.h"
#include "engine/scene/shapes/line_style.h"
#include "engine/scene/shapes/shape.h"
#include "engine/scene/shapes/shape_instance.h"
#include "engine/scene/video/video_track.h"

namespace QV {

void RegisterSceneObjectClasses() {
  RegisterClasses<CScene, CSky, CWater, CPostEffect, CCamera, CCameraTarget, CCameraSwitcher,
                  CCameraSwitcherControl, CObjectList, CElementMask, CBillboardNode, CNodeLite,
                  CDirectionalLight, CPointLight, CSpotLight>();
  RegisterClasses<CLineStyle, CFillStyle, CGradientFillStyle, CBitmapFillStyle, CEdge, CShape, CShapeInstance,
                  CGroupShape, CSelNode, CSpriteNode>();
  RegisterClasses<CStandardMaterial, CMultiMaterial, CBlendMaterial, CHeightMapMaterial, CTextureMap,
                  CVideoMap, CRefractionMap, CCubeMap, CNormalBumpTex, CBlendTex, CVideo, CVideoTrack,
                  CImageLight, CImageLayer, CTerrain>();
}

}  // namespace QV
