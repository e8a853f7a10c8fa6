#include "engine/controls/transform/rts_selector_control.h"

#include <algorithm>

#include "engine/controls/clip_timeline.h"
#include "engine/controls/transform/active_starts.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSSelectorControl::TransferFields(Record& record) {
  record.Value(fTransitionTime);
  if (record.Since(2, 2)) record.Value(TransitionType);
  record.Links(ChannelList, record.Since(2, 1));
}

// Each frame it collects the starts of its channels.
void CRTSSelectorControl::ForEachPart(Parts& parts) {
  CLayer::ForEachPart(parts);
  const Steps channels = parts.StepsOf(ChannelList);
  const float starts = channels.End + channels.Starts;
  parts.Count({.Frame = starts, .Starts = starts});
}

void CRTSSelectorControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastActiveChannel", &LastActiveChannel);
  visitor.Member(u"fTransitionTime", &fTransitionTime);
  visitor.EnumMember(u"TransitionType", TransitionType, TRANSITION_NAMES);
}

Result CRTSSelectorControl::UpdateControls(Time time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  if (ChannelList.empty()) {
    ResetFromSlaveMode();
    return QV_S_FALSE;
  }
  const Blend blend = ChooseChannels(time);
  LastActiveChannel = static_cast<int32_t>(blend.Channel);
  return ShowBlend(GetChannel(blend.Channel), blend.Local, GetChannel(blend.Next), blend.Start, blend.Weight);
}

CRTSSelectorControl::Blend CRTSSelectorControl::ChooseChannels(Time time) {
  const Selection selection = Select(time);
  const Time local = MapRepeatTime(time);
  const Blend alone{selection.Channel, selection.Channel, local, local, 1};
  if (fTransitionTime <= ZERO_TOLERANCE) return alone;

  auto [next, start] = FindSuccessor(selection, local);
  if (next == selection.Channel) return alone;
  // Of several that could take over, it is the one that is shown once the events around that time are over.
  const Time after = AddTimes(time, UnscaleTime(SubtractTimes(start, local)) + SAME_EVENT);
  if (const size_t shown = Select(after).Channel; shown != selection.Channel) next = shown;
  const float length =
      std::min(fTransitionTime, static_cast<float>(SubtractTimes(start, FindShownSince(selection, start))));
  Selection again;  // the channels' priorities are those of the last search
  SearchAt(time, again);
  if (length < ZERO_TOLERANCE) return alone;
  const float left = static_cast<float>(SubtractTimes(start, local));
  const float fraction = std::clamp((length - left) / length, 0.0f, 1.0f);
  return {selection.Channel, next, local, start, EaseValue(fraction, TransitionType, 50)};
}

// Goes back over what has begun or ended beside the channel, as far as a blend up to `end` reaches.
Time CRTSSelectorControl::FindShownSince(const Selection& selection, Time end) {
  constexpr int mostEvents = 16;
  Time since = selection.Best.Start;
  for (int i = 0; i < mostEvents && static_cast<float>(SubtractTimes(end, since)) < fTransitionTime; ++i) {
    const Selection before = Select(SubtractTimes(since, 1));
    if (before.Channel != selection.Channel || before.Best.Start >= since) break;
    since = before.Best.Start;
  }
  return since;
}

Result CRTSSelectorControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  if (!FollowsObjects()) return QV_S_OK;
  const Blend blend = ChooseChannels(time);
  for (const auto& [index, at] : {std::pair{blend.Channel, blend.Local}, {blend.Next, blend.Start}}) {
    CRTSControl* channel = GetChannel(index);
    const Result result = channel ? channel->RaiseLinkedDataUpdateDepth(at, depth) : QV_S_OK;
    if (result.Failed()) return result;
  }
  return QV_S_OK;
}

// Where nothing acts at the very time, what acted last does, or else what will act next.
CRTSSelectorControl::Selection CRTSSelectorControl::Select(Time time) {
  Selection selection;
  SearchAt(time, selection);
  const auto [start, end, priority] = selection.Best;
  if (selection.IsExact) return HandOver(selection, time);
  if (start != time) SearchAt(start, selection);
  else if (end != time && end != TIME_ENDLESS) SearchAt(end, selection);
  return selection;
}

// A clip still counts at its very end. Where another channel plays on, the blend has just arrived at that
// one, and going back for a moment would flicker.
CRTSSelectorControl::Selection CRTSSelectorControl::HandOver(const Selection& selection, Time time) {
  const CRTSControl& channel = *GetChannel(selection.Channel);
  const Time tick = std::max<Time>(channel.UnscaleTime(1), 1), next = AddTimes(time, tick);
  Activity alone = Selection().Best;
  if (AddTimes(selection.Best.Start, tick) <= time || channel.QueryLatestEvent(next, alone) != 1)
    return selection;
  Selection after;
  SearchAt(next, after);
  const bool playsOn = after.IsExact ? after.Best.Start < next : after.Best.Start == next;
  if (playsOn) return after;
  Selection again;  // the channels' priorities are those of the last search
  SearchAt(time, again);
  return again;
}

void CRTSSelectorControl::SearchAt(Time time, Selection& selection) {
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    CRTSControl* channel = ChannelList[index];
    if (!channel) continue;
    static_cast<void>(channel->UpdatePriority(time));
    const int answer = channel->QueryLatestEvent(time, selection.Best);
    if (answer == 0 || (answer == 1 && selection.IsExact)) continue;
    selection.Channel = index;
    if (answer == 1) continue;
    selection.Best.Priority = channel->Priority;
    selection.IsExact = answer == 3;
  }
}

CRTSSelectorControl::Successor CRTSSelectorControl::FindSuccessor(const Selection& selection,
                                                                  Time time) const {
  Successor successor{selection.Channel, AddTimes(time, ToTime(fTransitionTime))};
  float priority = selection.Best.Priority;
  const CRTSControl* selected = GetChannel(selection.Channel);
  if (!selected) return successor;
  std::vector<ActiveStart> own;
  selected->CollectActiveStarts(time, ToTime(fTransitionTime), own);

  for (size_t index = 0; index < ChannelList.size(); ++index) {
    const CRTSControl* channel = ChannelList[index];
    if (index == selection.Channel || !channel || !channel->Active) continue;
    std::vector<ActiveStart> starts;
    channel->CollectActiveStarts(time, SubtractTimes(successor.Start, time), starts);
    for (const ActiveStart& start : starts) {
      // It takes over as soon as the selected channel has the lower priority.
      const auto isLower = [&](const ActiveStart& other) { return other.Priority < start.Priority; };
      const auto lower = std::ranges::find_if(own, isLower);
      if (own.empty() ? selection.Best.Priority >= start.Priority : lower == own.end()) continue;
      const Time takeover = own.empty() ? start.Start : std::max(start.Start, lower->Start);
      if (takeover > successor.Start || (takeover == successor.Start && priority >= start.Priority)) continue;
      successor = {index, takeover};
      priority = start.Priority;
      break;
    }
  }
  return successor;
}

void CRTSSelectorControl::CollectActiveStarts(Time time, Time duration,
                                              std::vector<ActiveStart>& starts) const {
  for (const CPointer<CRTSControl>& channel : ChannelList) {
    if (!channel) continue;
    std::vector<ActiveStart> own;
    channel->CollectActiveStarts(time, duration, own);
    for (ActiveStart& start : own) start.Range = 0;
    starts = MergeActiveStarts(starts, own, fTransitionTime);
  }
}

}  // namespace QV
