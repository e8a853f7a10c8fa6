#include "plugins/repacker/repacker_plug.h"

#include <array>
#include <exception>
#include <new>
#include <span>
#include <string_view>

#include "plugins/repacker/engine_classes.h"
#include "plugins/repacker/repacker.h"

namespace {

// Hosts from these versions on are served by this plug-in, older ones by another.
struct Product {
  std::string_view code;
  uint16_t firstVersion;
};
constexpr std::array products{Product{"od", 430}, Product{"vtx", 100}};

int ToHostCode(QV::Result result) {
  if (result.Ok()) return 0;
  if (result == QV::QV_E_VERSION) return 98;
  return result == QV::QV_E_OUTOFMEMORY ? 4 : 2;
}

}  // namespace

CQVTmrRepackerQ::~CQVTmrRepackerQ() = default;

int CQVTmrRepackerQ::Repack(const char16_t* contentName, const void* content, uint32_t size,
                            const char16_t* outputPath, bool container) try {
  if (!served) return 99;
  if (!contentName || !content || !outputPath || size == 0) return 1;
  QV::RepackedContent repacked;
  const std::span bytes(static_cast<const std::byte*>(content), size);
  if (const QV::Result result = repacked.Make(bytes, container, hostVersion); result.Failed())
    return ToHostCode(result);
  return repacked.Write(outputPath).Ok() ? 0 : 3;
} catch (const std::exception&) {
  return 4;
}

bool CQVTmrRepackerQ::CheckVersion(const char* productCode, uint16_t host, uint16_t lastVersion) {
  served = false;
  for (const Product& product : products) {
    if (productCode && product.code == productCode) {
      served = host >= product.firstVersion && lastVersion < product.firstVersion;
    }
  }
  hostVersion = host;
  return served;
}

CQVTmrRepackerQ* QVRepackerLinkPlug() try {
  QV::RegisterEngineClasses();
  return new CQVTmrRepackerQ;
} catch (const std::exception&) {
  return nullptr;
}

void QVRepackerUnlinkPlug(CQVTmrRepackerQ* plug) {
  delete plug;
}

bool QVRepackerSetPlugParam(CQVTmrRepackerQ* plug, const char* productCode, uint16_t hostVersion,
                            uint16_t lastVersion) {
  return plug && plug->CheckVersion(productCode, hostVersion, lastVersion);
}
