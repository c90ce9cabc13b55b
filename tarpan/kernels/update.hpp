#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "tarpan/kernels/site_reader.hpp"
#include "tarpan/kernels/state_values.hpp"
#include "tarpan/kernels/transition_matrices.hpp"
#include "tarpan/kernels/two_rates.hpp"

namespace tarpan {

// A child of the node, with what its branch does to it.
struct Child {
  Side side;
  double* matrices = nullptr;  // one for each rate of each model
  double* tipRows = nullptr;   // of a tip: the matrices times the vector of each code
};

// What an update prepares before it goes through the sites.
template <class Type>
struct UpdateTables {
  int States() const { return Type::CountStates(models[0]); }
  std::size_t Matrix() const { return MatrixLength(States()); }  // its number of elements

  std::span<const ModelArrays> models;
  double* eigenVectors = nullptr;  // of each model, by columns
  Child first, second;             // a tip comes first
};

// The place of a site's code among the rows of a tip. There are rows for each of the matrices, or
// sets of four, that sites choose from.
template <class Type, class Rates>
SIMD_INLINE std::size_t TipRow(const Sites& sites, const Child& tip, int site) {
  const std::size_t set = static_cast<std::size_t>(Rates::FirstRate(sites, site)) / Rates::kBlocks;
  return set * Type::kCodes + tip.side.codes[site];
}

template <class Type, class Rates>
UpdateTables<Type> ShareRoom(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                             Workspace& workspace) {
  UpdateTables<Type> tables;
  tables.models = Rates::kOwnModels ? sites.proteinModels : std::span(&model, 1);
  const std::size_t rates = tables.models.size() * model.rates.size();
  const std::size_t matrices = rates * tables.Matrix();
  const std::size_t rows = rates / Rates::kBlocks * Type::kCodes * kSiteLength<Type, Rates>;
  const std::size_t eigenVectors =
      tables.models.size() * tables.Matrix() * (kTwoRates<Type> ? 2 : 1);
  Reserve(workspace, eigenVectors + 2 * (matrices + rows));

  double* room = workspace.data();
  const auto take = [&](std::size_t count) { return std::exchange(room, room + count); };
  tables.eigenVectors = take(eigenVectors);
  tables.first = {task.first, take(matrices), take(rows)};
  tables.second = {task.second, take(matrices), take(rows)};
  return tables;
}

template <class Type, class Rates>
void FillMatrices(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                  const UpdateTables<Type>& tables) {
  const int states = tables.States();
  ForEachModel<Rates>(model, sites, [&](std::size_t index, const ModelArrays& own) {
    double* to = tables.eigenVectors + index * tables.Matrix();
    for (int row = 0; row < states; ++row, to += Type::kPadded) {
      std::copy_n(own.eigenVectors + row * states, states, to);
      std::fill(to + states, to + Type::kPadded, 0.0);
    }
    const std::size_t start = index * own.rates.size() * tables.Matrix();
    makeP(own, task.firstBranch, tables.first.matrices + start);
    makeP(own, task.secondBranch, tables.second.matrices + start);
  });
}

// The tables of tips are made before.
template <class Type>
void PairRates(const UpdateTables<Type>& tables) {
  static_assert(kGammaBlocks == 4 && Type::kPadded == 4);
  AlternateColumns(tables.eigenVectors, tables.eigenVectors, tables.eigenVectors);
  for (double* const matrices : {tables.first.matrices, tables.second.matrices}) {
    AlternateColumns(matrices, matrices + 16, matrices);
    AlternateColumns(matrices + 32, matrices + 48, matrices + 32);
  }
}

// Only for codes that occur: pairs of bases have up to 256.
template <class Type, class Rates>
SIMD_INLINE void FillTipRows(const UpdateTables<Type>& tables, const Sites& sites,
                             const Child& tip) {
  const std::size_t sets = tables.models.size() * tables.models[0].rates.size() / Rates::kBlocks;
  std::vector<std::uint8_t> used(sets * Type::kCodes);
  for (int site = 0; site < sites.width; ++site) used[TipRow<Type, Rates>(sites, tip, site)] = 1;
  if (sites.storage != SiteStorage::kAll) used[Type::kCodes - 1] = 1;
  for (std::size_t row = 0; row < used.size(); ++row) {
    if (used[row] == 0) continue;
    const std::size_t set = row / Type::kCodes;
    const double* const vector = tables.models[Rates::kOwnModels ? set : 0].tipVectors +
                                 row % Type::kCodes * tables.States();
    for (int block = 0; block < Rates::kBlocks; ++block) {
      const double* const matrix = tip.matrices + (set * Rates::kBlocks + block) * tables.Matrix();
      Multiply<Type, Type::kTip>(matrix, vector, tables.States())
          .Store(tip.tipRows + row * kSiteLength<Type, Rates> + block * Type::kPadded);
    }
  }
}

// Hands out the values of a child, site after site: for a tip, its row.
template <class Type, class Rates, bool IsTip>
class ChildReader {
 public:
  ChildReader(const Sites& sites, const Child& child)
      : sites_(sites), child_(child), vector_(sites, child.side) {}

