/*
 * Computes the log-likelihood of a tree straight from the definitions, as a reference for the fast
 * code. TextbookLikelihood builds the rate matrix once, then one probability matrix for each edge
 * and rate class, and Prune recurses from tip 0 through the whole tree for each pattern. The
 * classes are summed, invariable sites are mixed in, and the logarithms are weighted by pattern
 * counts. Nothing is cached or rescaled, so it suits small trees only.
 */
#include "sorrel/testing/textbook.hpp"

#include <array>
#include <cmath>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/models/protein_tables.hpp"

namespace sorrel {
namespace {

// In the order AC AG AT CG CT GT.
std::array<double, 6> NucleotideExchangeabilities(const Subst_Model& model) {
  const double kappa = model.kappa;
  const std::array<double, 6>& rates = model.gtr_rates_unscaled;
  // The frequencies are in the order A C G T, so 0 and 2 are A and G.
  const double purines = model.freqs[0] + model.freqs[2];
  switch (model.model_code) {
    case kK80:
    case kHKY85:
      return {1, kappa, 1, 1, kappa, 1};
    case kTN93:  // kappa is the mean of the two ratios, lambda their quotient
      // With kappa 4 and lambda 3, AG gets 4 * 2 * 3 / 4 = 6 and CT gets 4 * 2 / 4 = 2; their mean
      // is 4 and their quotient 3.
      return {
          1, kappa * 2 * model.lambda / (model.lambda + 1), 1, 1, kappa * 2 / (model.lambda + 1),
          1};
    case kF84: {  // both kinds of transition have an excess that depends on the frequencies
      // With kappa 4 and purines 0.5 the excess is 3 / 2 = 1.5, and both transitions get 1 + 1.5 /
      // 0.5 = 4, the same as in HKY85.
      const double excess = (kappa - 1) / (0.5 / purines + 0.5 / (1 - purines));
      return {1, 1 + excess / purines, 1, 1, 1 + excess / (1 - purines), 1};
    }
    case kGTR:
      return rates;
    case kCustom: {
      std::array<double, 6> shared{};
      // A map of 0 1 0 0 2 0 gives AG rates[1], CT rates[2] and the other four rates[0].
      for (int k = 0; k < 6; ++k) shared[k] = rates[model.rate_map[k]];
      return shared;
    }
    default:
      return {1, 1, 1, 1, 1, 1};
  }
}

// Which states the tip allows.
std::vector<double> TipVector(const Phylo_Tree& tree, const Phylo_Node& tip, int pattern) {
  const Alphabet_Code alphabet = tree.model->alphabet;
  const int code = Assign_State_With_Ambiguity(tree.data->seqs[tip.num].state[pattern], alphabet);
  std::vector<double> vector;
  for (int state = 0; state < tree.model->n_states; ++state) {
    // The shift binds tighter than the mask, so this takes the bit of the state. A mask of 5 gives
    // 1, 0, 1, 0 for four states.
    vector.push_back(StatesOfCode(code, alphabet) >> state & 1);
  }
  return vector;
}

// The probability of the tips behind `d`, seen from `a`, for each state at `a`.
std::vector<double> Prune(const Phylo_Tree& tree, const Phylo_Node* a, const Phylo_Node* d,
                          int pattern, const std::vector<Matrix>& probabilities) {
  std::vector<double> below(tree.model->n_states, 1.0);
  // Stays 0 for a tip, whose only edge is in slot 0.
  int slotOfA = 0;
  if (d->is_tip) {
    below = TipVector(tree, *d, pattern);
  } else {
    for (int slot = 0; slot < 3; ++slot) {
      if (d->v[slot] == a) {
        slotOfA = slot;
        continue;
      }
      const std::vector<double> child = Prune(tree, d, d->v[slot], pattern, probabilities);
      // Given the state at `d`, the subtrees are independent, so their probabilities multiply.
      for (std::size_t x = 0; x < below.size(); ++x) below[x] *= child[x];
    }
  }
  // Matrices are found by edge number, which must therefore equal the position in tree.edges.
  const Matrix& p = probabilities[d->b[slotOfA]->num];
  std::vector<double> above(below.size());
  for (std::size_t x = 0; x < below.size(); ++x) {
    for (std::size_t y = 0; y < below.size(); ++y) above[x] += p[x][y] * below[y];
  }
  return above;
}

// The probability of the pattern at an invariable site.
double InvariableShare(const Phylo_Tree& tree, int pattern) {
  std::vector<double> shared(tree.model->n_states, 1.0);
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    const std::vector<double> allowed = TipVector(tree, tree.nodes[tip], pattern);
    // A state survives only if each tip allows it. Tips with A or G, and G alone, leave the
    // frequency of G; tips with A and C leave 0.
    for (std::size_t x = 0; x < shared.size(); ++x) shared[x] *= allowed[x];
  }
  double share = 0.0;
  for (std::size_t x = 0; x < shared.size(); ++x) share += shared[x] * tree.model->freqs[x];
  return share;
}

}  // namespace

