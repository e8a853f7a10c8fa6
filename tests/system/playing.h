/*
 * Turns the state of a scene into a flat list of numbers that can be compared with that of another
 * scene. ListObjects gives each object a place, Inspector notes the members by that place, and
 * Differences compares two such lists entry by entry. Scenes can thus be compared without regard
 * to addresses, as long as their objects are listed in the same order. FindVisible and ListSeen
 * narrow a list down to what can be seen.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "engine/controls/particle/particle_data_control.h"
#include "engine/controls/transform/flexi_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/image/pixel_buffer.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/shapes/edge.h"
#include "engine/scene/shapes/shape_instance.h"
#include "engine/scene/video/video.h"
#include "engine/scene/video/video_track.h"
#include "platform/code_page.h"
#include "tests/engine/core/content.h"

// Plays a scene as a host does, and notes what an inspector would show of it.
namespace QV::Testing {

// The order of the walk defines the places that are used throughout this header. The pointers
// don't keep the objects alive.
inline std::vector<CBase*> ListObjects(CBase& root) {
  std::vector<CBase*> objects;
  Walk walk(&root);
  while (CBase* object = walk.Next()) objects.push_back(object);
  return objects;
}

// A member with its numbers. Texts count by their letters, and links by the place of their object.
struct Shown {
  size_t object;
  std::string name;
  std::vector<double> numbers = {};

  bool operator==(const Shown&) const = default;
};

// Collects the members that objects describe through DescribeMembers, which calls back the
// overrides below. The list of objects is fixed on construction and holds references, so places
// stay valid even if the scene is edited or played later.
class Inspector : public CMemberVisitor {
 public:
  explicit Inspector(CBase& root) {
    for (CBase* object : ListObjects(root)) {
      places.emplace(object, objects.size());
      objects.emplace_back(object);
    }
  }

  // Appends to the list without clearing it, so that several frames can be gathered in one. It
  // also sets the list and the place that Note relies on, so no member may be noted outside of it.
  void Inspect(std::vector<Shown>& list) {
    shown = &list;
    for (present = 0; present < objects.size(); ++present) {
      CBase* object = objects[present];
      object->DescribeMembers(*this);
      // Two results that only a renderer reads.
      if (auto* selector = dynamic_cast<CSelNode*>(object)) Note(u"RtMasks", selector->RtMasks);
      if (auto* instance = dynamic_cast<CShapeInstance*>(object)) {
        for (CEdge* edge : instance->InstanceEdges) Note(u"InstanceEdges", edge->RtCurves);
      }
    }
  }

  void Open(std::u16string_view) override {}
  void OpenElement(uint32_t) override {}
  void Close() override {}
  void Member(std::u16string_view name, MemberAddress value) override {
    if (name != u"Modified" && name != u"SaveSize")
      std::visit([&](auto* member) { Note(name, *member); }, value);
  }
  void TimeMember(std::u16string_view name, Time& value) override { Note(name, value); }
  void ColorMember(std::u16string_view name, CVector3<float>& rgb) override { Note(name, rgb); }
  void EnumMember(std::u16string_view name, int32_t& value, std::span<const char16_t* const>) override {
    Note(name, value);
  }
  void ObjectMember(std::u16string_view name, CBase* object) override {
    const auto place = places.find(object);
    // The root has place 0, so a null link is noted as -1 and a link to something outside of the
    // list as -2.
    Note(name, !object ? -1.0 : place == places.end() ? -2.0 : static_cast<double>(place->second));
  }
  void PixelMember(std::u16string_view name, CPixelBuffer& pixels) override {
    // Has to live until the bytes are noted. Without data the member is still listed, but with no
    // numbers.
    const PixelMap map(pixels);
    Note(name, std::span(pixels.data, pixels.data ? pixels.PixelBytes() : 0));
  }
  void TextMember(std::u16string_view name, std::u16string_view text) override {
    if (name != u"KestID" && name != u"References") Note(name, text);
  }

 private:
  template <typename T>
  void Note(std::u16string_view name, const T& value) {
    shown->push_back({present, {name.begin(), name.end()}});
    Add(shown->back().numbers, value);
  }

  // Flattens a value into numbers. Ranges are taken apart down to their elements, so the text "AB"
  // becomes 65 and 66. Any other type is read as a row of floats: a vector of three floats gives
  // 12 / 4 = 3 numbers. A type with members other than floats would need a case of its own.
  template <typename T>
  static void Add(std::vector<double>& numbers, const T& value) {
    if constexpr (std::is_arithmetic_v<T>) {
      numbers.push_back(static_cast<double>(value));
    } else if constexpr (std::ranges::range<T>) {
      for (const auto& element : value) Add(numbers, element);
    } else {
      const auto* floats = reinterpret_cast<const float*>(&value);
      numbers.insert(numbers.end(), floats, floats + sizeof(T) / sizeof(float));
    }
  }

  std::vector<CPointer<CBase>> objects;
  std::map<const CBase*, size_t> places;
  std::vector<Shown>* shown = nullptr;
  size_t present = 0;
};

// Takes the controls of a class out of their chains and lists.
class ControlRemover final : public Parts {
 public:
  explicit ControlRemover(std::string_view className) : className(className) {}

 private:
  // Repeats, because the next control may be of the same class: a chain of two such controls and
  // another one ends up with just the other. Each link is handled in this way, whether it heads a
  // chain or continues it.
  void Strong(CStrongLink& part, unsigned) override {
    while (part && part.Object()->GetClassInfo().name == className) part.Set(part.Object()->GetNextInChain());
  }

  std::string_view className;
};

inline void RemoveControls(CBase& root, std::string_view className) {
  ControlRemover remover(className);
  const std::vector<CBase*> objects = ListObjects(root);
  // A removed control may lose its last reference while the loop below still has to visit it, so
  // all objects are held until the end.
  const std::vector<CPointer<CBase>> kept(objects.begin(), objects.end());
  for (CBase* object : objects) object->ForEachPart(remover);
}

// Without what is simulated: that depends on the frames before.
inline CPointer<CNode> LoadStill(const Bytes& file) {
  const auto scene = LoadRoot<CNode>(file);
  for (const auto* simulation : {"CSpringControl", "CFlexiControl", "CParticleEmitControl",
                                 "CParticleAtomControl", "CParticleClipControl"})
    RemoveControls(*scene, simulation);
  return scene;
}

// Which of a scene's objects are seen: not the controls, nor what a selector or a video track doesn't show.
inline std::vector<bool> FindVisible(CBase& scene) {
  const std::vector<CBase*> objects = ListObjects(scene);
  std::set<CBase*> hidden;
  // Hides everything that can be reached from an object, not just the object itself.
  const auto hide = [&hidden](CBase* root) {
    const std::vector<CBase*> below = ListObjects(*root);
    hidden.insert(below.begin(), below.end());
  };
  for (CBase* object : objects) {
    if (object->DynamicCast(CControl::Info)) hidden.insert(object);
    if (auto* selector = dynamic_cast<CSelNode*>(object)) {
      for (const CPointer<CSpatial>& child : selector->Children) {
        if (!child->Active) hide(child);
      }
    }
    if (auto* track = dynamic_cast<CVideoTrack*>(object)) {
      for (size_t i = 0; i < track->Videos.size(); ++i) {
        // An index that fits no video, such as -1, hides them all.
        if (static_cast<int32_t>(i) != track->PlayIndex) hide(track->Videos[i]);
      }
    }
  }
  std::vector<bool> visible;
  // One flag for each object, at its place in ListObjects.
  for (CBase* object : objects) visible.push_back(!hidden.contains(object));
  return visible;
}

// What an inspector shows of those, without what an evaluation leaves for the next one.
inline std::vector<Shown> ListSeen(Inspector inspector, const std::vector<bool>& visible) {
  static const std::set<std::string> internal{"Depth",           "NormalUpdated", "WorldXYZUpdated",
                                              "Sticky.Enable",   "Sticky.Start",  "Sticky.End",
                                              "DataUpdateDepth", "TimeState0",    "TimeState1"};
  std::vector<Shown> seen;
  inspector.Inspect(seen);
  std::erase_if(
      seen, [&](const Shown& member) { return !visible[member.object] || internal.contains(member.name); });
  return seen;
}

// One second in frames that fall between the keys, of which every fifth is inspected. Empty if one fails.
inline std::vector<Shown> Play(CSpatial& scene, Inspector inspector) {
  // Both switches are static, so they stay on for later scenes too.
  CSpringData::IsPlaying = CFlexiControl::Play = true;
  for (CBase* object : ListObjects(scene)) {
    // Gives each particle control the same random sequence in every run, without which two plays
    // could not be compared.
    if (auto* control = dynamic_cast<CParticleDataControl*>(object)) control->Random = CRandom(1);
  }
  std::vector<Shown> shown;
  for (int frame = 0; frame <= 15; ++frame) {
    // The 16 frames run from 0 to 960 in steps of 64, and those at 0, 320, 640 and 960 are
    // inspected.
    if (EvaluateScene(scene, static_cast<Time>(frame * 64)).Failed()) return {};
    if (frame % 5 == 0) inspector.Inspect(shown);
  }
  return shown;
}

inline std::vector<Shown> Play(CSpatial& scene) {
  return Play(scene, Inspector(scene));
}

// The first few members that differ by more than a share of their size, or of 1. Empty if there is none.
inline std::string Differences(CBase& scene, const std::vector<Shown>& a, const std::vector<Shown>& b,
                               double tolerance = 0) {
  // With a tolerance of 1e-4, 1000 and 1000.05 are near, as 0.1 is allowed there. Below 1 the
  // allowance stays at 0.0001, so that tiny values around zero don't count. A NaN is near to
  // nothing, not even to another NaN.
  const auto isNear = [=](double x, double y) {
    return std::abs(x - y) <= tolerance * std::max({1.0, std::abs(x), std::abs(y)});
  };
  // Used to name the objects in the report, so the scene must be the one that the first list was
  // taken from.
  const std::vector<CBase*> objects = ListObjects(scene);
  std::ostringstream text;
  // An empty first list counts as a difference even if both are empty. Otherwise two plays that
  // failed would pass as equal.
  if (a.empty() || a.size() != b.size()) text << a.size() << " and " << b.size() << " members\n";
  // Ends the report after about 4000 characters.
  for (size_t i = 0; i < std::min(a.size(), b.size()) && text.tellp() < 4000; ++i) {
    if (a[i].name == b[i].name && std::ranges::equal(a[i].numbers, b[i].numbers, isNear)) continue;
    const CBase& object = *objects[a[i].object];
    text << object.GetClassInfo().name << ' ' << WideToUtf8(object.Name);
    for (const Shown* member : {&a[i], &b[i]}) {
      text << "\n  " << member->name;
      for (const double number : member->numbers) text << ' ' << number;
    }
    text << '\n';
    // Different names mean that the lists are out of step, and all that follows would differ as
    // well.
    if (a[i].name != b[i].name) break;
  }
  return text.str();
}

}  // namespace QV::Testing
