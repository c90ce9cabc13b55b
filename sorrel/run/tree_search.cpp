#include "sorrel/run/tree_search.hpp"

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/run/starting_tree.hpp"
#include "sorrel/search/dead_ends.hpp"
#include "sorrel/search/nested_fits.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/search/spr_search.hpp"
#include "sorrel/search/tree_snapshot.hpp"

namespace sorrel {
namespace {

constexpr int kMaxRounds = 100;

// The fit of a few columns has many peaks, and a search stays below the one that it has come to.
// This looks where a fit of the written tree would.
void TryOtherPeaks(Phylo_Tree& tree) {
  constexpr double kLargest = 1000.0;  // up to half a second
  if (1.0 * tree.n_taxa * tree.n_patterns * tree.model->n_states > kLargest) return;
  const Snapshot found(tree);
  std::vector<double> lengths;
  for (const Phylo_Edge& edge : tree.edges) lengths.push_back(LengthOverAllSites(edge, tree));
  TryDistanceLengths(tree);
  FitFromContainedModels(tree, lengths);
  if (tree.c_lnL < found.LnL()) found.RestoreTo(tree);
}

}  // namespace

void Best_Of_NNI_And_SPR(Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  if (optim.rand_start) {  // interchanges can't mend a random tree
    Speed_Spr_Loop(tree);
    return;
  }
  Lk(tree);
  const Snapshot start(tree);
  Simu_Loop(tree);
  const Snapshot byInterchanges(tree);
  start.RestoreTo(tree);
  Speed_Spr_Loop(tree);
  const Snapshot byRegrafts(tree);
  (byInterchanges.LnL() < byRegrafts.LnL() ? byRegrafts : byInterchanges).RestoreTo(tree);
  if (!optim.print) return;
  Sorrel_Printf("\n\n. Log likelihood obtained after NNI moves : %f", byInterchanges.LnL());
  Sorrel_Printf("\n. Log likelihood obtained after SPR moves : %f", byRegrafts.LnL());
}

void ImproveTree(Phylo_Tree& tree, const std::vector<double>& given) {
  const Optim_Settings& optim = tree.model->optim;
  if (!optim.opt_topo) {
    if (optim.opt_free_param || optim.opt_bl) {
      Round_Optimize(tree, kMaxRounds, given);
    } else {
      Lk(tree);
    }
  } else if (optim.topo_search == kSearchNNI) {
    Simu_Loop(tree);
  } else if (optim.topo_search == kSearchSPR) {
    Speed_Spr_Loop(tree);
  } else {
    Best_Of_NNI_And_SPR(tree);
  }
}

void SearchThoroughly(Phylo_Tree& tree, bool isGiven) {
  const Optim_Settings& optim = tree.model->optim;
  // Before the model fits a good tree, worse ones can seem better.
  if (isGiven && !optim.rand_start) Round_Optimize(tree, kMaxRounds);
  ImproveTree(tree);
  if (optim.topo_search != kSearchNNI && !optim.rand_start) LeaveDeadEnds(tree);
  TryOtherPeaks(tree);
}

}  // namespace sorrel
