#pragma once

#include "engine/scene/materials/material_base.h"
#include "engine/scene/video/video_track.h"

namespace QV {

// Shows an image.
class CTextureMap : public Stored<CTextureMap, CTexture, "CTextureMap", 2, 1> {
 public:
  int32_t UvwChannel = 0;  // which UVW map of the mesh places it
  CPointer<CBase> Image;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Shows the video that a track plays.
class CVideoMap : public Stored<CVideoMap, CTexture, "CVideoMap", 1, 1> {
 public:
  int32_t UvwChannel = 0;
  CPointer<CVideoTrack> VideoTrack;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  void ListDataControlled(DataCollector& collector) override;
};

// Shows what stands behind the surface.
class CRefractionMap : public Stored<CRefractionMap, CTexture, "CRefractionMap", 2, 0> {
 public:
  float RefractionIndex = 0.95f;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Shows the surroundings.
class CCubeMap : public Stored<CCubeMap, CTexture, "CCubeMap", 2, 0> {
 public:
  void TransferFields(Record&) override {}
};

// Gives the surface its relief.
class CNormalBumpTex : public Stored<CNormalBumpTex, CTexture, "CNormalBumpTex", 2, 1> {
 public:
  bool NormalEnable = true;
  bool BumpEnable = true;
  float NormalScale = 1;
  float BumpScale = 1;
  CPointer<CBase> NormalTexture;
  CPointer<CBase> BumpTexture;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Mixes two textures.
class CBlendTex : public Stored<CBlendTex, CTexture, "CBlendTex", 2, 1> {
 public:
  float Weight0 = 1;
  float Weight1 = 1;
  CPointer<CBase> Texture0;
  CPointer<CBase> Texture1;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
