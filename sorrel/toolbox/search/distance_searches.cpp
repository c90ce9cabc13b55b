/*
 * Finds distances by minimising a function of one variable in two steps: a bracket is put around a
 * minimum, then Brent's method narrows it. Log-likelihoods are negated for the search and turned
 * back in the result. The functions searched hold references to the caller's data, model or
 * matrix, which must outlive the search.
 */
#include "sorrel/toolbox/search/distance_searches.hpp"

#include <algorithm>

#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/toolbox/likelihood/sequence_pair.hpp"
#include "sorrel/toolbox/search/bounded_bracket.hpp"

namespace sorrel {
namespace {

// Distances below kMinLength get the loss at kMinLength, so the search may step below it without
// harm to the likelihood.
auto LossOfPair(const Compressed_Align& data, int i, int j, Subst_Model& model) {
  return [&data, i, j, &model](double distance) {
    return -Lk_Given_Two_Seq(data, i, j, std::max(distance, kMinLength), model);
  };
}

auto MisfitOf(int x, int y, const Dist_Matrix& matrix) {
  return [x, y, &matrix](double distance) {
    return Least_Square_Missing_Dist_XY(x, y, distance, matrix);
  };
}

// Runs a search to its end and returns its best place.
template <class Function>
BrentSearch Minimise(const Bracket& bracket, double tol, int maxTrials, const Function& f) {
  // The value at the middle point is computed here and the bracket's own values are not read,
  // which lets callers fill them with zeros.
  BrentSearch search(bracket.a, bracket.b, bracket.c, tol, f(bracket.b));
  for (int trial = 0; trial < maxTrials && !search.Settled(); ++trial) {
    const double u = search.NextTrial();
    search.Add(u, f(u));
  }
  return search;
}

}  // namespace

Bracket Dist_Seq_Brak(double ax, double bx, const Compressed_Align& data, int i, int j,
                      Subst_Model& model) {
  return BracketBetween(kMinLength, kMaxLength, ax, bx, LossOfPair(data, i, j, model));
}

double Dist_Seq_Brent(double ax, double bx, double cx, double tol, double& xmin,
                      const Compressed_Align& data, int i, int j, Subst_Model& model) {
  const BrentSearch search =
      Minimise({ax, bx, cx, 0.0, 0.0, 0.0}, tol, kBrentCeiling, LossOfPair(data, i, j, model));
  // The best place may lie below kMinLength, where the loss was really taken at kMinLength, so the
  // result is raised to match its value.
  xmin = std::max(search.Best(), kMinLength);
  return -search.BestValue();
}

double Optimize_Dist(Subst_Model& model, double distance, const Compressed_Align& data) {
  const bool isZero = distance <= 1e-10;
  const Bracket bracket =
      Dist_Seq_Brak(isZero ? 1e-4 : 1e-8, isZero ? 0.0 : distance, data, 0, 1, model);
  double best = distance;
  Dist_Seq_Brent(bracket.a, bracket.b, bracket.c, 1e-5, best, data, 0, 1, model);
  return best;
}

Bracket Dist_F_Brak(double ax, double bx, std::span<const double> F, Subst_Model& model) {
  // No bounds apply here. A negative trial counts as its mirror image, so the ends of the bracket
  // can be negative.
  return BracketMinimum(ax, bx,
                        [&](double distance) { return -Lk_Dist(F, std::abs(distance), model); });
}

Bracket Missing_Dist_Brak(double ax, double bx, int x, int y, const Dist_Matrix& matrix) {
  return BracketBetween(0.0, kMaxLength, ax, bx, MisfitOf(x, y, matrix));
}

double Missing_Dist_Brent(double ax, double bx, double cx, double tol, int n_iter_max, int x, int y,
                          Dist_Matrix& matrix) {
  const BrentSearch search =
      Minimise({ax, bx, cx, 0.0, 0.0, 0.0}, tol, n_iter_max, MisfitOf(x, y, matrix));
  // The misfit is the function minimised, so its best place goes straight into the matrix. The
  // entry [y][x] is not written.
  matrix.dist[x][y] = search.Best();
  return -search.BestValue();
}

double Opt_Missing_Dist(int x, int y, Dist_Matrix& matrix) {
  const Bracket bracket = Missing_Dist_Brak(2.0, 0.5, x, y, matrix);
  Sorrel_Printf("ax=%f bx=%f cx=%f\n", bracket.a, bracket.b, bracket.c);
  return Missing_Dist_Brent(bracket.a, bracket.b, bracket.c, 1e-5, 100, x, y, matrix);
}

}  // namespace sorrel
