#include "engine/controls/morph/morph_data.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/core/math/rounding.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

bool Moves(const CVector3<float>& delta) {
  return !IsNearZero(delta.x) || !IsNearZero(delta.y) || !IsNearZero(delta.z);
}

template <typename Visit>
void ForEachMovingRun(std::span<const CVector3<float>> deltas, Visit visit) {
  auto first = std::ranges::find_if(deltas, Moves);
  while (first != deltas.end()) {
    const auto last = std::find_if_not(first, deltas.end(), Moves);
    visit(CMorphData::CIndexData{static_cast<uint32_t>(first - deltas.begin()),
                                 static_cast<uint32_t>(last - first)});
    first = std::find_if(last, deltas.end(), Moves);
  }
}

uint64_t CountVertices(std::span<const CMorphData::CIndexData> runs) {
  uint64_t count = 0;
  for (const CMorphData::CIndexData& run : runs) count += run.Count;
  return count;
}

// Four vertices are three vector registers.
void AddScaled(CVector3<float>* __restrict positions, const CVector3<float>* __restrict deltas, size_t count,
               float weight) {
  for (; count >= 4; count -= 4, positions += 4, deltas += 4) {
    positions[0] += deltas[0] * weight;
    positions[1] += deltas[1] * weight;
    positions[2] += deltas[2] * weight;
    positions[3] += deltas[3] * weight;
  }
  for (size_t i = 0; i < count; ++i) positions[i] += deltas[i] * weight;
}

constexpr uint32_t SHORT_RUN = 16;

bool IsShortRun(CMorphData::CIndexData run, size_t vertices) {
  return run.Count <= SHORT_RUN && uint64_t{run.Start} + run.Count <= vertices;
}

// Takes short runs off the front, with their deltas. A loop for each would spend its time on branches that
// can't be foreseen: their vertices are listed without any, then moved in one loop.
void AddShortRuns(std::span<CVector3<float>> positions, std::span<const CMorphData::CIndexData>& runs,
                  std::span<const CVector3<float>>& deltas, float weight) {
  std::array<uint32_t, 512> vertices;
  size_t count = 0, taken = 0;
  for (const CMorphData::CIndexData run : runs) {
    if (count + SHORT_RUN > vertices.size() || !IsShortRun(run, positions.size())) break;
#pragma GCC unroll 4  // times four in a vector register
    for (uint32_t i = 0; i < SHORT_RUN; ++i) vertices[count + i] = run.Start + i;
    count += run.Count;
    ++taken;
  }
  count = std::min(count, deltas.size());
  for (size_t i = 0; i < count; ++i) positions[vertices[i]] += deltas[i] * weight;
  runs = runs.subspan(taken);
  deltas = deltas.subspan(count);
}

}  // namespace

void CMorphData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(Info);
  DeltaVertices.Transfer(record);
  if (record.Since(1, 1) && !record.Since(1, 4)) record.Skip<int32_t>();
  if (record.Since(1, 2)) {
    IndexRuns.Transfer(record);
    record.Value(VertexQuantity);
    if (record.Reading() && CountVertices(IndexRuns) > DeltaVertices.size()) record.Fail(QV_E_STREAM);
  } else if (record.Reading()) {
    VertexQuantity = static_cast<uint32_t>(DeltaVertices.size());
    record.Check(CompactDeltas());
  }
}

void CMorphData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CMorphData Member");
  visitor.Member(u"Vertex Quantity", &VertexQuantity);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

Result CMorphData::AssignTo(CBase* target, ReleaseList& released) {
  auto deltas = std::move(DeltaVertices);
  auto runs = std::move(IndexRuns);
  const Result result = Stored::AssignTo(target, released);
  CMorphData& holder = result.Failed() ? *this : static_cast<CMorphData&>(*target);
  holder.DeltaVertices = std::move(deltas);
  holder.IndexRuns = std::move(runs);
  return result;
}

Result CMorphData::CompactDeltas() {
  if (!IndexRuns.empty()) return QV_S_FALSE;
  size_t deltaCount = 0, runCount = 0;
  ForEachMovingRun(DeltaVertices, [&](CIndexData run) {
    deltaCount += run.Count;
    ++runCount;
  });
  CMmfBuffer<CVector3<float>> packed;
  if (const Result result = packed.Set(deltaCount); result.Failed()) return result;
  if (const Result result = IndexRuns.Set(runCount); result.Failed()) return result;

  CVector3<float>* nextDelta = packed.data();
  CIndexData* nextRun = IndexRuns.data();
  ForEachMovingRun(DeltaVertices, [&](CIndexData run) {
    nextDelta = std::copy_n(DeltaVertices.data() + run.Start, run.Count, nextDelta);
    *nextRun++ = run;
  });
  DeltaVertices = std::move(packed);
  return QV_S_OK;
}

void CMorphData::AddTo(std::span<CVector3<float>> positions, float weight) const {
  std::span<const CVector3<float>> deltas = DeltaVertices;
  for (std::span<const CIndexData> runs = IndexRuns; !runs.empty();) {
    const auto [start, count] = runs.front();
    if (IsShortRun(runs.front(), positions.size())) {
      AddShortRuns(positions, runs, deltas, weight);
      continue;
    }
    const size_t own = std::min<size_t>(count, deltas.size());
    if (start < positions.size())
      AddScaled(&positions[start], deltas.data(), std::min(own, positions.size() - start), weight);
    deltas = deltas.subspan(own);
    runs = runs.subspan(1);
  }
}

}  // namespace QV
