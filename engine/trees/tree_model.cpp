#include "engine/trees/tree_model.h"

#include <new>
#include <utility>

#include "engine/core/math/bound.h"

namespace QV {
namespace {

using Sylvrane::CSylvraneRT;

constexpr bool TEXTURE_FLIP = true;
constexpr int32_t WIND_MATRICES = 10;

// The most memory that a byte of a model takes once it is read.
constexpr uint64_t MODEL_BYTE_COST = 64;

Result FailureOf(const CSylvraneRT& runtime) {
  return runtime.LackedMemory() ? QV_E_OUTOFMEMORY : QV_E_FILEIO;
}

}  // namespace

void TreeModel::Choose(int32_t newSeed, float newSize, float newVariance) {
  seed = Sylvrane::ChooseSeed(newSeed, seed);
  if (newSize > 0 && newVariance >= 0) {
    size = newSize;
    variance = newVariance;
  }
  Drop();
}

Result TreeModel::Load(LoadAllowance& allowance) {
  if (Bytes.empty()) return QV_S_OK;
  RuntimePointer runtime;
  if (const Result result = Parse(runtime); result.Failed()) return result;
  if (!allowance.Spend(sizeof(CSylvraneRT) + MODEL_BYTE_COST * Bytes.size())) return QV_S_OK;
  return Compute(std::move(runtime), &allowance);
}

Result TreeModel::Grow() try {
  if (Runtime()) return QV_S_OK;
  if (grown.impossible) return QV_E_FILEIO;
  RuntimePointer runtime;
  if (const Result result = Parse(runtime); result.Failed()) return result;
  return Compute(std::move(runtime), nullptr);
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result TreeModel::Save(std::vector<std::byte>& saved) {
  RuntimePointer parsed;
  if (const Result result = Runtime() ? QV_S_OK : Parse(parsed); result.Failed()) return result;
  saved = (parsed ? parsed.get() : Runtime())->SaveTree();
  return saved.empty() ? QV_E_OUTOFMEMORY : QV_S_OK;
}

Result TreeModel::Parse(RuntimePointer& runtime) {
  runtime = std::make_unique<CSylvraneRT>(TEXTURE_FLIP, WIND_MATRICES);
  // Reading completes a model, and that of an empty tree has to be saved as it will be read.
  if (Bytes.empty() && !runtime->LoadTree(runtime->SaveTree())) return QV_E_OUTOFMEMORY;
  if (!Bytes.empty() && !runtime->LoadTree(Bytes)) return FailureOf(*runtime);

  runtime->SetBranchLightingMethod(Sylvrane::TLM_DYNAMIC);
  runtime->SetLeafLightingMethod(Sylvrane::TLM_DYNAMIC);
  runtime->SetFrondLightingMethod(Sylvrane::TLM_DYNAMIC);
  runtime->SetBranchWindMethod(Sylvrane::TWM_MATRICES);
  runtime->SetLeafWindMethod(Sylvrane::TWM_MATRICES);
  runtime->SetFrondWindMethod(Sylvrane::TWM_MATRICES);
  runtime->SetWindOption(true);
  if (size > 0) runtime->SetTreeSize(size, variance);
  seed = runtime->SettleModel(seed);  // a model may leave its seed to the clock: that is asked once
  return QV_S_OK;
}

Result TreeModel::Compute(RuntimePointer runtime, LoadAllowance* allowance) {
  Sylvrane::CWorkBudget budget(allowance ? allowance->Left() : Sylvrane::CWorkBudget::MOST);
  const bool computed = runtime->Compute(nullptr, seed, true, &budget);
  if (allowance) allowance->Charge(budget.Spent());
  if (budget.WasTooSmall()) return QV_S_OK;
  if (!computed) {
    grown.impossible = !runtime->LackedMemory();
    return FailureOf(*runtime);
  }
  const auto& [min, max] = runtime->GetBoundingBox();
  const auto corners = MakeBoxCorners({min.x, min.y, min.z}, {max.x, max.y, max.z});
  grown.box.assign(corners.begin(), corners.end());
  grown.runtime = std::move(runtime);
  return QV_S_OK;
}

}  // namespace QV
