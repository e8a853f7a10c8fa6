#include "engine/scene/materials/textures.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CTextureMap::Transfer(Record& record) {
  CTexture::Transfer(record);
  record.Level(Info);
  const uint32_t first = record.Since(2, 0) ? 0 : 1;  // old files count the channels from 1
  uint32_t channel = static_cast<uint32_t>(UvwChannel) + first;
  record.Value(channel);
  UvwChannel = static_cast<int32_t>(channel - first);
  record.Link(Image, record.Since(2, 1));
}

void CTextureMap::ForEachPart(Parts& parts) {
  CTexture::ForEachPart(parts);
  parts.Own(Image);
}

void CTextureMap::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CTextureMap Member");
  visitor.Member(u"uUvwChannel", &UvwChannel);
  visitor.Close();
  CTexture::DescribeMembers(visitor);
}

void CVideoMap::Transfer(Record& record) {
  CTexture::Transfer(record);
  record.Level(Info);
  record.Value(UvwChannel);
  TransferVideoTrack(record, VideoTrack, record.Since(1, 1));
}

void CVideoMap::ForEachPart(Parts& parts) {
  CTexture::ForEachPart(parts);
  parts.Own(VideoTrack);
}

void CVideoMap::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CVideoMap Member");
  visitor.Member(u"UvwChannel", &UvwChannel);
  visitor.Close();
  CTexture::DescribeMembers(visitor);
}

void CVideoMap::ListDataControlled(DataCollector& collector) {
  CTexture::ListDataControlled(collector);
  collector.Enter(VideoTrack);
}

void CRefractionMap::Transfer(Record& record) {
  CTexture::Transfer(record);
  record.Level(Info);
  record.Value(RefractionIndex);
}

void CRefractionMap::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CRefractionMap Member");
  visitor.Member(u"RefractionIndex", &RefractionIndex);
  visitor.Close();
  CTexture::DescribeMembers(visitor);
}

void CCubeMap::Transfer(Record& record) {
  CTexture::Transfer(record);
  record.Level(Info);
}

void CNormalBumpTex::Transfer(Record& record) {
  CTexture::Transfer(record);
  record.Level(Info);
  record.Value(NormalEnable);
  record.Value(BumpEnable);
  record.Value(NormalScale);
  record.Value(BumpScale);
  record.Link(NormalTexture, record.Since(2, 1));
  record.Link(BumpTexture, record.Since(2, 1));
}

void CNormalBumpTex::ForEachPart(Parts& parts) {
  CTexture::ForEachPart(parts);
  parts.Own(NormalTexture);
  parts.Own(BumpTexture);
}

void CNormalBumpTex::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CNormalBumpTex Member");
  visitor.Member(u"NormalEnable", &NormalEnable);
  visitor.Member(u"BumpEnable", &BumpEnable);
  visitor.Member(u"NormalScale", &NormalScale);
  visitor.Member(u"BumpScale", &BumpScale);
  visitor.Close();
  CTexture::DescribeMembers(visitor);
}

void CBlendTex::Transfer(Record& record) {
  CTexture::Transfer(record);
  record.Level(Info);
  record.Value(Weight0);
  record.Value(Weight1);
  record.Link(Texture0, record.Since(2, 1));
  record.Link(Texture1, record.Since(2, 1));
}

void CBlendTex::ForEachPart(Parts& parts) {
  CTexture::ForEachPart(parts);
  parts.Own(Texture0);
  parts.Own(Texture1);
}

void CBlendTex::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CBlendTex Member");
  visitor.Member(u"Weight0", &Weight0);
  visitor.Member(u"Weight1", &Weight1);
  visitor.Close();
  CTexture::DescribeMembers(visitor);
}

}  // namespace QV
