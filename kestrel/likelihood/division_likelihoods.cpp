/*
 * Keeps the conditional likelihoods, transition probabilities and eigen systems of one division
 * for each slot, and recomputes only what a change of state has made out of date. The constructor
 * lays out the pattern groups one after another in shared buffers. Update renews the eigen
 * systems, then the branches, and lastly the interior nodes, children first. It flips to another
 * buffer before it writes, so that Accept can keep the result and Undo can return to the old one.
 * BasalValues gives the values at the base of the tree; UpdateFinalValues carries them back up for
 * FinalValues.
 */
#include "kestrel/likelihood/division_likelihoods.hpp"

#include <algorithm>
#include <bit>
#include <span>

#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/likelihood/up_pass.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

bool IsTip(const TreeNode& node) { return node.index < localTaxa.numLocalTaxa; }
int InteriorIndex(const TreeNode& node) { return node.index - localTaxa.numLocalTaxa; }
// An unrooted tree hangs from a tip: tree.root is that tip, and the one interior node next to it
// takes in its data as a third neighbour.
bool IsAtRootTip(const TreeNode& node, const BinaryTree& tree) {
  return !tree.isRooted && node.anc == tree.root;
}

// The interior nodes to compute, children first. A node that is out of date has an ancestor that
// is, so the search goes no further than the changes.
std::vector<const TreeNode*> NodesToCompute(const BinaryTree& tree, bool all) {
  if (all) return {tree.intDownPass.begin(), tree.intDownPass.end()};
  std::vector<const TreeNode*> nodes;
  if (tree.root->left->updateCl) nodes.push_back(tree.root->left);
  // The list grows while it is read, hence the index instead of iterators. Parents enter before
  // their children, so turning it round puts children first.
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    for (const TreeNode* child : {nodes[i]->left, nodes[i]->right}) {
      if (!IsTip(*child) && child->updateCl) nodes.push_back(child);
    }
  }
  std::ranges::reverse(nodes);
  return nodes;
}

std::uint64_t AllStates(const PatternGroup& patterns) {
  // 4 states give the bits 1111. Shifting down from all ones also works for 64 states, where
  // shifting a one up by 64 would be undefined; numStates must be from 1 to 64.
  return ~std::uint64_t{0} >> (64 - patterns.numStates);
}

// The matrices of all categories, one below the other, have a row for each category and state.
std::size_t Rows(const Shape& shape) {
  return static_cast<std::size_t>(shape.categories) * shape.states;
}

// The table of a branch with these matrices: the probability of each code.
void FillTable(const PatternGroup& patterns, const TipCodes& tip, const CondLikeFlt* matrices,
               int width, std::span<CondLikeFlt> table) {
  const std::uint64_t allStates = AllStates(patterns);
  std::ranges::fill(table, 0.0F);
  for (std::size_t code = 0; code < tip.sets.size(); ++code) {
    std::uint64_t states = tip.sets[code];
    // A code that allows all states gets exactly 1, without the rounding of a sum over a row.
    if (states == allStates) {
      for (std::size_t at = code; at < table.size(); at += width) table[at] = 1.0F;
      continue;
    }
    // Each round clears the lowest bit. With 4 observed states and 8 in the model, bit 1 stands
    // for states 1 and 5, and both columns are added.
    for (; states != 0; states &= states - 1) {
      // A state can be one of several of the model that look alike.
      for (int state = std::countr_zero(states); state < patterns.shape.states;
           state += patterns.numStates) {
        // `from` goes down one column of the matrices while `at` goes down the column of the code,
        // one row for each category and state.
        std::size_t from = state;
        for (std::size_t at = code; at < table.size(); at += width) {
          table[at] += matrices[from];
          from += patterns.shape.states;
        }
      }
    }
  }
}

}  // namespace

