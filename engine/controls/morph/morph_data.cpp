#include "engine/controls/morph/morph_data.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "engine/controls/vertex_offsets.h"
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

// Adds runs off the front of the list, each with its deltas.
struct RunAdder {
  Positions positions;
  std::span<const CMorphData::CIndexData> runs;
  std::span<const CVector3<float>> deltas;
  float weight;

  void AddOne() {
    const auto [start, count] = runs.front();
    const size_t own = std::min<size_t>(count, deltas.size());
    if (start < positions.size()) AddOffsets(positions.subspan(start), deltas.first(own), weight);
    runs = runs.subspan(1);
    deltas = deltas.subspan(own);
  }

  // A loop for each short run would spend its time on branches that can't be foreseen. Here the runs only
  // note how many vertices are passed over ahead of which delta, and one loop moves the vertices of them all.
  // The gaps come and go as zeros.
  void AddMany(std::span<uint32_t> gaps) {
    const size_t room =
        std::min(gaps.size(), deltas.size());  // never filled: a delta is read with the float behind it
    size_t count = 0, taken = 0;
    uint32_t end = 0;
    for (const CMorphData::CIndexData run : runs) {
      if (count + run.Count >= room || uint64_t{run.Start} + run.Count > positions.size()) break;
      gaps[count] += run.Start - end;
      end = run.Start + run.Count;
      count += run.Count;
      ++taken;
    }
    MoveVertices(positions.data(), gaps.first(count), deltas.data(), weight);
    std::fill_n(gaps.begin(), count + 1, 0);
    runs = runs.subspan(taken);
    deltas = deltas.subspan(count);
  }

  static void MoveVertices(CVector3<float>* positions, std::span<const uint32_t> gaps,
                           const CVector3<float>* deltas, float weight) {
    uint32_t vertex = 0;
#pragma GCC unroll 4
    for (const uint32_t gap : gaps) {
      Float4 move;
      std::memcpy(&move, deltas++, sizeof move);
      move *= weight;
      vertex += gap;
      positions[vertex++] += CVector3<float>{move[0], move[1], move[2]};
    }
  }
};

}  // namespace

void CMorphData::TransferFields(Record& record) {
  DeltaVertices.Transfer(record);
  if (record.Since(1, 1) && !record.Since(1, 4)) record.Skip<int32_t>();
  if (record.Since(1, 2)) {
    IndexRuns.Transfer(record);
    record.Value(VertexQuantity);
    if (record.Reading()) record.Check(CheckRuns());
  } else if (record.Reading()) {
    VertexQuantity = static_cast<uint32_t>(DeltaVertices.size());
    record.Check(CompactDeltas());
  }
}

Result CMorphData::CheckRuns() const {
  return CountVertices(IndexRuns) > DeltaVertices.size() ? QV_E_STREAM : QV_S_OK;
}

void CMorphData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Vertex Quantity", &VertexQuantity);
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
  constexpr size_t longRun = 24;
  RunAdder adder{positions, IndexRuns, DeltaVertices, weight};
  if (DeltaVertices.size() >= longRun * IndexRuns.size()) {
    while (!adder.runs.empty()) adder.AddOne();
    return;
  }
  std::array<uint32_t, 1024> gaps{};
  while (!adder.runs.empty()) {
    adder.AddMany(gaps);
    if (!adder.runs.empty()) adder.AddOne();
  }
}

}  // namespace QV
