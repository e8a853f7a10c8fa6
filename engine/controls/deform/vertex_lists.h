#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <tuple>
#include <vector>

#include "engine/core/record.h"

namespace QV {

// A short list for each vertex, whose entries have a value of each of the types. All lists lie behind each
// other, in one array for each type.
template <typename... Values>
class VertexLists {
 public:
  size_t size() const { return vertices; }
  bool empty() const { return vertices == 0; }

  // The values of all lists, and those of one vertex.
  template <typename T>
  std::span<const T> All() const {
    return std::get<std::vector<T>>(columns);
  }
  template <typename T>
  std::span<const T> Of(size_t vertex) const {
    const auto gap = std::ranges::upper_bound(gaps, vertex, {}, &Gap::End);
    if (gap != gaps.end() && vertex >= gap->First) return {};
    const size_t list =
        gap == gaps.end() ? ends.size() - (vertices - vertex) : gap->Lists - (gap->First - vertex);
    return All<T>().subspan(Start(list), ends[list] - Start(list));
  }

  // Goes through the vertices below a limit: onList(vertex, start, count) gets the place of a list among all
  // values, and onGap(first, end) the vertices that were skipped.
  template <typename OnList, typename OnGap>
  [[gnu::always_inline]] void Visit(size_t limit, OnList onList, OnGap onGap) const {
    const uint32_t* end = ends.data();
    uint32_t start = 0;
    size_t vertex = 0;
    for (auto gap = gaps.begin();; ++gap) {
      for (const size_t stop = std::min(gap == gaps.end() ? vertices : gap->First, limit); vertex < stop;
           ++vertex) {
        const uint32_t next = *end++;
        onList(vertex, start, next - start);
        start = next;
      }
      if (gap == gaps.end() || vertex == limit) return;
      vertex = std::min(gap->End, limit);
      onGap(gap->First, vertex);
    }
  }

  // The next vertex, without entries; and an entry for the vertex that was added last.
  void AddVertex() {
    ends.push_back(Start(ends.size()));
    ++vertices;
  }
  void Add(Values... values) {
    (Column<Values>().push_back(values), ...);
    ++ends.back();
  }

  // Vertices without entries up to a number, which take no memory however many they are.
  void SkipTo(size_t vertex) {
    if (vertex <= vertices) return;
    gaps.push_back({vertices, vertex, ends.size()});
    vertices = vertex;
  }

  // The next vertex with its entries, as many as the shortest list has.
  void AddVertex(const std::vector<Values>&... lists) {
    AddVertex();
    for (size_t i = 0; ((i < lists.size()) && ...); ++i) Add(lists[i]...);
  }

  // The number of vertices; for each one the number of its entries, then their values type by type.
  void Transfer(Record& record) {
    const size_t stored = record.Count(vertices, sizeof(int32_t));
    if (record.Reading()) return Read(record, stored);
    if (!record.Writing()) return;
    const auto write = [&](size_t, uint32_t start, uint32_t count) {
      record.Count(count, ENTRY_BYTES);
      TransferEntries(record, start, count);
    };
    Visit(vertices, write, [&](size_t first, size_t end) { record.Skip<int32_t>(end - first); });
  }

  // Hands out each list as a span of each type.
  template <typename Change>
  void ChangeEach(Change change) {
    for (size_t list = 0; list < ends.size(); ++list)
      change(std::span(Column<Values>()).subspan(Start(list), ends[list] - Start(list))...);
  }

  // Hands out each vertex's values as lists of their own, and keeps what `edit` makes of them.
  template <typename Edit>
  void EditEach(Edit edit) {
    VertexLists edited;
    std::tuple<std::vector<Values>...> lists;
    for (uint32_t vertex = 0; vertex < size(); ++vertex) {
      (std::get<std::vector<Values>>(lists).assign(Of<Values>(vertex).begin(), Of<Values>(vertex).end()),
       ...);
      edit(vertex, std::get<std::vector<Values>>(lists)...);
      edited.AddVertex(std::get<std::vector<Values>>(lists)...);
    }
    *this = std::move(edited);
  }

 private:
  static constexpr size_t ENTRY_BYTES = (sizeof(Values) + ...);

  struct Gap {
    size_t First;
    size_t End;
    size_t Lists;  // how many stand before it
  };

  template <typename T>
  std::vector<T>& Column() {
    return std::get<std::vector<T>>(columns);
  }
  uint32_t Start(size_t list) const { return list == 0 ? 0 : ends[list - 1]; }

  void Read(Record& record, size_t stored) {
    *this = {};
    ends.reserve(stored);
    for (; vertices < stored && record.Reading(); ++vertices) {
      const size_t start = Start(vertices), end = start + record.Count(0, ENTRY_BYTES);
      if (end > UINT32_MAX) return record.Fail(QV_E_OUTOFRANGE);
      (Column<Values>().resize(end), ...);
      ends.push_back(static_cast<uint32_t>(end));
      TransferEntries(record, start, end - start);
    }
  }

  void TransferEntries(Record& record, size_t start, size_t count) {
    (record.ArrayBytes(Column<Values>().data() + start, count * sizeof(Values)), ...);
  }

  size_t vertices = 0;
  std::vector<uint32_t> ends;  // of each list among all values
  std::vector<Gap> gaps;
  std::tuple<std::vector<Values>...> columns;
};

}  // namespace QV