// The groups come first, because they set the sizes of `node`, rootTables_ and matrices_, from
// which the buffers of the slots are then made. Tips get room for tables and interior nodes for
// matrices.
DivisionLikelihoods::DivisionLikelihoods(const ModelInfo& info, const DivisionKernels& kernels)
    : info_(info), kernels_(kernels), isComplete_(chainStates.numLocalChains) {
  NodeBuffer node;
  for (const PatternGroup& patterns : GetPatternGroups(info)) AddGroup(patterns, node);
  const int slots = chainStates.numLocalChains;
  const BinaryTree& tree = TreeOf({0, 0});
  nodes_ = {slots, tree.nIntNodes, [&node](int /*slot*/, int /*node*/) { return node; }};
  tiProbs_ = {slots, tree.nNodes, [this](int /*slot*/, int index) {
                return index < localTaxa.numLocalTaxa ? rootTables_ : matrices_;
              }};
  const int systems = info.cijkSpaceSize;
  cijk_ = {slots, 1,
           [systems](int /*slot*/, int /*node*/) { return std::vector<KesFlt>(systems); }};
}

// Makes room for its values at the end of all buffers.
void DivisionLikelihoods::AddGroup(const PatternGroup& patterns, NodeBuffer& node) {
  Group& group = groups_.emplace_back();
  group.patterns = patterns;
  group.blocks = BlocksFor(static_cast<int>(patterns.patterns.size()));
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) AddTip(taxon, group);
  // The width grows in whole blocks until the tip with the most codes fits, so one width serves
  // all tips of the group.
  for (const TipCodes& tip : group.tips) {
    while (group.tableWidth < std::ssize(tip.sets)) group.tableWidth += kBlockSites;
  }
  const std::size_t rows = Rows(patterns.shape);
  // Offsets are kept instead of pointers, since the next group makes these vectors grow and may
  // move them.
  group.tableAt = rootTables_.size();
  group.valuesAt = node.values.size();
  group.scalersAt = node.scalers.size();
  rootTables_.resize(group.tableAt + rows * group.tableWidth);
  node.values.resize(group.valuesAt + group.blocks * patterns.shape.BlockSize());
  node.scalers.resize(group.scalersAt + group.blocks * kBlockSites);
  // Groups can point to the same matrices, so the size is the furthest end that one of them needs,
  // not a sum.
  matrices_.resize(std::max(matrices_.size(), patterns.matricesAt + rows * patterns.shape.states));
}

void DivisionLikelihoods::AddTip(int localTaxon, Group& group) const {
  TipCodes tip = GetTipCodes(info_, localTaxon, group.patterns.patterns);
  // Sites after the last one show all states: their likelihood is 1.
  const auto missing = std::ranges::find(tip.sets, AllStates(group.patterns)) - tip.sets.begin();
  // If no set allows all states, `missing` equals the size, say 5, and the set added here gets
  // just that index.
  if (missing == std::ssize(tip.sets)) tip.sets.push_back(AllStates(group.patterns));
  tip.codes.resize(group.blocks * kBlockSites, static_cast<std::int32_t>(missing));
  group.tips.push_back(std::move(tip));
}

Status DivisionLikelihoods::UpdateEigenSystems(const ChainState& state, bool all) {
  if (!info_.cijkTouched && !all) return NO_ERROR;
  return UpDateCijk(info_, state, [&](int part, const EigenSystem& system) {
    cijk_.Flip(state.Slot(), 0);
    StoreCijk(info_, part, system, cijk_.Current(state.Slot(), 0));
  });
}

// A branch goes by the node at its lower end. For a tip the matrices are only a step on the way:
// they go to the shared matrices_ and are summed into the tip's tables. An interior node keeps the
// matrices themselves.
void DivisionLikelihoods::UpdateBranch(const TreeNode& node, const ChainState& state) {
  tiProbs_.Flip(state.Slot(), node.index);
  Probabilities& probabilities = tiProbs_.Current(state.Slot(), node.index);
  kernels_.TiProbs(node, info_, state, cijk_.Current(state.Slot(), 0),
                   IsTip(node) ? matrices_ : probabilities);
  if (IsTip(node)) FillTables(node.index, matrices_, probabilities);
}

void DivisionLikelihoods::FillTables(int tip, const Probabilities& matrices,
                                     Probabilities& tables) const {
  for (const Group& group : groups_) {
    const std::size_t size = Rows(group.patterns.shape) * group.tableWidth;
    FillTable(group.patterns, group.tips[tip], &matrices[group.patterns.matricesAt],
              group.tableWidth, std::span(tables).subspan(group.tableAt, size));
  }
}

