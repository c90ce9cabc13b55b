#include "sorrel/likelihood/expected_history.hpp"

#include <cmath>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/likelihood/site_kernels.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/models/transition_matrices.hpp"

namespace sorrel {
namespace {

std::vector<double> StatesByCode(const Subst_Model& model) {
  std::vector<double> states;
  for (int code = 0; code < CountCodes(model.alphabet); ++code) {
    for (int state = 0; state < model.n_states; ++state) {
      states.push_back(StatesOfCode(code, model.alphabet) >> state & 1);
    }
  }
  return states;
}

}  // namespace

ExpectedHistory::ExpectedHistory(Phylo_Tree& tree)
    : tree_(tree), innerStates_(tree.model->n_states), invariableStates_(tree.model->n_states) {
  const Subst_Model& model = *tree.model;
  std::vector<double> siteWeights;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    const double weight = tree.weights[pattern];
    const int state = model.invar ? tree.data->invar[pattern] : -1;
    const double share =
        state < 0 ? 0.0 : model.pinvar * model.freqs[state] / std::exp(tree.log_site_lk[pattern]);
    if (state >= 0) invariableStates_[state] += weight * share;
    variableSites_ += weight * (1.0 - share);
    siteWeights.push_back(weight);
  }
  for (const Phylo_Edge& edge : tree.edges) CountStates(edge, siteWeights);
}

void ExpectedHistory::CountStates(const Phylo_Edge& edge, const std::vector<double>& siteWeights) {
  const Subst_Model& model = *tree_.model;
  const SiteCounts counts{model.n_states, tree_.n_patterns, model.n_rate_classes};
  const int n = model.n_states;
  const bool isTip = edge.rght->is_tip;
  const std::vector<double> tipStates = isTip ? StatesByCode(model) : std::vector<double>();
  std::vector<double> factors;
  for (int pattern = 0; pattern < tree_.n_patterns; ++pattern) {
    const double scale =
        LeftSide(edge).scale[pattern] + (isTip ? 0.0 : RghtSide(edge).scale[pattern]);
    factors.push_back(siteWeights[pattern] * std::exp(scale - tree_.log_site_lk[pattern]));
  }
  std::vector<double>& changes = changes_.emplace_back(n * n * model.n_rate_classes);
  SumPairs(counts,
           {LeftSide(edge).plk.data(), isTip ? nullptr : RghtSide(edge).plk.data(),
            edge.rght->tipCodes.data(), tipStates.data(), factors.data()},
           changes.data());
  std::vector<double> matrix(n * n);
  for (int c = 0; c < model.n_rate_classes; ++c) {
    const double share = model.gamma_probs[c] * (model.invar ? 1.0 - model.pinvar : 1.0);
    PMat(edge.zero_len ? 0.0 : LengthAtRate(edge.len, model.gamma_rates[c]), model, matrix);
    for (int i = 0; i < n * n; ++i) {
      double& change = changes[c * n * n + i];
      change *= share * model.freqs[i / n] * matrix[i];
      // Each inner node is met from three edges.
      innerStates_[i / n] += change / 3.0;
      if (!isTip) innerStates_[i % n] += change / 3.0;
    }
  }
}

double ExpectedHistory::LnLOfEdge(const Phylo_Edge& edge) const {
  const Subst_Model& model = *tree_.model;
  const int size = model.n_states * model.n_states;
  std::vector<double> matrix(size);
  double sum = 0.0;
  for (int c = 0; c < model.n_rate_classes; ++c) {
    PMat(edge.zero_len ? 0.0 : LengthAtRate(edge.len, model.gamma_rates[c]), model, matrix);
    const double* const changes = &changes_[edge.num][c * size];
    for (int i = 0; i < size; ++i) {
      if (changes[i] > 0.0) {
        sum += changes[i] * std::log(model.freqs[i / model.n_states] * matrix[i]);
      }
    }
  }
  return sum;
}

double ExpectedHistory::LnL() const {
  Subst_Model& model = *tree_.model;
  Set_Model_Parameters(model);
  double sum = 0.0;
  for (const Phylo_Edge& edge : tree_.edges) sum += LnLOfEdge(edge);
  for (int state = 0; state < model.n_states; ++state) {
    // Every edge at a node has counted the frequency of its state, but it counts once.
    sum -= 2.0 * innerStates_[state] * std::log(model.freqs[state]);
    if (model.invar) sum += invariableStates_[state] * std::log(model.pinvar * model.freqs[state]);
  }
  return model.invar ? sum + variableSites_ * std::log(1.0 - model.pinvar) : sum;
}

}  // namespace sorrel
