#include "engine/controls/deform/bone_skin_control.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "engine/controls/deform/deform_target.h"
#include "engine/controls/work.h"
#include "engine/core/loader.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/tri_mesh_data.h"

namespace QV {
namespace {

// The order in which equal weights end up decides how the blend is rounded, so no other sort will do. It
// takes too long for a list with more entries than there can be bones, which stays as it is.
void SortInfluences(std::span<float> weights, std::span<uint8_t> bones) {
  if (weights.size() > MOST_SKIN_BONES) return;
  for (size_t i = 1; i < weights.size(); ++i) {
    for (size_t j = 0; j < i; ++j) {
      if (!(weights[j] < weights[i])) continue;
      std::swap(weights[j], weights[i]);
      std::swap(bones[j], bones[i]);
    }
  }
}

// Of the finest level of detail.
size_t CountVertices(const CGeometry* mesh) {
  const bool hasData = mesh && !mesh->GeometryDataList.empty() && mesh->GeometryDataList[0];
  return hasData ? mesh->GeometryDataList[0]->XYZ.size() : 0;
}

struct Influence {
  uint32_t Vertex;
  float Weight;
  uint8_t Bone;
};

SkinWeights GroupByVertex(std::vector<Influence> influences, size_t vertices) {
  std::ranges::stable_sort(influences, {}, &Influence::Vertex);
  SkinWeights weights;
  for (const Influence& influence : influences) {
    if (influence.Vertex >= weights.size()) {
      weights.SkipTo(influence.Vertex);
      weights.AddVertex();
    }
    weights.Add(influence.Weight, influence.Bone);
  }
  weights.SkipTo(vertices);
  return weights;
}

void DescribeSkinWeights(CMemberVisitor& visitor, SkinWeights& set) {
  visitor.Open(u"SkinWeight");
  set.EditEach([&](uint32_t vertex, std::vector<float>& weights, std::vector<uint8_t>& bones) {
    visitor.OpenElement(vertex);
    visitor.Member(u"PureWeight", &weights);
    visitor.Member(u"BoneID", &bones);
    visitor.Close();
  });
  visitor.Close();
}

}  // namespace

void CBoneSkinControl::TransferFields(Record& record) {
  if (!record.Since(2, 1)) return ReadBoneTable(record);
  if (record.Since(2, 3)) {
    record.Array(BonePose);
    record.Array(SkinPose);
  } else {
    record.Array(BoneXForm);
  }
  if (record.Since(2, 2))
    record.List(SkinWeightSet, 4, [&record](SkinWeights& set) { set.Transfer(record); });
  else SkinWeightSet.emplace_back().Transfer(record);
  record.Links(ReferenceBone);
  if (record.Reading()) PrepareSkin();
}

// Up to version 2.00 each bone listed the vertices that it moves.
struct CBoneSkinControl::OldBone {
  struct Share {
    uint32_t Vertex;
    float Weight;
  };
  CLink<CSpatial> Bone;
  CMatrix4 XForm;
  std::vector<Share> Shares;
};

void CBoneSkinControl::ReadBoneTable(Record& record) {
  std::vector<OldBone> table;
  record.List(table, 72, [&record](OldBone& entry) {
    record.Link(entry.Bone, false);
    record.Value(entry.XForm);
    record.Array(entry.Shares);
  });
  record.Later([this, table = std::move(table)](const CLoadContext& context) {
    return ConvertBoneTable(table, context);
  });
}

// The bones are numbered as they were stored, without those that are missing or come a second time.
Result CBoneSkinControl::ConvertBoneTable(const std::vector<OldBone>& table, const CLoadContext& context) {
  const size_t vertices = CountVertices(GetTargetAs<CGeometry>());
  // Each vertex gets a count of weights, whether or not the table names it.
  if (!context.Allowance().Claim(vertices * sizeof(int32_t))) return QV_E_OUTOFMEMORY;
  std::set<const CSpatial*> met;
  std::vector<Influence> influences;
  for (const OldBone& entry : table) {
    CSpatial* bone = context.Find(entry.Bone);
    if (!bone || !met.insert(bone).second) continue;
    for (const auto [vertex, weight] : entry.Shares) {
      if (weight == 0 || vertex >= vertices) continue;
      if (ReferenceBone.size() >= MOST_SKIN_BONES) return QV_E_BADFORMAT;
      influences.push_back({vertex, weight, static_cast<uint8_t>(ReferenceBone.size())});
    }
    ReferenceBone.emplace_back(bone);
    BoneXForm.push_back(entry.XForm);
  }
  BoneMatrix.resize(ReferenceBone.size());
  SkinWeightSet.push_back(GroupByVertex(std::move(influences), vertices));
  PrepareSkin();
  return QV_S_OK;
}

// Before version 2.03 BoneXForm was stored in place of the poses.
Result CBoneSkinControl::PostLoad(const CLoadContext& context) {
  if (context.StoredVersion(Info) >= 203) return QV_S_OK;
  const auto* mesh = GetTargetAs<CSpatial>();
  CMatrix4 pose = mesh ? RtsToMatrix(mesh->Local) : CMatrix4::IDENTITY;
  if (mesh && mesh->Parent) pose = MatrixMultiply(pose, RtsToMatrix(mesh->Parent->Local));
  BoneXForm.resize(std::min(BoneXForm.size(), ReferenceBone.size()));
  SkinPose.resize(BoneXForm.size(), pose);
  for (const CMatrix4& toBone : BoneXForm) BonePose.push_back(MatrixMultiply(MatrixInverse(toBone), pose));
  return QV_S_OK;
}

void CBoneSkinControl::PrepareSkin() {
  const size_t posed = std::min(BonePose.size(), SkinPose.size());
  BoneXForm.resize(std::max(BoneXForm.size(), posed));
  for (size_t bone = 0; bone < posed; ++bone)
    BoneXForm[bone] = MatrixMultiply(SkinPose[bone], MatrixInverse(BonePose[bone]));
  for (SkinWeights& set : SkinWeightSet) set.ChangeEach(SortInfluences);
}

void CBoneSkinControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  parts.Refer(ReferenceBone);
  const size_t weights = GetLongestSize(SkinWeightSet, &SkinWeights::All<float>);
  constexpr size_t valuesPerProduct = 4 * VALUES_PER_MATRIX;  // of two matrices
  CountValues(parts, VALUES_PER_MATRIX * (MOST_SKIN_BONES + weights) +
                         valuesPerProduct * ReferenceBone.size() +
                         VALUES_PER_VECTOR * CountVertices(GetTargetAs<CGeometry>()));
}

