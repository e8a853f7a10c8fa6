#include "engine/scene/materials/textures.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CTextureMap::TransferFields(Record& record) {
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

void CTextureMap::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"uUvwChannel", &UvwChannel);
}

void CVideoMap::TransferFields(Record& record) {
  record.Value(UvwChannel);
  TransferVideoTrack(record, VideoTrack, record.Since(1, 1));
}

void CVideoMap::ForEachPart(Parts& parts) {
  CTexture::ForEachPart(parts);
  parts.Own(VideoTrack);
}

void CVideoMap::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"UvwChannel", &UvwChannel);
}

void CVideoMap::ListDataControlled(DataCollector& collector) {
  CTexture::ListDataControlled(collector);
  collector.Enter(VideoTrack);
}

void CRefractionMap::TransferFields(Record& record) {
  record.Value(RefractionIndex);
}

void CRefractionMap::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"RefractionIndex", &RefractionIndex);
}

void CNormalBumpTex::TransferFields(Record& record) {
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

void CNormalBumpTex::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"NormalEnable", &NormalEnable);
  visitor.Member(u"BumpEnable", &BumpEnable);
  visitor.Member(u"NormalScale", &NormalScale);
  visitor.Member(u"BumpScale", &BumpScale);
}

void CBlendTex::TransferFields(Record& record) {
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

void CBlendTex::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Weight0", &Weight0);
  visitor.Member(u"Weight1", &Weight1);
}

}  // namespace QV
