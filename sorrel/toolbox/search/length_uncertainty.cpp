/*
 * Estimates the uncertainty of edge lengths in two ways. Hessian takes finite differences of the
 * log-likelihood through LengthSteps, which moves one or two lengths, evaluates at an edge and
 * puts the lengths back; the matrix is then inverted. Covariance_Matrix instead refits the lengths
 * to resampled site weights and gathers their moments. LengthSteps relies on valid partial
 * likelihoods, so Hessian makes a full pass over both sides first.
 */
#include "sorrel/toolbox/search/length_uncertainty.hpp"

#include <algorithm>
#include <cmath>

#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/toolbox/numerics/linear_algebra.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// Log-likelihoods with two lengths a small step longer or shorter.
class LengthSteps {
 public:
  explicit LengthSteps(Phylo_Tree& tree) : tree_(tree), lengths_(BranchLengths(tree)) {}

  double Size(int edge) const {
    constexpr double kSmallest = 1e-6;  // below, rounding drowns the difference
    // The step is a thousandth of the length: 1e-4 for a length of 0.1, and the floor of 1e-6 for
    // a length of 0.
    return std::max(0.001 * lengths_[edge], kSmallest);
  }

  double OneStep(Phylo_Edge& edge, int sign) {
    // The absolute value reflects a step below zero: from length 0, the step down also lands on
    // 1e-6.
    edge.len = std::abs(lengths_[edge.num] + sign * Size(edge.num));
    const double lnL = Lk_At_Given_Edge(&edge, tree_);
    edge.len = lengths_[edge.num];
    return lnL;
  }

  // A row for each edge that takes the first step, a column for the one that takes the second.
  std::vector<double> TwoSteps(int firstSign, int secondSign) {
    const std::size_t m = lengths_.size();
    std::vector<double> table(m * m);
    for (Phylo_Edge& edge : tree_.edges) {
      const std::span<double> row = std::span(table).subspan(edge.num * m, m);
      edge.len = std::abs(lengths_[edge.num] + firstSign * Size(edge.num));
      // Walking away from both ends reaches every other edge once; the row's own cell stays 0.
      for (Phylo_Node* const end : {edge.left, edge.rght}) {
        Recurr_Hessian(Across(edge, end), end, secondSign, row);
      }
      edge.len = lengths_[edge.num];
      // The walks left partial likelihoods that include the stepped length, so all are rebuilt
      // before the next edge.
      Lk(tree_, kBothSides);
    }
    return table;
  }

 private:
  // Lets each edge behind `d`, seen from `a`, take the second step.
  void Recurr_Hessian(const Phylo_Node* a, Phylo_Node* d, int sign, std::span<double> row) {
    if (d->is_tip) return;
    for (int slot = 0; slot < 3; ++slot) {
      if (d->v[slot] == a) continue;
      // The side at `d` must take in the length changed nearer the start of the walk. Going
      // outwards, each refresh builds on the one before it, so this has to precede both the
      // evaluation and the recursion.
      Update_P_Lk(tree_, d->b[slot], d);
      row[d->b[slot]->num] = OneStep(*d->b[slot], sign);
      Recurr_Hessian(d, d->v[slot], sign, row);
    }
  }

  Phylo_Tree& tree_;
  const std::vector<double> lengths_;
};

// The weights are held both in the data and in the tree, and the two copies must agree.
void SetWeights(const std::vector<int>& weights, Phylo_Tree& tree) {
  tree.data->wght = weights;
  std::copy(weights.begin(), weights.end(), tree.weights.begin());
}

std::vector<int> DrawSites(const std::vector<int>& patternOfSite, int patterns) {
  std::vector<int> weights(patterns);
  for (std::size_t draw = 0; draw < patternOfSite.size(); ++draw) {
    // Drawing a site rather than a pattern, with replacement, gives each pattern a chance in
    // proportion to its weight, and the weights still add up to the number of sites.
    ++weights[patternOfSite[RandomIndex(static_cast<int>(patternOfSite.size()))]];
  }
  return weights;
}

}  // namespace

std::vector<double> Hessian(Phylo_Tree& tree) {
  const int m = static_cast<int>(tree.edges.size());
  const double lnL = Return_Lk(tree, kBothSides);
  LengthSteps steps(tree);
  std::vector<double> hessian(m * m);
  for (Phylo_Edge& edge : tree.edges) {
    const double size = steps.Size(edge.num);
    // The central second difference, (f(x+h) - 2f(x) + f(x-h)) / h^2, on the diagonal.
    hessian[edge.num * (m + 1)] =
        (steps.OneStep(edge, 1) - 2.0 * lnL + steps.OneStep(edge, -1)) / (size * size);
  }
  const std::vector<double> pp = steps.TwoSteps(1, 1);
  const std::vector<double> pm = steps.TwoSteps(1, -1);
  const std::vector<double> mm = steps.TwoSteps(-1, -1);
  for (int j = 0; j < m; ++j) {
    for (int k = j + 1; k < m; ++k) {
      const int cell = j * m + k;
      const int mirrored = k * m + j;
      // The mixed difference needs four sign pairs but only three tables: j down with k up is the
      // same as k up with j down, which is the mirrored cell of pm.
      hessian[cell] = hessian[mirrored] =
          (pp[cell] - pm[cell] - pm[mirrored] + mm[cell]) / (4.0 * steps.Size(j) * steps.Size(k));
    }
  }
  if (!Matinv(hessian, m)) hessian.clear();
  return hessian;
}

std::vector<double> Covariance_Matrix(Phylo_Tree& tree) {
  constexpr int kSamples = 1000;
  const int m = static_cast<int>(tree.edges.size());
  const std::vector<int> weights = tree.data->wght;
  std::vector<int> patternOfSite;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    // Weights of 3 and 1 give the list 0, 0, 0, 1, one entry for each site.
    patternOfSite.insert(patternOfSite.end(), weights[pattern], pattern);
  }
  tree.model->optim.print = false;

  std::vector<double> mean(m);
  std::vector<double> covariances(m * m);
  for (int sample = 0; sample < kSamples; ++sample) {
    // Each sample starts from the same lengths, so none depends on the fit before it.
    for (Phylo_Edge& edge : tree.edges) edge.len = 0.1;
    SetWeights(DrawSites(patternOfSite, tree.n_patterns), tree);
    Round_Optimize(tree, 100);
    for (int j = 0; j < m; ++j) {
      mean[j] += tree.edges[j].len / kSamples;
      for (int k = 0; k < m; ++k) {
        covariances[j * m + k] += tree.edges[j].len * tree.edges[k].len / kSamples;
      }
    }
    Sorrel_Printf(".");
  }
  SetWeights(weights, tree);

  const double sites = static_cast<double>(patternOfSite.size());
  // The mean of the products less the product of the means; cell i lies in row i / m and column i
  // % m.
  for (int i = 0; i < m * m; ++i) covariances[i] -= mean[i / m] * mean[i % m];
  for (int j = 0; j < m; ++j) {
    double& variance = covariances[j * (m + 1)];
    // For 500 sites the floor is 4e-6, which keeps a length that hardly varies from having a
    // variance of zero.
    variance = std::max(variance, 1.0 / (sites * sites));
  }
  return covariances;
}

}  // namespace sorrel
