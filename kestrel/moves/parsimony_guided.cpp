/*
 * Proposes topologies that parsimony favours. Move_ParsSPR cuts one subtree off, weighs the places
 * where it could go by their cost and regrafts it at a drawn one. Move_ParsEraser1 copies a small
 * embedded subtree, redraws its topology and then its branch lengths, and writes it back. Since
 * these draws are not symmetric, each step adds its share to lnProposalRatio, and terms for the
 * former state must be taken before that state is overwritten.
 */
#include "kestrel/moves/parsimony_guided.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/parsimony_start_trees.hpp"
#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/regraft_costs.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/embedded_subtree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// Seven leaves have 945 unrooted topologies and eight have 10395, so a larger value quickly makes
// the exhaustive search expensive.
constexpr int kErasedLeaves = 7;

// Draws a topology for the subtree in place of its own, and adds to the proposal ratio.
void RedrawTopology(BinaryTree& subtree, Try& attempt) {
  ExhaustiveSearchInfo info;
  // Measured before the links are taken apart below, as the ratio needs the length of the old
  // topology.
  const KesFlt formerLength = GetParsimonyLength(subtree);
  info.minLength = formerLength;
  for (TreeNode* node : subtree.allDownPass) {
    if (node != subtree.root) (node->left == nullptr ? info.leaf : info.interior).push_back(node);
  }
  TreeNode& first = *info.interior[0];
  // The root, the first two leaves and one interior node form the only three-leaf tree. The search
  // adds the other leaves from index 2 on.
  Join(first, *info.leaf[0], *info.leaf[1]);
  first.anc = subtree.root;
  subtree.root->left = &first;
  // The first pass sums the weights of all topologies; the second starts again from zero and stops
  // where the sum reaches stopProb. With weights 0.2, 0.5 and 0.3 and a random number of 0.6, it
  // stops at the second topology.
  BuildExhaustiveSearchTree(subtree, 2, info);
  info.stopProb = RandomNumber(attempt.seed) * info.totalProb;
  info.totalProb = 0.0;
  BuildExhaustiveSearchTree(subtree, 2, info);
  GetDownPass(subtree);
  // Both directions draw from the same set of topologies, so the totals cancel and only the
  // difference in length remains.
  attempt.lnProposalRatio += (formerLength - info.curLength) * info.LnWeightOfChange();
}

// Draws the lengths of a subtree's branches. On each, the share of sites that differ between its
// ends has a Beta distribution around the share that changes under parsimony.
class LengthDraws {
 public:
  LengthDraws(const BinaryTree& subtree, int weightRow)
      : changes_(GetParsimonyBrlens(subtree, weightRow)) {
    for (const int division : subtree.divisions) sites_ += modelSettings[division].numDivChars;
    const KesFlt sum = std::accumulate(changes_.begin(), changes_.end(), 0.0);
    // Parsimony leaves it open on which branch some of the changes lie.
    const KesFlt factor = sum > 0.0 ? GetParsimonyLength(subtree) / sum : 0.0;
    // Scales the changes to the parsimony length: with a sum of 20 and a length of 15, 8 changes
    // become 6. The cap keeps the second value in Shapes at 1 or more.
    for (KesFlt& changes : changes_) changes = std::min(changes * factor, sites_);
  }

  // Turns a drawn share of differing sites into a length by the Jukes-Cantor formula: 0.3 gives
  // -0.75 * ln(0.6), about 0.38. A share of 0.75 or more gives an infinite length, so the caller
  // must check the range.
  KesFlt Draw(int branch, Seed& seed) const {
    Shares shares{};
    DirichletRandomVariable(Shapes(branch), shares, seed);
    return -0.75 * std::log(1.0 - std::min(shares[0] / 0.75, 1.0));
  }
  // Inverse of the formula in Draw. The last term is the log of the derivative of the share by the
  // length, which turns a density of shares into one of lengths.
  KesFlt LnDensity(int branch, KesFlt length) const {
    const KesFlt same = std::exp(-length / 0.75);
    const KesFlt share = 0.75 * (1.0 - same);
    return LnProbDirichlet(Shapes(branch), Shares{share, 1.0 - share}) + std::log(same);
  }

 private:
  using Shares = std::array<KesFlt, 2>;  // of sites with and without a difference

