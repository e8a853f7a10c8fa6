#pragma once

#include <cstdint>

// Installs downloaded content: checks that it is whole, marks what recent products made, and writes it to its
// place. The objects of present content pass unread. The host gets one from QVRepackerLinkPlug and uses it on
// one thread.
class CQVTmrRepackerQ {
 public:
  virtual ~CQVTmrRepackerQ();

  // 0 when the content is installed, 1 for a missing argument, 2 when it can't be read, 3 when the output
  // can't be written, 4 when memory runs out, 98 for content of a newer engine, 99 when no host is served. A
  // container's header in front of the content is passed over. The output appears whole or not at all.
  virtual int Repack(const char16_t* contentName, const void* content, uint32_t size,
                     const char16_t* outputPath, bool container);

  // Whether the plug-in serves a host of this version; Repack needs one that it does. It serves "od" from
  // version 430 on and "vtx" from 100 on, each with a lastVersion below that.
  virtual bool CheckVersion(const char* productCode, uint16_t hostVersion, uint16_t lastVersion);

 private:
  bool served = false;
  uint16_t hostVersion = 0;
};

extern "C" {
[[gnu::visibility("default")]] CQVTmrRepackerQ* QVRepackerLinkPlug();
[[gnu::visibility("default")]] void QVRepackerUnlinkPlug(CQVTmrRepackerQ* plug);
[[gnu::visibility("default")]] bool QVRepackerSetPlugParam(CQVTmrRepackerQ* plug, const char* productCode,
                                                           uint16_t hostVersion, uint16_t lastVersion);
}
