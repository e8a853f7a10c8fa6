#include "engine/data/project/project_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Old projects have their times as multiples of a unit.
void ReadMultiple(Record& record, Time& time, double unit) {
  float multiple = 0;
  record.Value(multiple);
  time = ToTime(static_cast<float>(multiple * unit));
}

template <typename Setting>
void DescribeSetting(CMemberVisitor& visitor, std::u16string_view heading, Setting& setting) {
  visitor.Open(heading);
  setting.DescribeMembers(visitor);
  visitor.Close();
}

}  // namespace

void CProjectData::TransferFields(Record& record) {
  if (record.Since(2, 13)) record.Value(Time);
  else ReadMultiple(record, Time, 1000);
  record.Value(ShadowEffect);
  record.Value(WallShadowOffset);
  record.Value(ShadowMapSize);
  record.Value(ShadowOpacity);
  record.Value(ShadowBlur);
  record.Value(ShadowBias);
  if (record.Since(2, 1)) record.Text(Description);
  for (QV::Time* time : {&TimeStart, &TimeEnd}) {
    if (record.Since(2, 15)) record.Value(*time);
    else if (record.Since(2, 2)) ReadMultiple(record, *time, Time);
  }
  if (record.Since(2, 3)) record.Value(ImageLDirModeOnly);
  if (record.Since(2, 4)) record.Value(FirstCamMoveSpeed);
  if (record.Since(2, 5)) record.Value(Voice);
  if (record.Since(2, 5)) record.Value(Music);
  if (record.Since(2, 6)) record.Value(TreeWindStrength);
  if (record.Since(2, 7)) TransferExports(record);
  if (record.Since(2, 8)) TransferTimeLine(record);
  if (record.Since(2, 9)) record.Value(ShadowMapRatio);
  if (record.Since(2, 10)) record.Value(ShadowThreshold);
  if (record.Since(2, 12)) record.Value(WorldGravity);
  if (record.Since(2, 12)) record.Value(SoftSimulation);
  if (record.Since(2, 12)) record.Value(UpdateRate);
  if (record.Since(2, 14)) record.Value(WorldScaleStart);
  if (record.Since(2, 14)) record.Value(RigidSimulation);
  if (record.Since(2, 16)) record.Value(ShadowMapThreshold);
  if (record.Since(2, 17)) record.Value(FixedFpsSyncMode);
  if (record.Since(2, 18)) record.Key(PropPuppet);
  if (record.Since(2, 19)) record.Value(StabilizedShadowMap);
  if (record.Since(2, 20)) record.Value(ConstraintIteration);
  if (record.Since(2, 21)) record.Value(ScriptHotKeyMode);
  if (record.Since(2, 22)) record.Value(BoneOpacity);
  if (record.Since(2, 22)) record.Value(kBoneColor);
}

void CProjectData::TransferExports(Record& record) {
  const auto transfer = [&record](auto& setting) {
    if (record.Since(2, 11)) record.Key(setting);
    else setting.TransferLeading(record, true);
  };
  record.Value(TActive);
  transfer(Img);
  transfer(Video);
  transfer(ImgSeq);
  transfer(Widget);
  if (!record.Since(2, 11)) Widget.WidgetFormat = EWidgetFormat::WF_Brisnel;
}

void CProjectData::TransferTimeLine(Record& record) {
  record.List(TimeLineTracks, 13, [&record](CTimeLineTrack& track) {
    record.Link(track.Object);
    record.Text(track.TrackName);
    record.Value(track.GroupVisible);
  });
  record.Value(ScrollRatioStart.value);
  record.Value(ScrollRatioEnd.value);
}

void CProjectData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  for (CTimeLineTrack& track : TimeLineTracks) parts.Refer(track.Object);
}

void CProjectData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"Project Setting");
  visitor.TimeMember(u"Time", Time);
  visitor.Member(u"Description", &Description);
  visitor.Close();
  DescribeOutput(visitor);
  DescribeTimeLine(visitor);

  visitor.Open(u"Physics");
  visitor.Member(u"WorldGravity", &WorldGravity);
  visitor.Member(u"WorldScale.Start", &WorldScaleStart);
  visitor.Member(u"RigidSimulation", &RigidSimulation);
  visitor.Member(u"SoftSimulation", &SoftSimulation);
  visitor.Member(u"UpdateRate", &UpdateRate);
  visitor.Member(u"ConstraintIteration", &ConstraintIteration);
  visitor.Close();
  visitor.Member(u"ShadowMapThreshold", &ShadowMapThreshold);
  visitor.Member(u"FixedFpsSyncMode", &FixedFpsSyncMode);

  visitor.Open(u"Prop Puppet Setting");
  DescribeSetting(visitor, u"PropPuppet", PropPuppet);
  visitor.Member(u"ScriptHotKeyMode", &ScriptHotKeyMode);
  visitor.Member(u"BoneOpacity", &BoneOpacity);
  visitor.ColorMember(u"kBoneColor", kBoneColor);
  visitor.Close();
}

void CProjectData::DescribeOutput(CMemberVisitor& visitor) {
  visitor.Open(u"Render Setting");
  visitor.Member(u"ShadowEffect", &ShadowEffect);
  visitor.Member(u"WallShadowOffset", &WallShadowOffset);
  visitor.Member(u"ShadowMapSize", &ShadowMapSize);
  visitor.Member(u"ShadowMapRatio", &ShadowMapRatio);
  visitor.Member(u"ShadowOpacity", &ShadowOpacity);
  visitor.Member(u"ShadowThreshold", &ShadowThreshold);
  visitor.Member(u"ShadowBlur", &ShadowBlur);
  visitor.Member(u"ShadowBias", &ShadowBias);
  visitor.Member(u"StabilizedShadowMap", &StabilizedShadowMap);
  visitor.Close();

  visitor.Open(u"Output Setting");
  visitor.TimeMember(u"Time.Start", TimeStart);
  visitor.TimeMember(u"Time.End", TimeEnd);
  visitor.Member(u"1stCamMoveSpeed", &FirstCamMoveSpeed);
  visitor.Member(u"ImageLDirModeOnly", &ImageLDirModeOnly);
  visitor.Close();

  visitor.Open(u"Volumn Setting");
  visitor.Member(u"Voice", &Voice);
  visitor.Member(u"Music", &Music);
  visitor.Close();
  visitor.Member(u"Tree Wind Strength", &TreeWindStrength);

  visitor.Open(u"Export Setting");
  visitor.Member(u"TActive", &TActive);
  DescribeSetting(visitor, u"Img", Img);
  DescribeSetting(visitor, u"Video", Video);
  DescribeSetting(visitor, u"ImgSeq", ImgSeq);
  DescribeSetting(visitor, u"Widget", Widget);
  visitor.Close();
}

void CProjectData::DescribeTimeLine(CMemberVisitor& visitor) {
  visitor.Open(u"TimeLine");
  visitor.Open(u"Time Line Track Data");
  for (CTimeLineTrack& track : TimeLineTracks) {
    visitor.Member(u"Track Name", &track.TrackName);
    visitor.Open({});
    visitor.ObjectMember(u"Object", track.Object);
    visitor.Member(u"GroupVisible", &track.GroupVisible);
    visitor.Close();
  }
  visitor.Close();
  visitor.Member(u"ScrollRatio.Start", &ScrollRatioStart);
  visitor.Member(u"ScrollRatio.End", &ScrollRatioEnd);
  visitor.Close();
}

}  // namespace QV
