#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/animation/clip_key.h"

namespace QV {

class Record;

// Clips in the layouts from before there were clip keys: a list of their times, then a record for each.
// Times were floats before the given version of the level. The first records (raw) had no version of their
// own.
void TransferClipRecords(Record& record, std::vector<CClipKey>& clips, int32_t major, int32_t minor,
                         bool raw);

// One such record: a raw one, and what the first of the others had behind their version.
void TransferRawClip(Record& record, CClipKey& clip);
void TransferClipFields(Record& record, CClipKey& clip, bool floatTimes);

// The oldest layout, of clip controls up to version 2.00. The UVW-map clip control's had no transition range.
void TransferOldClips(Record& record, std::vector<CClipKey>& clips, bool hasTransitionRange = true);

}  // namespace QV
