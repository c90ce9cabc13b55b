/*
 * Keeps two copies of each chain's state, so that a proposal can be tried on one and dropped by
 * going back to the other. Begin brings the other copy up to date and makes it current; the
 * proposal then writes through Change and Edit, which note what they hand out. RefreshDerived and
 * FlagChanges work from these notes, in that order, and Accept or Reject ends the try. The notes
 * outlive the try, because the next Begin needs them to know where the copies may differ.
 */
#include "kestrel/model/chain_state.hpp"

#include <algorithm>
#include <numeric>

#include "kestrel/model/derived_values.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

// Keeps the first mention of each number, so nothing is copied or flagged twice on account of
// repeated changes.
void Note(std::vector<int>& notes, int number) {
  if (std::ranges::find(notes, number) == notes.end()) notes.push_back(number);
}

template <class T>
void CopyRow(std::span<const T> from, std::span<T> to) {
  // Lengths aren't checked: the target must be at least as long as the source. An empty row copies
  // nothing.
  std::ranges::copy(from, to.begin());
}

void CopyParam(const Param& param, int chain, int from, int to) {
  CopyRow<KesFlt>(GetParamVals(param, chain, from), GetParamVals(param, chain, to));
  CopyRow<KesFlt>(GetParamSubVals(param, chain, from), GetParamSubVals(param, chain, to));
  CopyRow<int>(GetParamIntVals(param, chain, from), GetParamIntVals(param, chain, to));
  CopyRow<KesFlt>(GetParamStdStateFreqs(param, chain, from),
                  GetParamStdStateFreqs(param, chain, to));
  CopyRow<BranchEvents>(GetParamEvents(param, chain, from), GetParamEvents(param, chain, to));
}

// The copy's nodes lie in the same order, so links carry over by memIndex.
void CopyTree(const BinaryTree& from, BinaryTree& to) {
  // Turns a pointer into one tree's nodes into a pointer to the node at the same place in the
  // other; null stays null.
  const auto counterpart = [&to](const TreeNode* node) {
    return node == nullptr ? nullptr : &to.nodes[node->memIndex];
  };
  for (const TreeNode& node : from.nodes) {
    TreeNode& copy = to.nodes[node.memIndex];
    // The node's assignment also replaces the span of its split, which would leave the copy
    // looking at the source's bits. The copy's own span is therefore put back and only the bits
    // are copied.
    const std::span<BitsLong> split = copy.split;
    copy = node;
    copy.left = counterpart(node.left);
    copy.right = counterpart(node.right);
    copy.anc = counterpart(node.anc);
    copy.split = split;
    if (split.size() == node.split.size()) std::ranges::copy(node.split, split.begin());
  }
  // The root and both passes are pointers as well and have to be translated like the links. Name
  // and divisions aren't copied.
  to.root = counterpart(from.root);
  to.allDownPass.resize(from.allDownPass.size());
  std::ranges::transform(from.allDownPass, to.allDownPass.begin(), counterpart);
  to.intDownPass.resize(from.intDownPass.size());
  std::ranges::transform(from.intDownPass, to.intDownPass.begin(), counterpart);
  to.constraintFlags = from.constraintFlags;
  to.nLockedNodes = from.nLockedNodes;
}

// What a new value of a parameter makes the likelihood compute again.
enum class Effect { kNone, kSites, kBranches, kRateMatrix };

Effect EffectOf(int paramType) {
  switch (paramType) {
    case PARAM_TRATIO:
    case PARAM_REVMAT:
    case PARAM_OMEGA:
    case PARAM_STATEFREQ:
    case PARAM_SWITCHRATES:
    case PARAM_AAMODEL:
      return Effect::kRateMatrix;
    case PARAM_SHAPE:
    case PARAM_RATEMULT:
    case PARAM_GENETREERATE:
    case PARAM_PINVAR:  // the variable sites carry the whole rate
      return Effect::kBranches;
    case PARAM_CORRELATION:
      return Effect::kSites;
    default:
      // The branch values of relaxed clocks end up here too: FlagBranches compares them node by
      // node instead.
      return Effect::kNone;
  }
}

void FlagDivisions(const Param& param) {
  const Effect effect = EffectOf(param.paramType);
  if (effect == Effect::kNone) return;
  for (const int division : param.relParts) {
    ModelInfo& info = modelSettings[division];
    // The flags build on each other: a correlation sets only this one, a shape also allTouched,
    // and a tratio cijkTouched as well. With numCijkParts above 1, a shape sets all three.
    info.touched = YES;
    if (effect == Effect::kSites) continue;
    info.allTouched = YES;
    // Covarion models have a rate matrix for each category of site rates.
    if (effect == Effect::kRateMatrix || info.numCijkParts > 1) info.cijkTouched = YES;
  }
}

