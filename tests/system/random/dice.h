#pragma once

#include <functional>
#include <random>

#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "samples/scene/building.h"

namespace QV::Testing {

// Decides what a random scene is like: the same for the same seed. Times lie on a coarse grid, so that many
// events fall together.
class Dice {
 public:
  // With `goesOn`, a control may leave a value as the one before it on the timeline has left it.
  explicit Dice(uint32_t seed, bool goesOn = false) : goesOn(goesOn), engine(seed) {}

  uint32_t Below(uint32_t count) { return static_cast<uint32_t>(engine() % count); }
  bool OneIn(uint32_t count) { return Below(count) == 0; }
  float Number() { return static_cast<float>(Below(9)) / 2 - 2; }
  float Share() { return static_cast<float>(Below(5)) / 4; }
  Sample::Vector Vector() { return {Number(), Number(), Number()}; }
  CQuaternion Turn() { return CQuaternion::MakeRotationAxis(Sample::Vector::UNIT_Z, Number()); }

  template <typename Key>
  void Fill(std::vector<Key>& keys, auto set) {
    uint32_t place = Below(4);
    for (uint32_t count = Below(4) + 1; count; --count, place += Below(5)) {
      Key& key = Sample::AddKey(keys, static_cast<Time>(100 * place));
      if constexpr (requires { key.TransitionType; })
        key.TransitionType = static_cast<ETransitionType>(Below(6));
      set(key);
    }
  }

  // One of several lists of a control.
  template <typename Key>
  void FillAny(std::vector<Key>& keys, auto set) {
    if (!goesOn || OneIn(2)) Fill(keys, set);
  }

  template <typename T>
  CPointer<T> Control() {
    const auto control = MakeObject<T>();
    control->Active = !OneIn(8);
    control->Frequency = OneIn(4) ? FREQUENCIES[Below(4)] : 1.0f;
    control->Priority = static_cast<float>(Below(3));
    control->Repeat = OneIn(4) ? static_cast<ERepeatType>(Below(3)) : ERepeatType::RT_CLAMP;
    return control;
  }

  // With one list of keys.
  template <typename T>
  CPointer<T> Keyed(auto set) {
    const auto control = Control<T>();
    Fill(control->Keys, set);
    return control;
  }

  template <typename T>
  CPointer<T> Clips(auto makeSource) {
    const auto list = Control<T>();
    const uint32_t sources = Below(2) + 1;
    for (uint32_t i = 0; i < sources; ++i) Sample::Check(list->AddSource(makeSource(), OneIn(2)));
    Fill(list->Clips, [&](CClipKey& clip) {
      clip.ClipID = static_cast<int32_t>(Below(sources));
      clip.LoopCount = Below(3);
      clip.TransitionRange = static_cast<float>(100 * Below(3));
      clip.Persist = OneIn(2);
      clip.Reverse = OneIn(4);
      if (OneIn(4)) clip.Padding = static_cast<decltype(clip.Padding)>(100 * Below(4));
      if (OneIn(4)) clip.BeginTime = 50;
      if (OneIn(4)) clip.EndTime = static_cast<decltype(clip.EndTime)>(100 * Below(4));
      if (OneIn(4)) clip.Frequency = FREQUENCIES[Below(4)];
    });
    return list;
  }

  template <typename T>
  CPointer<T> Channels(auto makeChannel) {
    const auto list = Control<T>();
    for (int i = 0; i < 2; ++i) Sample::Check(list->AddChannel(makeChannel()));
    if constexpr (requires { list->Keys.front().Channel; })
      Fill(list->Keys, [&](auto& key) { key.Channel = static_cast<int32_t>(Below(2)); });
    if constexpr (requires { list->ChannelWeights.front().front().Weight; }) {
      for (auto& track : list->ChannelWeights) Fill(track, [&](auto& key) { key.Weight = Share(); });
    }
    return list;
  }

  // One or two data controls, each by itself or below those that arrange data controls of any kind.
  using MakeControl = std::function<CPointer<CDataControl>()>;
  void Animate(CTamor& target, const MakeControl& makeControl) {
    for (uint32_t count = Below(2) + 1; count; --count)
      Sample::Check(target.AddControl(Arrange(makeControl, 2)));
  }

 private:
  // Unless `goesOn`, clips have no selectors below them: what those leave for ApplyData doesn't reach the
  // target, which keeps what the clip before has shown. So it does with a channel that isn't Active.
  CPointer<CDataControl> Arrange(const MakeControl& makeControl, int levels, uint32_t choices = 6) {
    const auto makeChannel = [&](uint32_t choicesBelow) {
      const CPointer<CDataControl> control =
          Arrange(makeControl, levels - 1, goesOn ? choices : choicesBelow);
      control->Active |= !goesOn;
      return control;
    };
    switch (levels ? Below(choices) : 1) {
      case 2:
        if (!goesOn) return makeControl();
        [[fallthrough]];
      case 0:
        return Clips<CDataClipControl>([&] { return makeChannel(4); });
      case 4:
        return Channels<CDataSelectorControl>([&] { return makeChannel(choices); });
      case 5:
        return Channels<CDataSwitcherControl>([&] { return makeChannel(choices); });
      default:
        return makeControl();
    }
  }

  static constexpr float FREQUENCIES[] = {0.5f, 2, 0.3f, -1};

  const bool goesOn;
  std::mt19937 engine;
};

}  // namespace QV::Testing
