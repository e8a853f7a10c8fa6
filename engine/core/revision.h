#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>

namespace QV {

// The engine is built twice from the same sources: for Kelvanor, and as the older revision for Kelvanor2.
#ifdef QV_OLDER_REVISION
inline constexpr bool OLDER_REVISION = true;
#else
inline constexpr bool OLDER_REVISION = false;
#endif

struct LevelRevision {
  std::string_view name;
  int32_t major;
  int32_t minor;
};

// The levels that the older revision reads and writes at an older version. Members that came later aren't
// saved there.
inline constexpr LevelRevision OLDER_LEVELS[] = {
    {"CControl", 2, 2},
    {"CSpatial", 2, 5},
    {"CGeometry", 2, 1},
    {"CUvwMap", 2, 0},
    {"CImage", 2, 4},
    {"CCameraSwitcher", 1, 3},
    {"CKeyframeControl", 2, 7},
    {"CRTSClipControl", 2, 4},
    {"CBlinkControl", 1, 1},
    {"CRTSSwitcherControl", 1, 0},
    {"CRTSLayerControl", 2, 6},
    {"CLookAtControl", 2, 3},
    {"CLinkControl", 2, 5},
    {"CPathControl", 1, 0},
    {"CDataClipControl", 2, 0},
    {"CDataSwitcherControl", 1, 0},
    {"CNodeLayerControl", 1, 0},
    {"CNodeAttributeControl", 1, 0},
    {"CNodeSelControl", 1, 0},
    {"CVideoTrackControl", 1, 1},
    {"CVideoControl", 1, 1},
    {"CImageLightControl", 1, 0},
    {"CHDRControl", 1, 0},
    {"CMaterialAttributeControl", 2, 1},
    {"CMaterialUVControl", 2, 3},
    {"CMaterialLayerControl", 2, 1},
    {"CUvwMapControl", 2, 2},
    {"CUvwMapClipControl", 2, 4},
    {"CLightControl", 2, 2},
    {"CPointLightControl", 2, 2},
    {"CSpotLightControl", 2, 2},
    {"CCameraControl", 2, 3},
    {"CBooleanControl", 2, 1},
    {"CMorphControl", 2, 1},
    {"CParticleControl", 2, 1},
    {"CParticleEmitControl", 2, 0},
    {"CLineStyleControl", 1, 0},
    {"CFillStyleControl", 1, 0},
    {"CEdgeMorphControl", 1, 0},
    {"CGradientMorphControl", 1, 0},
    {"CGradientFillStyleControl", 1, 0},
    {"CBitmapFillStyleControl", 1, 0},
    {"CAudioData", 2, 1},
    {"CAudioCueBase", 2, 2},
    {"CAudioInstance", 2, 3},
};

// The classes that it lacks, beside the families that are not built for it at all.
inline constexpr std::string_view NEWER_CLASSES[] = {"CXmlRawData",
                                                     "CGroupData",
                                                     "CLuaRawData",
                                                     "CGeometryData",
                                                     "CTriMeshData",
                                                     "CUvwMapData",
                                                     "CCameraSwitcherControl",
                                                     "CSpringStateKeyControl",
                                                     "CSpringStateClipControl",
                                                     "CNodePatchClipControl",
                                                     "CDataDescriptionControl",
                                                     "CNodeChannelKeyBaseControl",
                                                     "CNodeLayerChannelKeyControl",
                                                     "CNodePatchChannelKeyControl",
                                                     "CNodeLayerChannelClipControl",
                                                     "CNodePatchChannelClipControl",
                                                     "CNodeMapKeyControl",
                                                     "CNodeMapBaseControl",
                                                     "CNodeLayerMapControl",
                                                     "CNodePatchObjMapControl",
                                                     "CNodePatchControl",
                                                     "CNodeMaskControl",
                                                     "CNodeMaskClipControl",
                                                     "CNodeMaskLayerControl",
                                                     "CFFDData",
                                                     "CFFDDataControl",
                                                     "CFFDDataLayerControl",
                                                     "CFFDDataClipControl",
                                                     "CShapeFFDControl",
                                                     "CFFDControl",
                                                     "CBlinkMorphControl",
                                                     "CPhysicsSoftControl",
                                                     "CPostEffectControl",
                                                     "CLayerDataMap",
                                                     "CPatchDataMap"};

// A level as the revision that is being built has it.
constexpr LevelRevision InThisRevision(const LevelRevision& level) {
  const auto* older = std::ranges::find(OLDER_LEVELS, level.name, &LevelRevision::name);
  return OLDER_REVISION && older != std::end(OLDER_LEVELS) ? *older : level;
}

constexpr bool IsInThisRevision(std::string_view className) {
  return !OLDER_REVISION || std::ranges::find(NEWER_CLASSES, className) == std::end(NEWER_CLASSES);
}

}  // namespace QV
