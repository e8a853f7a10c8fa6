#pragma once

#include <array>
#include <vector>

#include "engine/core/math/angle.h"
#include "engine/core/math/rts.h"
#include "engine/core/records/custom_data.h"
#include "engine/data/character/bone_map.h"

namespace QV {

// The rig of a character's face: the bones that each feature moves with their poses, how the eyes look at
// things, and the bones that blink. The bones belong to the scene.
class CFacialProfile : public Stored<CFacialProfile, CCustomData, "CFacialProfile", 1, 3> {
 public:
  using BoneList = std::vector<CLink<CBase>>;

  struct BoneGroup {
    BoneList Bones;
    std::vector<std::vector<CRts>> Poses;  // for each bone; a file may have fewer or more
  };

  struct EyeLookAt {
    CVector3<float> LookDir;
    CVector3<float> Up;
    float LeftCons = TWO_PI;  // how far the eye turns
    float RightCons = TWO_PI;
    float UpCons = TWO_PI;
    float DownCons = TWO_PI;
  };

  CLink<CBase> HeadRoot;
  BoneGroup Viseme, Expression, LeftEye, RightEye, Head, Jaw;
  BoneMap<EyeLookAt> LeftLookAtMap;  // in a clone, only for the bones that were cloned with it
  BoneMap<EyeLookAt> RightLookAtMap;
  BoneList UpperEyelidBlinkBoneL, LowerEyelidBlinkBoneL;
  BoneList UpperEyelidBlinkBoneR, LowerEyelidBlinkBoneR;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override;
  Result ResolveReferences(const CLoadContext& context) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;
  Result RemapReferences(const PointerMap& map) override;

 private:
  std::array<BoneList*, 10> BoneLists();
  void DropRepeatedBones();
};

}  // namespace QV
