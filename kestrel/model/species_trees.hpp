#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// One depth for each pair of species, at UpperTriangIndex.
using PairDepths = std::vector<KesFlt>;
using GeneTrees = std::vector<const BinaryTree*>;

const Param* FindSpeciesTree();  // null when the analysis has none
GeneTrees GeneTreesIn(const Param& speciesTree, const ChainState& state);

// Where the lineages of two species first meet in any of the gene trees: the species can't have
// parted before.
PairDepths GetMinDepthMatrix(const GeneTrees& geneTrees);
PairDepths GetDepthMatrix(const BinaryTree& speciesTree);

// Joins the closest species first, each group at the smallest depth between its halves. Interior
// nodes are numbered in the order of their depths.
void GetSpeciesTreeFromMinDepths(BinaryTree& speciesTree, const PairDepths& depths);

// How far the interior nodes are below the smallest depths that they could have, on average.
KesFlt GetMeanDist(const BinaryTree& speciesTree, const PairDepths& minDepths);
// Lowers each entry by a draw from an exponential distribution that ends at the entry.
void ModifyDepthMatrix(PairDepths& depths, Seed& seed, KesFlt lambda);
// ln density of the tree that GetSpeciesTreeFromMinDepths makes of depths lowered in this way.
KesFlt LnProposalProbSpeciesTree(const BinaryTree& speciesTree, const PairDepths& minDepths,
                                 KesFlt lambda);

// For every node of the gene tree, by its index: the lowest node of the species tree that holds all
// species below it.
std::vector<const TreeNode*> MapGeneTreeToSpeciesTree(const BinaryTree& geneTree,
                                                      const BinaryTree& speciesTree);

// ln density of the ages in a gene tree under the coalescent in every branch of the species tree;
// kLnZero when the trees don't fit. Population sizes go by the index of the species tree's node, or
// there is one for all.
KesFlt LnPriorProbGeneTree(const BinaryTree& geneTree, const BinaryTree& speciesTree,
                           std::span<const KesFlt> popSizes, KesFlt clockRate);
KesFlt LnJointGeneTreeSpeciesTreePr(const GeneTrees& geneTrees, const BinaryTree& speciesTree,
                                    const ChainState& state);
KesFlt LnSpeciesTreeProb(const ChainState& state);

// Whether the species tree lies below all gene trees of the chain.
bool IsBelowGeneTrees(const BinaryTree& speciesTree, const ChainState& state);
// The same, and shows the tree when it doesn't.
bool IsSpeciesTreeConsistent(const BinaryTree& speciesTree, const ChainState& state);
// Start trees, somewhat below the gene trees.
Status FillSpeciesTreeParams(Seed& seed, int fromChain, int toChain);
// The same for a start state whose gene trees were rescaled, where they cut into the species tree.
void RefitSpeciesTree(int chain);

void ShowUpperTriangMatrix(std::span<const KesFlt> values, int n);

}  // namespace kestrel
