#pragma once

#include <array>
#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"
#include "engine/scene/materials/standard_material.h"

namespace QV {

// Moves, scales and turns six of the textures of a standard material, each by keys of its own.
class CMaterialUVControl : public Stored<CMaterialUVControl, CDataControl, "CMaterialUVControl", 2, 5> {
 public:
  // A key of TT_STEP holds its values up to the next one, besides being stepped to.
  struct CMtrlUvKey : StoredKey<CMtrlUvKey, CTransitionKey, "CMaterialUVControl", "CMtrlUvKey", 1, 1> {
    CVector2 Translate;
    CVector2 Scale = VECTOR2_ONE;
    float Rotate = 0;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  struct Track {
    ETextureType Type;
    std::vector<CMtrlUvKey> Keys = {};  // in the order of their times
    uint32_t LastIndex = 0;
  };

  std::array<Track, 6> Tracks{
      {{TT_Diffuse}, {TT_Specular}, {TT_Opacity}, {TT_Bump}, {TT_Glow}, {TT_DiffuseBlend}}};

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override;

  // Any other texture than the six stands for the diffuse one.
  std::vector<CMtrlUvKey>& GetKeys(ETextureType type);

  // Puts a key at the nearest frame, in place of one that is there.
  Result SetKey(ETextureType type, const CMtrlUvKey& key, float framesPerSecond);

 private:
  void TransferColumns(Record& record);
};

}  // namespace QV
