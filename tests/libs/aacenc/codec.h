/*
 * Takes sound through the encoder and back for tests. Encode drives the encoder's single entry
 * point from open to close and collects the packets, which Decoder turns into samples with
 * libavcodec. The decoder configuration in Encoding serves as extra data for packets without ADTS
 * headers. Decoders share one static text of complaints, which a new one clears, so read it before
 * making the next.
 */
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/log.h>
}

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "libs/aacenc/sonvex.h"

namespace Sonvex {

constexpr int FRAME_SAMPLES = 1024;

// An encoded sound: a packet for each call of the encoder.
struct Encoding {
  std::vector<uint8_t> header, decoderConfig;
  std::vector<std::vector<uint8_t>> frames;

  // Counts the packets alone, without the header and the decoder configuration.
  size_t Bytes() const {
    size_t sum = 0;
    for (const auto& frame : frames) sum += frame.size();
    return sum;
  }
};

inline MusicEncoreConfig MakeConfig(int sampleRate, int channels, int bitRatePerChannel, int headerType = 1) {
  MusicEncoreConfig config{};
  config.sampleRate = sampleRate;
  config.channels = channels;
  config.bitsPerSample = 16;
  config.profile = 1;
  config.bitRatePerChannel = bitRatePerChannel;
  config.headerType = headerType;
  config.adtsProtectionAbsent = 1;
  return config;
}

// Encodes interleaved samples and the two frames of silence that push the last ones out. A failure ends it;
// its text goes to `message`.
inline Encoding Encode(MusicEncoreConfig config, std::span<const int16_t> samples,
                       std::string* message = nullptr) {
  Encoding encoding;
  char text[64] = "";
  void* handle = nullptr;
  if (ZEVirovUrodor(&handle, MUSIC_ENCORE_OPEN, &config, text) == 0) {
    // Opening fills in these buffers, their sizes and maxFrameBytes. The config was passed by
    // value, so the caller's own stays as it was.
    encoding.header.assign(config.header, config.header + config.headerBytes);
    encoding.decoderConfig.assign(config.decoderConfig, config.decoderConfig + config.decoderConfigBytes);
    const size_t frameValues = static_cast<size_t>(FRAME_SAMPLES) * config.channels;
    // Rounds up to whole frames and adds the silence: 3000 stereo values at 2048 a frame give 2 +
    // 2 = 4 calls. The resize below fills the rest with zeros.
    const size_t count = (samples.size() + frameValues - 1) / frameValues + 2;
    std::vector<int16_t> input(samples.begin(), samples.end());
    input.resize(count * frameValues);
    std::vector<uint8_t> output(config.maxFrameBytes);
    for (size_t i = 0; i < count; ++i) {
      MusicEncoreFrame frame{&input[i * frameValues], 0, output.data(), 0, 0};
      if (ZEVirovUrodor(&handle, MUSIC_ENCORE_ENCODE, &frame, text) != 0) break;
      encoding.frames.emplace_back(output.begin(), output.begin() + frame.outputBytes);
    }
    // Also reached after a failed frame, since the break leaves just the loop. It passes no text
    // buffer, so the message of that failure stays.
    ZEVirovUrodor(&handle, MUSIC_ENCORE_CLOSE, nullptr, nullptr);
  }
  if (message != nullptr) *message = text;
  return encoding;
}

// Decodes with libavcodec, which counts as a listener that knows nothing of this encoder.
class Decoder {
 public:
  // The extra data is an MPEG-4 AudioSpecificConfig, or empty for ADTS frames.
  explicit Decoder(std::span<const uint8_t> extraData = {})
      : context(avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_AAC))) {
    Complaints().clear();
    // The callback belongs to the whole process and can't capture anything, which is why the lines
    // go to a static text. Lower levels are more severe, so those above warning are dropped.
    av_log_set_callback([](void*, int level, const char* format, va_list arguments) {
      if (level > AV_LOG_WARNING) return;
      char line[512];
      vsnprintf(line, sizeof line, format, arguments);
      Complaints() += line;
    });
    if (!extraData.empty()) {
      // The context frees this buffer itself, so it must come from libavutil's allocator. The
      // zeroed padding is there because the bit reader may read past the end.
      context->extradata = static_cast<uint8_t*>(av_mallocz(extraData.size() + AV_INPUT_BUFFER_PADDING_SIZE));
      context->extradata_size = static_cast<int>(extraData.size());
      std::copy(extraData.begin(), extraData.end(), context->extradata);
    }
    if (avcodec_open2(context.get(), nullptr, nullptr) < 0) Complaints() += "can't open the decoder\n";
  }

  // Each channel's samples, in 16-bit steps.
  std::vector<std::vector<float>> Decode(const std::vector<std::vector<uint8_t>>& frames) {
    std::vector<std::vector<float>> sound;
    const std::unique_ptr<AVPacket, FreePacket> packet(av_packet_alloc());
    const std::unique_ptr<AVFrame, FreeFrame> frame(av_frame_alloc());
    for (const auto& bytes : frames) {
      av_new_packet(packet.get(), static_cast<int>(bytes.size()));
      std::copy(bytes.begin(), bytes.end(), packet->data);
      if (avcodec_send_packet(context.get(), packet.get()) < 0) Complaints() += "packet refused\n";
      // The decoder holds its own reference to what it accepted, so the packet can be emptied and
      // used for the next frame.
      av_packet_unref(packet.get());
      while (avcodec_receive_frame(context.get(), frame.get()) == 0) {
        sound.resize(frame->ch_layout.nb_channels);
        for (size_t i = 0; i < sound.size(); ++i) {
          // The AAC decoder gives planar floats, one plane for each channel, with full scale at 1.
          // A value of 0.5 thus becomes 16384.
          const auto* values = reinterpret_cast<const float*>(frame->extended_data[i]);
          for (int j = 0; j < frame->nb_samples; ++j) sound[i].push_back(values[j] * 32768);
        }
      }
    }
    return sound;
  }

  int SampleRate() const { return context->sample_rate; }

  // All warnings and errors since the last decoder was made.
  static std::string& Complaints() {
    static std::string complaints;
    return complaints;
  }

 private:
  // The free functions take the address of a pointer to set it to null, so each deleter passes
  // that of its own parameter.
  struct FreeContext {
    void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
  };
  struct FreePacket {
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
  };
  struct FreeFrame {
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  };
  std::unique_ptr<AVCodecContext, FreeContext> context;
};

}  // namespace Sonvex
