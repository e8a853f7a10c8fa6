#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "engine/audio/wave_format.h"
#include "engine/core/animation/tamor.h"
#include "engine/core/buffer.h"
#include "libs/blockstore/stored_block.h"

namespace QV {

class LoadAllowance;

enum EAudioEmbedFormat : int32_t { AEF_UNKNOWN, AEF_WAV_PCM, AEF_ACC };

// One sound clip, stored as its samples or, with EnableEmbed, as the bytes of a sound file. Those stay as
// they were loaded until the samples change, or EmbedFormat does to or from AAC: then a save encodes the
// samples where that asks for AAC, and else, or where it can't, stores them plain.
class CAudioData : public Stored<CAudioData, CTamor, "CAudioData", 2, 2> {
 public:
  WaveFormat Format{WAVE_FORMAT_UNKNOWN, 1, 22050, 44100, 2, 16};
  bool Static = false;  // kept for the host
  EAudioEmbedFormat EmbedFormat = AEF_UNKNOWN;
  bool EnableEmbed = false;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result PrepareSave(CProgress* progress) override;
  uint32_t GetSaveSize() override;

  // Decodes the AAC that a load has left for later: QV_E_NOTSUPPORTED on a machine without a decoder. An
  // embedded file of another format gives no samples.
  Result GetPcmData(std::span<const std::byte>& bytes);
  Result SetPcmData(std::span<const std::byte> bytes);  // laid out as Format says: set that before

  // In milliseconds; 0 when there are no samples to be had.
  float GetClipDuration();

  std::span<const std::byte> GetEmbeddedData() const { return embedded.Bytes(); }
  Result StoreEmbeddedData(std::span<const std::byte> bytes);

  Result SetEmbedFormatAndDecode(std::span<const std::byte> bytes, EAudioEmbedFormat format);
  Result EncodeEmbeddedAac(int32_t bitRate, std::vector<std::byte>& stream);
  Result DecodeEmbeddedAac(std::span<const std::byte> stream);  // in place of the format and the samples

 protected:
  size_t OwnSize() const override;

 private:
  static constexpr bool CAN_EMBED = Info.Version() >= 202;

  static bool BeginsAsAac(std::span<const std::byte> bytes);
  bool StoresEmbedded() const;
  void TransferEmbedded(Record& record);
  Result Decode(std::span<const std::byte> stream, LoadAllowance* allowance);
  Result DecodeIfPacked();
  Result Unpack();
  Result TakeSamples(std::span<const std::byte> bytes);

  CBuffer<std::byte> samples;
  StoredBlock embedded;
  bool holdsAac = false;       // in the embedded file, whatever EmbedFormat says by now
  bool packed = false;         // the sound is in the embedded file alone
  Result unpacking = QV_S_OK;  // how it failed, so that it is tried once
};

}  // namespace QV
