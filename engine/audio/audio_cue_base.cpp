#include "engine/audio/audio_cue_base.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

Time DivideTime(Time time, float factor) {
  return ToTime(static_cast<float>(time) / factor);
}

// Goes through the points of an envelope in their order. A time without a value is none.
class EnvelopeReader {
 public:
  EnvelopeReader(std::vector<Time> times, std::vector<float> values)
      : times(std::move(times)),
        values(std::move(values)),
        count(std::min(this->times.size(), this->values.size())) {}

  bool AtEnd() const { return next == count; }
  Time NextTime() const { return times[next]; }

  // The value at a time up to that of the next point, which is passed when the time is its own.
  float Take(Time time) {
    if (AtEnd()) return values[count - 1];
    if (!(time < times[next])) return values[next++];
    if (next == 0) return values[0];
    const float fraction = static_cast<float>(SubtractTimes(time, times[next - 1])) /
                           static_cast<float>(SubtractTimes(times[next], times[next - 1]));
    return values[next - 1] + fraction * (values[next] - values[next - 1]);
  }

 private:
  std::vector<Time> times;
  std::vector<float> values;
  size_t count;
  size_t next = 0;
};

void MultiplyEnvelopes(EnvelopeReader a, EnvelopeReader b, std::vector<Time>& times,
                       std::vector<float>& values) {
  times.clear();
  values.clear();
  while (!a.AtEnd() || !b.AtEnd()) {
    const bool fromA = b.AtEnd() || (!a.AtEnd() && a.NextTime() < b.NextTime());
    const Time time = fromA ? a.NextTime() : b.NextTime();
    times.push_back(time);
    values.push_back(std::min(a.Take(time) * b.Take(time), 1.0f));
  }
}

}  // namespace

void CAudioCueBase::TransferFields(Record& record) {
  for (Time* time : {&StartTime, &BeginTime, &EndTime, &FadeTime, &IntroTime}) record.TimeValue(*time, 2, 3);
  record.Value(Volume);
  record.Value(Pitch);
  record.Value(Speed);
  if (!record.Since(2, 1)) return;
  record.TimeValue(Delay, 2, 3);
  record.TimeValue(Padding, 2, 3);
  if (record.Since(2, 2)) record.Value(Priority);
}

void CAudioCueBase::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Owner(MasterCue);
}

void CAudioCueBase::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"StartTime", &StartTime);
  visitor.Member(u"BeginTime", &BeginTime);
  visitor.Member(u"EndTime", &EndTime);
  visitor.Member(u"IntroTime", &IntroTime);
  visitor.Member(u"FadeTime", &FadeTime);
  visitor.Member(u"Speed", &Speed);
  visitor.Member(u"Volume", &Volume);
  visitor.Member(u"Pitch", &Pitch);
  visitor.Member(u"Delay", &Delay);
  visitor.Member(u"Padding", &Padding);
  visitor.Member(u"Priority", &Priority);
  visitor.Member(u"DirtyTime", &DirtyTime);
  visitor.ObjectMember(u"MasterCue", MasterCue);
  visitor.Member(u"VolumeTimes", &VolumeTimes);
  visitor.Member(u"VolumeDatas", &VolumeDatas);
}

CAudioTiming CAudioCueBase::ComposeTimingUntil(const CAudioCueBase* stop) const {
  const bool isRoot = !MasterCue || MasterCue.Get() == stop;
  CAudioTiming timing = isRoot ? CAudioTiming() : MasterCue->ComposeTimingUntil(stop);
  const float outerPace = timing.Pitch * timing.Speed;
  const float pace = Pitch * Speed * outerPace;
  timing.Start =
      isRoot ? StartTime : AddTimes(timing.Start, AddTimes(DivideTime(StartTime, outerPace), timing.Delay));
  timing.Delay = DivideTime(AddTimes(timing.Delay, Delay), pace);
  timing.Padding = DivideTime(AddTimes(timing.Padding, Padding), pace);
  timing.Begin = DivideTime(AddTimes(timing.Begin, BeginTime), pace);
  timing.End = DivideTime(AddTimes(timing.End, EndTime), pace);
  timing.Intro = DivideTime(AddTimes(timing.Intro, IntroTime), pace);
  timing.Fade = DivideTime(AddTimes(timing.Fade, FadeTime), pace);
  timing.Priority += Priority;
  timing.Speed *= Speed;
  timing.Pitch *= Pitch;
  timing.Volume *= Volume;
  return timing;
}

void CAudioCueBase::BuildVolumeEnvelope(std::vector<Time>& times, std::vector<float>& values) const {
  if (MasterCue) MasterCue->BuildVolumeEnvelope(times, values);
  const size_t count = std::min(VolumeTimes.size(), VolumeDatas.size());
  if (count == 0) return;
  const CAudioTiming timing = ComposeTiming();
  std::vector<Time> ownTimes;
  for (const Time time : std::span(VolumeTimes).first(count))
    ownTimes.push_back(
        AddTimes(AddTimes(timing.Start, timing.Delay), DivideTime(time, timing.Pitch * timing.Speed)));
  if (!times.empty() && !values.empty())
    return MultiplyEnvelopes({std::move(ownTimes), VolumeDatas}, {times, values}, times, values);
  times = std::move(ownTimes);
  values = VolumeDatas;
  values.resize(count);
}

float CAudioCueBase::AtPace(float length, const CAudioTiming& timing) const {
  const float pace = timing.Speed * timing.Pitch * Speed * Pitch;
  return pace == 0 ? 0 : length / pace;
}

}  // namespace QV
