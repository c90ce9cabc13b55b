/*
 * Computes the log-likelihood of two sequences joined by a single edge. Lk_Given_Two_Seq renews
 * the class rates, fills `pair_pmat` with one matrix for each class, and sums the weighted
 * logarithms of what PairProbability gives for each pattern. The model serves as working space, so
 * its rates and pair matrices are overwritten by each call.
 */
#include "sorrel/toolbox/likelihood/sequence_pair.hpp"

#include <cmath>
#include <span>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/numerics/gamma_rates.hpp"

namespace sorrel {
namespace {

std::int32_t StatesOf(char character, Alphabet_Code alphabet) {
  return StatesOfCode(Assign_State_With_Ambiguity(character, alphabet), alphabet);
}

// The probability of a site with one of the first states in one sequence and one of the second in
// the other.
double PairProbability(std::int32_t first, std::int32_t second, const Subst_Model& model) {
  const int n = model.n_states;
  double sum = 0.0;
  for (int c = 0; c < model.n_rate_classes; ++c) {
    for (int x = 0; x < n; ++x) {
      for (int y = 0; y < n; ++y) {
        // Bit x of a mask stands for state x. With the masks 5 and 2, only the pairs (0, 1) and
        // (2, 1) count.
        if ((first >> x & second >> y & 1) == 0) continue;
        sum += model.gamma_probs[c] * model.freqs[x] * model.pair_pmat[(c * n + x) * n + y];
      }
    }
  }
  return sum;
}

}  // namespace

double Lk_Given_Two_Seq(const Compressed_Align& data, int i, int j, double distance,
                        Subst_Model& model) {
  DiscreteGamma(model.gamma_probs, model.gamma_rates, model.alpha, model.alpha, model.use_median);
  // Not a clamp: a distance that is too long becomes a very short one as well.
  if (distance < kMinLength || distance > kMaxLength) distance = 1e-4;
  const std::size_t cells = model.n_states * model.n_states;
  for (int c = 0; c < model.n_rate_classes; ++c) {
    PMat(LengthAtRate(distance, model.gamma_rates[c]), model,
         std::span(model.pair_pmat).subspan(c * cells, cells));
  }
  double likelihood = 0.0;
  for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
    // Patterns without weight are passed over before the check below, so they can't end the
    // program.
    if (data.wght[pattern] == 0) continue;
    const char a = data.seqs[i].state[pattern];
    const char b = data.seqs[j].state[pattern];
    const double probability =
        PairProbability(StatesOf(a, model.alphabet), StatesOf(b, model.alphabet), model);
    // The logarithm needs a positive number; the negation also catches NaN.
    if (!(probability > 0.0)) {
      Sorrel_Printf("'%c' '%c'\n", a, b);
      Exit("\n. Err: site lk <= 0\n");
    }
    likelihood += std::log(probability) * data.wght[pattern];
  }
  return likelihood;
}

}  // namespace sorrel
