#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
}

namespace QV {

// The functions of libavcodec that decoding needs. That library brings a hundred others with it, so it is
// loaded on the first call of Get and not with the program.
struct CodecLibrary {
  // Null when the machine doesn't have it.
  static const CodecLibrary* Get();

  decltype(&avcodec_find_decoder_by_name) FindDecoder;
  decltype(&avcodec_alloc_context3) AllocateContext;
  decltype(&avcodec_free_context) FreeContext;
  decltype(&avcodec_open2) Open;
  decltype(&avcodec_send_packet) SendPacket;
  decltype(&avcodec_receive_frame) ReceiveFrame;
  decltype(&avcodec_default_get_buffer2) GetBuffer;
  decltype(&av_packet_alloc) AllocatePacket;
  decltype(&av_packet_free) FreePacket;
  decltype(&av_frame_alloc) AllocateFrame;
  decltype(&av_frame_free) FreeFrame;
  decltype(&av_mallocz) AllocateZeros;
  decltype(&av_opt_set) SetOption;
  decltype(&av_log_set_level) SetLogLevel;
};

}  // namespace QV
