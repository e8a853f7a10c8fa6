#include "platform/aac/decoder.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>
#include <utility>

#include "platform/aac/codec_library.h"
#include "platform/aac/stream_header.h"

namespace QV {
namespace {

constexpr size_t LARGEST_FRAME = 8192;
constexpr int NEVER_LOGGED = 128;

int16_t ToSample(float value) {
  const float raised = value * 32768.0f + 32768.5f;  // so that cutting off rounds
  return static_cast<int16_t>(static_cast<int32_t>(std::min(65535.0f, std::max(0.0f, raised))) - 32768);
}

// With a fixed number of channels this becomes vector code.
template <size_t CHANNELS>
void Interleave(std::span<const float* const, CHANNELS> planes, size_t count, int16_t* samples) {
  for (size_t i = 0; i < count; ++i) {
    for (const float* plane : planes) *samples++ = ToSample(plane[i]);
  }
}

class Decoder {
 public:
  Decoder(const CodecLibrary& library, std::vector<uint8_t> audioConfig)
      : library(library), audioConfig(std::move(audioConfig)) {}
  Decoder(const Decoder&) = delete;
  Decoder& operator=(const Decoder&) = delete;
  ~Decoder() {
    library.FreeContext(&context);
    library.FreePacket(&packet);
    library.FreeFrame(&frame);
  }

  EMusicDecoreResult Decode(MusicDecoreFrame& record);

 private:
  int Start();
  int DecodePacket(MusicDecoreFrame& record);
  bool Deliver(MusicDecoreFrame& record) const;
  static int GetBuffer(AVCodecContext* context, AVFrame* frame, int flags);

