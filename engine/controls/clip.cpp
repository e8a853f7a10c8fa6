#include "engine/controls/clip.h"

#include "engine/controls/keys.h"

namespace QV {

void DescribeClips(CMemberVisitor& visitor, std::vector<CClipKey>& clips, std::vector<uint8_t>& flags) {
  visitor.Open(u"CClip Member");
  DescribeKeys(visitor, u"Clip Key", clips);
  visitor.Member(u"Control Static", &flags);
  visitor.Close();
}

}  // namespace QV
