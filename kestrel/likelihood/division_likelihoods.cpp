#include "kestrel/likelihood/division_likelihoods.hpp"

#include <algorithm>
#include <bit>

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

std::uint64_t AllStates(int division) {
  return ~std::uint64_t{0} >> (64 - modelSettings[division].numStates);
}

const BinaryTree& TreeOf(int division, int chain, int state) {
  return GetTree(*modelSettings[division].brlensParam, chain, state);
}

}  // namespace

DivisionLikelihoods::DivisionLikelihoods(int division, const DivisionKernels& kernels)
    : division_(division),
      kernels_(kernels),
      shape_{modelSettings[division].numModelStates,
             modelSettings[division].numGammaCats * modelSettings[division].numOmegaCats},
      blocks_(BlocksFor(modelSettings[division].numCompChars)),
      isComplete_(chainStates.numLocalChains) {
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) AddTip(taxon);
  for (const TipCodes& tip : tips_) {
    while (tableWidth_ < std::ssize(tip.sets)) tableWidth_ += kBlockSites;
  }
  const int chains = chainStates.numLocalChains;
  const BinaryTree& tree = TreeOf(division, 0, 0);
  nodes_ = {chains, tree.nIntNodes, [&](int /*slot*/, int /*node*/) {
              NodeBuffer buffer;
              buffer.values.resize(blocks_ * shape_.BlockSize());
              buffer.scalers.resize(blocks_ * kBlockSites);
              return buffer;
            }};
  const std::size_t rows = static_cast<std::size_t>(shape_.categories) * shape_.states;
  matrices_.resize(rows * shape_.states);
  rootTable_.resize(rows * tableWidth_);
  tiProbs_ = {chains, tree.nNodes, [this](int /*slot*/, int node) {
                return node < localTaxa.numLocalTaxa ? rootTable_ : matrices_;
              }};
  const int systems = modelSettings[division].cijkSpaceSize;
  cijk_ = {chains, 1,
           [systems](int /*slot*/, int /*node*/) { return std::vector<KesFlt>(systems); }};
}

void DivisionLikelihoods::AddTip(int localTaxon) {
  TipCodes tip = GetTipCodes(division_, localTaxon);
  // Sites after the last one show all states: their likelihood is 1.
  const auto missing = std::ranges::find(tip.sets, AllStates(division_)) - tip.sets.begin();
  if (missing == std::ssize(tip.sets)) tip.sets.push_back(AllStates(division_));
  tip.codes.resize(blocks_ * kBlockSites, static_cast<std::int32_t>(missing));
  tips_.push_back(std::move(tip));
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
  if (IsTip(node)) FillTable(tips_[node.index], matrices_, probabilities);
}

void DivisionLikelihoods::FillTable(const TipCodes& tip, const Probabilities& matrices,
                                    Probabilities& table) const {
  const int numStates = modelSettings[division_].numStates;
  const std::uint64_t allStates = AllStates(division_);
  std::ranges::fill(table, 0.0F);
  for (std::size_t code = 0; code < tip.sets.size(); ++code) {
    std::uint64_t states = tip.sets[code];
    if (states == allStates) {
      for (std::size_t at = code; at < table.size(); at += tableWidth_) table[at] = 1.0F;
      continue;
    }
    for (; states != 0; states &= states - 1) {
      // A state can be one of several of the model that look alike.
      for (int state = std::countr_zero(states); state < shape_.states; state += numStates) {
        std::size_t from = state;
        for (std::size_t at = code; at < table.size(); at += tableWidth_) {
          table[at] += matrices[from];
          from += shape_.states;
        }
      }
    }
  }
}

bool DivisionLikelihoods::IsCherry(const TreeNode& node) const {
  return kernels_.readsCherries && IsTip(*node.left) && IsTip(*node.right);
}

TipView DivisionLikelihoods::LookAtTip(const TreeNode& tip, int chain) const {
  return {tips_[tip.index].codes.data(), tiProbs_.Current(chain, tip.index).data()};
}