  Shares Shapes(int branch) const {
    constexpr KesFlt kConcentration = 0.05;
    return {1.0 + kConcentration * changes_[branch],
            1.0 + kConcentration * (sites_ - changes_[branch])};
  }

  std::vector<KesFlt> changes_;
  KesFlt sites_ = 0.0;
};

KesFlt LnDensityOfLengths(const BinaryTree& subtree, const LengthDraws& draws) {
  KesFlt sum = 0.0;
  // The root comes last in the down pass and has no branch, so it is left out. The index must
  // match the order in which the draws were built.
  for (int i = 0; i + 1 < subtree.nNodes; ++i) {
    sum += draws.LnDensity(i, subtree.allDownPass[i]->length);
  }
  return sum;
}

}  // namespace

void Move_ParsSPR(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  // Every branch can be cut but that of the root tip.
  const TreeNode& subtree = *tree.allDownPass[RandomIndex(tree.nNodes - 2, attempt.seed)];
  const Places places({subtree.anc, &subtree});
  if (places.Count() == 0) {
    attempt.abortMove = YES;
    return;
  }
  const RegraftCosts costs(tree, subtree, {attempt.tuning[0], attempt.tuning[2]}, attempt);
  std::vector<KesFlt> costOfPlaces;
  // Costs are stored in the order of the places, so the drawn index can go straight to PathTo.
  for (int i = 0; i < places.Count(); ++i) costOfPlaces.push_back(costs.Of(*places.LowerNode(i)));
  // The sibling's branch is where the subtree hangs now, so its cost describes the way back.
  const int place = DrawPlace(std::move(costOfPlaces), costs.Of(Sibling(subtree)), attempt);

  TreePath path = places.PathTo(place);
  path.Slide();
  ChangeLength(path.Length(0), attempt);
  ChangeLength(path.SlidingLength(), attempt);
  ChangeLength(path.Length(path.NumBranches() - 1), attempt);
  path.Relink();
  GetDownPass(tree);
}

void Move_ParsEraser1(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  int choicesBefore = 0;
  if (GetRandomEmbeddedSubtree(tree, kErasedLeaves, attempt.seed, choicesBefore) != NO_ERROR) {
    attempt.abortMove = YES;
    return;
  }
  const TreePtr subtree = AllocateFixedTree(kErasedLeaves, NO);
  CopyTreeToSubtree(tree, *subtree);
  // Leaves of the subtree may be interior nodes of the tree, so the parsimony states of the whole
  // tree are needed before any length is computed for the subtree.
  GetParsDP(tree, tree.root->left);
  GetParsimonySubtreeRootstate(tree, NodesByIndex(tree)[subtree->root->left->index]);

  const LengthDraws formerDraws(*subtree, attempt.weightRow);
  // The density of the old lengths belongs to the way back and is added; that of the new ones is
  // subtracted below. Each uses draws built on its own topology, so this must precede
  // RedrawTopology.
  attempt.lnProposalRatio += LnDensityOfLengths(*subtree, formerDraws);
  RedrawTopology(*subtree, attempt);
  const LengthDraws draws(*subtree, attempt.weightRow);
  const BranchRange range = AllowedLengths(*attempt.param.subParams[0]);
  for (int i = 0; i + 1 < subtree->nNodes; ++i) {
    KesFlt& length = subtree->allDownPass[i]->length;
    length = draws.Draw(i, attempt.seed);
    if (!range.Holds(length)) {
      attempt.abortMove = YES;
      return;
    }
  }
  attempt.lnProposalRatio -= LnDensityOfLengths(*subtree, draws);

  CopySubtreeToTree(*subtree, tree);
  GetDownPass(tree);
  int choicesAfter = 0;
  // Called again only for the number of choices in the new tree; the subtree it picks is not used.
  if (GetRandomEmbeddedSubtree(tree, kErasedLeaves, attempt.seed, choicesAfter) != NO_ERROR) {
    attempt.abortMove = YES;
    return;
  }
  // A subtree is picked with chance 1/choicesBefore, and on the way back with 1/choicesAfter. With
  // 12 before and 10 after, this adds ln(1.2), about 0.18.
  attempt.lnProposalRatio += std::log(static_cast<KesFlt>(choicesBefore) / choicesAfter);
}

}  // namespace kestrel
