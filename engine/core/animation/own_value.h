#pragma once

namespace QV {

// Remembers a value that an object has of its own while controls put others in its place, frame by frame.
// What somebody else sets in between is the object's own from then on.
template <typename T>
class OwnValue {
 public:
  void BeginFrame(T& value, bool restore) {
    isNew = false;
    if (restore) Restore(value);
  }

  void Replace(T& value, const T& replacement) {
    Keep(value);
    value = last = replacement;
    isNew = true;
  }

  // For a value that is changed in place: before it, and after.
  void Keep(const T& value) {
    if (value != last) own = value;
  }
  void Note(const T& value) { last = value; }

  // Undoes what earlier frames have left, unless this one has replaced it.
  void Restore(T& value) {
    if (!isNew && value == last && last != own) value = last = own;
  }

  T& Of(T& value) { return value == last ? own : value; }  // what the object has of its own

  bool IsNew() const { return isNew; }  // replaced in this frame

 private:
  T own{};
  T last{};
  bool isNew = false;
};

}  // namespace QV
