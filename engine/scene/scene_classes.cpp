#include "engine/scene/scene_classes.h"

#include "engine/core/class_factory.h"
#include "engine/scene/billboard_node.h"
#include "engine/scene/camera_switcher.h"
#include "engine/scene/camera_switcher_control.h"
#include "engine/scene/combined_materials.h"
#include "engine/scene/edge.h"
#include "engine/scene/element_mask.h"
#include "engine/scene/fill_style.h"
#include "engine/scene/group_shape.h"
#include "engine/scene/height_map_material.h"
#include "engine/scene/image_layer.h"
#include "engine/scene/image_light.h"
#include "engine/scene/light.h"
#include "engine/scene/line_style.h"
#include "engine/scene/node_lite.h"
#include "engine/scene/object_list.h"
#include "engine/scene/post_effect.h"
#include "engine/scene/scene.h"
#include "engine/scene/sel_node.h"
#include "engine/scene/shape.h"
#include "engine/scene/shape_instance.h"
#include "engine/scene/sky.h"
#include "engine/scene/sprite_node.h"
#include "engine/scene/standard_material.h"
#include "engine/scene/terrain.h"
#include "engine/scene/textures.h"
#include "engine/scene/video_track.h"
#include "engine/scene/water.h"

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
