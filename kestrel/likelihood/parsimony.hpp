#pragma once

#include <memory>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/fitch_characters.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Scores a division by its parsimony length.
std::unique_ptr<DivisionEngine> MakeParsimonyEngine(const ModelInfo& info);

// Sets of possible states for tips and interior nodes, for start trees and for proposals. Interior
// sets are scratch for the passes below. A run has them for the divisions that need them.
struct ParsSets {
  FitchCharacters characters;
  std::vector<StateSets> nodes;  // by node index
};
void InitParsSets();  // needs site weights and usedMoves
void FreeParsSets();
ParsSets& GetParsSets(int division);

// The passes treat all divisions that the tree serves.
void GetFitchPartials(int division, int i, int j, int k);      // sets of i and j give that of k
void GetParsDP(const BinaryTree& tree, const TreeNode* node);  // down pass up to the node
// Final pass from the node upwards to its tips, after the down pass. Its ancestor's sets are final.
void GetParsFP(const BinaryTree& tree, const TreeNode* node);

// Start trees and proposals weigh sites as the first heated position in the run does.
inline constexpr int kParsWeightRow = 1;

// Weighted changes on a tree whose root has a set: an unrooted one, or a subtree below a node with
// the states of everything around.
KesFlt GetParsimonyLength(const BinaryTree& tree);
// Changes on each branch, in the order of the down pass.
std::vector<KesFlt> GetParsimonyBrlens(const BinaryTree& tree, int weightRow);
// After a down pass: the node above this one gets the states of the tree outside this one's clade.
void GetParsimonySubtreeRootstate(const BinaryTree& tree, const TreeNode* node);

}  // namespace kestrel
