#include "engine/controls/deform/connect_control.h"

#include "engine/controls/deform/deform_target.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CConnectControl::TransferFields(Record& record) {
  record.Link(ConnectData, record.Since(2, 1));
}

void CConnectControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  parts.Own(ConnectData, Parts::SharedByCopy | Parts::Evaluated);
}

// Each frame's meshes come to the seam anew.
Result CConnectControl::UpdateControls(Time time) {
  if (Active && ConnectData) ConnectData->ResetTimeStates();
  return CDataControl::UpdateControls(time);
}

Result CConnectControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  return WithTarget<CTriMesh>(*this, [&](CTriMesh& mesh) {
    if (!ConnectData) return QV_S_FALSE;
    if (ConnectData->Mesh0 == &mesh) ConnectData->TimeState0.value = time;
    if (ConnectData->Mesh1 == &mesh) ConnectData->TimeState1.value = time;
    mesh.UpdateNormals();
    return ConnectData->ApplyControls(time);
  });
}

Result CConnectControl::GetDataUpdateDepth(Time time, DepthCounter& depth) {
  if (!Active || !ConnectData) return QV_S_FALSE;
  CTamor* first = ConnectData->Mesh0;
  return first && first != Object ? first->RaiseDataUpdateDepth(time, depth) : QV_S_OK;
}

}  // namespace QV
