#include "tarpan/search/gene_moves.hpp"

#include <algorithm>
#include <array>
#include <bitset>
#include <cassert>
#include <cmath>
#include <unordered_map>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {

// Which genes have taxa behind each record while a subtree is pruned, and where a branch of the
// full tree lies in theirs.
class GeneMap {
 public:
  explicit GeneMap(const treeInstance& tr) : tr_(tr), genesBehind_(tr.storage.nodes.size()) {
    for (int tip = 1; tip <= tr.mxtips; ++tip) {
      for (int model = 0; model < tr.NumberOfModels(); ++model) {
        genesBehind_[Index(tr.nodep[tip])][model] = IsPresent(tr.nodep[tip], model);
      }
    }
  }

  // The subtree was pruned between p1 and p2, which are neighbours now.
  void Update(nodeptr p1, nodeptr p2, nodeptr subtree) {
    for (const nodeptr side : {p1, p2, subtree}) {
      for (const nodeptr p : PostOrder(side)) JoinBranches(p);
    }
    for (const nodeptr side : {p1, p2}) {
      std::vector<nodeptr> order = PostOrder(side);
      std::ranges::reverse(order);
      for (const nodeptr p : order) {
        JoinBranches(p->next);
        JoinBranches(p->next->next);
      }
    }
  }

  bool containsModel(nodeptr p, int model) const { return genesBehind_[Index(p)][model]; }

  // The topmost record behind p that is in the gene's tree.
  nodeptr getPartition(int model, nodeptr p) const {
    while (p->backs[model] == nullptr) p = Below(model, p);
    return p;
  }

  // One end of the gene's branch of which the branch between q and q->back is a part, or from which
  // it hangs.
  nodeptr FindBranch(int model, nodeptr q) const {
    if (!containsModel(q, model)) q = q->back;
    if (!containsModel(q->back, model)) {
      while (!(containsModel(q->next->back, model) && containsModel(q->next->next->back, model))) {
        q = Below(model, q);
      }
      q = q->next->back;
    }
    return getPartition(model, q);
  }

 private:
  std::size_t Index(nodeptr p) const { return p - tr_.storage.nodes.data(); }
  nodeptr Below(int model, nodeptr p) const {
    const nodeptr left = p->next->back;
    return containsModel(left, model) ? left : p->next->next->back;
  }
  void JoinBranches(nodeptr p) {
    if (isTip(p->number, tr_.mxtips)) return;
    genesBehind_[Index(p)] =
        genesBehind_[Index(p->next->back)] | genesBehind_[Index(p->next->next->back)];
  }

  const treeInstance& tr_;
  std::vector<std::bitset<NUM_BRANCHES>> genesBehind_;  // by record
};

// The tree of one gene, from which a subtree is pruned and inserted elsewhere.
class GeneMoves {
 public:
  GeneMoves(treeInstance& tr, int model, bool thorough)
      : tr_(tr),
        model_(model),
        thorough_(thorough),
        savedPerPartitionLH_(tr.perPartitionLH[model]) {}

  // Prunes the gene's part of the subtree pruned in the full tree. Nothing happens if the gene's
  // tree is the same wherever that goes.
  void Prune(const GeneMap& map, nodeptr remaining, nodeptr pruned) {
    const bool remains =
        map.containsModel(remaining, model_) || map.containsModel(remaining->back, model_);
    if (!remains || !map.containsModel(pruned, model_)) return;
    const nodeptr subtree = map.getPartition(model_, pruned);
    const nodeptr node = Neighbour(subtree);
    if (isTip(node->number, tr_.mxtips)) return;
    const nodeptr left = Neighbour(node->next);
    const nodeptr right = Neighbour(node->next->next);
    if (isTip(left->number, tr_.mxtips) && isTip(right->number, tr_.mxtips)) return;
    removeNode_ = node;
    prunedSubtree_ = subtree;
    leftNode_ = left;
    rightNode_ = right;
    removeNodeZ_ = subtree->z[model_];
    leftNodeZ_ = left->z[model_];
    rightNodeZ_ = right->z[model_];
    Join(left, right, FitBranch(left, right, leftNodeZ_ * rightNodeZ_));
    Detach();
  }

  // The log likelihood with the subtree where the branch of q is in the full tree. Sets `computed`
  // if it wasn't known yet.
  double Score(const GeneMap& map, nodeptr fullTreeBranch, bool& computed) {
    if (removeNode_ == nullptr) return savedPerPartitionLH_;
    const nodeptr q = map.FindBranch(model_, fullTreeBranch);
    const nodeptr r = Neighbour(q);
    if (q == leftNode_ ? r == rightNode_ : q == rightNode_ && r == leftNode_) {
      return savedPerPartitionLH_;
    }
    const auto [known, isNew] = likelihoods_.try_emplace(std::min(q, r), 0.0);
    if (isNew) {
      known->second = TryInsertion(q, r);
      computed = true;
    }
    return known->second;
  }

