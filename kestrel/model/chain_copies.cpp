/*
 * Keeps two copies of a chain's state so that a try can be undone by switching back. Begin makes
 * the copies equal and the other one current, the proposal changes it through Change and Edit, and
 * RefreshDerived and then FlagChanges prepare the likelihood before Accept or Reject ends the try.
 * The notes serve twice: they tell FlagChanges what to compare, and the next Begin what to copy,
 * because the two copies differ only there. They are therefore cleared in Begin and not at the end
 * of a try.
 */
#include "kestrel/model/chain_copies.hpp"

#include <algorithm>
#include <numeric>

#include "kestrel/model/derived_values.hpp"
#include "kestrel/model/relaxed_clocks.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

void Note(std::vector<int>& notes, int number) {
  if (std::ranges::find(notes, number) == notes.end()) notes.push_back(number);
}

// Nothing checks the lengths, so the target must be at least as long as the source. Callers name T
// because a span of mutable values would not be deduced as a span of const ones.
template <class T>
void CopyRow(std::span<const T> from, std::span<T> to) {
  std::ranges::copy(from, to.begin());
}

void CopyParam(const Param& param, int slot, int from, int to) {
  CopyRow<KesFlt>(GetParamVals(param, slot, from), GetParamVals(param, slot, to));
  CopyRow<KesFlt>(GetParamSubVals(param, slot, from), GetParamSubVals(param, slot, to));
  CopyRow<int>(GetParamIntVals(param, slot, from), GetParamIntVals(param, slot, to));
  CopyRow<KesFlt>(GetParamStdStateFreqs(param, slot, from), GetParamStdStateFreqs(param, slot, to));
  CopyRow<BranchEvents>(GetParamEvents(param, slot, from), GetParamEvents(param, slot, to));
}

// The copy's nodes lie in the same order, so links carry over by memIndex.
void CopyTree(const BinaryTree& from, BinaryTree& to) {
  // Needs trees with equally many nodes, each with its position as memIndex. Without this step the
  // copy would link into the other tree.
  const auto counterpart = [&to](const TreeNode* node) {
    return node == nullptr ? nullptr : &to.nodes[node->memIndex];
  };
  for (const TreeNode& node : from.nodes) {
    TreeNode& copy = to.nodes[node.memIndex];
    // A split is a view of memory that belongs to its own tree. The assignment below would make
    // both trees share it, so the view is kept and restored, and only the bits are copied.
    const std::span<BitsLong> split = copy.split;
    // This carries the update flags over too. A try must end with ClearFlags, or its flags would
    // turn up in the next one.
    copy = node;
    copy.left = counterpart(node.left);
    copy.right = counterpart(node.right);
    copy.anc = counterpart(node.anc);
    copy.split = split;
    if (split.size() == node.split.size()) std::ranges::copy(node.split, split.begin());
  }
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
    // Trees, lengths and clocks end here: FlagBranches finds their effects by comparing the two
    // copies.
    default:
      return Effect::kNone;
  }
}

void FlagDivisions(const Param& param) {
  const Effect effect = EffectOf(param.paramType);
  if (effect == Effect::kNone) return;
  for (const int division : param.relParts) {
    ModelInfo& info = modelSettings[division];
    info.touched = YES;
    // The branches and the rate matrix stay valid, so touched alone is enough.
    if (effect == Effect::kSites) continue;
    info.allTouched = YES;
    // Covarion models have a rate matrix for each category of site rates.
    if (effect == Effect::kRateMatrix || info.numCijkParts > 1) info.cijkTouched = YES;
  }
}

bool SameChildren(const TreeNode& a, const TreeNode& b) {
  const auto indices = [](const TreeNode& node) {
    // Sorting the pair makes exchanged sides equal, so {2, 3} matches {3, 2}; a missing child
    // counts as -1. The braces matter: std::minmax then returns values, where its two-argument
    // form would return references to temporaries.
    return std::minmax({node.left == nullptr ? -1 : node.left->index,
                        node.right == nullptr ? -1 : node.right->index});
  };
  return indices(a) == indices(b);
}

void FlagBranches(const BinaryTree& now, const BinaryTree& before) {
  std::vector<const TreeNode*> old(now.nodes.size(), nullptr);
  // Nodes are matched by index, so both trees must contain the same indices, each below the number
  // of nodes.
  for (const TreeNode* node : before.allDownPass) old[node->index] = node;
  for (TreeNode* node : now.allDownPass) {
    const TreeNode& former = *old[node->index];
    if (node->length != former.length) node->updateTi = YES;
    if (!SameChildren(*node, former)) node->updateCl = YES;
  }
}

// For relaxed clocks, whose effective lengths lie in the parameter by node index. The tree itself
// may be unchanged.
void FlagBranches(const BinaryTree& tree, std::span<const KesFlt> now,
                  std::span<const KesFlt> before) {
  for (TreeNode* node : tree.allDownPass) {
    if (now[node->index] != before[node->index]) node->updateTi = YES;
  }
}

