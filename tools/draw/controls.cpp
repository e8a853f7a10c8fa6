#include <array>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "engine/controls/transform/blink_control.h"
#include "engine/controls/transform/flexi_control.h"
#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "engine/controls/transform/share_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/core/math/angle.h"
#include "platform/code_page.h"
#include "tests/engine/controls/scene.h"
#include "tools/draw/svg.h"

namespace QV {
namespace {

using Testing::MakeMove;
using Vector = CVector3<float>;

float X(const CSpatial& object) {
  return object.WorldMatrix.Translation().x;
}
float Y(const CSpatial& object) {
  return object.WorldMatrix.Translation().y;
}
float Heading(const CSpatial& object) {  // of its X axis, in radians
  return std::atan2(object.WorldRotate.Row(0).y, object.WorldRotate.Row(0).x);
}

// Objects in the order in which they are evaluated, and what is shown of each over time.
struct Chart {
  struct Curve {
    std::string Name;  // none for what isn't shown
    CPointer<CSpatial> Object;
    float (*Value)(const CSpatial&) = X;
  };
  std::string Title;
  std::vector<Curve> Curves;
  Time End = 3000;
};

template <typename... Controls>
CPointer<CNode> MovedBy(const Controls&... controls) {
  const auto node = MakeObject<CNode>();
  (static_cast<void>(node->AddControl(controls)), ...);
  return node;
}

template <typename Key>
Key& AddKey(std::vector<Key>& keys, Time time) {
  Key& key = keys.emplace_back();
  key.Time = time;
  return key;
}

CPointer<CKeyframeControl> MakeRamp() {
  return MakeMove({{0, 0}, {3000, 3}});
}
CPointer<CKeyframeControl> MakeWave() {
  const auto wave = MakeMove({{0, 4}, {250, 5}, {500, 4}, {750, 5}, {1000, 4}});
  for (auto& key : wave->RtsKeys) key.TransitionType = ETransitionType::TT_EASE_IN_OUT;
  wave->Repeat = ERepeatType::RT_WRAP;
  return wave;
}

Chart ShowEasings() {
  Chart chart{"Keyframes", {}, 1000};
  for (size_t type = 0; type < TRANSITION_NAMES.size(); ++type) {
    const auto control = MakeMove({{0, 0}, {1000, 1}});
    control->RtsKeys[1].TransitionType = static_cast<ETransitionType>(type);
    chart.Curves.push_back({WideToUtf8(TRANSITION_NAMES[type]).substr(3), MovedBy(control)});
  }
  return chart;
}

void AddClip(CRTSClipControl& control, Time time, float priority, const CPointer<CRTSControl>& source) {
  CClipKey& clip = AddKey(control.Clips, time);
  clip.ClipID = static_cast<int32_t>(control.ChannelList.size());
  clip.Priority = priority;
  static_cast<void>(control.AddSource(source, false));
}

Chart ShowClips() {
  const auto control = MakeObject<CRTSClipControl>();
  AddClip(*control, 0, 0, MakeMove({{0, 0}, {600, 3}}));
  AddClip(*control, 1800, 0, MakeMove({{0, 5}, {600, 2}}));
  control->Clips[0].LoopCount = 2;
  return {"Clips: one twice, then another", {{"played", MovedBy(control)}}};
}

// A list control over a ramp, and a wave that plays from 1 s to 2 s with more priority.
template <typename List>
Chart ShowList(const char* title, void (*setUp)(List&)) {
  const auto list = MakeObject<List>();
  const auto ramp = MakeObject<CRTSClipControl>(), wave = MakeObject<CRTSClipControl>();
  AddClip(*ramp, 0, 1, MakeRamp());
  AddClip(*wave, 1000, 2, MakeWave());
  static_cast<void>(list->AddChannel(ramp));
  static_cast<void>(list->AddChannel(wave));
  setUp(*list);
  return {title, {{"ramp", MovedBy(MakeRamp())}, {"ramp and wave", MovedBy(list)}}};
}

void SetWeights(CRTSLayerControl& layers) {
  AddKey(layers.ChannelWeights[0], 0);
  for (const auto& [time, weight] : {std::pair{500, 0.0f}, {1500, 0.5f}, {2500, 0.0f}})
    AddKey(layers.ChannelWeights[1], time).Weight = weight;
}
void SetSwitches(CRTSSwitcherControl& switcher) {
  for (const auto& [time, channel] : {std::pair{0, 0}, {1000, 0}, {1300, 1}, {2000, 1}, {2300, 0}})
    AddKey(switcher.Keys, time).Channel = channel;
}
void SetTransition(CRTSSelectorControl& selector) {
  selector.fTransitionTime = 300;
}

// A control that moves its target, after a ramp, by an object that stands aside.
template <typename Follower>
Chart ShowFollower(const char* title, void (*setUp)(Follower&, CSpatial*),
                   float (*value)(const CSpatial&) = X) {
  const auto wave = MakeWave();
  wave->OffsetKeyTranslations({0, 2, 0});
  const auto leader = MovedBy(wave);
  const auto control = MakeObject<Follower>();
  setUp(*control, leader);
  return {title, {{value == X ? "leader" : "", leader}, {"follower", MovedBy(MakeRamp(), control), value}}};
}

void FollowByBlink(CBlinkControl& blink, CSpatial* leader) {
  blink.Dst = leader;
  blink.Keys = {{500, 0, {}}, {1200, 1, {}}, {1800, 1, {}}, {2500, 0, {}}};
}
void FollowByLink(CLinkControl& link, CSpatial* leader) {
  AddKey(link.Keys, 1000).LinkObject = leader;
  AddKey(link.Keys, 2000);
}
void FollowByShare(CShareControl& share, CSpatial* leader) {
  share.Shares.resize(1);
  share.Shares[0].Reference = leader;
  share.Shares[0].TX = {true, 0.5f};
}
void FollowByLook(CLookAtControl& look, CSpatial* leader) {
  auto& key = AddKey(look.Keys, 0);
  key.TargetObject = leader;
  key.LookDir = Vector::UNIT_X;
  key.UpDir = Vector::UNIT_Z;
  key.Weight = 1;
}

Chart ShowPath() {
  const auto path = MakeObject<CPath>();
  path->CtrlXYZ = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
  static_cast<void>(path->Update());
  const auto control = MakeObject<CPathControl>();
  for (const auto& [time, place] : {std::pair{0, 0.0f}, {3000, 1.0f}}) {
    auto& key = AddKey(control->Keys, time);
    key.RefPath = path;
    key.PathTime = place;
    key.Follow = true;
  }
  const auto node = MovedBy(control);
  return {"Path", {{"", path}, {"x", node}, {"y", node, Y}, {"heading", node, Heading}}};
}

// One spring below another, while their parent jumps.
Chart ShowSprings() {
  const auto parent = MovedBy(MakeMove({{500, 0}, {600, 1}}));
  const auto springs = MakeObject<CSpringData>();
  springs->ActiveWeight = 1;
  Chart chart{"Springs below what jumps", {{"parent", parent}}};
  for (const char* name : {"upper", "lower"}) {
    const auto control = MakeObject<CSpringControl>();
    static_cast<SpringSettings&>(*control) = {
        .MaxLength = 9, .K = 1e-4f, .Damp = 4e-3f, .Mass = 1, .nMoveActivity = 100};
    control->SpringData = springs;
    springs->AddMember(control);
    const auto node = MovedBy(control);
    static_cast<void>(static_cast<CNode&>(*chart.Curves.back().Object).AddChild(node));
    chart.Curves.push_back({name, node});
  }
  return chart;
}

// Rows of three nodes below each other, of which the first is fixed.
Chart ShowCurtain() {
  constexpr int width = 3, height = 4;
  const auto network = MakeObject<CFlexiData>();
  network->Dimension = {width, width};
  network->WindForce = {0, 40, 0};
  Chart chart{"A curtain in the wind", {}, 6000};
  for (int i = 0; i < width * height; ++i) {
    const auto control = MakeObject<CFlexiControl>();
    control->FlexiData = network;
    network->AddMember(control);
    network->Nodes.emplace_back().Mass = i < width ? 0 : 1;
    if (i % width) network->Springs.push_back({.NodeIndex1 = i - 1, .NodeIndex2 = i});
    if (i >= width) network->Springs.push_back({.NodeIndex1 = i - width, .NodeIndex2 = i});
    const auto node = MovedBy(control);
    node->Basis.Translate = {static_cast<float>(i % width), 0, -static_cast<float>(i / width)};
    chart.Curves.push_back({i % width == 1 ? "row " + std::to_string(i / width + 1) : "", node, Y});
  }
  return chart;
}

void Draw(SvgPicture& picture, float left, float top, const Chart& chart) {
  constexpr float width = 280, height = 150;
  constexpr std::array colors{"#2166ac", "#d6604d", "#1b7837", "#9970ab", "#bf812d", "#555555"};
  std::vector<std::vector<CVector2>> lines(chart.Curves.size());
  float least = std::numeric_limits<float>::max(), most = -least;
  for (Time time = 0; time <= chart.End; time += 10) {
    for (size_t i = 0; i < lines.size(); ++i) {
      const auto& [name, object, value] = chart.Curves[i];
      if (object->UpdateControls(time).Failed()) throw std::runtime_error(chart.Title);
      if (name.empty()) continue;
      lines[i].push_back({static_cast<float>(time), value(*object)});
      least = std::min(least, lines[i].back().y);
      most = std::max(most, lines[i].back().y);
    }
  }
  picture.Add("<text font-weight='bold' x='", left, "' y='", top - 8, "'>", chart.Title, "</text>");
  picture.Add("<rect fill='white' stroke='#ccc' x='", left, "' y='", top, "' width='", width, "' height='",
              height, "'/>");
  std::ostringstream legend;
  auto color = colors.begin();
  for (size_t i = 0; i < lines.size(); ++i) {
    if (lines[i].empty()) continue;
    for (auto& [x, y] : lines[i]) {
      x = left + width * x / static_cast<float>(chart.End);
      y = top + height - 8 - (height - 16) * (y - least) / (most - least);
    }
    picture.Add("<polyline fill='none' stroke='", *color, "' points='", lines[i], "'/>");
    legend << "<tspan dx='6' fill='" << *color++ << "'>" << chart.Curves[i].Name << "</tspan>";
  }
  picture.Add("<text font-size='9' x='", left, "' y='", top + height + 14, "'>", legend.view(), "</text>");
}

}  // namespace

SvgPicture DrawControls() {
  CSpringData::IsPlaying = CFlexiControl::Play = true;
  const Chart charts[] = {ShowEasings(),
                          ShowClips(),
                          ShowList("Layers: half of a wave comes and goes", SetWeights),
                          ShowList("Switcher: ramp, wave, ramp", SetSwitches),
                          ShowList("Selector: what has more priority", SetTransition),
                          ShowFollower("Blink: pulled to the leader and back", FollowByBlink),
                          ShowFollower("Link from 1 s to 2 s", FollowByLink),
                          ShowFollower("Share: half of the leader's place", FollowByShare),
                          ShowPath(),
                          ShowFollower("Look at the leader: heading", FollowByLook, Heading),
                          ShowSprings(),
                          ShowCurtain()};
  SvgPicture picture(1260, 640);
  for (size_t i = 0; i < std::size(charts); ++i)
    Draw(picture, 20 + 310.0f * static_cast<float>(i % 4), 30 + 210.0f * static_cast<float>(i / 4),
         charts[i]);
  return picture;
}

}  // namespace QV
