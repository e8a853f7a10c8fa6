#include "libs/blockstore/independent_mmf.h"

#include <new>

#include "libs/blockstore/mmf_manager.h"

namespace QV {

CIndependentMmf::CIndependentMmf() = default;
CIndependentMmf::~CIndependentMmf() = default;

Result CIndependentMmf::Initialize() {
  manager.reset(new (std::nothrow) CMmfManager);
  return manager ? QV_S_OK : QV_E_OUTOFMEMORY;
}

bool CIndependentMmf::SetDirectory(std::u16string_view prefix, std::u16string_view directory,
                                   uint32_t limit) {
  return manager && manager->SetDirectory(prefix, directory, limit);
}

bool CIndependentMmf::MemAlloc(uint32_t size, uint32_t& handle) {
  if (size == 0) return false;
  handle = 0;
  return manager && manager->Alloc(size, handle);
}

void CIndependentMmf::MemFree(uint32_t& handle) {
  if (manager) manager->Free(handle);
  handle = 0;
}

void* CIndependentMmf::Map(uint32_t handle) {
  return manager ? manager->Map(handle) : nullptr;
}

void CIndependentMmf::UnMap(uint32_t handle) {
  if (manager) manager->UnMap(handle);
}

void* CIndependentMmf::MapWindow(uint32_t handle, uint32_t offset, uint32_t size) {
  return manager ? manager->MapWindow(handle, offset, size) : nullptr;
}

void CIndependentMmf::UnMapWindow(uint32_t, void*, uint32_t) {}  // as in CMmf

uint32_t CIndependentMmf::GetSize(uint32_t handle) {
  return manager ? manager->GetSize(handle) : 0;
}

Result CIndependentMmf::SaveHeaderFile() {
  return manager ? manager->SaveHeaderFile() : QV_E_INVALIDARG;
}

Result CIndependentMmf::LoadHeaderFile() {
  return manager ? manager->LoadHeaderFile() : QV_E_INVALIDARG;
}

void CIndependentMmf::DecrementReferences() {
  if (references > 0 && --references == 0) delete this;
}

}  // namespace QV
