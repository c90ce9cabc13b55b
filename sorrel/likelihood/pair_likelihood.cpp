/*
 * Finds the distance at which the observed pairs of states are most likely. For a whole alignment,
 * characters become states once, each pair of sequences is reduced to a table of counts, and a
 * one-dimensional search moves the distance from a quick first estimate to the maximum. Each
 * evaluation overwrites the matrices inside the model that it is given, so two searches must not
 * share a model at the same time.
 */
#include "sorrel/likelihood/pair_likelihood.hpp"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "common/simd/log.hpp"
#include "common/simd/pack.hpp"
#include "sorrel/alignment/character_states.hpp"
#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/numerics/line_search.hpp"

namespace sorrel {
namespace {

constexpr double kMaxDistance = 2.0;

// The sum of F times the logarithm of P; their size is a multiple of 4.
SIMD_CLONES double WeightedLogs(const double* F, const double* P, std::size_t size) {
  using Four = common::simd::Pack<double, 4>;
  double sum = 0.0;
  // With 4 states a class has 16 entries, with 20 states 400, so no remainder is left.
  for (std::size_t i = 0; i < size; i += 4) {
    const Four terms = Log(Four::Load(P + i)) * Four::Load(F + i);
    for (int lane = 0; lane < 4; ++lane) sum += terms[lane];
  }
  return sum;
}

// The states of each sequence; -1 where a character names none.
std::vector<std::vector<int>> StatesOf(const Compressed_Align& data, Alphabet_Code alphabet) {
  std::vector<std::vector<int>> states;
  for (const Seq_Record& sequence : data.seqs) {
    std::vector<int>& own = states.emplace_back();
    for (const char character : sequence.state) {
      own.push_back(Is_Ambigu(character, alphabet) ? -1 : Assign_State(character, alphabet));
    }
  }
  return states;
}

// Counts the pairs of states in two sequences. False when there are none.
bool CountPairs(const std::vector<int>& first, const std::vector<int>& second,
                const std::vector<int>& weights, int n, std::span<double> F) {
  // The caller reuses one table for all pairs, so the counts of the previous pair have to go
  // first.
  std::ranges::fill(F, 0.0);
  bool any = false;
  for (std::size_t pattern = 0; pattern < weights.size(); ++pattern) {
    if (first[pattern] < 0 || second[pattern] < 0) continue;
    // The first sequence gives the row: with n = 4, states 1 and 2 are counted at 1 * 4 + 2 = 6.
    // The check above keeps -1 out of this index.
    F[first[pattern] * n + second[pattern]] += weights[pattern];
    any = true;
  }
  return any;
}

}  // namespace

// Class `c` takes the block that starts at c * size, in `F` as in `pair_pmat`, which must already
// have room for all classes.
double Lk_Dist(std::span<const double> F, double distance, Subst_Model& model) {
  const std::size_t size = static_cast<std::size_t>(model.n_states) * model.n_states;
  const std::span<double> matrices(model.pair_pmat);
  for (int c = 0; c < model.n_rate_classes; ++c) {
    PMat(LengthAtRate(distance, model.gamma_rates[c]), model, matrices.subspan(c * size, size));
  }
  return WeightedLogs(F.data(), model.pair_pmat.data(), size * model.n_rate_classes);
}

double Opt_Dist_F(double& distance, std::span<const double> F, Subst_Model& model) {
  constexpr int kMaxTrials = 1000;
  const double tolerance = model.optim.min_diff_lk_local;
  double last = 0.0;
  double lastTrial = 0.0;
  bool settled = false;
  const auto objective = [&](double trial) {
    const double lnL = Lk_Dist(F, trial, model);
    const double change = std::abs(lnL - std::exchange(last, lnL));
    // Two trials in a row must be close both in length and in log-likelihood. The length test
    // comes first so that `lastTrial` is renewed at each trial, whatever the change in likelihood.
    settled = AreCloseLengths(trial, std::exchange(lastTrial, trial)) && change < tolerance;
    return -lnL;
  };
  const double start = std::clamp(distance, kMinLength, kMaxLength);
  BrentSearch search(BracketWithin(kMinLength, start, kMaxLength, objective), 1e-10);
  // Finding the bracket has already called the objective and may have left this true, which would
  // end the search before its first step.
  settled = false;
  for (int trial = 0; trial < kMaxTrials && !settled && !search.Settled(); ++trial) {
    const double u = std::max(search.NextTrial(), kMinLength);
    search.Add(u, objective(u));
  }
  // The best point seen, which need not be the last one tried.
  distance = search.Best();
  return -search.BestValue();
}

std::unique_ptr<Dist_Matrix> ML_Dist(const Compressed_Align& data, const Subst_Model& model) {
  // A copy, because the search writes into its model and the caller's is constant. With one class
  // at rate 1 the count table needs a single matrix.
  Subst_Model oneClass = model;
  oneClass.n_rate_classes = 1;
  oneClass.gamma_rates = oneClass.gamma_probs = {1.0};
  std::unique_ptr<Dist_Matrix> matrix =
      model.alphabet == kAminoAcids ? JC69_Dist(data, model) : K80_dist(data, 2000.0);
  matrix->P.clear();  // the start needed them
  matrix->Q.clear();
  const std::vector<std::vector<int>> states = StatesOf(data, model.alphabet);
  std::vector<double> F(model.n_states * model.n_states);
  for (int i = 0; i < data.n_taxa; ++i) {
    for (int j = i + 1; j < data.n_taxa; ++j) {
      double distance = matrix->dist[i][j];
      if (CountPairs(states[i], states[j], data.wght, model.n_states, F)) {
        // A first estimate at the cap or below zero is no useful start, so the search begins at
        // 0.1 instead.
        if (distance == kMaxDistance || distance < 0.0) distance = 0.1;
        Opt_Dist_F(distance, F, oneClass);
        distance = std::min(distance, kMaxDistance);
      } else {
        // With no counts each distance would score the same, so there is nothing to search for.
        distance = -1.0;
      }
      matrix->dist[i][j] = matrix->dist[j][i] = distance;
    }
  }
  return matrix;
}

}  // namespace sorrel
