/*
 * Computes the likelihood of a tree at one of its edges. Lk sets up the model, fills the partial
 * likelihoods by traversal and evaluates the first edge; the functions for a given edge start from
 * the vectors that are there. FunctionOf keeps the coefficients of the last edge in
 * `tree.edgeFunction`, so trying other lengths of that edge costs just a new Growth and one pass
 * over the patterns. Each evaluation also leaves its results in `log_site_lk` and `c_lnL`.
 */
#include "sorrel/likelihood/tree_likelihood.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/site_kernels.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/models/transition_matrices.hpp"

namespace sorrel {
namespace {

SiteCounts CountsOf(const Phylo_Tree& tree) {
  return {tree.model->n_states, tree.n_patterns, tree.model->n_rate_classes};
}

// The eigenvectors of the rate matrix, weighted so that the likelihood of an edge is the product of
// what its two sides have for an eigenvector, summed over the eigenvectors.
std::vector<double> WeightedEigenvectors(const Subst_Model& model) {
  // `lvec` lies eigenvector by eigenvector. It is transposed here, because FoldSites needs the
  // entries of one state side by side.
  const int n = model.n_states;
  std::vector<double> vectors(n * n);
  for (int state = 0; state < n; ++state) {
    for (int k = 0; k < n; ++k) vectors[state * n + k] = model.eigen.lvec[k * n + state];
  }
  return vectors;
}

// Sums of the rows of `matrix` over the states of each code.
std::vector<double> SumRowsByCode(const std::vector<double>& matrix, const Subst_Model& model) {
  const int n = model.n_states;
  const int codes = CountCodes(model.alphabet);
  std::vector<double> sums(codes * n);
  for (int code = 0; code < codes; ++code) {
    for (int state = 0; state < n; ++state) {
      // A code is a set of bits, one for each state it allows. If bits 0 and 2 are set, its row is
      // the sum of rows 0 and 2 of the matrix.
      if ((StatesOfCode(code, model.alphabet) >> state & 1) == 0) continue;
      for (int k = 0; k < n; ++k) sums[code * n + k] += matrix[state * n + k];
    }
  }
  return sums;
}

void MakeCoefficients(const Phylo_Edge& b, const Phylo_Tree& tree, EdgeFunction& function) {
  const Subst_Model& model = *tree.model;
  const int n = model.n_states;
  const std::vector<double> eigenvectors = WeightedEigenvectors(model);
  EdgeEnds ends{LeftSide(b).plk.data(), nullptr, nullptr, eigenvectors.data(),
                model.freqs.data(),     nullptr, nullptr};
  // Declared outside the branch, since `ends` points into them until FoldSites is done.
  std::vector<double> tipProducts;
  std::vector<double> tipFreqs;
  if (b.rght->is_tip) {
    // With the frequencies on the diagonal, summing rows gives each code the frequency of the
    // states it allows and 0 for the others. For 4 states, state 2 goes to 2 * 5 = 10, which is
    // row 2, column 2.
    std::vector<double> diagonal(n * n);
    for (int state = 0; state < n; ++state) diagonal[state * (n + 1)] = model.freqs[state];
    tipProducts = SumRowsByCode(eigenvectors, model);
    tipFreqs = SumRowsByCode(diagonal, model);
    ends.codes = b.rght->tipCodes.data();
    ends.tipProducts = tipProducts.data();
    ends.tipFreqs = tipFreqs.data();
  } else {
    ends.rght = RghtSide(b).plk.data();
  }
  function.coefficients.resize(PaddedCount(tree.n_patterns) * model.n_rate_classes * n);
  FoldSites(CountsOf(tree), ends, function.coefficients.data());
}

// An invariant pattern gets the share of the invariable sites, which isn't scaled.
void MakeScales(const Phylo_Edge& b, const Phylo_Tree& tree, EdgeFunction& function) {
  const std::size_t size = PaddedCount(tree.n_patterns);
  function.scale.assign(size, 0.0);
  const common::AlignedVector<double>& left = LeftSide(b).scale;
  std::copy(left.begin(), left.end(), function.scale.begin());
  if (!b.rght->is_tip) {
    const common::AlignedVector<double>& rght = RghtSide(b).scale;
    for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
      function.scale[pattern] += rght[pattern];
    }
  }
  if (!tree.model->invar) return;
  function.factor.assign(size, 1.0);
  function.invariantFreqs.assign(size, 0.0);
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    if (tree.data->invar[pattern] == 0) continue;
    function.invariantFreqs[pattern] = InvariableShare(*tree.data, pattern, tree.model->freqs);
    // The scale moves into the factor, so that the variable part can be added to a share without
    // scale before the logarithm is taken. A scale of -138.16 becomes a factor of about 1e-60.
    // Other patterns keep factor 1 and their scale, which avoids an underflow where no invariable
    // share would make up for it.
    function.factor[pattern] = std::exp(function.scale[pattern]);
    function.scale[pattern] = 0.0;
  }
}

