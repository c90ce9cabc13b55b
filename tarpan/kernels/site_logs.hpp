#pragma once

#include <array>

#include "tarpan/kernels/frame.hpp"

namespace tarpan {

// As many sites are evaluated before their logarithms are taken.
inline constexpr int kSitesTogether = 64;
using SiteValues = std::array<double, kSitesTogether>;

// How the likelihoods at a site's rates make that of the site.
struct RateMix {
  double weight;   // of each rate
  bool invariant;  // beside them, some sites don't change (GAMMA_I)
};

// Adds the weighted log likelihoods of `count` sites from `start` on to `total`. `values` has the
// sum over all rates for each of them.
void AddSiteLogs(const ModelArrays& model, const Sites& sites, const EvaluateTask& task,
                 const RateMix& mix, int start, int count, const SiteValues& values,
                 ExactSum& total);

}  // namespace tarpan
