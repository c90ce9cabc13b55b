#include "sorrel/run/starting_tree.hpp"

#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/bionj.hpp"
#include "sorrel/search/several_starts.hpp"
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
  Order_Tree_CSeq(TipNames(*tree), data);
  if (!tree->has_branch_lengths) {
    if (!quiet) Sorrel_Printf("\n. Computing branch length estimates...\n");
    SetDistanceLengths(*tree, data, model);
  }
  return tree;
}

std::unique_ptr<Phylo_Tree> MakeStartingTree(const std::string& userTree, Compressed_Align& data,
                                             const Subst_Model& model, bool quiet) {
  return userTree.empty() ? Dist_And_BioNJ(data, model, quiet)
                          : Read_User_Tree(userTree, data, model, quiet);
}

void TryDistanceLengths(Phylo_Tree& tree) {
  // Every model starts from the same lengths, and so ends at the same peak as those it contains.
  const std::unique_ptr<Subst_Model> model = Copy_Model(*tree.model);
  LeaveOutEstimates(tree);
  const std::vector<double> own = BranchLengths(tree);
  const double ownLnL = Return_Lk(tree);
  SetDistanceLengths(tree, *tree.data, *tree.model);
  Br_Len_Not_Involving_Invar(tree);
  if (Return_Lk(tree) <= ownLnL) Restore_Br_Len(own, tree);
  Br_Len_Involving_Invar(tree);
  Record_Model(*model, *tree.model);
  Br_Len_Not_Involving_Invar(tree);
  Lk(tree);
}

}  // namespace sorrel