// Sub-values that are the effective branch lengths of a relaxed clock, by node index.
bool HasBranchLengths(const Param& param) {
  return param.paramType == PARAM_CPPEVENTS || param.paramType == PARAM_TK02BRANCHRATES ||
         param.paramType == PARAM_IGRBRANCHLENS;
}

bool SameChildren(const TreeNode& a, const TreeNode& b) {
  // The smaller index comes first, so children 4 and 7 equal children 7 and 4: swapping sides
  // costs no new computation. A missing child counts as -1.
  const auto indices = [](const TreeNode& node) {
    return std::minmax({node.left == nullptr ? -1 : node.left->index,
                        node.right == nullptr ? -1 : node.right->index});
  };
  return indices(a) == indices(b);
}

void FlagBranches(const BinaryTree& now, const BinaryTree& before) {
  // Nodes are matched by index, since a rearrangement may change their place in the pass. Every
  // index in the new pass must also occur in the old one, or the lookup below would find null.
  std::vector<const TreeNode*> old(now.nodes.size(), nullptr);
  for (const TreeNode* node : before.allDownPass) old[node->index] = node;
  for (TreeNode* node : now.allDownPass) {
    const TreeNode& former = *old[node->index];
    // An exact comparison is enough, because an untouched length was copied unchanged by Begin.
    if (node->length != former.length) node->updateTi = YES;
    if (!SameChildren(*node, former)) node->updateCl = YES;
  }
}

void FlagBranches(const BinaryTree& tree, std::span<const KesFlt> now,
                  std::span<const KesFlt> before) {
  for (TreeNode* node : tree.allDownPass) {
    // The lengths stored in the tree may be the same in both copies; here the effective ones
    // decide.
    if (now[node->index] != before[node->index]) node->updateTi = YES;
  }
}

// A change reaches every node on the way to the root. YES when there was any.
bool FlagPathsToRoot(const BinaryTree& tree) {
  bool any = NO;
  // Children come before their parents in this pass, so one run through it carries a flag up to
  // the root. A new length on a tip marks its parent, which marks the next node, and so on.
  for (TreeNode* node : tree.intDownPass) {
    for (const TreeNode* child : {node->left, node->right}) {
      if (child->updateTi || child->updateCl) node->updateCl = YES;
    }
    // The branch of an unrooted tree's root ends at this node.
    if (!tree.isRooted && node->anc == tree.root && node->updateTi) node->updateCl = YES;
    any = any || node->updateCl;
  }
  return any;
}

void ClearNodeFlags(BinaryTree& tree) {
  // Goes through all nodes, not just those in a pass, so no flag can be left behind.
  for (TreeNode& node : tree.nodes) node.updateCl = node.updateTi = NO;
}

}  // namespace

std::span<const KesFlt> ChainState::Values(const Param& param) const {
  return GetParamVals(param, chain_, copy_);
}
std::span<const KesFlt> ChainState::SubValues(const Param& param) const {
  return GetParamSubVals(param, chain_, copy_);
}
std::span<const int> ChainState::IntValues(const Param& param) const {
  return GetParamIntVals(param, chain_, copy_);
}
std::span<const KesFlt> ChainState::StdStateFreqs(const Param& param) const {
  return GetParamStdStateFreqs(param, chain_, copy_);
}
std::span<const BranchEvents> ChainState::Events(const Param& param) const {
  return GetParamEvents(param, chain_, copy_);
}
KesFlt ChainState::Value(const Param* param, KesFlt otherwise) const {
  // Needs at least one value in the parameter's row.
  return param == nullptr ? otherwise : Values(*param)[0];
}
const BinaryTree& ChainState::Tree(const Param& param) const {
  return GetTree(param, chain_, copy_);
}

ParamRow ChainState::Change(const Param& param) {
  // Noted before anything is written, and also when the caller ends up writing nothing. A write
  // that goes round the notes would not be carried over by the next Begin.
  Note(notes_->params, param.index);
  return {GetParamVals(param, chain_, copy_), GetParamSubVals(param, chain_, copy_),
          GetParamIntVals(param, chain_, copy_), GetParamStdStateFreqs(param, chain_, copy_),
          GetParamEvents(param, chain_, copy_)};
}