// A cherry has no stored values if the kernels can work from the tables of its two tips.
bool DivisionLikelihoods::IsCherry(const TreeNode& node) const {
  return kernels_.readsCherries && IsTip(*node.left) && IsTip(*node.right);
}

const CondLikeFlt* DivisionLikelihoods::Matrices(const TreeNode& node, const ChainState& state,
                                                 const Group& group) const {
  return tiProbs_.Current(state.Slot(), node.index).data() + group.patterns.matricesAt;
}

TipView DivisionLikelihoods::LookAtTip(const TreeNode& tip, const ChainState& state,
                                       const Group& group) const {
  return {group.tips[tip.index].codes.data(),
          &tiProbs_.Current(state.Slot(), tip.index)[group.tableAt]};
}

// The view points into the buffers that are current now, so it must be taken after all flips of an
// update. A cherry is described by its own matrices and its two tips, because its node buffer
// isn't kept up to date.
Neighbour DivisionLikelihoods::Look(const TreeNode& child, const ChainState& state,
                                    const Group& group) const {
  Neighbour view;
  if (IsTip(child)) {
    view.tips[0] = LookAtTip(child, state, group);
    return view;
  }
  view.matrices = Matrices(child, state, group);
  if (IsCherry(child)) {
    view.kind = Neighbour::kCherry;
    view.tips = {LookAtTip(*child.left, state, group), LookAtTip(*child.right, state, group)};
  } else {
    const NodeBuffer& node = nodes_.Current(state.Slot(), InteriorIndex(child));
    view.kind = Neighbour::kInterior;
    view.values = &node.values[group.valuesAt];
    view.scalers = &node.scalers[group.scalersAt];
  }
  return view;
}

// The values go to the node's current buffer.
NodeUpdate DivisionLikelihoods::Prepare(const TreeNode& node, const ChainState& state,
                                        const Group& group) {
  NodeBuffer& buffer = nodes_.Current(state.Slot(), InteriorIndex(node));
  NodeUpdate update;
  update.shape = group.patterns.shape;
  update.tableWidth = group.tableWidth;
  update.left = Look(*node.left, state, group);
  update.right = Look(*node.right, state, group);
  // The codes set here also tell UpdateNodes to use CondLikeRoot; for other nodes they stay null.
  if (const BinaryTree& tree = TreeOf(state); IsAtRootTip(node, tree)) {
    update.rootTip = {group.tips[tree.root->index].codes.data(), &rootTables_[group.tableAt]};
  }
  update.values = &buffer.values[group.valuesAt];
  update.scalers = &buffer.scalers[group.scalersAt];
  return update;
}

Status DivisionLikelihoods::Update(const ChainState& state) {
  // A slot needs everything until one of its updates has been accepted, as its buffers hold
  // nothing to build on before that.
  const bool all = info_.allTouched || info_.cijkTouched || !isComplete_[state.Slot()];
  if (UpdateEigenSystems(state, all) != NO_ERROR) return ERROR;
  // Set only after the eigen systems succeeded, so a failed update can't mark the slot as
  // complete.
  updated_ = state.Slot();

  const BinaryTree& tree = TreeOf(state);
  std::vector<const TreeNode*> nodes;
  for (const TreeNode* node : NodesToCompute(tree, all)) {
    for (const TreeNode* child : {node->left, node->right}) {
      if (all || child->updateTi) UpdateBranch(*child, state);
    }
    // The branch to the root tip belongs to the basal node, which is no child of an interior node,
    // so the loop above misses it.
    if (IsAtRootTip(*node, tree) && (all || node->updateTi)) UpdateBranch(*node, state);
    // The tables of its tips are renewed by now, and its parent reads those. The basal node is
    // computed even as a cherry, because BasalValues needs its values.
    if (node != tree.root->left && IsCherry(*node)) continue;
    nodes_.Flip(state.Slot(), InteriorIndex(*node));
    nodes.push_back(node);
  }
  // rootTables_ is shared by all slots, so it is filled again even if the branch itself hasn't
  // changed. If there are nodes to compute, the basal node is among them.
  if (!tree.isRooted && !nodes.empty()) {
    FillTables(tree.root->index, tiProbs_.Current(state.Slot(), tree.root->left->index),
               rootTables_);
  }
  for (const Group& group : groups_) UpdateNodes(nodes, state, group);
  return NO_ERROR;
}

