#include "engine/trees/tree_instance.h"

#include <limits>
#include <new>
#include <span>

#include "engine/core/math/ray.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

static_assert(sizeof(CTreeInstance::LightScalars) == 32 && sizeof(CTreeInstance::PartMaterial) == 52);

// A ray and the nearest of its hits so far; the first one among equals.
struct StripPicker {
  CVector3<float> origin;
  CVector3<float> direction;
  bool found = false;
  int32_t index = 0;
  float distance = std::numeric_limits<float>::max();
  CVector3<float> point = {};

  // The last level of detail of a part is one strip, or empty.
  void Pick(const Sylvrane::CIndexedGeometry& part, const CMatrix4& world) {
    if (part.m_vLevels.empty()) return;
    CVector3<float> a, b;
    int32_t triangle = -2;
    for (const int32_t vertex : part.m_vLevels.back().m_vIndices) {
      const auto [x, y, z] = part.m_vPositions[static_cast<size_t>(vertex)];
      const CVector3<float> c = Vec3TransformCoord({x, y, z}, world);
      if (triangle >= 0) triangle % 2 == 0 ? Try(triangle, b, a, c) : Try(triangle, a, b, c);
      a = b;
      b = c;
      ++triangle;
    }
  }

  void Try(int32_t triangle, const CVector3<float>& a, const CVector3<float>& b, const CVector3<float>& c) {
    const auto hit =
        IntersectRayTriangle(a, b, c, origin, direction, /*bothSides=*/false, /*withEdges=*/true);
    if (!hit) return;
    const float length = (hit->Point - origin).Length();
    if (!(length < distance)) return;
    found = true;
    index = triangle;
    distance = length;
    point = hit->Point;
  }
};

void DescribeScalars(CMemberVisitor& visitor, CTreeInstance::LightScalars& scalars) {
  visitor.Open(u"LightShaderParams");
  visitor.Member(u"GlobalLightScalar", &scalars.GlobalLightScalar);
  visitor.Member(u"BranchLightScalar", &scalars.BranchLightScalar);
  visitor.Member(u"FrondLightScalar", &scalars.FrondLightScalar);
  visitor.Member(u"LeafLightScalar", &scalars.LeafLightScalar);
  visitor.Member(u"AmbientScalar", &scalars.AmbientScalar);
  visitor.Member(u"BillboardDarkSideLightScalar", &scalars.BillboardDarkSideLightScalar);
  visitor.Member(u"BillboardBrightSideLightScalar", &scalars.BillboardBrightSideLightScalar);
  visitor.Member(u"BillboardAmbientScalar", &scalars.BillboardAmbientScalar);
  visitor.Close();
}

void DescribeMaterials(CMemberVisitor& visitor, std::span<CTreeInstance::PartMaterial> materials) {
  visitor.Open(u"Material");
  for (uint32_t i = 0; i < materials.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"Ambient", &materials[i].Ambient);
    visitor.Member(u"Diffuse", &materials[i].Diffuse);
    visitor.Member(u"Specular", &materials[i].Specular);
    visitor.Member(u"Emission", &materials[i].Emission);
    visitor.Member(u"Shininess", &materials[i].Shininess);
    visitor.Close();
  }
  visitor.Close();
}

}  // namespace

void CTreeInstance::TransferFields(Record& record) {
  record.Link(Tree, record.Since(2, 1));
  record.Link(SecondObject, record.Since(2, 1));
  record.Value(WindMatrixOffset);
  record.Value(LightShaderParams);
  record.Value(Material);
}

void CTreeInstance::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(Tree, Parts::SharedByCopy | Parts::Unresolved);
  parts.Own(SecondObject, Parts::SharedByCopy | Parts::Unresolved);
}

void CTreeInstance::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"WindMatrixOffset", &WindMatrixOffset);
  visitor.Member(u"Position", &Position);
  visitor.Member(u"Scale", &Scale);
  visitor.Member(u"Rotation", &Rotation);
  DescribeValues(visitor, u"Box", Box);
  DescribeScalars(visitor, LightShaderParams);
  DescribeMaterials(visitor, Material);
}

Result CTreeInstance::UpdateControls(Time time) {
  if (const Result result = CSpatial::UpdateControls(time); result.Failed()) return result;
  const ScaledMatrixParts parts = DecomposeMatrixToRotation(WorldMatrix);
  Position = parts.Translation;
  Scale = parts.Scale;
  Rotation = parts.Rotation;
  return QV_S_OK;
}

Result CTreeInstance::ComputeBoundingBox() try {
  if (!Tree) return QV_S_OK;
  if (const Result result = Tree->Grow(); result.Failed()) return result;
  Box = Tree->GetBox();
  for (CVector3<float>& corner : Box) corner = Vec3TransformCoord(corner, WorldMatrix);
  WorldBound.SetFromPoints(Box);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

bool CTreeInstance::IntersectRay(const CVector3<float>& origin, const CVector3<float>& direction,
                                 int32_t& index, float& distance, CVector3<float>& point) {
  using Sylvrane::CSylvraneRT;
  StripPicker picker{origin, direction};
  if (CSylvraneRT* runtime = Tree ? Tree->GetRuntimeTree() : nullptr) {
    CSylvraneRT::SGeometry geometry;
    runtime->GetGeometry(geometry, CSylvraneRT::Branches | CSylvraneRT::Fronds);
    picker.Pick(*geometry.m_sBranches.m_pGeometry, WorldMatrix);
    picker.Pick(*geometry.m_sFronds.m_pGeometry, WorldMatrix);
  }
  index = picker.index;
  distance = picker.distance;
  point = picker.point;
  return picker.found;
}

}  // namespace QV