  // Puts the subtree back where it was.
  void Restore() {
    if (removeNode_ == nullptr) return;
    Join(removeNode_, prunedSubtree_, removeNodeZ_);
    Join(removeNode_->next, leftNode_, leftNodeZ_);
    Join(removeNode_->next->next, rightNode_, rightNodeZ_);
    newviewGenericMulti(tr_, removeNode_, model_);
    removeNode_ = nullptr;
    likelihoods_.clear();
  }

 private:
  nodeptr Neighbour(nodeptr p) const { return p->backs[model_]; }
  void Join(nodeptr p, nodeptr q, double z) { hookupMESH(p, q, model_, z); }
  void Detach() {
    for (const nodeptr p : {removeNode_, removeNode_->next, removeNode_->next->next}) {
      p->backs[model_] = nullptr;
    }
  }

  double FitBranch(nodeptr p, nodeptr q, double z) {
    constexpr int kNewtonSteps = 10;
    const std::vector<double> start(tr_.numBranches, z);
    std::ranges::fill(tr_.partitionConverged, 1);
    tr_.partitionConverged[model_] = 0;
    const double best = makenewzGeneric(tr_, p, q, start, kNewtonSteps, true)[model_];
    std::ranges::fill(tr_.partitionConverged, 0);
    return best;
  }

  double TryInsertion(nodeptr q, nodeptr r) {
    const double z = q->z[model_];
    if (thorough_) {
      InsertThorough(q, r);
    } else {
      const double half = std::clamp(std::sqrt(z), zmin, zmax);
      Link(q, half, r, half, removeNodeZ_);
    }
    // Each looks at the branch to which the vectors were turned last.
    const double score =
        evaluateGenericMulti(tr_, thorough_ ? removeNode_->next->next : removeNode_, model_);
    Detach();
    Join(q, r, z);
    return score;
  }

  void InsertThorough(nodeptr q, nodeptr r) {
    constexpr int kSmoothings = 32;
    const auto fit = [&](nodeptr a, nodeptr b, double z) {
      return std::log(std::max(FitBranch(a, b, z), zmin));
    };
    const double qr = fit(q, r, q->z[model_]);
    const double qs = fit(q, prunedSubtree_, defaultz);
    const double rs = fit(r, prunedSubtree_, defaultz);
    const std::array<double, 3> logs = SplitWays(qr, qs, rs);
    Link(q, std::exp(logs[0]), r, std::exp(logs[1]), std::exp(logs[2]));
    localSmoothMulti(tr_, removeNode_, kSmoothings, model_);
  }

  // Links the pruned node, and brings its vector up to date.
  void Link(nodeptr q, double zq, nodeptr r, double zr, double zs) {
    Join(removeNode_->next, q, zq);
    Join(removeNode_->next->next, r, zr);
    Join(removeNode_, prunedSubtree_, zs);
    newviewGenericMulti(tr_, removeNode_, model_);
  }

  treeInstance& tr_;
  int model_;
  bool thorough_;
  double savedPerPartitionLH_;    // of the tree as it is
  nodeptr removeNode_ = nullptr;  // towards the pruned subtree
  nodeptr prunedSubtree_ = nullptr;
  nodeptr leftNode_ = nullptr, rightNode_ = nullptr;  // neighbours while it is pruned
  double removeNodeZ_ = 0.0, leftNodeZ_ = 0.0, rightNodeZ_ = 0.0;
  std::unordered_map<nodeptr, double> likelihoods_;  // by branch: its end with the lower address
};

GeneTreeMoves::GeneTreeMoves(treeInstance& tr, bool thorough)
    : map_(std::make_unique<GeneMap>(tr)) {
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    genes_.emplace_back(tr, model, thorough);
  }
}

GeneTreeMoves::~GeneTreeMoves() = default;

void GeneTreeMoves::Prune(nodeptr p) {
  p1_ = p->next->back;
  p2_ = p->next->next->back;
  hookup_MULTI(p1_, p2_);
  map_->Update(p1_, p2_, p->back);
  for (GeneMoves& gene : genes_) gene.Prune(*map_, p1_, p->back);
}

double GeneTreeMoves::Score(nodeptr /*p*/, nodeptr q) {
  double total = 0.0;
  bool computed = false;
  for (GeneMoves& gene : genes_) total += gene.Score(*map_, q, computed);
  if (!computed) ++terraceCounter_;
  return total;
}

void GeneTreeMoves::Restore(nodeptr p) {
  for (GeneMoves& gene : genes_) gene.Restore();
  hookup_MULTI(p->next, p1_);
  hookup_MULTI(p->next->next, p2_);
}

}  // namespace tarpan
