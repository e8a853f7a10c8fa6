#pragma once

#include <vector>

#include "engine/core/records/custom_data.h"

namespace QV {

enum class EClipLinkTrack : int32_t {
  LCT_ANIMATION,
  LCT_LINK,
  LCT_BOOLEAN,
  LCT_PARTICLE,
  LCT_AUDIO,
  LCT_OLD_FACE,
  LCT_PHYSICS,
  LCT_ROPE_CONSTRAINT,
  LCT_VISEME,
  LCT_EXPRESSION,
  LCT_SPRING_STATE
};

// The objects whose clips are linked on the timeline, each with the kind of track by which it takes part.
class CClipLinkData : public Stored<CClipLinkData, CCustomData, "CClipLinkData", 1, 1> {
 public:
  std::vector<CLink<CBase>> Links;
  std::vector<EClipLinkTrack> LinkTypes;  // for each link; a file may have fewer or more

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Links.empty() || CCustomData::HasContent(); }
};

}  // namespace QV
