#pragma once

#include "engine/core/records/custom_data.h"
#include "engine/core/spatial/geometry.h"
#include "engine/core/spatial/tri_mesh_data.h"

namespace QV {

// A mesh of triangles, which its controls deform in the world.
class CTriMesh : public Stored<CTriMesh, CGeometry, "CTriMesh", 2, 5> {
 public:
  std::vector<CPointer<CCustomData>> MorphData;  // the shapes that it can take

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;

  CTriMeshData* GetMeshData(size_t index) const;

  // Starts from the vertices of the level of detail that is shown, lets the controls work on them, then moves
  // them and the normals into the world, so far as no control has done that.
  Result ApplyControls(Time time) override;

  // Takes the normals into the world, once in an evaluation: those of the data, or new ones from WorldXYZ, on
  // the same side of the faces, where a control has set ReCaculateNormal.
  void UpdateNormals();

 protected:
  void ForgetControls() override;
  CPointer<CGeometryData> MakeInlineData() const override { return MakeObject<CTriMeshData>(); }

 private:
  Result RestoreVertices();
};

}  // namespace QV
