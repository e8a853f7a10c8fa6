#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <string_view>
#include <utility>

#include "engine/controls/transform/keyframe_control.h"
#include "engine/core/class_factory.h"
#include "engine/core/spatial/node.h"
#include "tests/engine/core/content.h"

namespace QV::Testing {

// A control that moves along X.
inline CPointer<CKeyframeControl> MakeMove(std::initializer_list<std::pair<Time, float>> keys) {
  auto control = MakeObject<CKeyframeControl>();
  for (const auto& [time, x] : keys) {
    auto& key = control->RtsKeys.emplace_back();
    key.Time = time;
    key.Translate = {x, 0, 0};
  }
  return control;
}

// The levels of a stored control up to its own, with the links of the newest version.
inline Bytes ControlLevels(float frequency = 1, uint64_t target = 0) {
  ByteWriter levels;
  levels << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0};                           // CTamor
  levels << 2 << 4 << 0 << 0.f << 1.f << frequency << true << target << uint64_t{0} << 0;  // CControl
  return levels.bytes;
}
inline Bytes TransformLevels(float frequency = 1, uint64_t target = 0) {
  return (ByteWriter() << ControlLevels(frequency, target) << 2 << 2 << 0).bytes;
}
inline Bytes DataLevels(float frequency = 1, uint64_t target = 0) {
  return Pack(ControlLevels(frequency, target), 2, 0);
}

// Loads a control from what its own level stores; other records may follow.
template <typename T>
CPointer<T> LoadControl(const Bytes& levels, const Bytes& others = {}) {
  GetClassFactoryMap().Register(T::Info.name, &CreateObject<T>);
  const Bytes record = MakeRecord(T::Info.name, 1, levels);
  return LoadRoot<T>(MakeFile({}, {}, {}, (ByteWriter().Name("_Root") << record << others).bytes));
}

// Whether the object is saved, and so whether its file loads: the two have to agree.
inline bool IsStorable(CBase* root) {
  const bool saves = !SaveRoot(root).empty();
  CStream stream;
  EXPECT_EQ(Load(stream, SaveUnchecked(root)).Ok(), saves);
  return saves;
}

// Whether a file loads in which a control stands below so many others, each of which has it evaluated twice.
template <typename Above>
bool LoadsRepeated(CPointer<CControl> control, int doublings) {
  const CPointer<CTamor> target = control->Object.Get();
  while (doublings-- > 0) {
    const auto above = MakeObject<Above>();
    above->Controls = above->SecondControls = control;
    control = above;
  }
  const auto root = MakeObject<CNode>();
  root->Controls = control;
  if (auto* spatial = dynamic_cast<CSpatial*>(target.Get())) static_cast<void>(root->AddChild(spatial));
  return IsStorable(root);
}

template <typename T>
ByteWriter& WriteList(ByteWriter& writer, std::initializer_list<T> values) {
  writer << static_cast<int32_t>(values.size());
  for (const T& value : values) writer << value;
  return writer;
}

}  // namespace QV::Testing
