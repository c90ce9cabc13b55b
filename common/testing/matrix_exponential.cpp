/*
 * Computes a matrix exponential by scaling and squaring: the matrix is divided by 2^20, a short
 * power series gives the exponential of that, and 20 squarings undo the division.
 */
#include "common/testing/matrix_exponential.hpp"

#include <cmath>

namespace common {
namespace {

Matrix Product(const Matrix& a, const Matrix& b) {
  Matrix product(a.size(), std::vector<double>(a.size()));
  for (std::size_t i = 0; i < a.size(); ++i) {
    for (std::size_t j = 0; j < a.size(); ++j) {
      for (std::size_t k = 0; k < a.size(); ++k) product[i][j] += a[i][k] * b[k][j];
    }
  }
  return product;
}

}  // namespace

Matrix TextbookExponential(Matrix q, double t) {
  constexpr int kHalvings = 20;
  const std::size_t n = q.size();
  for (auto& row : q) {
    for (double& rate : row) rate *= t / std::pow(2.0, kHalvings);
  }
  // Added to 1 this early, the tiny entries would lose digits.
  Matrix sum(n, std::vector<double>(n));  // the exponential minus the identity
  Matrix term = q;
  for (int k = 2; k < 8; ++k) {
    // The term is q at k = 2 and q^2/2 at k = 3, so the sum takes the powers 1 to 6.
    for (std::size_t i = 0; i < n * n; ++i) sum[i / n][i % n] += term[i / n][i % n];
    term = Product(term, q);
    for (std::size_t i = 0; i < n * n; ++i) term[i / n][i % n] /= k;
  }
  for (int k = 0; k < kHalvings; ++k) {
    const Matrix square = Product(sum, sum);
    for (std::size_t i = 0; i < n * n; ++i) {
      // With S for the sum, (1 + S)^2 - 1 = 2S + S^2, which keeps the identity out until the end.
      sum[i / n][i % n] = 2.0 * sum[i / n][i % n] + square[i / n][i % n];
    }
  }
  for (std::size_t i = 0; i < n; ++i) sum[i][i] += 1.0;
  return sum;
}

}  // namespace common
