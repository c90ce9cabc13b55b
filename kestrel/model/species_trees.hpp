#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// One depth for each pair of species, at UpperTriangIndex.
using PairDepths = std::vector<KesFlt>;

PairDepths GetMinDepthMatrix(std::span<BinaryTree* const> geneTrees);
PairDepths GetDepthMatrix(BinaryTree& speciesTree);
void GetSpeciesTreeFromMinDepths(BinaryTree& speciesTree, const PairDepths& depths);
KesFlt GetMeanDist(BinaryTree& speciesTree, const PairDepths& minDepths);
void ModifyDepthMatrix(PairDepths& depths, Seed& seed, KesFlt lambda);  // lowers each entry
// ln density of the tree that GetSpeciesTreeFromMinDepths makes of lowered depths.
KesFlt LnProposalProbSpeciesTree(BinaryTree& speciesTree, const PairDepths& minDepths,
                                 KesFlt lambda);

void MapGeneTreeToSpeciesTree(BinaryTree& geneTree, BinaryTree& speciesTree);
KesFlt LnPriorProbGeneTree(BinaryTree& geneTree, BinaryTree& speciesTree,
                           std::span<const KesFlt> popSizes, KesFlt clockRate);
KesFlt LnJointGeneTreeSpeciesTreePr(std::span<BinaryTree* const> geneTrees, BinaryTree& speciesTree,
                                    int chain, int state);
KesFlt LnSpeciesTreeProb(int chain, int state);

bool IsSpeciesTreeConsistent(BinaryTree& speciesTree, int chain, int state);
Status FillSpeciesTreeParams(Seed& seed, int fromChain, int toChain);

void ShowUpperTriangMatrix(std::span<const KesFlt> values, int n);

}  // namespace kestrel
