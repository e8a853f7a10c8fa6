#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/core/math/rts.h"
#include "engine/core/records/custom_data.h"
#include "engine/data/character/bone_map.h"
#include "engine/data/character/name_map.h"

namespace QV {

enum class EIKType : int32_t { IKTYPE_IKAN, IKTYPE_QIK, IKTYPE_ROOT };
enum class EIKANType : int32_t { IKANTYPE_NONE, IKANTYPE_LH, IKANTYPE_RH, IKANTYPE_F, IKANTYPE_FInv };

// A character's rig, and the settings of its face and voice.
class CCharacterData : public Stored<CCharacterData, CCustomData, "CCharacterData", 2, 15> {
 public:
  struct IKTypeInfo {
    EIKType IKtype;
    EIKANType IKANtype;
  };

  struct IKConstraintRange {
    CVector3<float> Lower;
    CVector3<float> Higher;
  };

  struct CAutoBlinkInfo {
    std::u16string Label;
    std::vector<float> FrequencyMin{2};
    std::vector<float> FrequencyMax{2};
    std::vector<float> FrequencyRatio{1};
    std::vector<int32_t> FrequencyMaxTime{100000};
    float BlinkIntervalMin = 0.2f;
    float BlinkIntervalMax = 0.2f;
    float BlinkDown = 0.5f;
    float BlinkUp = 0.5f;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  bool ShowTeeth = false;  // not stored
  bool VocalLoop = false;
  float VisemeWeight = 1;
  float ScenarioWeight = 1;
  CColor AdjustedSkinColor;
  CColor OriginalSkinColor;
  float Pelvis = 0;
  float Shose = 0;
  bool ActiveIdleMotion = false;
  CPointer<CBase> SubObject1;
  CPointer<CBase> SubObject2;
  std::u16string CharRootName;
  int32_t LengthBone = 1;
  NameMap<IKTypeInfo> IKTypeMap;
  NameMap<IKConstraintRange> IKConstraint;
  NameMap<std::u16string> BoneMirror;
  NameMap<CVector3<float>> BSM;
  Personal<int32_t> BodyScale;  // not stored
  std::array<int32_t, 3> BoneScale{100, 100, 100};
  BoneMap<CVector3<float>> OriginScaleMap;
  BoneMap<CVector3<float>> TempScaleMap;
  BoneMap<CVector3<float>> ScaleRatio;
  NameMap<CRts> DefaultBasisMap;
  CVector3<float> kOriginalHipT;
  std::array<uint32_t, 3> HipExtraValues{};  // only carried
  BoneMap<CRts> m_mpNonStdOriginalTPose;     // in a clone, only for the bones that were cloned with it
  CAutoBlinkInfo AutoBlinkInfo;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
  bool HasContent() override;
  Result ResolveReferences(const CLoadContext& context) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;
  Result RemapReferences(const PointerMap& map) override;

 private:
  void TransferScales(Record& record);
  void DescribeBones(CMemberVisitor& visitor);
};

}  // namespace QV
