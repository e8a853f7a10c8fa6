#include "engine/geometry/geometry_classes.h"

#include "engine/core/class_factory.h"
#include "engine/geometry/billboard.h"
#include "engine/geometry/grass.h"
#include "engine/geometry/group_tri_mesh.h"
#include "engine/geometry/height_map.h"
#include "engine/geometry/mirror_surface.h"
#include "engine/geometry/particles.h"
#include "engine/geometry/path.h"

namespace QV {

void RegisterGeometryClasses() {
  RegisterClasses<CPath, CHeightMap, CBillboard, CParticles, CGroupTriMesh, CMirrorSurface, CGrass>();
}

}  // namespace QV
