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
bool IsAtRootTip(const TreeNode& node, const BinaryTree& tree) {
  return !tree.isRooted && node.anc == tree.root;
}

// The interior nodes to compute, children first. A node that is out of date has an ancestor that
// is, so the search goes no further than the changes.
std::vector<const TreeNode*> NodesToCompute(const BinaryTree& tree, bool all) {
  if (all) return {tree.intDownPass.begin(), tree.intDownPass.end()};
  std::vector<const TreeNode*> nodes;
  if (tree.root->left->updateCl) nodes.push_back(tree.root->left);
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    for (const TreeNode* child : {nodes[i]->left, nodes[i]->right}) {
      if (!IsTip(*child) && child->updateCl) nodes.push_back(child);
    }
  }
  std::ranges::reverse(nodes);
  return nodes;
}

std::uint64_t AllStates(const PatternGroup& patterns) {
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
    if (states == allStates) {
      for (std::size_t at = code; at < table.size(); at += width) table[at] = 1.0F;
      continue;
    }
    for (; states != 0; states &= states - 1) {
      // A state can be one of several of the model that look alike.
      for (int state = std::countr_zero(states); state < patterns.shape.states;
           state += patterns.numStates) {
        std::size_t from = state;
        for (std::size_t at = code; at < table.size(); at += width) {
          table[at] += matrices[from];
          from += patterns.shape.states;
        }
      }
    }
  }
}

const BinaryTree& TreeOf(int division, int chain, int state) {
  return GetTree(*modelSettings[division].brlensParam, chain, state);
}

}  // namespace

DivisionLikelihoods::DivisionLikelihoods(int division, const DivisionKernels& kernels)
    : division_(division), kernels_(kernels), isComplete_(chainStates.numLocalChains) {
  NodeBuffer node;
  for (const PatternGroup& patterns : GetPatternGroups(division)) AddGroup(patterns, node);
  const int chains = chainStates.numLocalChains;
  const BinaryTree& tree = TreeOf(division, 0, 0);
  nodes_ = {chains, tree.nIntNodes, [&node](int /*slot*/, int /*node*/) { return node; }};
  tiProbs_ = {chains, tree.nNodes, [this](int /*slot*/, int index) {
                return index < localTaxa.numLocalTaxa ? rootTables_ : matrices_;
              }};
  const int systems = modelSettings[division].cijkSpaceSize;
  cijk_ = {chains, 1,
           [systems](int /*slot*/, int /*node*/) { return std::vector<KesFlt>(systems); }};
}

// Makes room for its values at the end of all buffers.
void DivisionLikelihoods::AddGroup(const PatternGroup& patterns, NodeBuffer& node) {
  Group& group = groups_.emplace_back();
  group.patterns = patterns;
  group.blocks = BlocksFor(static_cast<int>(patterns.patterns.size()));
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) AddTip(taxon, group);
  for (const TipCodes& tip : group.tips) {
    while (group.tableWidth < std::ssize(tip.sets)) group.tableWidth += kBlockSites;
  }
  const std::size_t rows = Rows(patterns.shape);
  group.tableAt = rootTables_.size();
  group.valuesAt = node.values.size();
  group.scalersAt = node.scalers.size();
  rootTables_.resize(group.tableAt + rows * group.tableWidth);
  node.values.resize(group.valuesAt + group.blocks * patterns.shape.BlockSize());
  node.scalers.resize(group.scalersAt + group.blocks * kBlockSites);
  matrices_.resize(std::max(matrices_.size(), patterns.matricesAt + rows * patterns.shape.states));
}

void DivisionLikelihoods::AddTip(int localTaxon, Group& group) const {
  TipCodes tip = GetTipCodes(division_, localTaxon, group.patterns.patterns);
  // Sites after the last one show all states: their likelihood is 1.
  const auto missing = std::ranges::find(tip.sets, AllStates(group.patterns)) - tip.sets.begin();
  if (missing == std::ssize(tip.sets)) tip.sets.push_back(AllStates(group.patterns));
  tip.codes.resize(group.blocks * kBlockSites, static_cast<std::int32_t>(missing));
  group.tips.push_back(std::move(tip));
}

Status DivisionLikelihoods::UpdateEigenSystems(int chain, bool all) {
  if (!modelSettings[division_].cijkTouched && !all) return NO_ERROR;
  return UpDateCijk(division_, chain, [&](int part, const EigenSystem& system) {
    cijk_.Flip(chain, 0);
    StoreCijk(division_, part, system, cijk_.Current(chain, 0));
  });
}

