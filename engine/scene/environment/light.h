#pragma once

#include <cstdint>

#include "engine/core/math/angle.h"
#include "engine/core/spatial/spatial.h"

namespace QV {

enum class ELightType : int32_t { Directional = 1, Point = 2, Spot = 3 };

// The base of all lights. Every evaluation brings a light's place and direction in the world up to date.
class CLight : public Stored<CLight, CSpatial, "CLight", 2, 1> {
 public:
  CVector3<float> Rgb;  // black until it is set
  float Multiplier = 1;
  bool CastShadow = true;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  virtual ELightType GetLightType() const = 0;

  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override;

 protected:
  virtual void UpdateWorldValues() = 0;
};

// Where a light points.
struct CLightDirection {
  CVector3<float> Direction{0, 0, -1};
  CVector3<float> WorldDirection{0, 0, -1};
};

// Where a light stands, and how far it reaches.
struct CLightPlace {
  CVector3<float> Location;
  CVector3<float> WorldLocation;
  float Range = 1.6402824e17f;
  float Attenuation0 = 1;
  float Attenuation1 = 0;
  float Attenuation2 = 0;
};

// Shines from afar, everywhere in the same direction.
class CDirectionalLight : public Stored<CDirectionalLight, CLight, "CDirectionalLight", 2, 0>,
                          public CLightDirection {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  ELightType GetLightType() const override { return ELightType::Directional; }

 protected:
  void UpdateWorldValues() override;
};

// Shines from one place in all directions.
class CPointLight : public Stored<CPointLight, CLight, "CPointLight", 2, 0>, public CLightPlace {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  ELightType GetLightType() const override { return ELightType::Point; }

 protected:
  void UpdateWorldValues() override;
};

// Shines from one place within a cone.
class CSpotLight : public Stored<CSpotLight, CLight, "CSpotLight", 2, 0>,
                   public CLightPlace,
                   public CLightDirection {
 public:
  float Falloff = 0;
  float Theta = 0;  // the cone's inner and outer angle
  float Phi = HALF_PI;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  ELightType GetLightType() const override { return ELightType::Spot; }

 protected:
  void UpdateWorldValues() override;
};

}  // namespace QV
