/*
 * Computes the log likelihood of the tree at one branch from the values at its two ends. Evaluate
 * reserves the workspace and picks an order of summation, EvaluateSites gathers four sites at a
 * time, and SumSites multiplies and adds their values. The sums are collected in batches for
 * AddSiteLogs, which adds to the exact total.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cassert>

#include "common/simd/transpose.hpp"
#include "tarpan/kernels/growth_tables.hpp"
#include "tarpan/kernels/site_logs.hpp"
#include "tarpan/kernels/site_reader.hpp"

namespace tarpan {

// The likelihoods of four sites, without the weight of a rate.
template <class Type, class Rates, SumOrder Order>
SIMD_INLINE Four SumSites(const FourPlaces& first, const FourPlaces& second,
                          const FourPlaces& growth, int firstStep) {
  constexpr int kLength = static_cast<int>(kSiteLength<Type, Rates>);
  constexpr int kStep = EndReader<Type, Rates>::kStep;
  // Rounding depends on the order of additions, so the order is a template parameter. In forward
  // order `odd` stays 0.
  Four even(0.0), odd(0.0);
  int firstStart = 0;
  // The first end has a step of its own, as a tip's values needn't advance from rate to rate like
  // a vector's.
  for (int start = 0; start < kLength; start += kStep, firstStart += firstStep) {
    SIMD_UNROLL
    for (int i = 0; i < kStep; i += 4) {
      std::array<Four, 4> rows;  // a site each
      SIMD_UNROLL
      for (int n = 0; n < 4; ++n) {
        const Four factor = LoadFour<kLength>(first[n] + firstStart + i);
        const Four product = LoadFour<kLength>(second[n] + start + i);
        const Four last = LoadFour<kLength>(growth[n] + start + i);
        rows[n] = kLength < 4 ? product * last * factor : factor * product * last;
      }
      // Before this a row holds four states of one site; after it, one state of four sites. Adding
      // rows then gives each site its own sum.
      rows = common::simd::Transpose(rows);
      if constexpr (Order == SumOrder::kEvenOdd) {
        even = even + rows[0] + rows[2];
        odd = odd + rows[1] + rows[3];
      } else {
        even = even + rows[0] + rows[1] + rows[2] + rows[3];
      }
    }
  }
  return even + odd;
}

template <class Type, class Rates, SumOrder Order>
SIMD_INLINE ExactSum EvaluateSites(const ModelArrays& model, const Sites& sites,
                                   const EvaluateTask& task, Workspace& workspace) {
  const GrowthTables<Type, Rates> growth(model, sites, task.branch, workspace.data());
  // With two inner nodes they are swapped as well, which is harmless because the model is
  // reversible.
  const bool swap = task.first.codes == nullptr;  // a tip comes first
  EndReader<Type, Rates> first(model, sites, swap ? task.second : task.first, growth.End());
  EndReader<Type, Rates> second(model, sites, swap ? task.first : task.second,
                                growth.End() + EndReader<Type, Rates>::kRoom);
  // Each rate weighs the same: 0.25 with four blocks, 1 with one.
  constexpr RateMix kMix = {1.0 / Rates::kBlocks, Rates::kInvariant};
  FourPlaces firstValues, secondValues, growthValues;
  SiteValues values;
  ExactSum total;
  for (int start = 0; start < sites.width; start += kSitesTogether) {
    const int end = std::min(start + kSitesTogether, sites.width);
    for (int site = start; site < end; site += 4) {
      for (int n = 0; n < 4; ++n) {
        const bool left = site + n < end;
        // An incomplete group is filled up with its first site: of 10 sites, the last group reads
        // 8, 9, 8, 8. The readers aren't asked again for these, since packed storage makes them
        // count on from site to site.
        firstValues[n] = left ? first.Next(site + n) : firstValues[0];
        secondValues[n] = left ? second.Next(site + n) : secondValues[0];
        growthValues[n] = growth.At(left ? site + n : site);
      }
      SumSites<Type, Rates, Order>(firstValues, secondValues, growthValues,
                                   first.Step(EndReader<Type, Rates>::kStep))
          .Store(&values[site - start]);
    }
    // Passing end - start keeps the filled-up places out of the total.
    AddSiteLogs(model, sites, task, kMix, start, end - start, values, total);
  }
  return total;
}

template <class Type, class Rates>
SIMD_INLINE ExactSum Evaluate(const ModelArrays& model, const Sites& sites,
                              const EvaluateTask& task, Workspace& workspace) {
  assert(task.first.codes == nullptr || task.second.codes == nullptr);
  // Must come before the tables are made, as they keep pointers into the workspace: growth first,
  // then room for each end.
  Reserve(workspace,
          GrowthTables<Type, Rates>::Length(model, sites) + 2 * EndReader<Type, Rates>::kRoom);
  constexpr bool kForward =
      Type::kEvaluate == SumOrder::kForward || Rates::kInvariant || Rates::kOwnModels;
  if constexpr (!kForward) {
    // A request for single site logs always takes the forward order.
    if (task.siteLogs == nullptr) {
      return EvaluateSites<Type, Rates, Type::kEvaluate>(model, sites, task, workspace);
    }
  }
  return EvaluateSites<Type, Rates, SumOrder::kForward>(model, sites, task, workspace);
}

}  // namespace tarpan
