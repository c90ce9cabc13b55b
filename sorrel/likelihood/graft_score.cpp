/*
 * Scores the tree for different places of one node without going through the moved subtree again.
 * The constructor carries the subtree across its edge and multiplies in the frequencies and class
 * probabilities; evaluation then joins that stored result with whatever lies behind the node's
 * other two slots at that moment. The stored part is not refreshed, so a change to the subtree,
 * its edge or the model needs a new object.
 */
#include "sorrel/likelihood/graft_score.hpp"

#include <cmath>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/site_kernels.hpp"

namespace sorrel {

GraftScore::GraftScore(Phylo_Node* node, int slot, Phylo_Tree& tree)
    : tree_(tree),
      node_(node),
      slot_(slot),
      subtree_(static_cast<std::size_t>(tree.n_patterns) * tree.model->n_rate_classes *
               tree.model->n_states),
      subtreeScale_(tree.n_patterns),
      values_(PaddedCount(tree.n_patterns), 1.0),
      scale_(PaddedCount(tree.n_patterns)) {
  const Subst_Model& model = *tree.model;
  std::vector<double> weights;
  for (const double probability : model.gamma_probs) {
    // Class by class, with the states inside: with 4 states, state 1 of class 2 is at 2 * 4 + 1 =
    // 9.
    for (const double frequency : model.freqs) weights.push_back(probability * frequency);
  }
  // A tip with the same character everywhere brings the weights in.
  const std::vector<std::uint8_t> codes(tree.n_patterns);
  // Code 0 at each pattern selects the first block of the table, the one block that `weights` has.
  UpdateSites({model.n_states, tree.n_patterns, model.n_rate_classes},
              SourceBehind(*node, slot, tree), {codes.data(), nullptr, nullptr, weights.data()},
              subtree_.data(), subtreeScale_.data());
}

double GraftScore::Evaluate() {
  const Subst_Model& model = *tree_.model;
  // The two slots other than `slot_`: 1 and 2 for slot 0, 0 and 2 for slot 1, 0 and 1 for slot 2.
  ReduceSites({model.n_states, tree_.n_patterns, model.n_rate_classes},
              SourceBehind(*node_, slot_ == 0 ? 1 : 0, tree_),
              SourceBehind(*node_, slot_ == 2 ? 1 : 2, tree_), subtree_.data(),
              subtreeScale_.data(), values_.data(), scale_.data());
  if (model.invar) MixInvariableSites();
  return SumLogs(tree_.n_patterns, values_.data(), scale_.data(), tree_.weights.data());
}

void GraftScore::MixInvariableSites() {
  const Subst_Model& model = *tree_.model;
  for (int pattern = 0; pattern < tree_.n_patterns; ++pattern) {
    values_[pattern] *= 1.0 - model.pinvar;
    if (tree_.data->invar[pattern] == 0) continue;
    // The scale is an exponent that the invariable share does not have, so it is multiplied in
    // before the two are added and is zero afterwards.
    values_[pattern] = values_[pattern] * std::exp(scale_[pattern]) +
                       model.pinvar * InvariableShare(*tree_.data, pattern, model.freqs);
    scale_[pattern] = 0.0;
  }
}

}  // namespace sorrel
