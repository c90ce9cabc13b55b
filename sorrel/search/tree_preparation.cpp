/*
 * Attaches data, model and options to a tree, then sets up parsimony, likelihood and the list of
 * SPR candidates, in that order.
 */
#include "sorrel/search/tree_preparation.hpp"

#include <algorithm>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/search/spr_candidates.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {

void Prepare_Tree_For_Lk(Phylo_Tree& tree, Compressed_Align& data, Subst_Model& model,
                         Run_Options& options) {
  tree.data = &data;
  tree.model = &model;
  tree.options = &options;
  Order_Tree_CSeq(TipNames(tree), data);
  Update_Dirs(tree);
  Make_Tree_4_Pars(tree);
  Make_Tree_4_Lk(tree);
  // With pinvar at 1, a division by 1 - pinvar, as in PinvarSetter, has no finite result.
  if (model.pinvar >= 1.0) {
    Warn_And_Exit("\n. Err: all sites would be invariable\n");
  }
  // Distances can suggest negative lengths.
  for (Phylo_Edge& edge : tree.edges) edge.len = std::clamp(edge.len, kMinLength, kMaxLength);
  Br_Len_Not_Involving_Invar(tree);
  // Speed_Spr resets this list before its first move, so it must exist by then.
  Make_Spr_List(tree);
}

}  // namespace sorrel
