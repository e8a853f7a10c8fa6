#include "libs/blockstore/independent_mmf_io.h"

#include <new>

namespace QV {
namespace {

// Refuses every request: what a stream has before Initialize.
BlockStore* NoStore() {
  static CIndependentMmf store;
  return &store;
}

}  // namespace

CIndependentMmfIo::CIndependentMmfIo() : CBlockIo(NoStore()) {}

void CIndependentMmfIo::Share(CIndependentMmf* other) {
  if (other) other->IncrementReferences();
  shared.reset(other);
  store = other ? other : NoStore();
}

Result CIndependentMmfIo::Initialize(std::u16string_view prefix, std::u16string_view directory) {
  auto* made = new (std::nothrow) CIndependentMmf;
  if (!made) return QV_E_OUTOFMEMORY;
  Share(made);
  const Result result = made->Initialize();
  if (result.Ok()) made->SetDirectory(prefix, directory, 0);
  return result;
}

Result CIndependentMmfIo::Initialize(const CIndependentMmfIo& other) {
  Share(other.shared.get());
  handle = other.handle;
  position = other.position;
  size = other.size;
  outputEnd = 0;
  windowSize = DEFAULT_WINDOW_SIZE;
  open = false;
  return QV_S_OK;
}

Result CIndependentMmfIo::Create(uint32_t length) {
  position = 0;
  return CreateBlock(length);
}

Result CIndependentMmfIo::SaveHeaderFile() {
  return shared ? shared->SaveHeaderFile() : QV_E_INVALIDARG;
}

Result CIndependentMmfIo::LoadHeaderFile() {
  return shared ? shared->LoadHeaderFile() : QV_E_INVALIDARG;
}

}  // namespace QV
