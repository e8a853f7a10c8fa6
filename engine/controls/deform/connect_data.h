#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/spatial/tri_mesh.h"

namespace QV {

// The seam along which two meshes meet. Once both have been evaluated at a time, it gives the vertices on
// either side one position and one normal.
class CConnectData : public Stored<CConnectData, CTamor, "CConnectData", 2, 2> {
 public:
  using Indices = std::vector<uint32_t>;

  CLink<CTriMesh> Mesh0;
  CLink<CTriMesh> Mesh1;
  Indices XYZIDs0;                  // a position for each point of the seam
  Indices XYZIDs1;                  // equally many for each point, which are averaged with it
  std::vector<Indices> NormalIDs0;  // the normals of each point
  std::vector<Indices> NormalIDs1;
  bool ConnectDirectly = false;  // Mesh0 takes the positions of Mesh1, whose list runs the other way
  Uncopied<Time, TIME_ENDLESS> TimeState0;  // at which a mesh waits for the other one
  Uncopied<Time, TIME_ENDLESS> TimeState1;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return Mesh0 || Mesh1 || CTamor::HasContent(); }

  // Welds the seam. QV_S_FALSE unless both meshes wait at this time, show their finest level of detail and
  // have all that the lists name.
  Result ApplyControls(Time time) override;

  void ResetTimeStates() { TimeState0 = TimeState1 = TIME_ENDLESS; }

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;

 private:
  bool FitsMeshes() const;
  void CopyPositions();
  void AveragePositions();
  void WeldNormals();
};

}  // namespace QV