  SIMD_INLINE const double* Next(int site) {
    if constexpr (IsTip) {
      return child_.tipRows + TipRow<Type, Rates>(sites_, child_, site) * kSiteLength<Type, Rates>;
    } else {
      return vector_.Next(site);
    }
  }
  // The values of a site that is undetermined in everything below.
  const double* Gap() const {
    return IsTip ? child_.tipRows + (Type::kCodes - 1) * kSiteLength<Type, Rates>
                 : child_.side.gapColumn;
  }

 private:
  const Sites& sites_;
  const Child& child_;
  VectorReader<Type, Rates> vector_;
};

// The probabilities, by state at the node, of what lies behind a child.
template <class Type, bool IsTip>
SIMD_INLINE StateValues<Type> ProbabilitiesBehind(const UpdateTables<Type>& tables,
                                                  const Child& child, int rate,
                                                  const double* values) {
  if constexpr (IsTip) return StateValues<Type>::Load(values);
  return Multiply<Type, Type::kInner>(child.matrices + rate * tables.Matrix(), values,
                                      tables.States());
}

template <class Type, class Rates, bool FirstTip, bool SecondTip>
SIMD_INLINE void ComputeSite(const UpdateTables<Type>& tables, int firstRate, const double* first,
                             const double* second, double* out) {
  const double* const eigenVectors =
      tables.eigenVectors + (Rates::kOwnModels ? firstRate / Rates::kBlocks * tables.Matrix() : 0);
  for (int rate = firstRate; rate < firstRate + Rates::kBlocks; ++rate) {
    StateValues<Type> products =
        ProbabilitiesBehind<Type, FirstTip>(tables, tables.first, rate, first);
    products *= ProbabilitiesBehind<Type, SecondTip>(tables, tables.second, rate, second);
    alignas(32) std::array<double, Type::kPadded> elements{};
    products.Store(elements.data());
    Multiply<Type, Type::kEigen>(eigenVectors, elements.data(), tables.States()).Store(out);
    first += Type::kPadded;
    second += Type::kPadded;
    out += Type::kPadded;
  }
}

// Of one child at two rates.
template <bool IsTip>
SIMD_INLINE TwoRates ProbabilitiesBehind(const double* columns, const double* values) {
  const TwoRates loaded = TwoRates::Load(values);
  if constexpr (IsTip) return loaded;
  return MultiplyTwoRates(columns, loaded);
}

template <class Type, bool FirstTip, bool SecondTip>
SIMD_INLINE void ComputeSiteInPairs(const UpdateTables<Type>& tables, const double* first,
                                    const double* second, double* out) {
  SIMD_UNROLL
  for (int rate = 0; rate < kGammaBlocks; rate += 2) {
    const TwoRates products =
        ProbabilitiesBehind<FirstTip>(tables.first.matrices + 16 * rate, first + 4 * rate) *
        ProbabilitiesBehind<SecondTip>(tables.second.matrices + 16 * rate, second + 4 * rate);
    MultiplyTwoRates(tables.eigenVectors, products).Store(out + 4 * rate);
  }
}

// Whether the values of a site were so small that they had to be scaled.
template <std::size_t Length>
bool ScaleUp(double* values) {
  // At the highest rates, which come last, nearly always the first one looked at is larger.
  for (std::size_t i = Length; i > 0; --i) {
    if (!(std::abs(values[i - 1]) < SCALE_LIMIT)) return false;
  }
  for (std::size_t i = 0; i < Length; ++i) values[i] *= SCALE_FACTOR;
  return true;
}

// The scaling events at the sites: those below the node, to which its own are added.
class ScalingCount {
 public:
  ScalingCount(const Sites& sites, const UpdateTask& task) : sites_(sites), counts_(task.scaling) {
    if (counts_ != nullptr) CountScalings(task.first, task.second, 0, sites.width, counts_);
  }
  void Add(int site) {
    if (counts_ != nullptr) {
      ++counts_[site];
    } else {
      weight_ += sites_.weights[site];
    }
  }
  int Weight() const { return weight_; }

