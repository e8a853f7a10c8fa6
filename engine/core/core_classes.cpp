#include "engine/core/core_classes.h"

#include "engine/core/bounding_box.h"
#include "engine/core/bounding_mesh.h"
#include "engine/core/class_factory.h"
#include "engine/core/group_data.h"
#include "engine/core/info_records.h"
#include "engine/core/lua_raw_data.h"
#include "engine/core/node.h"
#include "engine/core/tri_mesh.h"

namespace QV {

void RegisterCoreClasses() {
  RegisterClasses<CVersionData, CAuthorInfo, CExternalFileFlag, CExCntData, CRawData, CXmlRawData,
                  CLuaRawData, CGlue, CGroupData, CNode, CTriMesh, CGeometryData, CTriMeshData, CUvwMap,
                  CUvwMapData, CBoundingBox, CBoundingMesh>();
}

}  // namespace QV
