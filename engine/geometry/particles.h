#pragma once

#include <vector>

#include "engine/core/spatial/geometry.h"

namespace QV {

enum class EParticleBlendMode : int32_t { EAlphaBlend, EAdditive, ESubtractive };
enum class EParticleFaceToMode : int32_t { EFaceCam, EVertical, EHorizontal };

// One place in the pool of a particle system; its position is the vertex of the same index in WorldXYZ.
struct CParticle {
  CVector3<float> Size;
  float TotalLife = 0;
  float LeftLife = 0;
  float Angle = 0;
  CColor Color;
  CVector3<float> PointLinearSpeed;
  CVector3<float> UpdatePointLinearSpeed;
  float PointAngleChange = 0;
  float RandomnessUpdateTime = 0;
  float AccGravity = 0;
};

// A copy has as many particles, but none of them alive.
struct CParticlePool {
  Deferred<std::vector<CParticle>> Particles;
  int32_t LiveQuantity = 0;

  CParticlePool() = default;
  CParticlePool(const CParticlePool& other) { *this = other; }
  CParticlePool& operator=(const CParticlePool& other) {
    if (Particles.size() == other.Particles.size() && !Particles.IsRefused()) return *this;
    Particles.Defer(other.Particles.size(), !other.Particles.IsRefused());
    LiveQuantity = 0;
    return *this;
  }
};

// The particles of an effect. Controls emit and move them; at time 0 they start afresh.
class CParticles : public Stored<CParticles, CGeometry, "CParticles", 2, 2>, public CParticlePool {
 public:
  EParticleBlendMode BlendMode = EParticleBlendMode::EAlphaBlend;
  EParticleFaceToMode FaceToMode = EParticleFaceToMode::EFaceCam;
  int32_t Softness = 0;
  bool IsEmitting = false;
  Unassigned<CVector3<float>> EmitterWorldPos;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;
  Result PrepareSave(CProgress* progress) override;

  // The most particles that can live at once: the size of the pool, of the vertices in the world and of those
  // in the geometry data, of which there has to be exactly one.
  int32_t GetMaxQuantity() const { return static_cast<int32_t>(Particles.size()); }
  Result SetMaxQuantity(int32_t quantity);

  // Makes what a load or a copy has left for the first use, ahead of any work on the particles.
  Result MakePool();

  // Ends all life and movement. Sizes, angles and colours stay.
  void ResetRuntimeData();

  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override;

 protected:
  void FinishClone(const CBase& source, const PointerMap& map) override;

 private:
  Result FitData();
  Result CheckData() const { return Particles.empty() || HasOneData() ? QV_S_OK : QV_E_INVALIDARG; }
  bool HasOneData() const { return GeometryDataList.size() == 1 && GeometryDataList[0]; }

  int32_t describedQuantity = 0;
};

}  // namespace QV
