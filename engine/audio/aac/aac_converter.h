#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio/aac/aac_stream.h"
#include "platform/file.h"

// Operations that fail answer false and say why in `message`.
namespace QV {

enum class EAacSource { WaveFile, RawPcmFile };

// Encodes a file of samples into an AAC file.
class CAacEncoder {
 public:
  // A WAVE file gives its format; for a raw one the caller does.
  bool OpenSource(EAacSource kind, std::u16string_view path, WaveFormat& format, std::string& message);

  // Encodes all of the source, and closes it when that succeeds.
  bool Open(std::u16string_view target, const AacSettings& settings, std::string& message);
  void Close() { source.reset(); }

 private:
  struct Source {
    WaveFormat format;
    std::vector<std::byte> samples;
  };
  std::optional<Source> source;
};

// Decodes an AAC file into a WAVE file of 16 bits.
class CAacDecoder {
 public:
  bool Open(std::u16string_view source, std::u16string_view target, std::string& message);

  // Decodes all of the source, and closes both files.
  bool Run(std::string& message);
  void Close();

 private:
  std::vector<std::byte> stream;
  std::u16string targetPath;
  File targetFile;
};

// Turns WAVE files into AAC files (low complexity, with an ADIF header) and back.
class AacConverter {
 public:
  bool SetEncodeSource(std::u16string_view path);
  bool EncodeFile(std::u16string_view target, int32_t bitRate);
  bool SetDecodeSource(std::u16string_view path);
  bool DecodeFile(std::u16string_view target);

  const WaveFormat& GetSourceFormat() const { return format; }
  const std::string& GetMessage() const { return message; }  // of the last failure

 private:
  std::u16string decodeSource;
  WaveFormat format;
  CAacDecoder decoder;
  CAacEncoder encoder;
  std::string message;
};

}  // namespace QV
