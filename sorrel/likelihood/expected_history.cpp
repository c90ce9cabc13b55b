/*
 * Collects, under the current parameters, the expected events on a tree's edges given the data,
 * and scores changed parameters against them. The constructor splits the sites into invariable and
 * variable ones, then AddEdge weighs the state pairs at the ends of each edge and AddPassage turns
 * them into changes and times along it. LnL can then be called repeatedly without another pass
 * over the patterns. The partial likelihoods on both sides of each edge and log_site_lk must be up
 * to date at construction, as the counts are divided by the site likelihoods.
 */
#include "sorrel/likelihood/expected_history.hpp"

#include <algorithm>
#include <cmath>
#include <span>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/likelihood/site_kernels.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/models/transition_matrices.hpp"

namespace sorrel {
namespace {

// One row per character code with a 1 for each state that the code allows, so an ambiguous
// character has several.
std::vector<double> StatesByCode(const Subst_Model& model) {
  std::vector<double> states;
  for (int code = 0; code < CountCodes(model.alphabet); ++code) {
    for (int state = 0; state < model.n_states; ++state) {
      states.push_back(StatesOfCode(code, model.alphabet) >> state & 1);
    }
  }
  return states;
}

// The mean of exp(a s) exp(b (length - s)) over an edge, times its length.
double MeanGrowth(double a, double b, double length) {
  // The larger exponential is taken out, so the remaining exponent is never positive and expm1
  // stays exact for nearly equal rates. Equal rates would give 0/0, whose limit is 1. With a = 0,
  // b = -1 and length 1 the result is 1 - exp(-1), about 0.632.
  const double difference = -std::abs(a - b) * length;
  const double mean = difference == 0.0 ? 1.0 : std::expm1(difference) / difference;
  return length * std::exp(std::max(a, b) * length) * mean;
}

// The product of a, transposed, and b. With k outermost, the inner loop runs along rows.
std::vector<double> TransposedTimes(int n, std::span<const double> a, std::span<const double> b) {
  std::vector<double> product(n * n);
  for (int k = 0; k < n; ++k) {
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) product[i * n + j] += a[k * n + i] * b[k * n + j];
    }
  }
  return product;
}

std::vector<double> TimesTransposed(int n, std::span<const double> a, std::span<const double> b) {
  std::vector<double> product(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      double sum = 0.0;
      for (int k = 0; k < n; ++k) sum += a[i * n + k] * b[j * n + k];
      product[i * n + j] = sum;
    }
  }
  return product;
}

}  // namespace

ExpectedHistory::ExpectedHistory(Phylo_Tree& tree)
    : tree_(tree),
      events_(tree.model->n_states * tree.model->n_states),
      startStates_(tree.model->n_states),
      invariableStates_(tree.model->n_states) {
  const Subst_Model& model = *tree.model;
  std::vector<double> siteWeights;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    const double weight = tree.weights[pattern];
    variableSites_ += weight;
    for (int state = 0; model.invar && state < model.n_states; ++state) {
      if ((tree.data->invar[pattern] >> state & 1) == 0) continue;
      // The probability, given the data, that the site is invariable in this state. With weight 4
      // and a share of 0.25, one site moves from the variable ones to this state.
      const double share = model.pinvar * model.freqs[state] / std::exp(tree.log_site_lk[pattern]);
      invariableStates_[state] += weight * share;
      variableSites_ -= weight * share;
    }
    // The full weight is kept: AddEdge multiplies by 1 - pinvar and divides by the whole site
    // likelihood, which already leaves the invariable part out.
    siteWeights.push_back(weight);
  }
  for (const Phylo_Edge& edge : tree.edges) AddEdge(edge, siteWeights);
}