 private:
  const Sites& sites_;
  int* counts_;
  int weight_ = 0;
};

template <class Type, class Rates, bool FirstTip, bool SecondTip>
SIMD_INLINE int UpdateSites(const UpdateTables<Type>& tables, const Sites& sites,
                            const UpdateTask& task) {
  constexpr std::size_t kLength = kSiteLength<Type, Rates>;
  // Returns whether the site was scaled. Two tips don't lead to tiny values.
  const auto compute = [&](int rate, const double* first, const double* second, double* out)
      __attribute__((always_inline)) {
    if constexpr (kTwoRates<Type>) {
      ComputeSiteInPairs<Type, FirstTip, SecondTip>(tables, first, second, out);
    } else {
      ComputeSite<Type, Rates, FirstTip, SecondTip>(tables, rate, first, second, out);
    }
    return (!FirstTip || !SecondTip) && ScaleUp<kLength>(out);
  };

  ChildReader<Type, Rates, FirstTip> first(sites, tables.first);
  ChildReader<Type, Rates, SecondTip> second(sites, tables.second);
  ScalingCount scalings(sites, task);
  const bool gaps = sites.storage != SiteStorage::kAll;
  const bool gapScaled = gaps && compute(0, first.Gap(), second.Gap(), task.gapColumn);
  double* out = task.vector;
  for (int site = 0; site < sites.width; ++site) {
    const double* const firstValues = first.Next(site);
    const double* const secondValues = second.Next(site);
    const bool gap = gaps && IsGap(task.gapBits, site);
    const bool scaled =
        gap ? gapScaled : compute(Rates::FirstRate(sites, site), firstValues, secondValues, out);
    if (scaled) scalings.Add(site);
    if (!gap || sites.storage == SiteStorage::kSlots) out += kLength;
  }
  return scalings.Weight();
}

template <class Type, class Rates>
SIMD_INLINE int Update(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                       Workspace& workspace) {
  UpdateTables<Type> tables = ShareRoom<Type, Rates>(model, sites, task, workspace);
  FillMatrices<Type, Rates>(model, sites, task, tables);
  if (task.first.codes != nullptr) FillTipRows<Type, Rates>(tables, sites, tables.first);
  if (task.second.codes != nullptr) FillTipRows<Type, Rates>(tables, sites, tables.second);
  if constexpr (kTwoRates<Type>) PairRates(tables);
  if (tables.first.side.codes == nullptr) std::swap(tables.first, tables.second);
  if (tables.first.side.codes == nullptr) {
    return UpdateSites<Type, Rates, false, false>(tables, sites, task);
  }
  if (tables.second.side.codes == nullptr) {
    return UpdateSites<Type, Rates, true, false>(tables, sites, task);
  }
  return UpdateSites<Type, Rates, true, true>(tables, sites, task);
}

}  // namespace tarpan