// Remakes the function if the vectors at either end or the model have changed, which the stamps
// and the revision tell; the length is no part of the key. The left end can't be a tip, because
// MakeCoefficients reads vectors there.
const EdgeFunction& FunctionOf(const Phylo_Edge& b, Phylo_Tree& tree) {
  if (b.left->is_tip) InternalError();
  EdgeFunction& function = tree.edgeFunction;
  const std::array<std::uint64_t, 2> sides{LeftSide(b).stamp, RghtSide(b).stamp};
  if (function.sides != sides || function.model != tree.model->revision) {
    for (Phylo_Node* const end : {b.left, b.rght}) {
      // A pass for one side has left this one as it was under another model.
      if (!end->is_tip && SideAt(b, end).inputs.model != tree.model->revision) InternalError();
    }
    MakeCoefficients(b, tree, function);
    MakeScales(b, tree, function);
    // The key is written after both parts are made, so it describes what the function now
    // contains.
    function.sides = sides;
    function.model = tree.model->revision;
  }
  return function;
}

// What the coefficients of a class are multiplied with at the length of the edge, and the
// derivatives of that by the length.
struct Growth {
  Growth(const Phylo_Edge& b, const Subst_Model& model) {
    const int count = model.n_states * model.n_rate_classes;
    values.resize(3 * count);
    for (int i = 0; i < count; ++i) {
      const double rate = model.gamma_rates[i / model.n_states];
      const double slope = model.eigen.eigenvalues[i % model.n_states] * rate;
      const double length = b.zero_len ? 0.0 : LengthAtRate(b.len, rate);
      // Coefficient 0 is the likelihood at length zero, and the others add the change from there.
      // expm1 keeps that change for short edges: for -1e-20 it gives -1e-20, where exp(x) - 1
      // would give 0.
      const double change = std::expm1(model.eigen.eigenvalues[i % model.n_states] * length);
      values[i] = i % model.n_states == 0 ? 1.0 : change;
      // The derivatives need the full exponential, so the 1 is added back. Eigenvalue 0 has to be
      // zero: then its terms vanish here, and it doesn't matter that coefficient 0 isn't a product
      // like the rest.
      values[count + i] = slope * (1.0 + change);
      values[2 * count + i] = slope * slope * (1.0 + change);
    }
  }
  std::vector<double> values;
};

// Calls `evaluate` with the edge function at the present length.
template <class Evaluate>
auto EvaluateEdge(Phylo_Edge* b, Phylo_Tree& tree, const Evaluate& evaluate) {
  const Subst_Model& model = *tree.model;
  ++tree.n_edge_lk_calls;
  // The length is limited in the edge itself, so the caller finds the one that was really used.
  b->len = std::clamp(b->len, kMinLength, kMaxLength);
  const EdgeFunction& function = FunctionOf(*b, tree);
  Growth growth(*b, model);
  const double variable = model.invar ? 1.0 - model.pinvar : 1.0;
  const std::size_t count = growth.values.size() / 3;
  for (std::size_t i = 0; i < growth.values.size(); ++i) {
    // Weights the classes by their probability and by the share of variable sites, in the values
    // and both derivatives alike. With 4 states and 2 classes, element 13 is in the first
    // derivative: 13 % 8 / 4 = 1 is its class.
    growth.values[i] *= variable * model.gamma_probs[i % count / model.n_states];
  }
  return evaluate(
      CountsOf(tree),
      EdgeEvaluation{function.coefficients.data(), growth.values.data(), function.scale.data(),
                     model.invar ? function.factor.data() : nullptr, function.invariantFreqs.data(),
                     model.pinvar, tree.weights.data()},
      tree.log_site_lk.data());
}

