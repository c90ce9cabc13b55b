/*
 * Computes how rate categories follow each other along a sequence whose rates are correlated.
 * Neighbouring sites are modelled as a pair of normal variables with the correlation rho, cut into
 * K equally likely categories.
 */
#include "kestrel/numerics/discrete_gamma.hpp"

#include <algorithm>
#include <numeric>
#include <vector>

#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {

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
      // The share of a cell is what lies below its upper corner, less the strips beside it, plus
      // the corner that was subtracted twice. Rows have the share 1 / K, hence the factor K below.
      const KesFlt share =
          shareBelow(i, j) - shareBelow(i - 1, j) - shareBelow(i, j - 1) + shareBelow(i - 1, j - 1);
      row[j] = std::max(0.0, share * K);
    }
    const KesFlt sum = std::accumulate(row.begin(), row.end(), 0.0);
    for (KesFlt& probability : row) probability /= sum;
  }
}

}  // namespace kestrel
