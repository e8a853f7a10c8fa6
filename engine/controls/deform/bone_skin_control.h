#pragma once

#include <vector>

#include "engine/controls/deform/vertex_math.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/spatial/geometry.h"

namespace QV {

// Lets a mesh follow its bones, which are moved by controls of their own. The share of a bone that is missing
// stays with the mesh.
class CBoneSkinControl : public Stored<CBoneSkinControl, CDataControl, "CBoneSkinControl", 2, 3> {
 public:
  std::vector<SkinWeights> SkinWeightSet;  // for each level of detail

  // For each bone:
  std::vector<CMatrix4> BonePose;   // its place in the world when the mesh was bound to it
  std::vector<CMatrix4> SkinPose;   // and the mesh's
  std::vector<CMatrix4> BoneXForm;  // follows from these: from the mesh's space into the bone's
  std::vector<CLink<CSpatial>> ReferenceBone;
  Unassigned<std::vector<CMatrix4>> BoneMatrix;  // of the last evaluation: from the positions into the world

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !ReferenceBone.empty() || CDataControl::HasContent(); }
  Result PostLoad(const CLoadContext& context) override;

  // Whenever poses or weights were set: computes BoneXForm, and puts the strongest weights first.
  void PrepareSkin();

  Result UpdateControls(Time time) override;
  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;

 private:
  struct OldBone;
  void ReadBoneTable(Record& record);
  Result ConvertBoneTable(const std::vector<OldBone>& table, const CLoadContext& context);

  void DescribeBone(CMemberVisitor& visitor, size_t bone);
  Result Skin(CGeometry& mesh);
};

}  // namespace QV
