/*
 * Prices the places where a subtree can be regrafted by the parsimony changes that they need, and
 * draws one of them. The constructor fills the divisions' shared parsimony sets for the tree
 * without the subtree and for the subtree itself, Of joins the two at one place, and DrawPlace
 * turns costs into probabilities. The sets have to stay as they are until the last call of Of.
 */
#include "kestrel/moves/regraft_costs.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// -ln of the probability of one change on a branch of length 0.05 when all changes are equally
// frequent.
KesFlt CostOfChange(const ModelInfo& info, const ChainState& state) {
  // For four states at rate 1: exp(-4/3 * 0.05) = 0.9355, so the cost is -ln(0.0645 / 4) = 4.13.
  const KesFlt states = info.dataType == STANDARD ? 2.0 : info.numStates;
  const KesFlt rate = info.rateMult == nullptr ? 1.0 : GetRate(info, state);
  return -std::log((1.0 - std::exp(states / (1.0 - states) * 0.05 * rate)) / states);
}

// Whole numbers will do to compare places.
BinaryWeights Reweight(const std::vector<KesFlt>& weights, KesFlt probability, Seed& seed) {
  std::vector<int> changed;
  for (const KesFlt weight : weights) {
    const int sites = static_cast<int>(weight);
    int& count = changed.emplace_back(sites);
    for (int site = 0; site < sites; ++site) {
      const KesFlt u = RandomNumber(seed);
      if (u < probability) --count;
      if (u > 1.0 - probability) ++count;
    }
  }
  return BinaryWeights(changed);
}

void FindFinalSets(const BinaryTree& tree) {
  const TreeNode* top = tree.root->left;
  GetParsDP(tree, top);
  if (!tree.isRooted) return GetParsFP(tree, top);
  // Nothing is above the real root: its sets are final.
  for (const TreeNode* child : {top->left, top->right}) {
    // When the joint was the top node, its sibling stands there now and may be a tip without
    // children.
    if (child != nullptr) GetParsFP(tree, child);
  }
}

// ln of the sum of exp(-cost).
KesFlt LnSum(const std::vector<KesFlt>& costs) {
  // Taking out the smallest cost keeps the largest term at 1: costs of 1000 and 1001 would vanish
  // in exp, but leave 1 + 0.368 here. The list must not be empty.
  const KesFlt smallest = *std::ranges::min_element(costs);
  KesFlt sum = 0.0;
  for (const KesFlt cost : costs) sum += std::exp(smallest - cost);
  return std::log(sum) - smallest;
}

}  // namespace

RegraftCosts::RegraftCosts(BinaryTree& tree, const TreeNode& subtree, const ParsimonyWarp& warp,
                           Try& attempt)
    : subtree_(subtree) {
  TreeNode& joint = *subtree.anc;
  TreeNode& sibling = Sibling(subtree);
  LinkTo(joint) = &sibling;
  sibling.anc = joint.anc;
  FindFinalSets(tree);
  // LinkTo goes by the ancestor, so this link is restored before sibling.anc changes. The joint
  // kept its own links all along.
  LinkTo(sibling) = &joint;
  sibling.anc = &joint;
  GetParsDP(tree, &subtree);
  for (const int division : tree.divisions) {
    const std::vector<KesFlt>& weights =
        GetParsSets(division).characters.Weights(attempt.weightRow);
    // The weights are drawn once for each division, so that all places are judged by the same
    // ones.
    divisions_.push_back({division, warp.warp * CostOfChange(modelSettings[division], attempt.now),
                          Reweight(weights, warp.reweighting, attempt.seed)});
  }
}

KesFlt RegraftCosts::Of(const TreeNode& node) const {
  // The sets were made without the joint, so the sibling's branch reaches up to the node above it.
  const TreeNode& upper = node.anc == subtree_.anc ? *node.anc->anc : *node.anc;
  KesFlt cost = 0.0;
  for (const auto& [number, costOfChange, weights] : divisions_) {
    const auto& [characters, nodes] = GetParsSets(number);
    const std::int64_t changes = characters.ChangesToJoin(nodes[subtree_.index], nodes[upper.index],
                                                          nodes[node.index], weights);
    cost += costOfChange * static_cast<KesFlt>(changes);
  }
  return cost;
}

int DrawPlace(std::vector<KesFlt> costs, KesFlt presentCost, Try& attempt) {
  const KesFlt lnSum = LnSum(costs);
  const int last = static_cast<int>(costs.size()) - 1;
  KesFlt u = RandomNumber(attempt.seed);
  int place = 0;
  while (place < last && (u -= std::exp(-costs[place] - lnSum)) > 0.0) ++place;
  // Costs of 0 and ln 3 have chances of 3/4 and 1/4. If the second is drawn and the present place
  // costs 0, the way back picks one of two equal places: the ratio grows by ln 4 - ln 2 = ln 2.
  attempt.lnProposalRatio += costs[place] + lnSum;
  std::swap(costs[place], presentCost);
  attempt.lnProposalRatio -= costs[place] + LnSum(costs);
  return place;
}

}  // namespace kestrel
