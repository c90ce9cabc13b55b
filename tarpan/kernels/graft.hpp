/*
 * Scores a subtree placed in the middle of a branch without storing a vector for the new node.
 * WeighSubtree first carries the subtree's values across its own branch and multiplies them by the
 * state frequencies. ScoreGraft then multiplies this table, site by site, by what lies behind the
 * two halves of the branch. One table can thus be tried at many branches, as long as the model and
 * the sites stay the same. Both get their matrices from GraftTables, which lie in the caller's
 * workspace.
 */
#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <utility>

#include "common/simd/transpose.hpp"
#include "tarpan/kernels/growth_tables.hpp"
#include "tarpan/kernels/site_logs.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {

// The children of a node whose vector isn't needed, all at branches of one length. A tip's rows
// need room of their own.
template <class Type, class Rates>
class GraftTables {
 public:
  GraftTables(const ModelArrays& model, const Sites& sites, double branch, Workspace& workspace)
      : sites_(sites) {
    // Refers to the caller's model without a copy, so the model must outlive this object.
    tables.models = std::span(&model, 1);
    const std::size_t matrices = model.rates.size() * tables.Matrix();
    // One matrix for each rate serves all children, followed by the rows of a single tip: one for
    // each rate and code. The workspace must not be used for anything else while this object
    // lives.
    Reserve(workspace, matrices + model.rates.size() * Type::kCodes * Type::kPadded);
    matrices_ = workspace.data();
    tipRows_ = matrices_ + matrices;
    makeP(model, branch, matrices_);
  }
  // At most one of them may be a tip.
  SIMD_INLINE Child Add(const Side& side) {
    const Child child = {side, matrices_, tipRows_};
    // A second tip would overwrite the rows of the first, as there is only one place for them.
    if (side.codes != nullptr) FillTipRows<Type, Rates>(tables, sites_, child);
    return child;
  }
  // After the tip.
  void PairRates() {
    // Works in place on four matrices of 16 numbers each, rates 0 with 1 and 2 with 3. The tip
    // rows must be filled before, while each matrix still lies in one piece.
    AlternateColumns(matrices_, matrices_ + 16, matrices_);
    AlternateColumns(matrices_ + 32, matrices_ + 48, matrices_ + 32);
  }

  UpdateTables<Type> tables;

 private:
  const Sites& sites_;
  double* matrices_;
  double* tipRows_;
};

// The table is written without holes, one SiteLength for each site even where the vector is
// packed. ScoreGraftSites relies on this when it steps through it.
template <class Type, class Rates, bool IsTip>
SIMD_INLINE void WeighSubtreeSites(const UpdateTables<Type>& tables, const Sites& sites,
                                   const Child& subtree, double* table) {
  // The frequencies enter here, once for the whole product, so the graft must not apply them
  // again.
  const auto frequencies =
      StateValues<Type>::Load(FrequenciesOfRows<Type::kPadded>(tables.models[0]).data());
  ChildReader<Type, Rates, IsTip> reader(sites, subtree);
  for (int site = 0; site < sites.width; ++site) {
    const double* values = reader.Next(site);
    // With one block the inner loop makes a single turn, at the rate of the site; with four it
    // takes consecutive rates.
    const int firstRate = Rates::FirstRate(sites, site);
    for (int rate = firstRate; rate < firstRate + Rates::kBlocks; ++rate) {
      StateValues<Type> weighted = ProbabilitiesBehind<Type, IsTip>(tables, subtree, rate, values);
      weighted *= frequencies;
      weighted.Store(table);
      values += Type::kPadded;
      table += Type::kPadded;
    }
  }
}

template <class Type, class Rates>
SIMD_INLINE void WeighSubtree(const ModelArrays& model, const Sites& sites, const Side& subtree,
                              double branch, double* table, Workspace& workspace) {
  GraftTables<Type, Rates> graft(model, sites, branch, workspace);
  const Child child = graft.Add(subtree);
  // Whether the subtree is a tip is decided once here, so the loop over the sites has no such
  // branch.
  if (subtree.codes != nullptr) {
    WeighSubtreeSites<Type, Rates, true>(graft.tables, sites, child, table);
  } else {
    WeighSubtreeSites<Type, Rates, false>(graft.tables, sites, child, table);
  }
}