  const CodecLibrary& library;
  const std::vector<uint8_t> audioConfig;
  // Starts with the first frame, so that a look at the header costs next to nothing. An error is for good.
  std::optional<int> state;
  AVCodecContext* context = nullptr;
  AVPacket* packet = nullptr;
  AVFrame* frame = nullptr;
  int unread = 0;  // of the packet, behind its first frame
};

int Decoder::Start() {
  context = library.AllocateContext(library.FindDecoder("aac"));
  packet = library.AllocatePacket();
  frame = library.AllocateFrame();
  if (!context || !packet || !frame) return AVERROR(ENOMEM);
  context->log_level_offset = NEVER_LOGGED;
  context->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL;  // the caller drops what comes before the sound
  context->opaque = this;
  context->get_buffer2 = GetBuffer;
  library.SetOption(context->priv_data, "channel_order", "coded", 0);
  if (!audioConfig.empty()) {
    context->extradata =
        static_cast<uint8_t*>(library.AllocateZeros(audioConfig.size() + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!context->extradata) return AVERROR(ENOMEM);
    context->extradata_size = static_cast<int>(audioConfig.size());
    std::ranges::copy(audioConfig, context->extradata);
  }
  return library.Open(context, nullptr, nullptr);
}

// Frames without a header don't say their length, and the library doesn't tell how much of a packet one took.
// It goes on to the next, though, and first of all asks for a buffer, telling how much is left. Refusing that
// ends the packet with the decoder as the first frame left it.
int Decoder::GetBuffer(AVCodecContext* context, AVFrame* frame, int flags) {
  Decoder& decoder = *static_cast<Decoder*>(context->opaque);
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"  // nothing else tells it
  const int left = frame->pkt_size;
#pragma GCC diagnostic pop
  if (left == decoder.packet->size) return decoder.library.GetBuffer(context, frame, flags);
  decoder.unread = left;
  return AVERROR_EXIT;
}

bool Decoder::Deliver(MusicDecoreFrame& record) const {
  const auto channels = static_cast<size_t>(frame->ch_layout.nb_channels);
  const auto count = static_cast<size_t>(frame->nb_samples);
  if (frame->format != AV_SAMPLE_FMT_FLTP) return false;
  if (channels > MUSIC_DECORE_MAX_CHANNELS || count > MUSIC_DECORE_MAX_SAMPLES) return false;
  const auto* planes = reinterpret_cast<const float* const*>(frame->extended_data);
  if (channels == 2) Interleave(std::span<const float* const, 2>(planes, 2), count, record.samples);
  else Interleave(std::span(planes, channels), count, record.samples);
  record.pcmBytes = count * channels * sizeof(int16_t);
  record.sampleRate = frame->sample_rate;
  record.channels = static_cast<int32_t>(channels);
  return true;
}

int Decoder::DecodePacket(MusicDecoreFrame& record) {
  const size_t size = GetAdtsFrameSize({record.window, record.windowBytes})
                          .value_or(std::min(record.windowBytes, LARGEST_FRAME));
  if (size == 0 || size > record.windowBytes) return AVERROR_INVALIDDATA;
  packet->data = reinterpret_cast<uint8_t*>(const_cast<std::byte*>(record.window));  // sending copies it
  packet->size = static_cast<int>(size);
  unread = 0;
  int error = library.SendPacket(context, packet);
  while (error == 0) {
    error = library.ReceiveFrame(context, frame);
    if (error == 0 && (record.pcmBytes != 0 || !Deliver(record))) return AVERROR_INVALIDDATA;
  }
  if (error != AVERROR(EAGAIN) && unread <= 0) {
    if (record.pcmBytes == 0 || errno == ENOMEM) return error;
    state = error;  // the frame is sound; what is behind it isn't, and nothing tells where that starts
  }
  record.consumedBytes = size - static_cast<size_t>(unread);
  return 0;
}

EMusicDecoreResult Decoder::Decode(MusicDecoreFrame& record) {
  record.pcmBytes = record.consumedBytes = 0;
  errno = 0;
  if (!state) state = Start();
  const int error = *state < 0 ? *state : DecodePacket(record);
  if (error == 0) return MUSIC_DECORE_OK;
  // The library can take memory that it didn't get for damage.
  return error == AVERROR(ENOMEM) || errno == ENOMEM ? MUSIC_DECORE_NO_MEMORY : MUSIC_DECORE_FAILED;
}

EMusicDecoreResult OpenDecoder(void*& handle, MusicDecoreConfig& config) try {
  std::optional<AacStreamHeader> header = ReadAacStreamHeader({config.input, config.inputBytes});
  if (!header || std::cmp_greater(header->channels, MUSIC_DECORE_MAX_CHANNELS)) return MUSIC_DECORE_FAILED;
  config.sampleRate = header->sampleRate;
  config.channels = header->channels;
  config.consumedBytes = header->size;
  const CodecLibrary* library = CodecLibrary::Get();
  if (!library) return MUSIC_DECORE_MISSING;
  handle = new Decoder(*library, std::move(header->audioConfig));
  return MUSIC_DECORE_OK;
} catch (const std::bad_alloc&) {
  return MUSIC_DECORE_NO_MEMORY;
}

}  // namespace

int VARuzezOzidev(void** handle, int command, void* record, char* message) {
  static constexpr char MESSAGES[][MUSIC_DECORE_MESSAGE_SIZE] = {
      "", "Invalid AAC data", "No AAC decoder: libavcodec is not installed", "Out of memory"};
  EMusicDecoreResult result = MUSIC_DECORE_OK;
  if (command == MUSIC_DECORE_OPEN) result = OpenDecoder(*handle, *static_cast<MusicDecoreConfig*>(record));
  if (command == MUSIC_DECORE_DECODE)
    result = static_cast<Decoder*>(*handle)->Decode(*static_cast<MusicDecoreFrame*>(record));
  if (command == MUSIC_DECORE_CLOSE) delete static_cast<Decoder*>(std::exchange(*handle, nullptr));
  if (result != MUSIC_DECORE_OK && message) std::strcpy(message, MESSAGES[result]);
  return result;
}

}  // namespace QV
