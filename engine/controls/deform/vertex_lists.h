#pragma once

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
  size_t size() const { return ends.size(); }
  bool empty() const { return ends.empty(); }

  // The values of all lists, and where each list ends among them.
  template <typename T>
  std::span<const T> All() const {
    return std::get<std::vector<T>>(columns);
  }
  std::span<const uint32_t> Ends() const { return ends; }

  template <typename T>
  std::span<const T> Of(size_t vertex) const {
    return All<T>().subspan(Start(vertex), ends[vertex] - Start(vertex));
  }
  template <typename T>
  std::span<T> Of(size_t vertex) {
    return std::span(Column<T>()).subspan(Start(vertex), ends[vertex] - Start(vertex));
  }

  // The next vertex, without entries; and an entry for the last vertex.
  void AddVertex() { ends.push_back(Start(size())); }
  void Add(Values... values) {
    (Column<Values>().push_back(values), ...);
    ++ends.back();
  }

  // The next vertex with its entries, as many as the shortest list has.
  void AddVertex(const std::vector<Values>&... lists) {
    AddVertex();
    for (size_t i = 0; ((i < lists.size()) && ...); ++i) Add(lists[i]...);
  }

  // The number of vertices; for each one the number of its entries, then their values type by type.
  void Transfer(Record& record) {
    const size_t vertices = record.Count(size(), sizeof(int32_t));
    if (record.Reading()) return Read(record, vertices);
    for (size_t vertex = 0; vertex < size(); ++vertex) {
      record.Count(ends[vertex] - Start(vertex), ENTRY_BYTES);
      TransferEntries(record, vertex);
    }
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

  friend bool operator==(const VertexLists&, const VertexLists&) = default;

 private:
  static constexpr size_t ENTRY_BYTES = (sizeof(Values) + ...);

  template <typename T>
  std::vector<T>& Column() {
    return std::get<std::vector<T>>(columns);
  }
  uint32_t Start(size_t vertex) const { return vertex == 0 ? 0 : ends[vertex - 1]; }

  void Read(Record& record, size_t vertices) {
    *this = {};
    ends.reserve(vertices);
    for (size_t vertex = 0; vertex < vertices && record.Reading(); ++vertex) {
      const size_t end = Start(vertex) + record.Count(0, ENTRY_BYTES);
      if (end > UINT32_MAX) return record.Fail(QV_E_OUTOFRANGE);
      (Column<Values>().resize(end), ...);
      ends.push_back(static_cast<uint32_t>(end));
      TransferEntries(record, vertex);
    }
  }

  void TransferEntries(Record& record, size_t vertex) {
    (record.ArrayBytes(Of<Values>(vertex).data(), Of<Values>(vertex).size_bytes()), ...);
  }

  std::vector<uint32_t> ends;
  std::tuple<std::vector<Values>...> columns;
};

}  // namespace QV
