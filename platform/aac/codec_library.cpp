#include "platform/aac/codec_library.h"

#include <dlfcn.h>

#include <optional>
#include <type_traits>

namespace QV {
namespace {

// The version whose structures the headers describe.
constexpr const char* LIBRARY_NAME = "libavcodec.so." AV_STRINGIFY(LIBAVCODEC_VERSION_MAJOR);

std::optional<CodecLibrary> LoadCodecLibrary() {
  void* const hosts = dlopen(LIBRARY_NAME, RTLD_LAZY | RTLD_NOLOAD);
  void* const handle = hosts ? hosts : dlopen(LIBRARY_NAME, RTLD_LAZY | RTLD_LOCAL);
  if (!handle) return {};
  CodecLibrary library;
  bool whole = true;
  const auto find = [&](auto& function, const char* name) {
    function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(handle, name));
    whole &= function != nullptr;
  };
  find(library.FindDecoder, "avcodec_find_decoder_by_name");
  find(library.AllocateContext, "avcodec_alloc_context3");
  find(library.FreeContext, "avcodec_free_context");
  find(library.Open, "avcodec_open2");
  find(library.SendPacket, "avcodec_send_packet");
  find(library.ReceiveFrame, "avcodec_receive_frame");
  find(library.GetBuffer, "avcodec_default_get_buffer2");
  find(library.AllocatePacket, "av_packet_alloc");
  find(library.FreePacket, "av_packet_free");
  find(library.AllocateFrame, "av_frame_alloc");
  find(library.FreeFrame, "av_frame_free");
  find(library.AllocateZeros, "av_mallocz");
  find(library.SetOption, "av_opt_set");
  find(library.SetLogLevel, "av_log_set_level");
  if (!whole || !library.FindDecoder("aac")) return {};
  // The level is the whole process's: a host that uses the library itself keeps its own.
  if (!hosts) library.SetLogLevel(AV_LOG_QUIET);
  return library;
}

}  // namespace

const CodecLibrary* CodecLibrary::Get() {
  static const std::optional<CodecLibrary> library = LoadCodecLibrary();
  return library ? &*library : nullptr;
}

}  // namespace QV
