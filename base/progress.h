#pragma once

namespace QV {

// Where a long operation reports how far it is, from 0 to 1. The host program implements it; a null pointer
// in its place means that nobody watches.
class CProgress {
 public:
  virtual ~CProgress() = default;

  virtual void SetPosition(float fraction) = 0;
  virtual void Step(float fraction) = 0;

  // Until PopRange, positions run over the given fraction of the present range.
  virtual void PushRange(float fraction) = 0;
  virtual void PopRange() = 0;
};

}  // namespace QV
