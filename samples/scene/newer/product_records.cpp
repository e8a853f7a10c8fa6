#include "engine/core/records/group_data.h"
#include "engine/core/records/info_records.h"
#include "engine/core/records/lua_raw_data.h"
#include "engine/core/records/raw_data.h"
#include "engine/data/character/acc_data.h"
#include "engine/data/character/character_data.h"
#include "engine/data/character/deform_data.h"
#include "engine/data/character/facial_profile.h"
#include "engine/data/character/hair_data.h"
#include "engine/data/character/mo_graph_info.h"
#include "engine/data/character/spring_ctrl_data.h"
#include "engine/data/character/uv_map_data.h"
#include "engine/data/project/clip_link_data.h"
#include "engine/data/project/environment_data.h"
#include "engine/data/project/project_data.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/environment/sky.h"
#include "engine/scene/environment/water.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

void SetText(CRawData& record, std::string_view text) {
  Check(record.SetBytes({reinterpret_cast<const uint8_t*>(text.data()), text.size()}));
}

}  // namespace

void AddCharacterRecords(CNode& scene) {
  auto& character = Find<CNode>(scene, u"Character");
  auto& head = Find<CNode>(character, u"Head");
  auto& rig = AddRecord<CCharacterData>(character);
  rig.CharRootName = u"Hip";
  rig.IKTypeMap[u"Hip"] = {EIKType::IKTYPE_ROOT, EIKANType::IKANTYPE_NONE};
  rig.DefaultBasisMap[u"Head"] = head.Basis;
  rig.OriginScaleMap.Insert(&head, Vector::ONE);

  auto& profile = AddRecord<CFacialProfile>(character);
  profile.HeadRoot = &head;
  profile.Head = {{&head}, {{head.Basis}}};
  auto& fitting = AddRecord<CDeformData>(character);
  fitting.FaceXyz = Find<CTriMesh>(head, u"Face").GeometryDataList[0]->XYZ;
  fitting.HeadMesh.FeatureInfo[0].Node = &Find<CTriMesh>(head, u"Eye");
  Fill(AddRecord<CHairData>(character).HairXYZ, {{0, 0, 3}, {1, 0, 3.5f}});

  auto& tail = AddRecord<CSpringCtrlData>(character).SpringDataList.emplace_back();
  tail.NodeName = u"Tail root";
  tail.CnntNodeNames = {u"Tail tip"};
  auto& motion = AddKey(AddRecord<CMoGraphInfo>(character).InfoKeys, 600);
  motion.GraphName = u"Play";
  motion.MotionName = u"Jump";

  AddRecord<CUVMapData>(Find<CTriMesh>(character, u"Body")).VTiling = 2;
  AddRecord<CAccData>(Find<CNode>(scene, u"Hat")).DefBoneName = u"Head";
}

void AddProjectRecords(CNode& scene, CStream& content) {
  auto& character = Find<CNode>(scene, u"Character");
  auto& project = AddRecord<CProjectData>(scene);
  project.Time = project.TimeEnd = END;
  project.Description = u"Playing ball in the garden";
  project.TimeLineTracks.push_back({&character, u"Motion", true});

  auto& linked = AddRecord<CClipLinkData>(scene);
  linked.Links = {&character, &Find<CSpatial>(scene, u"Voice")};
  linked.LinkTypes = {EClipLinkTrack::LCT_ANIMATION, EClipLinkTrack::LCT_AUDIO};
  AddHeld<CGroupData>(scene, u"Toys").Members = {&Find<CSpatial>(scene, u"Ball"),
                                                 &Find<CNode>(scene, u"Cart")};

  AddRecord<CWaterData>(Find<CWater>(scene, u"Pond")).Speed = 0.5f;
  AddRecord<CSkyData>(Find<CSky>(scene, u"Sky")).DefaultUvwData = {
      {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
  AddRecord<CLightData>(Find<CSpatial>(scene, u"Spot")).HeldObject = MakePicture(CColor::WHITE);
  AddRecord<CPostEffectData>(Find<CPostEffect>(scene, u"Vignette")).Variables = {
      {EVariableType::VT_Slider, u"Darkness", {0, 1}}};

  auto& script = AddRecord<CLuaRawData>(character);
  SetText(script, "function OnClick() Play('Jump') end");
  script.FileStart = {0};
  script.Type = {EScriptType::ST_Script};

  const auto credits = MakeObject<CXmlRawData>();
  SetText(*credits, "<credits/>");
  content.AddExtendInfo(credits);
}

}  // namespace QV::Sample