void DivisionLikelihoods::UpdateNodes(const std::vector<const TreeNode*>& nodes,
                                      const ChainState& state, const Group& group) {
  std::vector<NodeUpdate> updates;
  updates.reserve(nodes.size());
  for (const TreeNode* node : nodes) updates.push_back(Prepare(*node, state, group));

  // A few blocks go up the whole tree before the next ones, so that a node finds its children in
  // the cache.
  constexpr std::size_t kCachedValues = 8192;
  // A BlockSize of 128 gives steps of 64 blocks. One of 2000 would give 4, which is raised to 12.
  const std::size_t step =
      std::max<std::size_t>(kCachedValues / group.patterns.shape.BlockSize(), 12);
  for (std::size_t first = 0; first < group.blocks; first += step) {
    const BlockRange blocks = {first, std::min(first + step, group.blocks)};
    for (const NodeUpdate& update : updates) {
      (update.rootTip.codes != nullptr ? kernels_.CondLikeRoot : kernels_.CondLikeDown)(update,
                                                                                        blocks);
    }
  }
}

void DivisionLikelihoods::Accept() {
  // Only an accepted update completes a slot: after Undo its buffers are again those from before
  // the try.
  if (updated_ >= 0) isComplete_[updated_] = true;
  updated_ = -1;
  nodes_.Accept();
  tiProbs_.Accept();
  cijk_.Accept();
}

void DivisionLikelihoods::Undo() {
  updated_ = -1;
  nodes_.Undo();
  tiProbs_.Undo();
  cijk_.Undo();
}

// The views point into the current buffers of the slot and last until the next update. They are in
// the order of the groups.
std::vector<CondLikes> DivisionLikelihoods::BasalValues(const ChainState& state) const {
  const TreeNode& node = *TreeOf(state).root->left;
  const NodeBuffer& buffer = nodes_.Current(state.Slot(), InteriorIndex(node));
  std::vector<CondLikes> values;
  for (const Group& group : groups_) {
    values.push_back({&group.patterns, group.patterns.shape, group.blocks,
                      &buffer.values[group.valuesAt], &buffer.scalers[group.scalersAt]});
  }
  return values;
}

// Goes through the nodes from the base to the tips, since each needs the finished values of its
// ancestor. The results go to the spare buffers, which aren't kept by slot, so they hold one state
// at a time.
void DivisionLikelihoods::UpdateFinalValues(const ChainState& state) {
  const BinaryTree& tree = TreeOf(state);
  for (auto place = tree.intDownPass.rbegin(); place != tree.intDownPass.rend(); ++place) {
    const TreeNode& node = **place;
    common::AlignedVector<CondLikeFlt>& values = nodes_.Spare(InteriorIndex(node)).values;
    const NodeBuffer& below = nodes_.Current(state.Slot(), InteriorIndex(node));
    // Nothing lies beyond the basal node that its own values leave out, so they are final already.
    if (&node == tree.root->left) {
      values = below.values;
      continue;
    }
    const NodeBuffer& ancestor = nodes_.Spare(InteriorIndex(*node.anc));
    for (const Group& group : groups_) {
      const std::size_t at = group.valuesAt;
      // Update leaves out the values of cherries, so they are computed here, into the buffer that
      // `below` refers to.
      if (IsCherry(node)) {
        kernels_.CondLikeDown(Prepare(node, state, group), {0, group.blocks});
      }
      CondLikeUp({&group.patterns, group.patterns.shape, group.blocks, &below.values[at], nullptr},
                 Matrices(node, state, group), &ancestor.values[at], &values[at]);
    }
  }
}

// Needs UpdateFinalValues for the same state first. Only the values are replaced, so the scalers
// remain those of the basal node.
std::vector<CondLikes> DivisionLikelihoods::FinalValues(const TreeNode& node,
                                                        const ChainState& state) {
  std::vector<CondLikes> values = BasalValues(state);
  for (std::size_t i = 0; i < groups_.size(); ++i) {
    values[i].values = &nodes_.Spare(InteriorIndex(node)).values[groups_[i].valuesAt];
  }
  return values;
}

}  // namespace kestrel
