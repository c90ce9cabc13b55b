/*
 * Estimates, for each rate class, how often each pair of states stands at the two ends of an edge.
 * CountStatePairs renews the edge's matrices, lays out priors and tip vectors as flat arrays and
 * hands everything to a kernel with a fixed number of states. The kernel goes over the classes of
 * a pattern twice: first for the pattern's likelihood, then to add the products of the two sides
 * divided by it. Transition probabilities and priors are the same for all patterns, so they are
 * multiplied in once at the end.
 */
#include "sorrel/toolbox/likelihood/pair_counts.hpp"

#include <array>
#include <vector>

#include "common/simd/pack.hpp"
#include "sorrel/alignment/character_states.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"

namespace sorrel {
namespace {

using Four = common::simd::Pack<double, 4>;

// Only borrows its arrays, so the vectors behind them must outlive the kernel's call. `codes` and
// `tipVectors` are read only when `rght` is null.
struct PairSource {
  int patterns;
  int classes;
  const double* weights;
  const double* left;
  const double* rght;         // vectors, or null for a tip
  const std::uint8_t* codes;  // of the tip
  const double* tipVectors;   // code, state: 1 where the code allows the state
  const double* columns;      // `pmatColumns` of the edge
  const double* priors;       // class, state: class probability times frequency
};

// The probabilities of the right side for each state at the left end.
template <int States>
SIMD_INLINE void Transport(const PairSource& source, int pattern, int c, const double* rght,
                           std::array<Four, States / 4>& sum) {
  if (source.rght == nullptr) {
    // A tip needs no product, as its columns are stored by code, class and state. With 4 states
    // and 2 classes, code 3 in class 1 starts at (3 * 2 + 1) * 4 = 28.
    const double* const column =
        source.columns + (source.codes[pattern] * source.classes + c) * States;
    for (int i = 0; i < States / 4; ++i) sum[i] = Four::Load(column + 4 * i);
    return;
  }
  // The matrix is stored by columns, so each right state adds its scaled column to four left
  // states at a time.
  const double* const columns = source.columns + c * States * States;
  for (int i = 0; i < States / 4; ++i) sum[i] = Four(0.0);
  for (int y = 0; y < States; ++y) {
    const Four element(rght[y]);
    for (int i = 0; i < States / 4; ++i) {
      sum[i] += Four::Load(columns + y * States + 4 * i) * element;
    }
  }
}

// Adds up, over the patterns, the products of the two sides' vectors; each pattern counts by its
// weight and relative to its own likelihood.
template <int States>
SIMD_INLINE void AddProducts(const PairSource& source, double* products) {
  for (int pattern = 0; pattern < source.patterns; ++pattern) {
    const std::size_t block = static_cast<std::size_t>(pattern) * source.classes * States;
    const double* const left = source.left + block;
    const double* const rght = source.rght == nullptr
                                   ? source.tipVectors + source.codes[pattern] * States
                                   : source.rght + block;
    // A tip has one vector for all classes, and the step 0 keeps the pointer on it.
    const int rghtStep = source.rght == nullptr ? 0 : States;
    Four likelihood(0.0);
    for (int c = 0; c < source.classes; ++c) {
      std::array<Four, States / 4> sum;
      Transport<States>(source, pattern, c, rght + c * rghtStep, sum);
      for (int i = 0; i < States / 4; ++i) {
        likelihood += sum[i] * Four::Load(left + c * States + 4 * i) *
                      Four::Load(source.priors + c * States + 4 * i);
      }
    }
    const double total = Sum(likelihood);
    // Written as a negation so that NaN is skipped too. The pattern then adds nothing to the
    // counts.
    if (!(total > 0.0)) continue;  // the two sides have no state in common
    // Makes the pattern's final counts add up to its weight over all classes and pairs. A factor
    // common to a whole block of either side cancels out here.
    const double share = source.weights[pattern] / total;
    for (int c = 0; c < source.classes; ++c) {
      for (int x = 0; x < States; ++x) {
        const Four factor(share * left[c * States + x]);
        double* const row = products + (c * States + x) * States;
        for (int i = 0; i < States / 4; ++i) {
          (Four::Load(row + 4 * i) + factor * Four::Load(rght + c * rghtStep + 4 * i))
              .Store(row + 4 * i);
        }
      }
    }
  }
}

SIMD_CLONES void AddNucleotideProducts(const PairSource& source, double* products) {
  AddProducts<4>(source, products);
}
SIMD_CLONES void AddAminoAcidProducts(const PairSource& source, double* products) {
  AddProducts<20>(source, products);
}

}  // namespace

std::vector<double> CountStatePairs(Phylo_Edge* edge, Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  const int n = model.n_states;
  // Must come first, because both `pmatColumns` and `pmat` are read below.
  Update_PMat_At_Given_Edge(edge, tree);
  std::vector<double> priors;
  for (const double probability : model.gamma_probs) {
    for (const double frequency : model.freqs) priors.push_back(probability * frequency);
  }
  std::vector<double> tipVectors;
  for (int code = 0; code < CountCodes(model.alphabet); ++code) {
    for (int state = 0; state < n; ++state) {
      // The shift binds tighter than the `&`: a code with the mask 5 gives 1, 0, 1, 0 for four
      // states.
      tipVectors.push_back(StatesOfCode(code, model.alphabet) >> state & 1);
    }
  }
  const bool isTip = edge->rght->is_tip;
  std::vector<double> counts(model.n_rate_classes * n * n);
  (n == 4 ? AddNucleotideProducts : AddAminoAcidProducts)(
      {tree.n_patterns, model.n_rate_classes, tree.weights.data(), LeftSide(*edge).plk.data(),
       isTip ? nullptr : RghtSide(*edge).plk.data(), edge->rght->tipCodes.data(), tipVectors.data(),
       edge->pmatColumns.data(), priors.data()},
      counts.data());
  // Dividing by n drops the right state from the index. With n = 4, cell 27 is class 1, left state
  // 2, right state 3, and its prior is 27 / 4 = 6 = 1 * 4 + 2.
  for (std::size_t i = 0; i < counts.size(); ++i) counts[i] *= edge->pmat[i] * priors[i / n];
  return counts;
}

}  // namespace sorrel
