#pragma once

#include <algorithm>
#include <functional>
#include <new>
#include <utility>
#include <vector>

#include "engine/controls/work.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/loader.h"
#include "engine/core/parts.h"

namespace QV {

// Makes a control a channel of another one, with whose target it goes along, and undoes that. The target
// stays while another owner has it.
Result AttachChannel(CControl& owner, CControl* channel);
Result DetachChannel(CControl& owner, CControl& channel);

// To whom a list control names what it keeps for each channel, in ForEachChannelValue: those entries come and
// go with their channels.
class ChannelValues {
 public:
  explicit ChannelValues(size_t count, size_t removed = SIZE_MAX) : count(count), removed(removed) {}

  template <typename Value>
  void Keep(std::vector<Value>& values, const std::type_identity_t<Value>& forNewChannels = {}) const {
    if (removed < values.size()) values.erase(values.begin() + static_cast<std::ptrdiff_t>(removed));
    values.resize(count, forNewChannels);
  }

 private:
  size_t count;
  size_t removed;
};

// A control that drives its target through others of its family, its channels. They share its target, and one
// control may be a channel of several. The list controls of a family stand on the family's base:
//
//   class CRTSSwitcherControl
//       : public Stored<CRTSSwitcherControl, CLayer<CRTSControl>, "CRTSSwitcherControl", 1, 1> { ...
//
// and say in TransferFields where the channels are stored: record.Links(ChannelList).
template <typename T>
class CLayer : public T {
 public:
  std::vector<CPointer<T>> ChannelList;  // null where a file had no such object

  CLayer() = default;
  CLayer(const CLayer&) = default;
  CLayer& operator=(const CLayer&) = default;
  ~CLayer() override { static_cast<void>(CLayer::RemoveAllChannels()); }

  // A control that stands in a chain, is bound to another target or has this one below it is no channel:
  // QV_E_INVALIDARG.
  virtual Result AddChannel(T* control) {
    if (const Result result = MakePlace(); result.Failed()) return result;
    if (const Result result = AttachChannel(*this, control); result.Failed()) {
      ChannelList.pop_back();
      FitChannelValues();
      return result;
    }
    ChannelList.back() = control;
    this->Modified = true;
    return QV_S_OK;
  }

  virtual Result RemoveChannel(T* control) {
    const size_t index = IndexOfChannel(control);
    if (index == ChannelList.size()) return QV_E_INVALIDARG;
    if (const Result result = DetachChannel(*this, *control); result.Failed()) return result;
    EraseChannel(index);
    this->Modified = true;
    return QV_S_OK;
  }

  virtual Result ReplaceChannel(size_t index, T* control) {
    if (index >= ChannelList.size()) return QV_E_INVALIDARG;
    if (const Result result = AttachChannel(*this, control); result.Failed()) return result;
    if (T* old = ChannelList[index]) static_cast<void>(DetachChannel(*this, *old));
    ChannelList[index] = control;
    this->Modified = true;
    return QV_S_OK;
  }

  virtual Result RemoveAllChannels() {
    for (const CPointer<T>& channel : ChannelList) {
      if (channel) static_cast<void>(DetachChannel(*this, *channel));
    }
    ChannelList.clear();
    FitChannelValues();
    return QV_S_OK;
  }

  T* GetChannel(size_t index) const {
    return index < ChannelList.size() ? ChannelList[index].Get() : nullptr;
  }

  size_t IndexOfChannel(const T* control) const {  // the number of channels when it is none
    if (!control) return ChannelList.size();
    return static_cast<size_t>(std::ranges::find(ChannelList, control, &CPointer<T>::Get) -
                               ChannelList.begin());
  }

  Result SetTarget(CTamor* target) override {
    if (const Result result = T::SetTarget(target); result != QV_S_OK) return result;
    for (const CPointer<T>& channel : ChannelList) {
      if (!channel) continue;
      const bool isBoundElsewhere = target && channel->Object && channel->Object != target;
      const Result result = isBoundElsewhere ? QV_E_INVALIDARG : channel->SetTarget(target);
      if (!target || result.Ok()) continue;
      static_cast<void>(SetTarget(nullptr));  // all of them or none
      return result;
    }
    return QV_S_OK;
  }

  bool FollowsObjects() const override {
    return std::ranges::any_of(ChannelList, [](const auto& one) { return one && one->FollowsObjects(); });
  }

  // The end of the longest channel.
  Time GetEndTime() const override {
    Time end = TIME_ZERO;
    for (const CPointer<T>& channel : ChannelList) {
      if (channel) end = std::max(end, channel->GetScaledEndTime());
    }
    return end;
  }

  uint64_t SumSources() const override {
    uint64_t sum = T::SumSources();
    for (const CPointer<T>& channel : ChannelList) {
      if (channel) sum += channel->SumSources();
    }
    return sum;
  }

  void ForEachPart(Parts& parts) override {
    T::ForEachPart(parts);
    parts.Own(ChannelList, ChannelRules());
    parts.Work(ChannelList.size() / EMPTY_PLACES_PER_STEP);
    if (this->Repeat != ERepeatType::RT_CLAMP) parts.Count({.Frame = parts.StepsOf(ChannelList).End});
  }

  Result ResolveReferences(const CLoadContext& context) override {
    if (const Result result = T::ResolveReferences(context); result.Failed()) return result;
    EnterAsParent();
    return QV_S_OK;
  }

 protected:
  virtual unsigned ChannelRules() const { return Parts::Unmerged | Parts::Evaluated; }

  void FinishClone(const CBase& source, const PointerMap& map) override {
    T::FinishClone(source, map);
    EnterAsParent();
  }

  // For a channel that is still to come, with its values.
  Result MakePlace() try {
    ForEachChannelValue(ChannelValues(ChannelList.size() + 1));
    ChannelList.emplace_back();
    return QV_S_OK;
  } catch (const std::bad_alloc&) {
    return QV_E_OUTOFMEMORY;
  }

  virtual void ForEachChannelValue(const ChannelValues&) {}
  void FitChannelValues() { ForEachChannelValue(ChannelValues(ChannelList.size())); }

  virtual void EraseChannel(size_t index) {
    ChannelList.erase(ChannelList.begin() + static_cast<std::ptrdiff_t>(index));
    ForEachChannelValue(ChannelValues(ChannelList.size(), index));
  }

  // Raises the depth above that of the objects that the channels read at a time of their own.
  Result RaiseChannelDepths(Time local, DepthCounter& depth) {
    for (const CPointer<T>& channel : ChannelList) {
      if (!channel) continue;
      const Result result = channel->RaiseLinkedDataUpdateDepth(local, depth);
      if (result.Failed()) return result;
    }
    return QV_S_OK;
  }

  // An assignment hands the channels over: AssignTo runs it in place of the base's.
  Result Assign(CLayer& target, ReleaseList& released, const std::function<void()>& assignment) {
    if (&target == this) return QV_S_OK;
    return T::Assign(target, released, [&] {
      static_cast<void>(target.RemoveAllChannels());
      assignment();
      static_cast<void>(RemoveAllChannels());
      for (const CPointer<T>& channel : target.ChannelList) {
        if (channel) static_cast<void>(channel->SetTarget(target.Object));
      }
      target.EnterAsParent();
    });
  }

 private:
  // A channel that knows this control already stays as it is.
  void EnterAsParent() {
    for (const CPointer<T>& channel : ChannelList) {
      if (!channel) continue;
      const KeepModified keep(*channel);
      static_cast<void>(ThrowLostMemory(channel->AddParentObject(this)));
    }
  }
};

}  // namespace QV
