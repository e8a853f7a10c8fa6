#include "engine/audio/audio_data.h"

#include <array>

#include "base/text.h"
#include "engine/audio/aac/aac_stream.h"
#include "engine/audio/wave_file.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

bool CAudioData::BeginsAsAac(std::span<const std::byte> bytes) {
  WaveFormat format;
  CBuffer<std::byte> none;
  LoadAllowance nothing(0);
  nothing.Charge(nothing.Left());
  Result result = QV_E_INVALIDARG;
  if constexpr (CAN_EMBED) result = DecodeAac(bytes, format, none, &nothing);
  return result != QV_E_INVALIDARG;
}

bool CAudioData::StoresEmbedded() const {
  return CAN_EMBED && EnableEmbed && (!embedded.Empty() || samples.empty());
}

void CAudioData::TransferFields(Record& record) {
  record.Value(Format);
  bool embeds = StoresEmbedded();
  if (record.Since(2, 2)) record.Value(embeds);
  if (record.Reading()) EnableEmbed = embeds;
  if (embeds) TransferEmbedded(record);
  else record.Array(samples);
  if (record.Since(2, 1)) record.Value(Static);
}

void CAudioData::TransferEmbedded(Record& record) {
  record.Value(EmbedFormat);
  const size_t size = record.Count(embedded.Size(), 1);
  if (record.Reading() && size && !embedded.Allocate(size)) return record.Fail(QV_E_OUTOFMEMORY);
  record.ArrayBytes(embedded.Bytes().data(), size);
  if (!record.Reading() || size == 0) return;
  packed = true;
  holdsAac = EmbedFormat == AEF_ACC;
  if (!holdsAac) return;
  const Result result = Decode(embedded.Bytes(), &record.Allowance());
  if (result != QV_E_NOTSUPPORTED && result != QV_E_OUTOFMEMORY)
    record.Check(result);  // not the file's fault
}

void CAudioData::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array formats{u"AEF_UNKNOWN", u"AEF_WAV_PCM", u"AEF_ACC"};
  static_cast<void>(DecodeIfPacked());
  visitor.Open(u"CAudioData AudioFormat");
  visitor.Member(u"FormatTag", &Format.FormatTag);
  visitor.Member(u"Channels", &Format.Channels);
  visitor.Member(u"SamplesPerSec", &Format.SamplesPerSec);
  visitor.Member(u"AvgBytesPerSec", &Format.AvgBytesPerSec);
  visitor.Member(u"BlockAlign", &Format.BlockAlign);
  visitor.Member(u"BitsPerSample", &Format.BitsPerSample);
  visitor.Close();
  visitor.TextMember(u"DataSize", NumberToWideString(samples.size()));
  visitor.Member(u"Static", &Static);
  visitor.EnumMember(u"EmbedFormat", EmbedFormat, formats);
  visitor.Member(u"EnableEmbed", &EnableEmbed);
  visitor.TextMember(u"EmbedSize", NumberToWideString(embedded.Size()));
  visitor.TextMember(u"lMMFID", NumberToWideString(embedded.Handle()));
}

// The form that is stored is counted with the stored arrays.
size_t CAudioData::OwnSize() const {
  return Stored::OwnSize() + (StoresEmbedded() ? samples.size() : embedded.Size());
}

Result CAudioData::PrepareSave(CProgress*) {
  if (!CAN_EMBED || !EnableEmbed) return packed ? Unpack() : QV_S_FALSE;
  if (!embedded.Empty() && holdsAac != (EmbedFormat == AEF_ACC)) {
    if (const Result result = packed ? Unpack() : QV_S_OK; result.Failed()) return result;
    embedded.Clear();
  }
  if (!embedded.Empty() || samples.empty() || EmbedFormat != AEF_ACC) return QV_S_FALSE;
  std::vector<std::byte> stream;
  if (EncodeEmbeddedAac(AacSettings().BitRate, stream).Failed()) return QV_S_FALSE;
  return StoreEmbeddedData(stream);
}

