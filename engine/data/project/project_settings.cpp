#include "engine/data/project/project_settings.h"

#include <array>
#include <string>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr std::array STEREO_TYPE_NAMES{u"ST_RED_BLUE", u"ST_LEFT_RIGHT", u"ST_TOP_DOWN", u"ST_TWO_FILE"};
constexpr std::array WIDGET_FORMAT_NAMES{u"WF_pellucor", u"WF_Brisnel"};
constexpr std::array PUPPET_MODE_NAMES{u"PM_CamViewMove", u"PM_RelativeMove"};
constexpr std::array PUPPET_TRANSFORM_NAMES{u"", u"PPT_MOVE", u"PPT_ROT", u"", u"PPT_SCALE"};
constexpr std::array CAM_MOVE_TYPE_NAMES{u"PCMT_HORIZONTAL", u"PCMT_VERTICAL"};

void TransferFlag(Record& record, bool& flag, bool padded) {
  record.Value(flag);
  if (padded) record.SkipBytes(3);
}

void DescribeAxes(CMemberVisitor& visitor, const std::u16string& name, CVector3<float>& axes) {
  visitor.Member(name + u".X", &axes.x);
  visitor.Member(name + u".Y", &axes.y);
  visitor.Member(name + u".Z", &axes.z);
}

}  // namespace

namespace ProjectSettings {

void PictureFields::TransferLeading(Record& record, bool old) {
  record.Value(FormatID);
  record.Value(JpgQuality);
  TransferFlag(record, GifTransparency, old);
  record.Value(TgaBits);
  record.Value(ExportWidth);
  record.Value(ExportHeight);
}

void PictureFields::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"FormatID", &FormatID);
  visitor.Member(u"JpgQuality", &JpgQuality);
  visitor.Member(u"GifTransparency", &GifTransparency);
  visitor.Member(u"TgaBits", &TgaBits);
  visitor.Member(u"ExportWidth", &ExportWidth);
  visitor.Member(u"ExportHeight", &ExportHeight);
}

void MovieFields::TransferLeading(Record& record, bool old) {
  record.Value(FlvVideoID);
  record.Value(FlvAudioID);
  TransferFlag(record, FlvProduceHtml, old);
  record.Value(ExportWidth);
  record.Value(ExportHeight);
  record.Value(PixelAspect);
  TransferFlag(record, ExportAllRange, old);
  record.Value(FrameRate);
}

void MovieFields::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"FlvVideoID", &FlvVideoID);
  visitor.Member(u"FlvAudioID", &FlvAudioID);
  visitor.Member(u"FlvProduceHtml", &FlvProduceHtml);
  visitor.Member(u"ExportWidth", &ExportWidth);
  visitor.Member(u"ExportHeight", &ExportHeight);
  visitor.Member(u"PixelAspect", &PixelAspect);
  visitor.Member(u"ExportAllRange", &ExportAllRange);
  visitor.Member(u"FrameRate", &FrameRate);
}

void StereoFields::Transfer(Record& record) {
  record.Value(Stereo3D);
  record.Value(ScreenDepth);
  record.Value(StereoType);
}

void StereoFields::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"Stereo3D", &Stereo3D);
  visitor.Member(u"ScreenDepth", &ScreenDepth);
  visitor.EnumMember(u"StereoType", StereoType, STEREO_TYPE_NAMES);
}

void Img::Transfer(Record& record) {
  record.KeyLevel(Info);
  TransferLeading(record, false);
  StereoFields::Transfer(record);
}

void Img::DescribeMembers(CMemberVisitor& visitor) {
  PictureFields::DescribeMembers(visitor);
  StereoFields::DescribeMembers(visitor);
}

void Video::TransferLeading(Record& record, bool old) {
  record.Value(FormatID);
  record.Value(ProfileID);
  record.Value(Mp4VideoBitrate);
  record.Value(Mp4AudioBitrate);
  MovieFields::TransferLeading(record, old);
}

void Video::Transfer(Record& record) {
  record.KeyLevel(Info);
  TransferLeading(record, false);
  StereoFields::Transfer(record);
  if (!record.Since(2, 1)) return;
  record.Value(WmvVideoID);
  record.Value(WmvAudioID);
  record.Value(AlphaOnly);
}

void Video::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"FormatID", &FormatID);
  visitor.Member(u"ProfileID", &ProfileID);
  visitor.Member(u"Mp4VideoBitrate", &Mp4VideoBitrate);
  visitor.Member(u"Mp4AudioBitrate", &Mp4AudioBitrate);
  MovieFields::DescribeMembers(visitor);
  StereoFields::DescribeMembers(visitor);
  visitor.Member(u"WmvVideoID", &WmvVideoID);
  visitor.Member(u"WmvAudioID", &WmvAudioID);
  visitor.Member(u"AlphaOnly", &AlphaOnly);
}

void ImgSeq::TransferLeading(Record& record, bool old) {
  PictureFields::TransferLeading(record, old);
  TransferFlag(record, ExportAllRange, old);
  record.Value(FrameRate);
}

void ImgSeq::Transfer(Record& record) {
  record.KeyLevel(Info);
  TransferLeading(record, false);
  StereoFields::Transfer(record);
}

void ImgSeq::DescribeMembers(CMemberVisitor& visitor) {
  PictureFields::DescribeMembers(visitor);
  visitor.Member(u"ExportAllRange", &ExportAllRange);
  visitor.Member(u"FrameRate", &FrameRate);
  StereoFields::DescribeMembers(visitor);
}

void Widget::Transfer(Record& record) {
  record.KeyLevel(Info);
  TransferLeading(record, false);
  if (record.Since(2, 1)) record.Value(WidgetFormat);
  else WidgetFormat = EWidgetFormat::WF_Brisnel;
}

void Widget::DescribeMembers(CMemberVisitor& visitor) {
  MovieFields::DescribeMembers(visitor);
  visitor.EnumMember(u"WidgetFormat", WidgetFormat, WIDGET_FORMAT_NAMES);
}

void PropPuppet::Transfer(Record& record) {
  record.KeyLevel(Info);
  record.Value(PuppetMode);
  record.Value(PuppetTransform);
  record.Value(CamMoveType);
  record.Value(CamViewRotSentivity);
  record.Value(CamViewScaleSentivity);
  record.Value(RelViewTransform);
  record.Value(RelLocal);
  record.Value(RelScaleAll);
  record.Value(RelMoveWeight);
  record.Value(RelRotWeight);
  record.Value(RelScaleWeight);
}

void PropPuppet::DescribeMembers(CMemberVisitor& visitor) {
  visitor.EnumMember({}, PuppetMode, PUPPET_MODE_NAMES);
  visitor.EnumMember({}, PuppetTransform, PUPPET_TRANSFORM_NAMES);
  visitor.EnumMember({}, CamMoveType, CAM_MOVE_TYPE_NAMES);
  visitor.Member(u"CamViewRotSentivity", &CamViewRotSentivity);
  visitor.Member(u"CamViewScaleSentivity", &CamViewScaleSentivity);
  visitor.Member(u"RelViewTransform", &RelViewTransform);
  visitor.Member(u"RelLocal", &RelLocal);
  visitor.Member(u"RelScaleAll", &RelScaleAll);
  DescribeAxes(visitor, u"RelMoveWeight", RelMoveWeight);
  DescribeAxes(visitor, u"RelRotWeight", RelRotWeight);
  DescribeAxes(visitor, u"RelScaleWeight", RelScaleWeight);
}

}  // namespace ProjectSettings

}  // namespace QV
