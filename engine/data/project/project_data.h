#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/core/records/custom_data.h"
#include "engine/core/time.h"
#include "engine/data/project/project_settings.h"

namespace QV {

// The settings of a project: its length, how it is rendered and exported, its timeline and its physics.
class CProjectData : public Stored<CProjectData, CCustomData, "CProjectData", 2, 22> {
 public:
  using CImgExportSetting = ProjectSettings::Img;
  using CVideoExportSetting = ProjectSettings::Video;
  using CImgSeqExportSetting = ProjectSettings::ImgSeq;
  using CWidgetExportSetting = ProjectSettings::Widget;
  using CPropPuppetSetting = ProjectSettings::PropPuppet;

  struct CTimeLineTrack {
    CLink<CBase> Object;
    std::u16string TrackName;
    bool GroupVisible = false;
  };

  QV::Time Time = 600;  // the length
  uint32_t ShadowEffect = 0;
  CVector2 WallShadowOffset{10, 10};
  std::array<int32_t, 2> ShadowMapSize{};
  float ShadowMapRatio = 1;
  float ShadowOpacity = 0;
  float ShadowThreshold = 0;
  float ShadowBlur = 0;
  float ShadowBias = 0;
  bool StabilizedShadowMap = false;
  std::u16string Description;
  QV::Time TimeStart = TIME_ZERO;  // of the output
  QV::Time TimeEnd = TIME_ZERO;
  bool ImageLDirModeOnly = false;
  float FirstCamMoveSpeed = 10;
  float Voice = 1;  // volumes
  float Music = 1;
  int32_t TreeWindStrength = 2;
  int32_t TActive = 0;
  CImgExportSetting Img;
  CVideoExportSetting Video;
  CImgSeqExportSetting ImgSeq;
  CWidgetExportSetting Widget;
  Unassigned<std::vector<CTimeLineTrack>> TimeLineTracks;
  Unassigned<float> ScrollRatioStart = -1;
  Unassigned<float> ScrollRatioEnd = -1;
  CVector3<float> WorldGravity{0, 0, -9.8f};
  float WorldScaleStart = 0.01f;
  bool RigidSimulation = true;
  bool SoftSimulation = true;
  uint32_t UpdateRate = 0;
  uint32_t ConstraintIteration = 100;
  float ShadowMapThreshold = -0.6f;
  bool FixedFpsSyncMode = false;
  CPropPuppetSetting PropPuppet;
  bool ScriptHotKeyMode = false;
  float BoneOpacity = 1;
  CVector3<float> kBoneColor{1, 1, 1};

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

 private:
  void TransferExports(Record& record);
  void TransferTimeLine(Record& record);
  void DescribeOutput(CMemberVisitor& visitor);
  void DescribeTimeLine(CMemberVisitor& visitor);
};

}  // namespace QV
