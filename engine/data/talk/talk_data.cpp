#include "engine/data/talk/talk_data.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using ExtendKey = CTalkData::CExtendKey;

constexpr std::array FLOAT_VARIABLES{&ExtendKey::fVar1, &ExtendKey::fVar2, &ExtendKey::fVar3,
                                     &ExtendKey::fVar4, &ExtendKey::fVar5, &ExtendKey::fVar6,
                                     &ExtendKey::fVar7, &ExtendKey::fVar8};

// Old keys have no versions, and the oldest have short integers in place of the floats.
template <typename Number>
void ReadBareKeys(Record& record, std::vector<ExtendKey>& keys) {
  record.List(keys, 12 + FLOAT_VARIABLES.size() * sizeof(Number), [&record](ExtendKey& key) {
    record.Value(key.Time);
    for (const auto variable : FLOAT_VARIABLES) {
      Number stored = 0;
      record.Value(stored);
      key.*variable = stored;
    }
    record.Value(key.nVar1);
    record.Value(key.nVar2);
  });
}

}  // namespace

void CTalkData::CExtendKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  for (const auto variable : FLOAT_VARIABLES) record.Value(this->*variable);
  record.Value(nVar1);
  record.Value(nVar2);
}

void CTalkData::CExtendKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  for (uint32_t i = 0; i < FLOAT_VARIABLES.size(); ++i)
    visitor.Member(u"fVar" + NumberToWideString(i + 1), &(this->*FLOAT_VARIABLES[i]));
  visitor.Member(u"nVar1", &nVar1);
  visitor.Member(u"nVar2", &nVar2);
}

void CTalkData::TransferFields(Record& record) {
  if (record.Since(1, 2)) record.Keys(CExtendKeys);
  else if (record.Since(1, 1)) ReadBareKeys<float>(record, CExtendKeys);
  else ReadBareKeys<int16_t>(record, CExtendKeys);
}

void CTalkData::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, u"CExtendKeys", CExtendKeys);
}

void CTalkLayer::TransferFields(Record& record) {
  record.Links(FirstObjects, record.Since(1, 2));
  record.Links(SecondObjects, record.Since(1, 1));
  if (record.Since(1, 3) && !record.Since(1, 4)) record.Skip<int32_t>(2);

  // Old layers have four objects, of which the second has become the last.
  if (record.Reading() && !record.Since(1, 2) && FirstObjects.size() == 4)
    std::rotate(FirstObjects.begin() + 1, FirstObjects.begin() + 2, FirstObjects.end());
}

void CTalkLayer::ForEachPart(Parts& parts) {
  CTalkCustomData::ForEachPart(parts);
  parts.Own(FirstObjects, Parts::Unresolved);
  parts.Own(SecondObjects, Parts::Unresolved);
}

bool CTalkLayer::HasContent() {
  return !FirstObjects.empty() || !SecondObjects.empty() || CTalkCustomData::HasContent();
}

void CTalkClip::TransferFields(Record& record) {
  record.Links(ClipObjects, record.Since(1, 1));
  record.Array(Times);
  record.Array(ClipIDs);
  record.Array(Loops);
}

void CTalkClip::ForEachPart(Parts& parts) {
  CTalkCustomData::ForEachPart(parts);
  parts.Own(ClipObjects, Parts::SharedByCopy | Parts::Unresolved);
}

void CTalkClip::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Times", &Times);
  visitor.Member(u"ClipIDs", &ClipIDs);
  visitor.Member(u"Loops", &Loops);
}

}  // namespace QV
