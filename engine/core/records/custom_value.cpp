#include "engine/core/records/custom_value.h"

#include <algorithm>
#include <utility>

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr int MAX_DEPTH = 100;  // of tables in tables: more than any script has, and no danger to the stack

// Makes the content the alternative that a stored kind stands for.
template <size_t... Index>
bool Select(auto& content, size_t kind, std::index_sequence<Index...>) {
  return ((kind == Index && (content.template emplace<Index>(), true)) || ...);
}

}  // namespace

void CCustomValue::Transfer(Record& record, int depth) {
  int32_t kind = static_cast<int32_t>(Content.index()) - 1;
  record.Value(kind);
  const auto kinds = std::make_index_sequence<std::variant_size_v<decltype(Content)>>();
  if (record.Reading() && !Select(Content, static_cast<uint32_t>(kind) + size_t{1}, kinds)) kind = -1;
  if (kind < 0 || depth > MAX_DEPTH) return record.Fail(QV_E_INVALIDARG);

  const auto transfer = [&]<typename T>(T& value) {
    if constexpr (std::same_as<T, std::string>) record.Text(value);
    else if constexpr (std::same_as<T, CLink<CBase>>) record.Link(value);
    else if constexpr (std::same_as<T, Table>) {
      record.List(value, 8, [&](Pair& pair) {
        pair.Key.Transfer(record, depth + 1);
        pair.Value.Transfer(record, depth + 1);
      });
    } else if constexpr (!std::same_as<T, std::monostate>) record.Value(value);
  };
  std::visit(transfer, Content);
}

void CCustomValue::ForEachPart(Parts& parts) {
  if (auto* link = std::get_if<CLink<CBase>>(&Content)) parts.Refer(*link);
  if (auto* table = std::get_if<Table>(&Content)) {
    for (Pair& pair : *table) {
      pair.Key.ForEachPart(parts);
      pair.Value.ForEachPart(parts);
    }
  }
}

bool CCustomValue::IsComplete() const {
  const auto* table = std::get_if<Table>(&Content);
  const auto isComplete = [](const Pair& pair) { return pair.Key.IsComplete() && pair.Value.IsComplete(); };
  return table ? std::ranges::all_of(*table, isComplete) : Content.index() != 0;
}

}  // namespace QV
