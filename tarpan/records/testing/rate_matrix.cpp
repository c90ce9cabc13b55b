/*
 * Fills a square matrix from one exchangeability for each pair of states, taken row by row above
 * the diagonal; the diagonal collects the negative sum of its row, so that each row adds up to
 * zero.
 */
#include "tarpan/records/testing/rate_matrix.hpp"

namespace tarpan {

common::Matrix RateMatrix(const EigenModel& model) {
  const std::size_t n = model.frequencies.size();
  common::Matrix q(n, std::vector<double>(n));
  auto rate = model.substitutionRates.begin();
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = i + 1; j < n; ++j, ++rate) {
      q[i][j] = *rate * model.frequencies[j];
      q[j][i] = *rate * model.frequencies[i];
      q[i][i] -= q[i][j];
      q[j][j] -= q[j][i];
    }
  }
  return q;
}

}  // namespace tarpan
