/*
 * Estimates a tree's branch lengths from pairwise distances, after bringing the sequences into tip
 * order.
 */
#include "sorrel/toolbox/search/distance_lengths.hpp"

#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/search/bionj.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {

void Add_BioNJ_Branch_Lengths(Phylo_Tree& tree, Compressed_Align& data, const Subst_Model& model) {
  Sorrel_Printf("\n. Computing branch length estimates...\n");
  // The distance matrix follows the order of the sequences, so this has to come first for row i to
  // belong to tip i.
  Order_Tree_CSeq(TipNames(tree), data);
  const std::unique_ptr<Dist_Matrix> matrix = ML_Dist(data, model);
  Fill_Missing_Dist(*matrix);
  matrix->tree = &tree;
  matrix->method = false;
  Bionj_Br_Length(*matrix);
}

}  // namespace sorrel