BinaryTree& ChainState::Edit(const Param& param) {
  // Trees are noted by their own number, so parameters that share a tree add it once.
  Note(notes_->trees, param.treeIndex);
  return GetTree(param, chain_, copy_);
}

ChainCopies::ChainCopies(int chain)
    : chain_(chain), copies_{ChainState(chain, 0, notes_), ChainState(chain, 1, notes_)} {
  // Nothing is known about the other copy yet: the first try copies everything.
  notes_.params.resize(params.size());
  std::iota(notes_.params.begin(), notes_.params.end(), 0);
  notes_.trees.resize(numTrees());
  std::iota(notes_.trees.begin(), notes_.trees.end(), 0);
}

int ChainCopies::Current() const { return chainStates.state[chain_]; }

void ChainCopies::Begin() {
  const int from = Current();
  const int to = 1 - from;
  // The notes of the last try list all that may differ now, whichever way it ended. They must be
  // used before they are cleared, and both copies read before the switch.
  for (const int param : notes_.params) CopyParam(params[param], chain_, from, to);
  for (const int tree : notes_.trees) {
    CopyTree(GetTreeFromIndex(tree, chain_, from), GetTreeFromIndex(tree, chain_, to));
  }
  notes_.params.clear();
  notes_.trees.clear();
  chainStates.state[chain_] = to;
  // Division flags are reset here for the new try, while node flags are cleared when a try ends.
  for (ModelInfo& info : modelSettings) info.touched = info.allTouched = info.cijkTouched = NO;
}

void ChainCopies::RefreshDerived() {
  // Renewing may call Change, which could add to the list while it is being walked.
  const ChangeNotes changed = notes_;  // more may be noted on the way
  for (const int param : changed.params) kestrel::RefreshDerived(params[param], Now());
  for (const Param& param : params) {
    const bool wasChanged = std::ranges::find(changed.params, param.index) != changed.params.end();
    // The first loop has already renewed clocks that were changed themselves. What is left are
    // clocks whose tree alone was changed: their effective lengths depend on its branches.
    if (!HasBranchLengths(param) || wasChanged) continue;
    if (std::ranges::find(changed.trees, param.treeIndex) == changed.trees.end()) continue;
    kestrel::RefreshDerived(param, Now());
  }
}

void ChainCopies::FlagChanges() {
  const int now = Current();
  // A list of its own, since trees reached only through a relaxed clock get flags although the
  // trees themselves were not edited.
  std::vector<int> trees = notes_.trees;
  for (const int tree : notes_.trees) {
    FlagBranches(GetTreeFromIndex(tree, chain_, now), GetTreeFromIndex(tree, chain_, 1 - now));
  }
  for (const int number : notes_.params) {
    const Param& param = params[number];
    FlagDivisions(param);
    if (!HasBranchLengths(param)) continue;
    // Both sets of values are read with the current tree, whose nodes receive the flags.
    FlagBranches(GetTree(param, chain_, now), GetParamSubVals(param, chain_, now),
                 GetParamSubVals(param, chain_, 1 - now));
    Note(trees, param.treeIndex);
  }
  for (const int tree : trees) {
    const BinaryTree& changed = GetTreeFromIndex(tree, chain_, now);
    // A tree may be noted without having changed; its divisions are then not touched on its
    // account.
    if (!FlagPathsToRoot(changed)) continue;
    for (const int division : changed.divisions) modelSettings[division].touched = YES;
  }
}

void ChainCopies::ClearFlags() {
  const int now = Current();
  // Begin copies nodes with their flags, so flags left in the current copy would spread into the
  // next try.
  for (const int tree : notes_.trees) ClearNodeFlags(GetTreeFromIndex(tree, chain_, now));
  for (const int param : notes_.params) {
    // FlagChanges also flags the trees of changed relaxed clocks, which need not be among the
    // noted trees.
    if (HasBranchLengths(params[param])) ClearNodeFlags(GetTree(params[param], chain_, now));
  }
}

// The tried copy is already current, so nothing has to be switched.
void ChainCopies::Accept() { ClearFlags(); }

void ChainCopies::Reject() {
  // Must come before the switch: the flags are in the tried copy, and ClearFlags works on the
  // current one.
  ClearFlags();
  chainStates.state[chain_] = 1 - Current();
}

void TouchAllPartitions() {
  for (ModelInfo& info : modelSettings) info.touched = info.allTouched = info.cijkTouched = YES;
}

}  // namespace kestrel
