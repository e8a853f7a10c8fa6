/*
 * Carries meshes to and from a model: a section of meshes, each with a name, its vertices and then
 * its indices. Both lists are sized by the entries themselves.
 */
#include "engine/trees/runtime/model/mesh.h"

namespace Sylvrane {

void SylMeshVertex::Transfer(CTreeRecord& record) {
  record.Value(71006, m_cPosition);
  // The three vectors have a token each, 71007 to 71009, in array order.
  record.Value(71007, m_acVectors[0]);
  record.Value(71008, m_acVectors[1]);
  record.Value(71009, m_acVectors[2]);
  record.Value(71010, m_cTexCoord);
}

// The counts in a model only announce what follows.
void SylMesh::Transfer(CTreeRecord& record) {
  record.Value(71003, m_strName);
  record.Unused(71004, static_cast<int32_t>(m_vVertices.size()));
  record.Sections(m_vVertices);
  record.Unused(71012, static_cast<int32_t>(m_vIndices.size()));
  record.Values(71013, m_vIndices);
}

bool TransferMeshes(CTreeRecord& record, std::vector<SylMesh>& vMeshes) {
  static constexpr SSylSection MESHES{71000, 71015, SylEnd::AfterField, "malformed mesh info"};
  return record.Section(MESHES, [&] {
    // Written from the list's size, but not used to size the list when reading.
    record.Unused(71001, static_cast<int32_t>(vMeshes.size()));
    record.Sections(vMeshes);
  });
}

}  // namespace Sylvrane
