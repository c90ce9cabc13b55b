/*
 * Builds the trees that searches start from and gives them lengths. Maximum-likelihood distances
 * between the sequences lead either to a whole BIONJ tree or just to lengths for a topology that
 * the user gave. TryDistanceLengths comes later, on a tree that is prepared for likelihoods, and
 * keeps whichever lengths score better. The distance matrices are temporary and only borrow the
 * tree.
 */
#include "sorrel/run/starting_tree.hpp"

#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_family.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/search/bionj.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

std::unique_ptr<Dist_Matrix> CompleteDistances(const Compressed_Align& data,
                                               const Subst_Model& model) {
  std::unique_ptr<Dist_Matrix> matrix = ML_Dist(data, model);
  Fill_Missing_Dist(*matrix);
  return matrix;
}

// The sequences are in the order of the tips.
void SetDistanceLengths(Phylo_Tree& tree, const Compressed_Align& data, const Subst_Model& model) {
  const std::unique_ptr<Dist_Matrix> matrix = CompleteDistances(data, model);
  matrix->tree = &tree;
  matrix->method = false;
  Bionj_Br_Length(*matrix);
}

}  // namespace

std::unique_ptr<Phylo_Tree> Dist_And_BioNJ(Compressed_Align& data, const Subst_Model& model,
                                           bool quiet) {
  if (!quiet) Sorrel_Printf("\n. Computing pairwise distances...\n");
  std::unique_ptr<Dist_Matrix> matrix = CompleteDistances(data, model);
  if (!quiet) Sorrel_Printf("\n. Building BioNJ tree...\n");
  std::unique_ptr<Phylo_Tree> tree = Make_Tree_From_Scratch(data.n_taxa, data);
  matrix->tree = tree.get();
  Bionj(*matrix);
  return tree;
}

std::unique_ptr<Phylo_Tree> Read_User_Tree(const std::string& text, Compressed_Align& data,
                                           const Subst_Model& model, bool quiet) {
  if (!quiet) Sorrel_Printf("\n. Reading tree...\n");
  std::unique_ptr<Phylo_Tree> tree = Read_Tree(text);
  // Has to come first: SetDistanceLengths expects the sequences in the order of the tips.
  Order_Tree_CSeq(TipNames(*tree), data);
  if (!tree->has_branch_lengths) {
    if (!quiet) Sorrel_Printf("\n. Computing branch length estimates...\n");
    Subst_Model plain = ModelFamily(model, data).Plain();
    Set_Model_Parameters(plain);
    // Lengths that will be optimised need only a rough start, so the plain model does. Lengths
    // that won't be take the full model.
    SetDistanceLengths(*tree, data, model.optim.opt_bl ? plain : model);
  }
  return tree;
}

std::unique_ptr<Phylo_Tree> MakeStartingTree(const std::string& userTree, Compressed_Align& data,
                                             const Subst_Model& model, bool quiet) {
  return userTree.empty() ? Dist_And_BioNJ(data, model, quiet)
                          : Read_User_Tree(userTree, data, model, quiet);
}

void TryDistanceLengths(Phylo_Tree& tree) {
  Subst_Model* const own = tree.model;
  // Both sets of lengths are compared over all sites, even if the plain model has invariable ones.
  Br_Len_Involving_Invar(tree);
  Subst_Model plain = ModelFamily(*own, *tree.data).Plain();
  // The tree points to a local object from here on, so its own model must be back before the
  // return.
  tree.model = &plain;
  const std::vector<double> lengths = BranchLengths(tree);
  const double lnL = Return_Lk(tree);
  SetDistanceLengths(tree, *tree.data, plain);
  // A tie keeps the old lengths: -4990 after -5000 stays, -5000 after -5000 is undone.
  if (Return_Lk(tree) <= lnL) Restore_Br_Len(lengths, tree);
  tree.model = own;
  Br_Len_Not_Involving_Invar(tree);
  // The last likelihood was computed with the plain model, so it is replaced by that of the tree's
  // own.
  Lk(tree);
}

}  // namespace sorrel
