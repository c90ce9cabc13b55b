#include "sorrel/search/dead_ends.hpp"

#include <algorithm>
#include <numeric>
#include <random>
#include <set>
#include <utility>
#include <vector>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/search/search_trace.hpp"
#include "sorrel/search/spr_search.hpp"
#include "sorrel/search/tree_snapshot.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

using Groups = std::vector<TipSet>;

// Without those of edges that are as good as none.
Groups GroupsOf(const Phylo_Tree& tree) {
  constexpr double kShortest = 1e-6;
  std::vector<int> tips(tree.n_taxa);
  std::iota(tips.begin(), tips.end(), 0);
  const Groups all = Get_Bip(tree, tips);
  Groups groups;
  for (const Phylo_Edge& edge : tree.edges) {
    if (edge.len > kShortest) groups.push_back(all[edge.num]);
  }
  std::sort(groups.begin(), groups.end());
  return groups;
}

// Keeps the trace and the terminal free of trees that are only tried.
class Silence {
 public:
  explicit Silence(Phylo_Tree& tree)
      : tree_(tree),
        print_(std::exchange(tree.model->optim.print, false)),
        trace_(std::exchange(tree.options->print_trace, false)) {}
  Silence(const Silence&) = delete;
  Silence& operator=(const Silence&) = delete;
  ~Silence() {
    tree_.model->optim.print = print_;
    tree_.options->print_trace = trace_;
  }

 private:
  Phylo_Tree& tree_;
  bool print_;
  bool trace_;
};

class Escape {
 public:
  explicit Escape(Phylo_Tree& tree) : tree_(tree), weights_(tree.weights) {
    known_.insert(GroupsOf(tree));
  }

  // Moves subtrees as if some columns were there twice, then goes on with the data as they are.
  // Returns whether that has led to a better tree; otherwise the tree is as before.
  bool Try() {
    constexpr double kNearlyAsGood = 0.1;  // before the model is fitted
    const Silence silence(tree_);
    const Snapshot best(tree_);
    RepeatSomeColumns();
    Speed_Spr(kPhase, tree_);
    tree_.weights = weights_;
    if (IsNew()) {
      OptimiseAllLengths(tree_);
      do Speed_Spr(kPhase, tree_);
      while (tree_.n_swaps > 0 && IsNew());
      OptimiseAllLengths(tree_);
      if (tree_.c_lnL > best.LnL() - kNearlyAsGood) FinishWithNNI(tree_);
      if (tree_.c_lnL > best.LnL() + tree_.model->optim.min_diff_lk_move) return true;
    }
    best.RestoreTo(tree_);
    return false;
  }

 private:
  static constexpr SprPhase kPhase{
      .ranking = kLikelihood, .judgement = kLikelihood, .maxDepth = 10, .mostRefined = 5};

  bool IsNew() { return known_.insert(GroupsOf(tree_)).second; }

  void RepeatSomeColumns() {
    for (double& weight : tree_.weights) weight *= random_() % 2 == 0 ? 2.0 : 1.0;
  }

  Phylo_Tree& tree_;
  const common::AlignedVector<double> weights_;
  std::set<Groups> known_;  // trees that a search has come through
  std::mt19937 random_;     // of its own: supports don't depend on how long the search took
};

}  // namespace

void LeaveDeadEnds(Phylo_Tree& tree) {
  constexpr double kQuickWork = 60'000.0;  // beyond it, three failures are enough
  constexpr double kMostWork = 500'000.0;  // a large alignment leaves no time for a try
  constexpr double kMostFailures = 15.0;   // in a row
  const double size = 1.0 * tree.n_taxa * tree.n_patterns * tree.model->n_states;
  const int patience = static_cast<int>(
      std::min({std::max(kQuickWork / size, 3.0), kMostWork / size, kMostFailures}));
  if (patience == 0) return;
  Escape escape(tree);
  for (int failures = 0; failures < patience; ++failures) {
    if (!escape.Try()) continue;
    failures = -1;
    WriteTrace(tree, true);
    if (tree.model->optim.print && !tree.options->quiet) Print_Lk(tree, "[Topology           ]");
  }
}

}  // namespace sorrel