// A change reaches every node on the way to the root. YES when there was any.
bool FlagPathsToRoot(const BinaryTree& tree) {
  bool any = NO;
  // Children come before their parents in this order, so one pass is enough. If tip 2 hangs on
  // node 4 and node 4 on node 5, a new length at 2 marks 4 and then 5.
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
  for (TreeNode& node : tree.nodes) node.updateCl = node.updateTi = NO;
}

}  // namespace

ParamRow EditableState::Change(const Param& param) {
  // Asking for the row is enough to be noted, whether or not a value is then written.
  if (notes_ != nullptr) Note(notes_->params, param.index);
  return {GetParamVals(param, Slot(), Copy()), GetParamSubVals(param, Slot(), Copy()),
          GetParamIntVals(param, Slot(), Copy()), GetParamStdStateFreqs(param, Slot(), Copy()),
          GetParamEvents(param, Slot(), Copy())};
}

BinaryTree& EditableState::Edit(const Param& param) {
  // The tree is noted by its own number, so parameters that share a tree lead to one note.
  if (notes_ != nullptr) Note(notes_->trees, param.treeIndex);
  return GetTree(param, Slot(), Copy());
}

// Construct it only when params and the trees are complete, as their present numbers fill the
// notes.
ChainCopies::ChainCopies(int slot)
    : slot_(slot), copies_{EditableState(slot, 0, &notes_), EditableState(slot, 1, &notes_)} {
  // Nothing is known about the other copy yet: the first try copies everything.
  notes_.params.resize(params.size());
  std::iota(notes_.params.begin(), notes_.params.end(), 0);
  notes_.trees.resize(numTrees());
  std::iota(notes_.trees.begin(), notes_.trees.end(), 0);
}

int ChainCopies::Current() const { return chainStates.state[slot_]; }

void ChainCopies::Begin() {
  const int from = Current();
  const int to = 1 - from;
  // After a rejection this overwrites the rejected values, and after an acceptance it hands on the
  // new ones.
  for (const int param : notes_.params) CopyParam(params[param], slot_, from, to);
  for (const int tree : notes_.trees) {
    CopyTree(GetTreeFromIndex(tree, slot_, from), GetTreeFromIndex(tree, slot_, to));
  }
  notes_.params.clear();
  notes_.trees.clear();
  chainStates.state[slot_] = to;
  // Flags from TouchAllPartitions are dropped here too, so they count only for an evaluation
  // before the next Begin.
  for (ModelInfo& info : modelSettings) info.touched = info.allTouched = info.cijkTouched = NO;
}

void ChainCopies::RefreshDerived() {
  // Refreshing may add to notes_, which could move the vector during the loop, so the loop runs
  // over a copy.
  const ChangeNotes changed = notes_;  // more may be noted on the way
  for (const int param : changed.params) kestrel::RefreshDerived(params[param], Now());
  for (const Param& param : params) {
    const bool wasChanged = std::ranges::find(changed.params, param.index) != changed.params.end();
    // What is left are relaxed clocks that were not changed themselves but whose tree was: their
    // effective lengths depend on it. Changed ones were renewed above.
    if (!HasEffectiveLengths(param) || wasChanged) continue;
    if (std::ranges::find(changed.trees, param.treeIndex) == changed.trees.end()) continue;
    kestrel::RefreshDerived(param, Now());
  }
}

// Compares with the former copy, so it has to run before Reject or the next Begin.
void ChainCopies::FlagChanges() {
  const int now = Current();
  std::vector<int> trees = notes_.trees;
  for (const int tree : notes_.trees) {
    FlagBranches(GetTreeFromIndex(tree, slot_, now), GetTreeFromIndex(tree, slot_, 1 - now));
  }
  for (const int number : notes_.params) {
    const Param& param = params[number];
    FlagDivisions(param);
    if (!HasEffectiveLengths(param)) continue;
    FlagBranches(GetTree(param, slot_, now), GetParamSubVals(param, slot_, now),
                 GetParamSubVals(param, slot_, 1 - now));
    Note(trees, param.treeIndex);
  }
  for (const int tree : trees) {
    const BinaryTree& changed = GetTreeFromIndex(tree, slot_, now);
    // Without an interior node to recompute, as when two sides were merely exchanged, the
    // divisions stay untouched.
    if (!FlagPathsToRoot(changed)) continue;
    for (const int division : changed.divisions) modelSettings[division].touched = YES;
  }
}

void ChainCopies::ClearFlags() {
  const int now = Current();
  for (const int tree : notes_.trees) ClearNodeFlags(GetTreeFromIndex(tree, slot_, now));
  for (const int param : notes_.params) {
    if (HasEffectiveLengths(params[param])) ClearNodeFlags(GetTree(params[param], slot_, now));
  }
}

void ChainCopies::Accept() { ClearFlags(); }

void ChainCopies::Reject() {
  // The flags belong to the copy that is still current, so they must be cleared before the switch.
  ClearFlags();
  chainStates.state[slot_] = 1 - Current();
}

void TouchAllPartitions() {
  for (ModelInfo& info : modelSettings) info.touched = info.allTouched = info.cijkTouched = YES;
}

}  // namespace kestrel
