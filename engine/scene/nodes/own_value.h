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
    if (value != last) own = value;
    value = last = replacement;
    isNew = true;
  }

  // Undoes what earlier frames have left, unless this one has replaced it.
  void Restore(T& value) {
    if (!isNew && value == last) value = last = own;
  }

  bool IsNew() const { return isNew; }  // replaced in this frame

 private:
  T own{};
  T last{};
  bool isNew = false;
};

}  // namespace QV
