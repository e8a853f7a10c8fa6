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
  using Bounds = std::span<const uint32_t>;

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
        gap == gaps.end() ? CountLists() - (vertices - vertex) : gap->Lists - (gap->First - vertex);
    return All<T>().subspan(bounds[list], bounds[list + 1] - bounds[list]);
  }

  // Goes through the vertices below a limit. onLists(first, bounds) gets a row of them from the first on: the
  // values of each lie between two bounds. onGap(first, end) gets those that were skipped.
  template <typename OnLists, typename OnGap>
  [[gnu::always_inline]] void Visit(size_t limit, OnLists onLists, OnGap onGap) const {
    size_t vertex = 0, list = 0;
    for (auto gap = gaps.begin();; ++gap) {
      const size_t stop = std::min(gap == gaps.end() ? vertices : gap->First, limit);
      if (stop > vertex) onLists(vertex, Bounds(bounds).subspan(list, stop - vertex + 1));
      if (gap == gaps.end() || stop == limit) return;
      vertex = std::min(gap->End, limit);
      list = gap->Lists;
      onGap(stop, vertex);
    }
  }

  // The next vertex, without entries; and an entry for the vertex that was added last.
  void AddVertex() {
    bounds.push_back(bounds.back());
    ++vertices;
  }
  void Add(Values... values) {
    (Column<Values>().push_back(values), ...);
    ++bounds.back();
  }

  // Vertices without entries up to a number, which take no memory however many they are.
  void SkipTo(size_t vertex) {
    if (vertex <= vertices) return;
    gaps.push_back({vertices, vertex, CountLists()});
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
    const auto write = [&](size_t, Bounds row) {
      for (size_t i = 1; i < row.size(); ++i)
        TransferEntries(record, row[i - 1], record.Count(row[i] - row[i - 1], ENTRY_BYTES));
    };
    Visit(vertices, write, [&](size_t first, size_t end) { record.Skip<int32_t>(end - first); });
  }

  // Hands out each list as a span of each type.
  template <typename Change>
  void ChangeEach(Change change) {
    for (size_t list = 0; list < CountLists(); ++list)
      change(std::span(Column<Values>()).subspan(bounds[list], bounds[list + 1] - bounds[list])...);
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
  size_t CountLists() const { return bounds.size() - 1; }

  void Read(Record& record, size_t stored) {
    *this = {};
    bounds.reserve(stored + 1);
    for (; vertices < stored && record.Reading(); ++vertices) {
      const size_t start = bounds.back(), end = start + record.Count(0, ENTRY_BYTES);
      if (end > UINT32_MAX) return record.Fail(QV_E_OUTOFRANGE);
      (Column<Values>().resize(end), ...);
      bounds.push_back(static_cast<uint32_t>(end));
      TransferEntries(record, start, end - start);
    }
  }

  void TransferEntries(Record& record, size_t start, size_t count) {
    (record.ArrayBytes(Column<Values>().data() + start, count * sizeof(Values)), ...);
  }

  size_t vertices = 0;
  std::vector<uint32_t> bounds{0};  // of the lists among all values
  std::vector<Gap> gaps;
  std::tuple<std::vector<Values>...> columns;
};

}  // namespace QV
