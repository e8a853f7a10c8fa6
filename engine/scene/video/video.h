#pragma once

#include <array>
#include <string>
#include <string_view>

#include "engine/core/animation/tamor.h"

namespace QV {

enum class EPlayState : int32_t { PS_Playing, PS_Paused, PS_Stopped };

inline constexpr std::array PLAY_STATE_NAMES{u"PS_Playing", u"PS_Paused", u"PS_Stopped", u"PS_Quantity"};

// A video file and how it plays. It looks for its file when it is loaded and when it is assigned.
class CVideo : public Stored<CVideo, CTamor, "CVideo", 1, 6> {
 public:
  std::u16string VideoPath;
  std::u16string VideoSearchPath;  // where the file was found
  std::u16string ApRelativePath;
  EPlayState PlayState = EPlayState::PS_Stopped;
  float Volume = 1;
  bool Mute = false;
  bool Still = false;
  bool Loop = false;
  bool LostVideo = false;  // the file was not found
  Time Length = 0;         // set by the host, like SourceLength
  Unassigned<Time> SourceLength = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result AssignTo(CBase* target, ReleaseList& released) override;

  // Looks for the file where it was, then in a directory, if there is one.
  void ResolveVideoPath(std::u16string_view searchDirectory);

 private:
  void TransferVolume(Record& record);
  template <typename Exists>
  void FindFile(std::u16string_view searchDirectory, Exists exists);
};

}  // namespace QV