Matrix TextbookRates(const Subst_Model& model) {
  const int n = model.n_states;
  std::vector<double> exchangeabilities(n * n);
  if (n == 20) {
    std::vector<double> pi(20);
    // Only the exchangeabilities are used; the frequencies come from the model below.
    Init_Qmat(model.model_code, exchangeabilities, pi);
  } else {
    int k = 0;
    for (int i = 0; i < n; ++i) {
      // Counting pairs with i < j visits them in the order AC AG AT CG CT GT, which matches k.
      for (int j = i + 1; j < n; ++j, ++k) {
        exchangeabilities[i * n + j] = exchangeabilities[j * n + i] =
            NucleotideExchangeabilities(model)[k];
      }
    }
  }
  Matrix q(n, std::vector<double>(n));
  double mean = 0.0;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      if (i == j) continue;
      q[i][j] = exchangeabilities[i * n + j] * model.freqs[j];
      // Makes each row sum to 0, as a rate matrix needs.
      q[i][i] -= q[i][j];
    }
    mean -= model.freqs[i] * q[i][i];
  }
  // After this an edge of length 1 means one expected substitution per site.
  for (auto& row : q) {
    for (double& rate : row) rate /= mean;
  }
  return q;
}

// The power series, after halving t until it is small.
double TextbookLikelihood(const Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  const Matrix q = TextbookRates(model);
  std::vector<double> likelihoods(tree.data->n_patterns);
  for (int c = 0; c < model.n_rate_classes; ++c) {
    std::vector<Matrix> probabilities;
    for (const Phylo_Edge& edge : tree.edges) {
      probabilities.push_back(TextbookExponential(q, edge.len * model.gamma_rates[c]));
    }
    // The root is a tip with a single neighbour, so its own states enter in the sum below rather
    // than through Prune.
    const Phylo_Node& root = tree.nodes[0];
    for (int pattern = 0; pattern < tree.data->n_patterns; ++pattern) {
      const std::vector<double> rest = Prune(tree, &root, root.v[0], pattern, probabilities);
      const std::vector<double> tip = TipVector(tree, root, pattern);
      for (std::size_t x = 0; x < tip.size(); ++x) {
        likelihoods[pattern] += model.gamma_probs[c] * model.freqs[x] * tip[x] * rest[x];
      }
    }
  }
  double sum = 0.0;
  for (int pattern = 0; pattern < tree.data->n_patterns; ++pattern) {
    double likelihood = likelihoods[pattern];
    if (model.invar) {
      // Lengths are taken as they stand, so a caller with invariable sites must already have
      // converted them to those of the variable sites.
      likelihood =
          (1.0 - model.pinvar) * likelihood + model.pinvar * InvariableShare(tree, pattern);
    }
    sum += tree.data->wght[pattern] * std::log(likelihood);
  }
  return sum;
}

}  // namespace sorrel
