#include "engine/scene/materials/material_values.h"

#include <type_traits>

#include "engine/scene/materials/standard_material.h"

namespace QV {

CMaterialValues CMaterialValues::Of(const CStandardMaterial& material) {
  CMaterialValues values;
  Fields(values) = Fields(material);
  return values;
}

void CMaterialValues::WriteTo(CStandardMaterial& material) const {
  Fields(material) = Fields(*this);
  material.Invalidate();
}

void CMaterialValues::Add(const CMaterialValues& other, float weight) {
  const auto add = [weight](auto& sum, const auto& value) {
    if constexpr (std::is_same_v<decltype(value), const TextureWeights&>) {
      for (size_t i = 0; i < value.size(); ++i) sum[i] += value[i] * weight;
    } else {
      sum += value * weight;
    }
  };
  const auto addAll = [&](auto&... sums) {
    std::apply([&](const auto&... values) { (add(sums, values), ...); }, Fields(other));
  };
  std::apply(addAll, Fields(*this));
}

}  // namespace QV