uint32_t CAudioData::GetSaveSize() {
  static_cast<void>(PrepareSave(nullptr));
  return CTamor::GetSaveSize();
}

Result CAudioData::GetPcmData(std::span<const std::byte>& bytes) {
  const Result result = DecodeIfPacked();
  bytes = samples;
  return result;
}

Result CAudioData::SetPcmData(std::span<const std::byte> bytes) {
  const Result result = TakeSamples(bytes);
  if (result.Ok()) Modified = true;
  if (result == QV_S_OK) embedded.Clear();
  return result;
}

// The bytes may be the clip's own.
Result CAudioData::TakeSamples(std::span<const std::byte> bytes) {
  CBuffer<std::byte> copy;
  const Result result = copy.Set(bytes.size(), bytes.data());
  if (result.Failed()) return result;
  samples = std::move(copy);
  packed = false;
  return result;
}

float CAudioData::GetClipDuration() {
  const uint32_t rate = DecodeIfPacked().Ok() ? Format.SamplesPerSec : 0;
  if (rate == 0) return 0;
  const size_t frames = Format.CountFrames(samples.size());
  const float fraction = static_cast<float>(frames % rate) / static_cast<float>(rate);
  return (static_cast<float>(frames / rate) + fraction) * 1000.0f;
}

Result CAudioData::StoreEmbeddedData(std::span<const std::byte> bytes) {
  if (bytes.empty()) return QV_S_FALSE;
  if (!embedded.Assign(bytes)) return QV_E_OUTOFMEMORY;
  holdsAac = BeginsAsAac(embedded.Bytes());
  packed = samples.empty();
  unpacking = QV_S_OK;
  return QV_S_OK;
}

Result CAudioData::SetEmbedFormatAndDecode(std::span<const std::byte> bytes, EAudioEmbedFormat format) {
  EmbedFormat = format;
  return format == AEF_ACC ? DecodeEmbeddedAac(bytes) : QV_S_FALSE;
}

Result CAudioData::EncodeEmbeddedAac(int32_t bitRate, std::vector<std::byte>& stream) {
  if (const Result result = DecodeIfPacked(); result.Failed()) return result;
  if (samples.empty()) return QV_E_FAIL;
  if constexpr (CAN_EMBED) return EncodeAac(Format, samples, {.BitRate = bitRate}, stream);
  else return QV_E_NOTSUPPORTED;
}

Result CAudioData::DecodeEmbeddedAac(std::span<const std::byte> stream) {
  if (const Result result = Decode(stream, nullptr); result.Failed()) return result;
  embedded.Clear();
  Modified = true;
  return QV_S_OK;
}

// A failure changes nothing. Beyond the allowance the clip has its format already, and stays packed.
Result CAudioData::Decode(std::span<const std::byte> stream, LoadAllowance* allowance) {
  WaveFormat format;
  CBuffer<std::byte> decoded;
  Result result = QV_E_NOTSUPPORTED;
  if constexpr (CAN_EMBED) result = DecodeAac(stream, format, decoded, allowance);
  if (result.Failed()) return result;
  Format = format;
  samples = std::move(decoded);
  packed = result == QV_S_FALSE;
  return result;
}

Result CAudioData::DecodeIfPacked() {
  if (!packed || !holdsAac) return QV_S_OK;
  if (unpacking.Ok() || unpacking == QV_E_OUTOFMEMORY) unpacking = Decode(embedded.Bytes(), nullptr);
  return unpacking;
}

// For a save without the embedded file, which would otherwise lose the sound.
Result CAudioData::Unpack() {
  if (holdsAac) return DecodeIfPacked();
  const std::optional<WaveChunks> chunks = FindWaveChunks(embedded.Bytes());
  if (!chunks || !chunks->data || !chunks->format.IsPlainPcm()) return QV_E_UNSUPPORTED;
  const Result result = TakeSamples(*chunks->data);
  if (result.Ok()) Format = chunks->format;
  return result;
}

}  // namespace QV