void ExpectedHistory::AddEdge(const Phylo_Edge& edge, const std::vector<double>& siteWeights) {
  const Subst_Model& model = *tree_.model;
  const SiteCounts counts{model.n_states, tree_.n_patterns, model.n_rate_classes};
  const int n = model.n_states;
  const bool isTip = edge.rght->is_tip;
  const std::vector<double> tipStates = isTip ? StatesByCode(model) : std::vector<double>();
  std::vector<double> factors;
  for (int pattern = 0; pattern < tree_.n_patterns; ++pattern) {
    const double scale =
        LeftSide(edge).scale[pattern] + (isTip ? 0.0 : RghtSide(edge).scale[pattern]);
    // The scales are logarithms taken out of the partial likelihoods. Adding them before exp puts
    // the quotient by the site likelihood right without forming tiny numbers.
    factors.push_back(siteWeights[pattern] * std::exp(scale - tree_.log_site_lk[pattern]));
  }
  std::vector<double> slopes(n * n * model.n_rate_classes);  // by the elements of the matrices
  SumPairs(counts,
           {LeftSide(edge).plk.data(), isTip ? nullptr : RghtSide(edge).plk.data(),
            edge.rght->tipCodes.data(), tipStates.data(), factors.data()},
           slopes.data());
  std::vector<double> matrix(n * n);
  for (int c = 0; c < model.n_rate_classes; ++c) {
    const double share = model.gamma_probs[c] * (model.invar ? 1.0 - model.pinvar : 1.0);
    const std::span<double> ofClass = std::span(slopes).subspan(c * n * n, n * n);
    // Rows belong to the left state, so i / n picks its frequency. AddPassage needs the slopes
    // with this factor in them.
    for (int i = 0; i < n * n; ++i) ofClass[i] *= share * model.freqs[i / n];
    const double length = edge.zero_len ? 0.0 : LengthAtRate(edge.len, model.gamma_rates[c]);
    AddPassage(length, ofClass);
    PMat(length, model, matrix);
    for (int i = 0; i < n * n; ++i) {
      // The expected number of sites in this class with state i / n at the left end and i % n at
      // the right one.
      const double count = ofClass[i] * matrix[i];
      // Each edge brings in the frequency of its left state, but three edges meet at an inner node
      // and two such factors must go, two thirds by each edge. The left end keeps 1 - 2/3 = 1/3
      // and an inner right end gets -2/3. A node that is left of two edges and right of one comes
      // to 2/3 - 2/3 = 0, as only the start of the tree has a frequency of its own.
      startStates_[i / n] += count / 3.0;
      if (!isTip) startStates_[i % n] -= count * 2.0 / 3.0;
    }
  }
}

// The slope by a rate sums, over all points of the edge, how likely its first state is there and
// how much better the second one would do.
void ExpectedHistory::AddPassage(double length, std::span<const double> slopes) {
  const Subst_Model& model = *tree_.model;
  const Eigen_Work& eigen = model.eigen;
  const int n = model.n_states;
  // In the basis of the eigenvectors, the integral over the edge is a single factor for each pair
  // of eigenvalues. The second pair of products leads back to the states.
  std::vector<double> spectral =
      TimesTransposed(n, TransposedTimes(n, eigen.rvec_re, slopes), eigen.lvec);
  for (int i = 0; i < n * n; ++i) {
    spectral[i] *= MeanGrowth(eigen.eigenvalues[i / n], eigen.eigenvalues[i % n], length);
  }
  const std::vector<double> byRate =
      TimesTransposed(n, TransposedTimes(n, eigen.lvec, spectral), eigen.rvec_re);
  Passage& passage = passages_.emplace_back(Passage{length, 0.0, 0.0});
  for (int i = 0; i < n * n; ++i) {
    // Off the diagonal this is the expected number of changes. On it the rate is negative, and the
    // amount is the number of departures, while byRate itself is the time spent in the state.
    const double count = byRate[i] * model.qmat[i];
    const bool stays = i % (n + 1) == 0;
    events_[i] += stays ? byRate[i] : count;
    (stays ? passage.departures : passage.changes) += std::abs(count);
  }
}

double ExpectedHistory::LnLOfEdge(const Phylo_Edge& edge) const {
  const Subst_Model& model = *tree_.model;
  double sum = 0.0;
  for (int c = 0; c < model.n_rate_classes; ++c) {
    // The constructor appends one passage per class, edge by edge, so this index needs tree.edges
    // in the order of `num`.
    const Passage& passage = passages_[edge.num * model.n_rate_classes + c];
    if (passage.length == 0.0) continue;
    const double stretch = LengthAtRate(edge.len, model.gamma_rates[c]) / passage.length;
    // As a function of the stretch this is highest at changes / departures. With 3 of each, a
    // stretch of 1 gives -3 and a stretch of 2 about -3.92.
    sum += passage.changes * std::log(stretch) - passage.departures * stretch;
  }
  return sum;
}

double ExpectedHistory::LnL() const {
  Subst_Model& model = *tree_.model;
  // This updates the tree's own model, although the method is const, and must come before its
  // rates and frequencies are read.
  Set_Model_Parameters(model);
  const int n = model.n_states;
  double sum = 0.0;
  for (const Phylo_Edge& edge : tree_.edges) sum += LnLOfEdge(edge);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      const double rate = model.qmat[i * n + j];
      // A rate of 0 is skipped, as its logarithm is infinite. Diagonal entries of events_ are
      // times, so they multiply the rate itself; the others count changes and take its logarithm.
      if (rate != 0.0) sum += events_[i * n + j] * (i == j ? rate : std::log(rate));
    }
    sum += startStates_[i] * std::log(model.freqs[i]);
    if (model.invar) sum += invariableStates_[i] * std::log(model.pinvar * model.freqs[i]);
  }
  return model.invar ? sum + variableSites_ * std::log(1.0 - model.pinvar) : sum;
}

}  // namespace sorrel