void SetLikelihood(double lnL, Phylo_Tree& tree) {
  tree.c_lnL = lnL;
  if (!std::isfinite(lnL)) Warn_And_Exit("\n. Err: the likelihood of a site is no number\n");
}

}  // namespace

double Lk_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree) {
  SetLikelihood(EvaluateEdge(b, tree, EvaluateSites), tree);
  return tree.c_lnL;
}

EdgeSlope SlopeAtGivenEdge(Phylo_Edge* b, Phylo_Tree& tree) {
  const EdgeSlope slope = EvaluateEdge(b, tree, EvaluateSlope);
  SetLikelihood(slope.lnL, tree);
  return slope;
}

// Renews the vectors at both ends before evaluating, whereas Lk_At_Given_Edge takes them as they
// are.
double Update_Lk_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree) {
  for (Phylo_Node* const end : {b->left, b->rght}) {
    if (!end->is_tip) Update_P_Lk(tree, b, end);
  }
  return Lk_At_Given_Edge(b, tree);
}

// The model comes first, since the vectors depend on it and FunctionOf refuses those of another
// revision. The first traversal is enough for the edge at `start`; kBothSides adds the second one,
// in the other direction, for use at other edges.
void Lk(Phylo_Tree& tree, Sides sides) {
  ++tree.n_lk_calls;
  Set_Model_Parameters(*tree.model);
  Phylo_Node* const start = &tree.nodes[0];
  Post_Order_Lk(start, start->v[0], tree);
  if (sides == kBothSides) Pre_Order_Lk(start, start->v[0], tree);
  Lk_At_Given_Edge(start->b[0], tree);
}

double Return_Lk(Phylo_Tree& tree, Sides sides) {
  Lk(tree, sides);
  return tree.c_lnL;
}

double Return_Abs_Lk(Phylo_Tree& tree) { return std::abs(Return_Lk(tree)); }

// Evaluates the whole edge to return one pattern, so `c_lnL` and the other logarithms change as
// well.
double Lk_Core(Phylo_Edge* b, int pattern, Phylo_Tree& tree) {
  Lk_At_Given_Edge(b, tree);
  return tree.log_site_lk[pattern];
}

void FillSiteLkPerClass(Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  const Phylo_Edge& b = *tree.nodes[0].b[0];
  const int n = model.n_states;
  // Taken without class probabilities and without the share of variable sites, so each value is
  // the likelihood given its class.
  const std::vector<double> growth = Growth(b, model).values;
  const EdgeFunction& function = FunctionOf(b, tree);
  tree.site_lk_per_class.assign(model.n_rate_classes, std::vector<double>(tree.n_patterns));
  for (int c = 0; c < model.n_rate_classes; ++c) {
    for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
      const std::size_t block = (static_cast<std::size_t>(pattern) * model.n_rate_classes + c) * n;
      double value = 0.0;
      for (int k = 0; k < n; ++k) value += function.coefficients[block + k] * growth[c * n + k];
      tree.site_lk_per_class[c][pattern] =
          std::log(std::max(value, 1e-300)) + LeftSide(b).scale[pattern];
    }
  }
}

// The highest log-likelihood without a tree, where each pattern has its own frequency as
// probability. Weights 2, 1 and 1 over 4 sites give 2 * log(2) - 4 * log(4), about -4.16.
void Unconstraint_Lk(Phylo_Tree& tree) {
  const double sites = tree.data->init_len;
  tree.unconstrained_lnL = -sites * std::log(sites);
  for (const int weight : tree.data->wght) {
    // A weight of 0 has to be left out, as 0 times the logarithm of 0 is NaN.
    if (weight > 0) tree.unconstrained_lnL += weight * std::log(static_cast<double>(weight));
  }
}

}  // namespace sorrel
