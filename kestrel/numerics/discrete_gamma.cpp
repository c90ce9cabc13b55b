#include "kestrel/numerics/discrete_gamma.hpp"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <vector>

#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {
namespace {

void MedianRates(std::span<KesFlt> rates, KesFlt alpha, KesFlt beta) {
  const auto K = static_cast<KesFlt>(rates.size());
  for (std::size_t i = 0; i < rates.size(); ++i) {
    rates[i] = QuantileGamma(0.5 / K * static_cast<KesFlt>(2 * i + 1), alpha, beta);
  }
  const KesFlt scale = K * alpha / beta / std::accumulate(rates.begin(), rates.end(), 0.0);
  for (KesFlt& rate : rates) rate *= scale;
}

// A category's mean follows from the share that a gamma distribution of shape alpha + 1 has in it.
void MeanRates(std::span<KesFlt> rates, KesFlt alpha, KesFlt beta) {
  const auto K = static_cast<KesFlt>(rates.size());
  const KesFlt lnGamma = LnGamma(alpha + 1.0);
  KesFlt below = 0.0;
  for (std::size_t i = 0; i < rates.size(); ++i) {
    KesFlt reached = 1.0;
    if (i + 1 < rates.size()) {
      const KesFlt boundary = QuantileGamma(1.0 / K * static_cast<KesFlt>(i + 1), alpha, beta);
      reached = IncompleteGamma(boundary * beta, alpha + 1.0, lnGamma);
    }
    rates[i] = (reached - below) * K * alpha / beta;
    below = reached;
  }
}

}  // namespace

void DiscreteGamma(std::span<KesFlt> rates, KesFlt alpha, KesFlt beta, bool median) {
  if (rates.size() == 1) {
    rates[0] = alpha / beta;
  } else if (median) {
    MedianRates(rates, alpha, beta);
  } else {
    MeanRates(rates, alpha, beta);
  }
}

void AutodGamma(std::span<KesFlt> matrix, KesFlt rho, int K) {
  constexpr KesFlt kBeyondAll = 20.0;  // upper boundary of the last category
  std::vector<KesFlt> boundaries(K, kBeyondAll);
  for (int i = 0; i < K - 1; ++i) boundaries[i] = PointNormal((i + 1.0) / K);

  // Shares of the sites below both boundaries.
  std::vector<KesFlt> below(matrix.size());
  for (int i = 0; i < K; ++i) {
    for (int j = 0; j < K; ++j) {
      below[i * K + j] = CdfBinormal(boundaries[i], boundaries[j], rho);
    }
  }
  const auto shareBelow = [&](int i, int j) { return i < 0 || j < 0 ? 0.0 : below[i * K + j]; };
  for (int i = 0; i < K; ++i) {
    const std::span<KesFlt> row = matrix.subspan(i * K, K);
    for (int j = 0; j < K; ++j) {
      const KesFlt share =
          shareBelow(i, j) - shareBelow(i - 1, j) - shareBelow(i, j - 1) + shareBelow(i - 1, j - 1);
      row[j] = std::max(0.0, share * K);
    }
    const KesFlt sum = std::accumulate(row.begin(), row.end(), 0.0);
    for (KesFlt& probability : row) probability /= sum;
  }
}

}  // namespace kestrel
