#include "engine/geometry/group_tri_mesh.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CGroupTriMesh::TransferFields(Record& record) {
  record.Value(GroupID);
  record.Value(Layer);
  if (record.Since(1, 1)) record.Value(ClipDepth);
  if (record.Since(1, 2)) record.Value(FacingCamera);
  if (record.Since(1, 3)) record.MaskValue(LayerMaskOwner, 1, 4);
  if (record.Since(1, 3)) record.Value(ShowContour);
  if (record.Reading()) RtLayer = Layer;
}

void CGroupTriMesh::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Group ID", &GroupID);
  visitor.Member(u"Layer", &Layer);
  visitor.Member(u"ClipDepth", &ClipDepth);
  visitor.Member(u"FacingCamera", &FacingCamera);
  visitor.Member(u"Layer Mask Owner", &LayerMaskOwner);
  visitor.Member(u"ShowContour", &ShowContour);
}

void CGroupTriMesh::ShareWith(const CSpatial& original) {
  const auto& mesh = static_cast<const CGroupTriMesh&>(original);
  GeometryDataList = mesh.GeometryDataList;
  GeometryData = mesh.GeometryData;
  Modified = true;
}

Result CGroupTriMesh::ApplyControls(Time time) {
  RtLayer = Layer;
  return CTriMesh::ApplyControls(time);
}

}  // namespace QV