// Parts of the likelihood of a site, without the weight of a rate. They add up to it.
template <class Type, class Rates, bool FirstTip>
SIMD_INLINE Four SumGraftSite(const UpdateTables<Type>& tables, const Child& first,
                              const Child& second, int firstRate, const double* firstValues,
                              const double* secondValues, const double* subtree) {
  // The likelihood at the new node for one rate: state by state, what lies behind both halves
  // times the weighted subtree. The second side is never a tip, which ScoreGraft ensures.
  const auto products = [&](int block) __attribute__((always_inline)) {
    const int start = block * Type::kPadded;
    auto values =
        ProbabilitiesBehind<Type, FirstTip>(tables, first, firstRate + block, firstValues + start);
    values *=
        ProbabilitiesBehind<Type, false>(tables, second, firstRate + block, secondValues + start);
    return values *= StateValues<Type>::Load(subtree + start);
  };
  // Adds the rates as (0 + 2) + (1 + 3). SumGraftSiteInPairs does the same, and another order
  // could round differently.
  StateValues<Type> sum = products(0);
  if constexpr (Rates::kBlocks == 4) {
    StateValues<Type> odd = products(1);
    sum += products(2);
    odd += products(3);
    sum += odd;
  }
  // Folds longer state vectors into four numbers, whose sum is left to StoreSums.
  for (int i = 1; i < StateValues<Type>::kPacks; ++i) sum.packs[0] += sum.packs[i];
  return sum.packs[0];
}

// The same digits, two rates at once.
template <bool FirstTip>
SIMD_INLINE Four SumGraftSiteInPairs(const double* matrices, const double* first,
                                     const double* second, const double* subtree) {
  // One product covers `rate` and the next one, so only 0 and 2 are asked for. The matrices must
  // have gone through PairRates.
  const auto products = [&](int rate) __attribute__((always_inline)) {
    return ProbabilitiesBehind<FirstTip>(matrices + 16 * rate, first + 4 * rate) *
           ProbabilitiesBehind<false>(matrices + 16 * rate, second + 4 * rate) *
           TwoRates::Load(subtree + 4 * rate);
  };
  // The lower half now holds rates 0 + 2 and the upper half 1 + 3; the halves are added last.
  const TwoRates::Register sum = (products(0) + products(2)).AsRegister();
  return Four(__builtin_shufflevector(sum, sum, 0, 1, 2, 3)) +
         Four(__builtin_shufflevector(sum, sum, 4, 5, 6, 7));
}

// Adds up the parts of four sites.
SIMD_INLINE void StoreSums(std::array<Four, 4> rows, double* sums) {
  // The transposition turns four sites' parts into rows by part, so one addition serves four
  // sites.
  rows = common::simd::Transpose(rows);
  ((rows[0] + rows[2]) + (rows[1] + rows[3])).Store(sums);
}

template <class Type, class Rates, bool FirstTip>
SIMD_INLINE ExactSum ScoreGraftSites(const UpdateTables<Type>& tables, const Sites& sites,
                                     const Child& first, const Child& second,
                                     const double* subtree) {
  ChildReader<Type, Rates, FirstTip> firstReader(sites, first);
  ChildReader<Type, Rates, false> secondReader(sites, second);
  // A task with nothing set has no scaling counts and no place for site logs, so AddSiteLogs
  // applies neither.
  const EvaluateTask unscaled;
  SiteValues values{};
  ExactSum total;
  for (int start = 0; start < sites.width; start += kSitesTogether) {
    const int end = std::min(start + kSitesTogether, sites.width);
    for (int site = start; site < end; site += 4) {
      std::array<Four, 4> rows;
      // `subtree` moves on by one site with each turn and is never reset, so the sites must be
      // visited in order, without gaps.
      for (int n = 0; n < std::min(4, end - site); ++n, subtree += kSiteLength<Type, Rates>) {
        const double* const firstValues = firstReader.Next(site + n);
        const double* const secondValues = secondReader.Next(site + n);
        if constexpr (kTwoRates<Type>) {
          rows[n] =
              SumGraftSiteInPairs<FirstTip>(first.matrices, firstValues, secondValues, subtree);
        } else {
          rows[n] = SumGraftSite<Type, Rates, FirstTip>(tables, first, second,
                                                        Rates::FirstRate(sites, site + n),
                                                        firstValues, secondValues, subtree);
        }
      }
      StoreSums(rows, &values[site - start]);
    }
    // The mix has no invariant part, so this serves only rate models without one.
    AddSiteLogs(tables.models[0], sites, unscaled, {1.0 / Rates::kBlocks, false}, start,
                end - start, values, total);
  }
  return total;
}

template <class Type, class Rates>
SIMD_INLINE ExactSum ScoreGraft(const ModelArrays& model, const Sites& sites, const GraftTask& task,
                                Workspace& workspace) {
  GraftTables<Type, Rates> graft(model, sites, task.branch, workspace);
  // Both ends use the same matrices, because either half of the branch has the length
  // `task.branch`.
  Child first = graft.Add(task.first), second = graft.Add(task.second);
  // Only after both ends were added, since a tip's rows are made from the unpaired matrices.
  if constexpr (kTwoRates<Type>) graft.PairRates();
  // Brings a tip to the front, so two variants are enough instead of four. Each Child takes its
  // pointers along, and the halves are equally long, so the likelihood stays the same.
  if (second.side.codes != nullptr) std::swap(first, second);
  if (first.side.codes != nullptr) {
    return ScoreGraftSites<Type, Rates, true>(graft.tables, sites, first, second, task.subtree);
  }
  return ScoreGraftSites<Type, Rates, false>(graft.tables, sites, first, second, task.subtree);
}

}  // namespace tarpan
