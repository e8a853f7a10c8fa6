#include "engine/data/character/deform_data.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr std::array CONTOUR_LABELS{u"Eye.Left", u"Eye.Right", u"Teeth.Up", u"Teeth.Down", u"Tongue"};
constexpr std::array FEATURE_POINT_LABELS{u"Eye.Left", u"Eye.Right", u"Mouth"};

void DescribeContour(CMemberVisitor& visitor, std::u16string_view label, CDeformData::ContourInfo& contour) {
  visitor.Open(label);
  visitor.Member(u"Contour Center", &contour.ContourCenter);
  visitor.Member(u"Contour Length", &contour.ContourLength);
  visitor.Member(u"AdjLocal Matrix", &contour.AdjLocalMatrix);
  visitor.Member(u"MphLocal Matrix", &contour.MphLocalMatrix);
  visitor.Member(u"OrgLocal Matrix", &contour.OrgLocalMatrix);
  visitor.ObjectMember(u"Key", contour.Key);
  visitor.ObjectMember(u"Node", contour.Node);
  visitor.Close();
}

void DescribeFeaturePoints(CMemberVisitor& visitor, std::u16string_view label,
                           CDeformData::FeaturePointIndices& points) {
  visitor.Open(label);
  visitor.Member(u"Left", &points.Left);
  visitor.Member(u"Right", &points.Right);
  visitor.Member(u"Top", &points.Top);
  visitor.Member(u"Bottom", &points.Bottom);
  visitor.Close();
}

void DescribeHeadMesh(CMemberVisitor& visitor, std::u16string_view label, CDeformData::HeadMeshInfo& mesh) {
  visitor.Open(label);
  visitor.Open(u"Feature Info");
  for (size_t i = 0; i < CONTOUR_LABELS.size(); ++i)
    DescribeContour(visitor, CONTOUR_LABELS[i], mesh.FeatureInfo[i]);
  visitor.Close();
  visitor.Open(u"Feature Point Index");
  for (size_t i = 0; i < FEATURE_POINT_LABELS.size(); ++i)
    DescribeFeaturePoints(visitor, FEATURE_POINT_LABELS[i], mesh.FeaturePointIndex[i]);
  visitor.Close();
  visitor.Close();
}

}  // namespace

void CDeformData::TransferFields(Record& record) {
  for (ContourInfo& contour : HeadMesh.FeatureInfo) {
    record.Value(contour.ContourCenter);
    record.Value(contour.ContourLength);
    record.Value(contour.AdjLocalMatrix);
    record.Value(contour.MphLocalMatrix);
    record.Value(contour.OrgLocalMatrix);
    record.Link(contour.Key);
    record.Link(contour.Node);
  }
  record.Value(HeadMesh.FeaturePointIndex);
  record.Array(FaceXyz);
  record.Array(EyelashXyz);
  for (CPointer<CBase>& object : OwnedObjects) record.Link(object);
}

void CDeformData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  for (CPointer<CBase>& object : OwnedObjects) parts.Own(object, Parts::Unresolved);
  for (ContourInfo& contour : HeadMesh.FeatureInfo) {
    parts.Refer(contour.Key);
    parts.Refer(contour.Node);
  }
}

bool CDeformData::HasContent() {
  const auto isLinked = [](const ContourInfo& contour) { return contour.Key || contour.Node; };
  return std::ranges::any_of(HeadMesh.FeatureInfo, isLinked) || CCustomData::HasContent();
}

void CDeformData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CDeformData Members");
  DescribeHeadMesh(visitor, u"HeadMesh", HeadMesh);
  visitor.Member(u"FaceXyz", &FaceXyz);
  visitor.Member(u"EyelashXyz", &EyelashXyz);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

}  // namespace QV
