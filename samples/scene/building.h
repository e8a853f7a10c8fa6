#pragma once

#include <initializer_list>
#include <source_location>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/controls/transform/keyframe_control.h"
#include "engine/core/animation/clip_key.h"
#include "engine/core/records/custom_data.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh.h"
#include "engine/image/image.h"
#include "engine/scene/nodes/object_list.h"

// The steps from which the scene is put together. Each makes an object, gives it its owner and answers it.
namespace QV::Sample {

using Vector = CVector3<float>;

inline constexpr Time MIDDLE = 500;
inline constexpr Time END = 1000;

void Check(Result result, std::source_location where = std::source_location::current());

template <typename T>
T& Find(CBase& root, std::u16string_view name) {
  CBase* found = root.FindByName({.Name = name, .Class = &T::Info});
  Check(found ? QV_S_OK : QV_E_INVALIDARG);
  return static_cast<T&>(*found);
}

template <typename T, typename Base>
T& Put(CPointer<Base>& slot) {
  const auto object = MakeObject<T>();
  slot = object;
  return *object;
}

template <typename T, typename Base>
T& Append(std::vector<CPointer<Base>>& list) {
  return Put<T>(list.emplace_back());
}

template <typename T>
void Fill(CBuffer<T>& buffer, std::initializer_list<T> values) {
  Check(buffer.Set(values.size(), values.begin()));
}

// --- Controls and records ---

template <typename T>
T& AddControl(CTamor& target) {
  const auto control = MakeObject<T>();
  Check(target.AddControl(control));
  return *control;
}

template <typename T, typename List>
T& AddChannel(List& list) {
  const auto channel = MakeObject<T>();
  Check(list.AddChannel(channel));
  return *channel;
}

template <typename Key>
Key& AddKey(std::vector<Key>& keys, Time time) {
  Key& key = keys.emplace_back();
  key.Time = time;
  return key;
}

// A clip that plays a new source.
template <typename T, typename List>
T& AddClip(List& list, Time start) {
  const auto source = MakeObject<T>();
  AddKey(list.Clips, start).ClipID = static_cast<int32_t>(list.ChannelList.size());
  Check(list.AddSource(source, false));
  return *source;
}

template <typename T>
T& AddRecord(CTamor& owner) {
  CPointer<CCustomData>* end = &owner.CustomData;
  while (*end) end = &(*end)->NextRecord;
  return Put<T>(*end);
}

// Keys from a place at the start to another one at a time, where it has turned about an axis.
void Move(CKeyframeControl& control, Time time, const Vector& from, const Vector& to, float angle = 0,
          const Vector& axis = Vector::UNIT_Z);

// --- Objects in the scene ---

// Only controls give an object its place in the world: this one, without keys, gives it the place at rest.
CKeyframeControl& Place(CSpatial& object, std::u16string_view name, const Vector& place = {});

template <typename T = CNode>
T& AddChild(CNode& parent, std::u16string_view name, const Vector& place = {}) {
  const auto child = MakeObject<T>();
  Place(*child, name, place);
  Check(parent.AddChild(child));
  return *child;
}

inline CKeyframeControl& KeysOf(CSpatial& placed) {
  return static_cast<CKeyframeControl&>(*placed.Controls);
}

// What has no place of its own hangs below a node, and is evaluated with it.
template <typename T>
T& AddHeld(CNode& parent, std::u16string_view name) {
  T& object = Put<T>(AddChild(parent, name).SubObject);
  object.Name = name;
  return object;
}

// What is kept with the scene, but never played.
template <typename T>
T& AddToLibrary(CNode& scene) {
  if (!scene.SubObject) Put<CObjectList>(scene.SubObject);
  return Append<T>(static_cast<CObjectList&>(*scene.SubObject).Elements);
}

// Upright in the X-Z plane, a unit from vertex to vertex, row by row from the origin.
CTriMeshData& MakeSheet(CGeometry& geometry, uint32_t columns, uint32_t rows);
// The corners of a unit square in that plane, for a geometry without triangles.
void MakeCard(CGeometry& geometry);

CPointer<CImage> MakePicture(const CColor& color);

}  // namespace QV::Sample