Neighbour DivisionLikelihoods::Look(const TreeNode& child, int chain) const {
  Neighbour view;
  if (IsTip(child)) {
    view.tips[0] = LookAtTip(child, chain);
    return view;
  }
  view.matrices = tiProbs_.Current(chain, child.index).data();
  if (IsCherry(child)) {
    view.kind = Neighbour::kCherry;
    view.tips = {LookAtTip(*child.left, chain), LookAtTip(*child.right, chain)};
  } else {
    const NodeBuffer& node = nodes_.Current(chain, InteriorIndex(child));
    view.kind = Neighbour::kInterior;
    view.values = node.values.data();
    view.scalers = node.scalers.data();
  }
  return view;
}

// The values go to the node's current buffer.
NodeUpdate DivisionLikelihoods::Prepare(const TreeNode& node, const BinaryTree& tree, int chain) {
  NodeBuffer& buffer = nodes_.Current(chain, InteriorIndex(node));
  NodeUpdate update;
  update.shape = shape_;
  update.tableWidth = tableWidth_;
  update.left = Look(*node.left, chain);
  update.right = Look(*node.right, chain);
  if (IsAtRootTip(node, tree)) {
    const TipCodes& rootTip = tips_[tree.root->index];
    FillTable(rootTip, tiProbs_.Current(chain, node.index), rootTable_);
    update.rootTip = {rootTip.codes.data(), rootTable_.data()};
  }
  update.values = buffer.values.data();
  update.scalers = buffer.scalers.data();
  return update;
}

Status DivisionLikelihoods::Update(int chain) {
  const bool all = modelSettings[division_].allTouched || modelSettings[division_].cijkTouched ||
                   !isComplete_[chain];
  if (UpdateEigenSystems(chain, all) != NO_ERROR) return ERROR;
  updated_ = chain;

  const BinaryTree& tree = TreeOf(division_, chain, chainStates.state[chain]);
  const std::vector<const TreeNode*> nodes = NodesToCompute(tree, all);
  std::vector<NodeUpdate> updates;
  updates.reserve(nodes.size());
  for (const TreeNode* node : nodes) {
    for (const TreeNode* child : {node->left, node->right}) {
      if (all || child->updateTi) UpdateBranch(*child, chain);
    }
    if (IsAtRootTip(*node, tree) && (all || node->updateTi)) UpdateBranch(*node, chain);
    if (node != tree.root->left && IsCherry(*node)) continue;
    nodes_.Flip(chain, InteriorIndex(*node));
    updates.push_back(Prepare(*node, tree, chain));
  }

  // A few blocks go up the whole tree before the next ones, so that a node finds its children in
  // the cache.
  constexpr std::size_t kCachedValues = 8192;
  const std::size_t step = std::max<std::size_t>(kCachedValues / shape_.BlockSize(), 12);
  for (std::size_t first = 0; first < blocks_; first += step) {
    const BlockRange blocks = {first, std::min(first + step, blocks_)};
    for (const NodeUpdate& update : updates) {
      (update.rootTip.codes != nullptr ? kernels_.CondLikeRoot : kernels_.CondLikeDown)(update,
                                                                                        blocks);
    }
  }
  return NO_ERROR;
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

NodeValues DivisionLikelihoods::BasalValues(int chain) const {
  const TreeNode& node = *TreeOf(division_, chain, chainStates.state[chain]).root->left;
  const NodeBuffer& buffer = nodes_.Current(chain, InteriorIndex(node));
  return {shape_, blocks_, buffer.values.data(), buffer.scalers.data()};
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
    if (IsCherry(node)) kernels_.CondLikeDown(Prepare(node, tree, chain), {0, blocks_});
    CondLikeUp({shape_, blocks_, below.values.data(), nullptr},
               tiProbs_.Current(chain, node.index).data(),
               nodes_.Spare(InteriorIndex(*node.anc)).values.data(), values.data());
  }
}

NodeValues DivisionLikelihoods::FinalValues(const TreeNode& node, int chain) {
  return {shape_, blocks_, nodes_.Spare(InteriorIndex(node)).values.data(),
          BasalValues(chain).scalers};
}

}  // namespace kestrel
