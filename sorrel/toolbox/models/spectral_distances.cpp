/*
 * Estimates distances by turning a table of state pairs into transition probabilities and taking
 * its logarithm, or the gamma counterpart, through the eigenvalues. Both distances make the table
 * symmetric, divide it by frequencies and transform it; the diagonal of the result then gives the
 * distance.
 */
#include "sorrel/toolbox/models/spectral_distances.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "sorrel/models/model_setup.hpp"
#include "sorrel/toolbox/numerics/eigen.hpp"
#include "sorrel/toolbox/numerics/linear_algebra.hpp"
#include "sorrel/toolbox/numerics/small_matrices.hpp"

namespace sorrel {
namespace {

// Applies a function to a matrix by way of its eigenvalues. False when it can't be decomposed.
template <class Function>
bool Transform(std::span<double> matrix, int n, const Function& function) {
  // The decomposition works on a copy, and the matrix is written at the very end, so it keeps its
  // content when the function returns false.
  std::vector<double> scratch(matrix.begin(), matrix.end());
  std::vector<double> values(n);
  std::vector<double> vectors(n * n);
  std::vector<double> imaginaryValues(n);
  std::vector<double> imaginaryVectors(n * n);
  if (Eigen(scratch, n, values, imaginaryValues, vectors, imaginaryVectors) != kEigenReal) {
    return false;
  }
  std::vector<double> inverse = vectors;
  if (!Matinv(inverse, n)) return false;
  std::ranges::transform(values, values.begin(), function);
  // Scaling the eigenvectors by the new values and multiplying by their inverse puts the matrix
  // together again.
  Multiply_Mat_By_Vect(vectors, values, n);
  std::ranges::copy(Matrix_Mult(vectors, inverse, n, n, n, n), matrix.begin());
  return true;
}

// The logarithm of a zero or negative eigenvalue comes out here as an infinity or no number, and
// is reported as -1.
double DistanceOrMissing(double distance) { return std::isfinite(distance) ? distance : -1.0; }

}  // namespace

double General_Dist(std::span<double> F, Subst_Model& model) {
  const int n = model.n_states;
  Make_Symmetric(F, n);
  Divide_Mat_By_Vect(F, model.freqs, n);
  if (!Transform(F, n, [](double value) { return std::log(value); })) {
    Update_Qmat_GTR(model.gtr_rates, model.gtr_rates_unscaled, model.rate_map, model.freqs,
                    model.qmat);
    return -1.0;
  }
  double trace = 0.0;
  for (int i = 0; i < n; ++i) trace += F[i * n + i];
  return DistanceOrMissing(-trace / 4.0);
}

double GTR_Dist(std::span<double> F, double alpha, int n) {
  Make_Symmetric(F, n);
  std::vector<double> pi(n);
  // The row sums are taken after the table is made symmetric, so they reflect both sequences.
  for (int i = 0; i < n * n; ++i) pi[i / n] += F[i];
  Divide_Mat_By_Vect(F, pi, n);
  const bool decomposed = Transform(F, n, [alpha](double value) {
    // A negative eigenvalue has no logarithm and is raised to a small positive one; 0 itself is
    // left and leads to an infinite value.
    if (value < 0.0) value = 1e-4;
    // Undoes the average of exp(x * rate) over gamma rates, (1 - x / alpha)^-alpha. With alpha 1,
    // a value of 0.5 gives 1 - 2 = -1, and 1 / (1 + 1) is 0.5 again.
    return alpha >= 0.0 ? alpha * (1.0 - std::pow(value, -1.0 / alpha)) : std::log(value);
  });
  if (!decomposed) return -1.0;
  double distance = 0.0;
  for (int i = 0; i < n; ++i) distance -= pi[i] * F[i * n + i];
  return DistanceOrMissing(distance);
}

}  // namespace sorrel
