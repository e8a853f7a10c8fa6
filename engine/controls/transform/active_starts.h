#pragma once

#include <vector>

#include "engine/core/animation/control.h"

namespace QV {

// When two controls start to act, in the order of the times, made into one list: at each time the one with
// the higher priority counts. Where one takes over from the other, they blend over `range` at the most.
std::vector<CControl::ActiveStart> MergeActiveStarts(const std::vector<CControl::ActiveStart>& a,
                                                     const std::vector<CControl::ActiveStart>& b,
                                                     float range);

}  // namespace QV
