/*
 * Turns the likelihood sums of a batch of sites into logarithms and adds them, weighted, to an
 * exact total. The sums first get the rate weight and, under GAMMA_I, the invariable share.
 * Scalings still open after that are made good in the logarithms. Sites go through in whole groups
 * of four, so `count` must not exceed kSitesTogether.
 */
#include "tarpan/kernels/site_logs.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "common/simd/log.hpp"
#include "tarpan/kernels/site_types.hpp"

namespace tarpan {
namespace {

constexpr double kLogLimit = -256 * std::numbers::ln2;  // of SCALE_LIMIT

// An invariable site is never scaled, so beside its term the real size of a value counts. Its
// scalings are then done with.
void AddInvariantTerm(const ModelArrays& model, const Sites& sites, int site, double& value,
                      int& scalings) {
  value *= 1.0 - model.invariantProportion;
  const double term = InvariantTerm(model, sites, site);
  // Without a term the scalings stay open, so a tiny value isn't lost before its logarithm is
  // taken.
  if (term <= 0.0) return;
  // After five scalings the factor, 2^-1280, is 0 as a double and only the term is left.
  value = value * Unscaled(scalings) + term;
  scalings = 0;
}

}  // namespace

SIMD_CLONES void AddSiteLogs(const ModelArrays& model, const Sites& sites, const EvaluateTask& task,
                             const RateMix& mix, int start, int count, const SiteValues& values,
                             ExactSum& total) {
  using Four = common::simd::Pack<double, 4>;
  std::array<int, kSitesTogether> scalings{};
  SiteValues likelihoods, logs;
  CountScalings(task.first, task.second, start, count, scalings.data());
  for (int n = 0; n < count; ++n) likelihoods[n] = std::abs(values[n]) * mix.weight;
  if (mix.invariant) {
    for (int n = 0; n < count; ++n) {
      AddInvariantTerm(model, sites, start + n, likelihoods[n], scalings[n]);
    }
  }
  for (int n = 0; n < count; n += 4) {
    common::simd::Log(Four::Load(&likelihoods[n])).Store(&logs[n]);
  }
  for (int n = 0; n < count; ++n) {
    // The quick logarithm is for normal numbers.
    const bool normal = likelihoods[n] >= std::numeric_limits<double>::min();
    // Zero gives minus infinity. NaN fails the comparison too and stays NaN.
    if (!normal) logs[n] = std::log(likelihoods[n]);
  }
  // Two scalings take off 512 ln 2, about 354.9.
  for (int n = 0; n < count; ++n) logs[n] += scalings[n] * kLogLimit;
  if (task.siteLogs != nullptr) std::copy_n(logs.begin(), count, task.siteLogs + start);
  // The zeros fill up the last group: with 6 sites, lanes 6 and 7 add nothing.
  SiteValues weighted{};
  for (int n = 0; n < count; ++n) weighted[n] = sites.weights[start + n] * logs[n];
  common::ExactParts<Four> sums;
  for (int n = 0; n < count; n += 4) sums.Add(Four::Load(&weighted[n]));
  total.AddLanes(sums);
}

}  // namespace tarpan
