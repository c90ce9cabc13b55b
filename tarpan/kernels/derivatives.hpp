/*
 * Computes the first two derivatives of the log likelihood with respect to the length of one
 * branch. SumTable multiplies the values at both ends of the branch into a table that is free of
 * the length. Derivatives combines this table with the exponentials for a given length and their
 * slopes, so that trying another length costs no new table. Both need the same Type and Rates,
 * which set the layout of the table.
 */
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "common/simd/transpose.hpp"
#include "tarpan/kernels/growth_tables.hpp"
#include "tarpan/kernels/site_reader.hpp"
#include "tarpan/kernels/state_values.hpp"

namespace tarpan {

// An invariable site is never scaled, so beside its term the real size of the others' values
// counts.
inline void UnscaleInvariantSites(const ModelArrays& model, const Sites& sites,
                                  const SumTableTask& task, std::size_t siteLength) {
  std::vector<int> scalings(sites.width);
  CountScalings(task.first, task.second, 0, sites.width, scalings.data());
  for (int site = 0; site < sites.width; ++site) {
    // Other sites can stay scaled: a factor common to all values of a site cancels in the
    // quotients that Derivatives forms.
    if (scalings[site] == 0 || InvariantTerm(model, sites, site) <= 0.0) continue;
    const double factor = Unscaled(scalings[site]);
    double* const values = task.table + site * siteLength;
    for (std::size_t i = 0; i < siteLength; ++i) values[i] *= factor;
  }
}

// Writes kBlocks blocks of kPadded products for each site, without gaps, in the order in which
// Derivatives reads them.
template <class Type, class Rates>
SIMD_INLINE void SumTable(const ModelArrays& model, const Sites& sites, const SumTableTask& task,
                          Workspace& workspace) {
  using Ends = EndReader<Type, Rates>;
  // Reserved as a whole before pointers into it are taken; each reader gets its own half.
  Reserve(workspace, 2 * Ends::kRoom);
  Ends first(model, sites, task.first, workspace.data());
  Ends second(model, sites, task.second, workspace.data() + Ends::kRoom);
  // Each end has its own step from block to block, as their values needn't be laid out alike.
  const int firstStep = first.Step(Type::kPadded), secondStep = second.Step(Type::kPadded);
  double* out = task.table;
  for (int site = 0; site < sites.width; ++site) {
    const double* firstValues = first.Next(site);
    const double* secondValues = second.Next(site);
    for (int block = 0; block < Rates::kBlocks; ++block, out += Type::kPadded) {
      StateValues<Type> products = StateValues<Type>::Load(firstValues + block * firstStep);
      products *= StateValues<Type>::Load(secondValues + block * secondStep);
      products.Store(out);
    }
  }
  if (Rates::kInvariant) UnscaleInvariantSites(model, sites, task, kSiteLength<Type, Rates>);
}

// From the table of exp(power x branch) those of its two derivatives.
template <class Type>
void FillSlopes(const ModelArrays& model, const double* growth, double* first, double* second) {
  for (const double rate : model.rates) {
    for (int k = 0; k < Type::kPadded; ++k) {
      // The first state has power 0, which isn't stored, so the eigenvalues are shifted by one
      // place. It and the padding get slopes of 0. With rate 2 and eigenvalue -1.5 the power is
      // -3, and a growth of 0.5 gives slopes -1.5 and 4.5.
      const double power = k == 0 || k >= model.states ? 0.0 : rate * model.eigenValues[k - 1];
      *first = *growth++ * power;
      *second++ = *first++ * power;
    }
  }
}

// The likelihoods of four sites and their derivatives, all without the weight of a rate.
struct FourSlopes {
  Four value, first, second;
};

template <class Type, class Rates>
SIMD_INLINE FourSlopes SumSlopes(const double* table, const FourPlaces& growth,
                                 std::size_t tableLength, int count) {
  constexpr std::size_t kLength = kSiteLength<Type, Rates>;
  std::array<std::array<Four, 4>, 3> sums{};
  for (std::size_t i = 0; i < kLength; i += 4) {
    SIMD_UNROLL
    for (int n = 0; n < 4; ++n) {
      // Places from `count` on repeat the first site, so nothing is read past the end of the
      // table.
      const Four values = LoadFour<kLength>(table + (n < count ? n : 0) * kLength + i);
      SIMD_UNROLL
      for (int order = 0; order < 3; ++order) {
        // The tables of the exponentials, first slopes and second slopes lie `tableLength` apart,
        // so `order` selects one.
        sums[order][n] += values * LoadFour<kLength>(growth[n] + order * tableLength + i);
      }
    }
  }
  const auto total = [](std::array<Four, 4> & rows) __attribute__((always_inline)) {
    // Each row has four partial sums of one site. Transposed, they can be added row by row, and
    // lane n of the result is the whole sum of site n.
    rows = common::simd::Transpose(rows);
    return rows[0] + rows[1] + rows[2] + rows[3];
  };
  return {total(sums[0]), total(sums[1]), total(sums[2])};
}

template <class Type, class Rates>
SIMD_INLINE BranchDerivatives Derivatives(const ModelArrays& model, const Sites& sites,
                                          const double* table, double branch,
                                          Workspace& workspace) {
  using Growth = GrowthTables<Type, Rates>;
  const std::size_t length = Growth::Length(model, sites);
  // Room for the three tables that SumSlopes reads. The places from `growth` point into it, so it
  // must not be resized after this.
  Reserve(workspace, 3 * length);
  const Growth growth(model, sites, branch, workspace.data());
  ForEachModel<Rates>(model, sites, [&](std::size_t index, const ModelArrays& own) {
    double* const values = workspace.data() + index * kSiteLength<Type, Rates>;
    FillSlopes<Type>(own, values, values + length, values + 2 * length);
  });

  common::ExactParts<Four> firsts, seconds;
  // All blocks have this same weight, so it is left out of the sums and cancels in the quotients.
  // The invariable term is divided by it instead: with proportion 0.2 and four blocks the weight
  // is 0.2, and a term of 0.01 counts as 0.05.
  const double rateWeight = (1.0 - model.invariantProportion) / Rates::kBlocks;
  for (int site = 0; site < sites.width; site += 4, table += 4 * kSiteLength<Type, Rates>) {
    // Of 10 sites, the last group starts at site 8 with a count of 2. Its other two lanes repeat
    // site 8 and keep weight 0, so they divide by a real likelihood but add nothing.
    const int count = std::min(4, sites.width - site);
    FourPlaces places;
    std::array<double, 4> invariant{}, weights{};
    for (int n = 0; n < 4; ++n) places[n] = growth.At(n < count ? site + n : site);
    for (int n = 0; n < count; ++n) {
      weights[n] = sites.weights[site + n];
      if constexpr (Rates::kInvariant) {
        invariant[n] = InvariantTerm(model, sites, site + n) / rateWeight;
      }
    }
    const FourSlopes sums = SumSlopes<Type, Rates>(table, places, length, count);
    // The invariable term doesn't change with the branch length, so it enters the value but
    // neither slope.
    const Four value = sums.value + Four::Load(invariant.data());
    const Four first = sums.first / value;
    // The second derivative of a logarithm: value 0.5 with slopes 0.1 and -0.2 gives first 0.2 and
    // second -0.4 - 0.04 = -0.44.
    const Four second = sums.second / value - first * first;
    firsts.Add(Four::Load(weights.data()) * first);
    seconds.Add(Four::Load(weights.data()) * second);
  }
  BranchDerivatives total;
  total.first.AddLanes(firsts);
  total.second.AddLanes(seconds);
  return total;
}

}  // namespace tarpan