Result CBoneSkinControl::ResolveOwnNames(NameFinder& finder) {
  for (CLink<CSpatial>& bone : ReferenceBone) finder.FindAgain(bone);
  return CDataControl::ResolveOwnNames(finder);
}

void CBoneSkinControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"BoneInfo");
  for (uint32_t bone = 0; bone < ReferenceBone.size(); ++bone) {
    visitor.OpenElement(bone);
    DescribeBone(visitor, bone);
    visitor.Close();
  }
  visitor.Close();
  visitor.Open(u"SkinWeightSet");
  for (SkinWeights& set : SkinWeightSet) DescribeSkinWeights(visitor, set);
  visitor.Close();
}

void CBoneSkinControl::DescribeBone(CMemberVisitor& visitor, size_t bone) {
  const auto describe = [&](std::u16string_view name, std::vector<CMatrix4>& matrices) {
    if (bone < matrices.size()) visitor.Member(name, &matrices[bone]);
  };
  describe(u"BonePose", BonePose);
  describe(u"SkinPose", SkinPose);
  describe(u"BoneXForm", BoneXForm);
  visitor.ObjectMember(u"ReferenceBone", ReferenceBone[bone]);
  describe(u"BoneMatrix", BoneMatrix);
}

Result CBoneSkinControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  for (CSpatial* bone : ReferenceBone) {
    if (!bone) continue;
    if (const Result result = bone->RaiseDataUpdateDepthWithParent(time, depth); result.Failed())
      return result;
  }
  return QV_S_OK;
}

Result CBoneSkinControl::UpdateControls(Time) {
  return MarkTargetDynamic(*this);
}

Result CBoneSkinControl::ApplyControls(Time) {
  if (!Active) return QV_S_FALSE;
  return WithTarget<CGeometry>(*this, [this](CGeometry& mesh) { return Skin(mesh); });
}

Result CBoneSkinControl::Skin(CGeometry& mesh) {
  const size_t lod = mesh.GetShownLevel();
  if (lod >= SkinWeightSet.size()) return QV_S_FALSE;

  const bool inWorld = mesh.WorldXYZUpdated;
  const CMatrix4& unskinned = inWorld ? CMatrix4::IDENTITY : mesh.WorldMatrix;
  const CMatrix4 toMesh = inWorld ? MatrixInverse(mesh.WorldMatrix) : CMatrix4::IDENTITY;
  BoneMatrix.assign(ReferenceBone.size(), unskinned);
  std::optional<bool> mirrors;  // where all bones do
  for (size_t index = 0; index < std::min(ReferenceBone.size(), BoneXForm.size()); ++index) {
    const CSpatial* bone = ReferenceBone[index];
    if (!bone) continue;
    const CMatrix4 toBone = inWorld ? MatrixMultiply(toMesh, BoneXForm[index]) : BoneXForm[index];
    BoneMatrix[index] = MatrixMultiply(toBone, bone->WorldMatrix);
    if (mirrors.value_or(true)) mirrors = IsMirror(BoneMatrix[index]);
  }
  SkinPositions(mesh.WorldXYZ, SkinWeightSet[lod], BoneMatrix, unskinned);
  mesh.IsMirrored = mirrors.value_or(IsMirror(unskinned)) != (inWorld && mesh.IsMirrored);
  mesh.WorldXYZUpdated = true;
  mesh.ReCaculateNormal = true;
  mesh.IsDynamic = true;
  return QV_S_OK;
}

}  // namespace QV
