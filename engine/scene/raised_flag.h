#pragma once

namespace QV {

// Asks for something to be computed: raised in a new object, in a copy and after an assignment.
struct RaisedFlag {
  bool value = true;

  RaisedFlag() = default;
  RaisedFlag(const RaisedFlag&) {}
  RaisedFlag& operator=(const RaisedFlag&) { return *this = true; }
  RaisedFlag& operator=(bool other) {
    value = other;
    return *this;
  }

  operator bool() const { return value; }
};

}  // namespace QV
