#pragma once

#include <cstdint>

#include "engine/core/class_info.h"
#include "engine/core/math/vector.h"

namespace QV {

class CMemberVisitor;
class Record;

enum class EStereoType : int32_t { ST_RED_BLUE, ST_LEFT_RIGHT, ST_TOP_DOWN, ST_TWO_FILE };
enum class EWidgetFormat : int32_t { WF_pellucor, WF_Brisnel };
enum class EPropPuppetMode : int32_t { PM_CamViewMove, PM_RelativeMove };
enum class EPropPuppetTransform : int32_t { PPT_MOVE = 1, PPT_ROT = 2, PPT_SCALE = 4 };
enum class EPropCamMoveType : int32_t { PCMT_HORIZONTAL, PCMT_VERTICAL };

// The settings of a project that are stored with versions of their own. Old projects have only the leading
// fields of the four for export: without a version, and with four bytes to a flag.
namespace ProjectSettings {

// What the settings of still images and of sequences begin with.
struct PictureFields {
  int32_t FormatID = 0;
  int32_t JpgQuality = 100;
  bool GifTransparency = false;
  int32_t TgaBits = 24;
  int32_t ExportWidth;
  int32_t ExportHeight;

  PictureFields(int32_t width, int32_t height) : ExportWidth(width), ExportHeight(height) {}

  void TransferLeading(Record& record, bool old);
  void DescribeMembers(CMemberVisitor& visitor);
};

// What the settings of videos and of widgets have in common.
struct MovieFields {
  int32_t FlvVideoID;
  int32_t FlvAudioID;
  bool FlvProduceHtml = false;
  int32_t ExportWidth = 320;
  int32_t ExportHeight = 240;
  int32_t PixelAspect = 100;
  bool ExportAllRange = false;
  int32_t FrameRate = 15;

  explicit MovieFields(int32_t flvID) : FlvVideoID(flvID), FlvAudioID(flvID) {}

  void TransferLeading(Record& record, bool old);
  void DescribeMembers(CMemberVisitor& visitor);
};

struct StereoFields {
  bool Stereo3D = false;
  int32_t ScreenDepth = 500;
  EStereoType StereoType = EStereoType::ST_RED_BLUE;

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

struct Img : PictureFields, StereoFields {
  static constexpr ClassInfo Info{"CImgExportSetting", nullptr, 2, 0, 0};

  Img() : PictureFields(800, 600) {}

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

struct Video : MovieFields, StereoFields {
  static constexpr ClassInfo Info{"CVideoExportSetting", nullptr, 2, 1, 0};

  int32_t FormatID = 0;
  int32_t ProfileID = 0;
  int32_t Mp4VideoBitrate = 524288;
  int32_t Mp4AudioBitrate = 65536;
  int32_t WmvVideoID = 4;
  int32_t WmvAudioID = 4;
  bool AlphaOnly = false;

  Video() : MovieFields(4) {}

  void TransferLeading(Record& record, bool old);
  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

struct ImgSeq : PictureFields, StereoFields {
  static constexpr ClassInfo Info{"CImgSeqExportSetting", nullptr, 2, 0, 0};

  bool ExportAllRange = false;
  int32_t FrameRate = 15;

  ImgSeq() : PictureFields(100, 100) {}

  void TransferLeading(Record& record, bool old);
  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

struct Widget : MovieFields {
  static constexpr ClassInfo Info{"CWidgetExportSetting", nullptr, 2, 1, 0};

  EWidgetFormat WidgetFormat = EWidgetFormat::WF_pellucor;

  Widget() : MovieFields(5) {}

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

struct PropPuppet {
  static constexpr ClassInfo Info{"CPropPuppetSetting", nullptr, 1, 1, 0};

  EPropPuppetMode PuppetMode = EPropPuppetMode::PM_CamViewMove;
  EPropPuppetTransform PuppetTransform = EPropPuppetTransform::PPT_MOVE;
  EPropCamMoveType CamMoveType = EPropCamMoveType::PCMT_VERTICAL;
  float CamViewRotSentivity = 0.5f;
  float CamViewScaleSentivity = 0.5f;
  uint32_t RelViewTransform = 1;
  bool RelLocal = false;
  bool RelScaleAll = false;
  CVector3<float> RelMoveWeight;
  CVector3<float> RelRotWeight;
  CVector3<float> RelScaleWeight;

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

}  // namespace ProjectSettings

}  // namespace QV