void DivisionLikelihoods::UpdateBranch(const TreeNode& node, int chain) {
  tiProbs_.Flip(chain, node.index);
  Probabilities& probabilities = tiProbs_.Current(chain, node.index);
  kernels_.TiProbs(node, division_, chain, cijk_.Current(chain, 0),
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

bool DivisionLikelihoods::IsCherry(const TreeNode& node) const {
  return kernels_.readsCherries && IsTip(*node.left) && IsTip(*node.right);
}

const CondLikeFlt* DivisionLikelihoods::Matrices(const TreeNode& node, int chain,
                                                 const Group& group) const {
  return tiProbs_.Current(chain, node.index).data() + group.patterns.matricesAt;
}

TipView DivisionLikelihoods::LookAtTip(const TreeNode& tip, int chain, const Group& group) const {
  return {group.tips[tip.index].codes.data(), &tiProbs_.Current(chain, tip.index)[group.tableAt]};
}

Neighbour DivisionLikelihoods::Look(const TreeNode& child, int chain, const Group& group) const {
  Neighbour view;
  if (IsTip(child)) {
    view.tips[0] = LookAtTip(child, chain, group);
    return view;
  }
  view.matrices = Matrices(child, chain, group);
  if (IsCherry(child)) {
    view.kind = Neighbour::kCherry;
    view.tips = {LookAtTip(*child.left, chain, group), LookAtTip(*child.right, chain, group)};
  } else {
    const NodeBuffer& node = nodes_.Current(chain, InteriorIndex(child));
    view.kind = Neighbour::kInterior;
    view.values = &node.values[group.valuesAt];
    view.scalers = &node.scalers[group.scalersAt];
  }
  return view;
}

// The values go to the node's current buffer.
NodeUpdate DivisionLikelihoods::Prepare(const TreeNode& node, const BinaryTree& tree, int chain,
                                        const Group& group) {
  NodeBuffer& buffer = nodes_.Current(chain, InteriorIndex(node));
  NodeUpdate update;
  update.shape = group.patterns.shape;
  update.tableWidth = group.tableWidth;
  update.left = Look(*node.left, chain, group);
  update.right = Look(*node.right, chain, group);
  if (IsAtRootTip(node, tree)) {
    update.rootTip = {group.tips[tree.root->index].codes.data(), &rootTables_[group.tableAt]};
  }
  update.values = &buffer.values[group.valuesAt];
  update.scalers = &buffer.scalers[group.scalersAt];
  return update;
}

Status DivisionLikelihoods::Update(int chain) {
  const bool all = modelSettings[division_].allTouched || modelSettings[division_].cijkTouched ||
                   !isComplete_[chain];
  if (UpdateEigenSystems(chain, all) != NO_ERROR) return ERROR;
  updated_ = chain;

  const BinaryTree& tree = TreeOf(division_, chain, chainStates.state[chain]);
  std::vector<const TreeNode*> nodes;
  for (const TreeNode* node : NodesToCompute(tree, all)) {
    for (const TreeNode* child : {node->left, node->right}) {
      if (all || child->updateTi) UpdateBranch(*child, chain);
    }
    if (IsAtRootTip(*node, tree) && (all || node->updateTi)) UpdateBranch(*node, chain);
    if (node != tree.root->left && IsCherry(*node)) continue;
    nodes_.Flip(chain, InteriorIndex(*node));
    nodes.push_back(node);
  }
  if (!tree.isRooted && !nodes.empty()) {
    FillTables(tree.root->index, tiProbs_.Current(chain, tree.root->left->index), rootTables_);
  }
  for (const Group& group : groups_) UpdateNodes(nodes, tree, chain, group);
  return NO_ERROR;
}

void DivisionLikelihoods::UpdateNodes(const std::vector<const TreeNode*>& nodes,
                                      const BinaryTree& tree, int chain, const Group& group) {
  std::vector<NodeUpdate> updates;
  updates.reserve(nodes.size());
  for (const TreeNode* node : nodes) updates.push_back(Prepare(*node, tree, chain, group));

  // A few blocks go up the whole tree before the next ones, so that a node finds its children in
  // the cache.
  constexpr std::size_t kCachedValues = 8192;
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

std::vector<CondLikes> DivisionLikelihoods::BasalValues(int chain) const {
  const TreeNode& node = *TreeOf(division_, chain, chainStates.state[chain]).root->left;
  const NodeBuffer& buffer = nodes_.Current(chain, InteriorIndex(node));
  std::vector<CondLikes> values;
  for (const Group& group : groups_) {
    values.push_back({&group.patterns, group.patterns.shape, group.blocks,
                      &buffer.values[group.valuesAt], &buffer.scalers[group.scalersAt]});
  }
  return values;
}

void DivisionLikelihoods::UpdateFinalValues(int chain) {
  const BinaryTree& tree = TreeOf(division_, chain, chainStates.state[chain]);
  for (auto place = tree.intDownPass.rbegin(); place != tree.intDownPass.rend(); ++place) {
    const TreeNode& node = **place;
    common::AlignedVector<CondLikeFlt>& values = nodes_.Spare(InteriorIndex(node)).values;
    const NodeBuffer& below = nodes_.Current(chain, InteriorIndex(node));
    if (&node == tree.root->left) {
      values = below.values;
      continue;
    }
    const NodeBuffer& ancestor = nodes_.Spare(InteriorIndex(*node.anc));
    for (const Group& group : groups_) {
      const std::size_t at = group.valuesAt;
      if (IsCherry(node)) {
        kernels_.CondLikeDown(Prepare(node, tree, chain, group), {0, group.blocks});
      }
      CondLikeUp({&group.patterns, group.patterns.shape, group.blocks, &below.values[at], nullptr},
                 Matrices(node, chain, group), &ancestor.values[at], &values[at]);
    }
  }
}

std::vector<CondLikes> DivisionLikelihoods::FinalValues(const TreeNode& node, int chain) {
  std::vector<CondLikes> values = BasalValues(chain);
  for (std::size_t i = 0; i < groups_.size(); ++i) {
    values[i].values = &nodes_.Spare(InteriorIndex(node)).values[groups_[i].valuesAt];
  }
  return values;
}

}  // namespace kestrel
