/*
 * Keeps a copy of a tree and its model, and checks on restoring that the recomputed score matches
 * the stored one.
 */
#include "sorrel/search/tree_snapshot.hpp"

#include <cmath>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {

Snapshot::Snapshot(const Phylo_Tree& tree)
    : tree_(Make_Tree(tree.n_taxa)), model_(Copy_Model(*tree.model)), lnL_(tree.c_lnL) {
  Copy_Tree(tree, *tree_);
}

void Snapshot::RestoreTo(Phylo_Tree& tree) const {
  Copy_Tree(*tree_, tree);
  Record_Model(*model_, *tree.model);
  // Needs both copies in place; it refreshes c_lnL for the check.
  Lk(tree);
  if (std::abs(tree.c_lnL - lnL_) > tree.model->optim.min_diff_lk_local) {
    Sorrel_Printf("\n. best_lnL = %f, c_lnL = %f", lnL_, tree.c_lnL);
    InternalError();
  }
}

}  // namespace sorrel
