#pragma once

#include <memory>
#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Scores a division by its parsimony length. None after a message.
std::unique_ptr<DivisionEngine> MakeParsimonyEngine(int division);

// Sets of possible states for tips and interior nodes, by node index, for start trees and for
// proposals. Interior sets are scratch for the passes below. A set takes ParsIntsPerSite words for
// each pattern of a division.
Status InitParsSets();
void FreeParsSets();
int ParsIntsPerSite(int division);
std::span<BitsLong> ParsSet(int division, int node);

// Weighted changes over the divisions that the tree serves. Functions with a chain take the site
// weights of its position in the run, the others those of the first heated position.
KesFlt GetFitchPartials(int division, int i, int j, int k);      // sets of i and j give that of k
KesFlt GetParsDP(const BinaryTree& tree, const TreeNode* node);  // down pass below the node
void GetParsFP(const BinaryTree& tree, const TreeNode* node);    // final pass from the node up
KesFlt GetParsimonyLength(const BinaryTree& tree, int chain);
void GetParsimonyBrlens(const BinaryTree& tree, int chain, std::span<KesFlt> brlens);
// The node gets the set of the tree outside its right subtree.
void GetParsimonySubtreeRootstate(const BinaryTree& tree, const TreeNode* node);

}  // namespace kestrel
