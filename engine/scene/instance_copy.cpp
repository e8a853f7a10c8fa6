#include "engine/scene/instance_copy.h"

#include "engine/core/spatial/tri_mesh.h"
#include "engine/scene/shapes/group_shape.h"

namespace QV {

Result MakeInstanceCopy(const CSpatial& source, CPointer<CSpatial>& copy) {
  PointerMap map;
  CPointer<CBase> clone;
  if (const Result result = source.CloneWithMap(clone, map); result.Failed()) return result;
  if (const Result result = CBase::RemapReferencesInTree(clone, map); result.Failed()) return result;

  ReleaseList clones;  // some of them go when their owners share others
  for (const auto& [original, made] : map) clones.emplace_back(made);
  for (const auto& [original, made] : map) {
    const std::string_view name = original->GetClassInfo().name;
    if (name == "CGroupTriMesh") {
      const auto& from = static_cast<const CTriMesh&>(*original);
      auto& to = static_cast<CTriMesh&>(*made);
      to.GeometryDataList = from.GeometryDataList;
      to.GeometryData = from.GeometryData;
      to.Modified = true;
    } else if (name == CGroupShape::Info.name) {
      static_cast<CGroupShape&>(*made).Shapes = static_cast<const CGroupShape&>(*original).Shapes;
    }
  }
  copy = static_cast<CSpatial*>(clone.Get());
  return QV_S_OK;
}

}  // namespace QV
