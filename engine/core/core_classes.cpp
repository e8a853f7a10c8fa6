#include "engine/core/core_classes.h"

#include "engine/core/class_factory.h"
#include "engine/core/records/group_data.h"
#include "engine/core/records/info_records.h"
#include "engine/core/records/lua_raw_data.h"
#include "engine/core/spatial/bounding_box.h"
#include "engine/core/spatial/bounding_mesh.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh.h"

namespace QV {

void RegisterCoreClasses() {
  RegisterClasses<CVersionData, CAuthorInfo, CExternalFileFlag, CExCntData, CRawData, CXmlRawData,
                  CLuaRawData, CGroupData, CNode, CTriMesh, CGeometryData, CTriMeshData, CUvwMap, CUvwMapData,
                  CBoundingBox, CBoundingMesh>();
  RegisterClass<CGlue>(CGlue::STORED_NAME);
}

}  // namespace QV
